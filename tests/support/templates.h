// Templates as the words that an application stores.
#pragma once

#include <gtest/gtest.h>
#include <idrel/face.h>

#include <vector>

#include "cue/cue.h"

using Template = std::vector<uint32_t>;

inline Template templateOf(const kvc_Cue& cue) {
  // memSize and memWrite count in words, so the size needs no conversion.
  Template words(size_t(cue.memSize()));
  EXPECT_EQ(cue.memWrite(words.data(), int32_t(words.size())), int32_t(words.size()));
  return words;
}

inline Template templateIn(const qmx_DCR& record) {
  // Here the size is in bytes: it is divided by 4 for the vector but passed on undivided.
  Template words(record.templateSize() / 4);
  record.getTemplate(words.data(), record.templateSize());
  return words;
}
