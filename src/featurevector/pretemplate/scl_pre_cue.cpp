/*
 * Writes and reads the pre-cue, and derives its size and hash by writing it to memory once.
 */
#include "featurevector/pretemplate/scl_pre_cue.h"

#include "featurevector/pretemplate/summed_fields.h"
#include "kernel/runtime/mem_out_stream.h"
#include "kernel/runtime/object_class.h"

KBS_CLASS(qpt_SclPreCue, kvc_PreCue);

void qpt_SclPreCue::computeBinarySizeAndHash() {
  // Both are part of the form being measured, so the hash is taken with zeros in their place.
  blobSize = 0;
  hash = 0;
  ksm_MemOutStream blob(ksm_BINARY);
  write(blob);
  blobSize = int32_t(blob.size());
  for (int32_t i = 0; i < blobSize; ++i) hash += uint32_t(blob.data()[i]) << (i % 4);
}

void qpt_SclPreCue::fields(kbs_FieldIo& io) {
  // Streams older than 101 hold the bare fields without length and sum.
  if (io.bareVersion(101) < 101) return contents(io);
  qpt_summedFields(io, descriptor(), [this](kbs_FieldIo& inner) { contents(inner); });
}

void qpt_SclPreCue::contents(kbs_FieldIo& io) {
  io("id =    ", cueId);
  io("image = ", crop);
  io("graph = ", cropGraph);
  io("binary size = ", blobSize);
  io("hash =        ", hash);
}
