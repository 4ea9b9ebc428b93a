#include "kernel/runtime/open_stream.h"

#include "kernel/runtime/file_in_stream.h"

krt_TmplPtr<ksm_InStream> ksm_openInStream(const krt_String& fileName, int32_t mode) {
  return krt_new<ksm_FileInStream>(fileName, mode);
}

krt_TmplPtr<ksm_FileOutStream> ksm_openOutStream(const krt_String& fileName, int32_t mode,
                                                 bool truncate) {
  const auto stream = krt_new<ksm_FileOutStream>();
  stream->open(fileName, mode, truncate);
  return stream;
}
