// Reads the pixel rows of a picture file that may end too early: what is missing counts as 0, and
// one warning tells of it.
#pragma once

#include "kernel/basic/tmpl_arr.h"

class ksm_InStream;

class kgr_RasterReader {
 public:
  kgr_RasterReader(ksm_InStream& in, int64_t rowBytes, int64_t paddingBytes = 0);

  const uint8_t* nextRow();  // valid until the next call

 private:
  ksm_InStream& in_;
  int64_t rowBytes_;
  krt_TmplArr<uint8_t> row_;
  bool ended_ = false;
};
