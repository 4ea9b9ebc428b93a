// The process's own streams. They flush but never close their descriptors, which belong to the
// application.
#pragma once

#include "kernel/runtime/proxy_streams.h"

extern ksm_ProxyOutStream ksm_stdOut;
extern ksm_ProxyOutStream ksm_stdErr;
extern ksm_ProxyOutStream ksm_stdOut2;  // the same stream as ksm_stdOut
extern ksm_ProxyInStream ksm_stdIn;

void ksm_bindStandardStreams();  // once; until then any use is fatal
