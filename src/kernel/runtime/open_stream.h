// Files as streams; one that cannot be opened is fatal.
#pragma once

#include "kernel/runtime/file_out_stream.h"
#include "kernel/runtime/in_stream.h"

krt_TmplPtr<ksm_InStream> ksm_openInStream(const krt_String& fileName, int32_t mode);
krt_TmplPtr<ksm_FileOutStream> ksm_openOutStream(const krt_String& fileName, int32_t mode,
                                                 bool truncate);
