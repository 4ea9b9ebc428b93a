#include "kernel/runtime/standard_streams.h"

#include "kernel/runtime/file_in_stream.h"
#include "kernel/runtime/file_out_stream.h"

// Made before every other object of the library and destroyed, that is flushed, after them.
[[gnu::init_priority(101)]] ksm_ProxyOutStream ksm_stdOut;
[[gnu::init_priority(102)]] ksm_ProxyOutStream ksm_stdErr;
[[gnu::init_priority(103)]] ksm_ProxyOutStream ksm_stdOut2;
[[gnu::init_priority(104)]] ksm_ProxyInStream ksm_stdIn;

void ksm_bindStandardStreams() {
  static bool bound = false;
  if (bound) return;
  bound = true;
  const auto writer = [](int fd) {
    const auto stream =
        krt_new<ksm_FileOutStream>(fd, ksm_TEXT, ksm_FileOutStream::Descriptor::Standard);
    stream->settings = 0;
    return stream;
  };
  ksm_stdOut.target = writer(1);
  ksm_stdErr.target = writer(2);
  ksm_stdOut2 = ksm_stdOut;
  const auto reader = krt_new<ksm_FileInStream>(0, ksm_TEXT, false);
  reader->settings = 0;
  ksm_stdIn.target = reader;
  ksm_stdOut.settings = ksm_stdErr.settings = ksm_stdOut2.settings = ksm_stdIn.settings = 0;
}
