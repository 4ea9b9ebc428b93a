/*
 * Hands out the rows of a picture file one at a time from a single buffer, which the next call
 * overwrites.
 */
#include "graphics/raster_reader.h"

#include "kernel/runtime/in_stream.h"
#include "kernel/runtime/messages.h"

kgr_RasterReader::kgr_RasterReader(ksm_InStream& in, int64_t rowBytes, int64_t paddingBytes)
    : in_(in), rowBytes_(rowBytes) {
  krt_require(rowBytes + paddingBytes <= INT32_MAX);
  row_.setSize(int32_t(rowBytes + paddingBytes));
}

const uint8_t* kgr_RasterReader::nextRow() {
  // Once a read has come up short, the stream is left alone and the pixels of each further row are
  // 0.
  const int64_t got = ended_ ? 0 : int64_t(in_.readBytes(row_.data(), uint64_t(row_.size())));
  if (got < rowBytes_) {
    std::memset(row_.data() + got, 0, size_t(rowBytes_ - got));
    if (!ended_) krt_warning("picture file ends early: the missing pixels are read as 0");
    ended_ = true;
  }
  return row_.data();
}
