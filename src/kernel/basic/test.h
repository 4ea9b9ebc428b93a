// The base of objects that run an evaluation and log its results.
#pragma once

#include "kernel/runtime/object_impl.h"

class kbs_Test : public kbs_ObjectImpl<kbs_Test, kbs_Object> {
 public:
  kbs_Test();

  virtual void run() = 0;
  // At most 1022 characters reach the log; the format ends its own lines.
  [[gnu::format(printf, 2, 3)]] void log(const char* format, ...);

  kbs_Test& operator=(const kbs_Test&) { return *this; }  // the log stays
  bool operator==(const kbs_Object& other) const override;
  void fields(kbs_FieldIo& io);

 protected:
  ksm_OutStream* logStream_;  // not owned; null: no log
};
