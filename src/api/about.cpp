#include <idrel/face.h>

#include <cstring>

#include "api/setup_modules.h"
#include "kernel/runtime/fatal.h"

void qmx_about(char* buffer, int length) {
  qmx_setupModules();
  if (length < 1) return;
  krt_require(buffer);
  std::strncpy(buffer, "Idrel Face lib V1.0.00", size_t(length));
}
