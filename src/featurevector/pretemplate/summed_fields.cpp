/*
 * Runs the caller's field function directly on text, but through a block in memory for binary
 * data, where a length and a sum enclose the fields.
 */
#include "featurevector/pretemplate/summed_fields.h"

#include "featurevector/pretemplate/coded_bytes.h"
#include "kernel/runtime/mem_in_stream.h"
#include "kernel/runtime/mem_out_stream.h"

void qpt_summedFields(kbs_FieldIo& io, const kbs_ClassId& owner,
                      const std::function<void(kbs_FieldIo&)>& fields) {
  if (io.isText()) return fields(io);

  if (io.writing()) {
    // The length precedes the fields in the stream, so they are collected here first.
    ksm_MemOutStream block(ksm_BINARY);
    kbs_FieldIo blockIo(block, owner);
    fields(blockIo);
    const qpt_Bytes bytes(block.data(), size_t(block.size()));
    io.out().writeI32(int32_t(bytes.size()));
    io.out().writeExact(bytes.data(), 1, bytes.size());
    io.out().writeU32(qpt_byteSum(bytes));
  } else {
    kbs_ByteArr bytes;
    bytes.readElements(io.in());
    uint32_t storedSum = 0;
    io.value(storedSum);
    // Checked before parsing, so bytes with a wrong sum never reach the callback.
    krt_require(storedSum == qpt_byteSum(qpt_bytesOf(bytes)));
    ksm_MemInStream block(bytes.data(), uint64_t(bytes.size()), ksm_BINARY);
    kbs_FieldIo blockIo(block, owner);
    fields(blockIo);
  }
}
