// Files as streams; one that cannot be opened is fatal.
#pragma once

#include "kernel/runtime/in_stream.h"
#include "kernel/runtime/out_stream.h"

class krt_String;

krt_TmplPtr<ksm_InStream> ksm_openInStream(const krt_String& fileName, int32_t mode);
krt_TmplPtr<ksm_OutStream> ksm_openOutStream(const krt_String& fileName, int32_t mode,
                                             bool truncate);
