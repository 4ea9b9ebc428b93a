// Templates leave the library as blocks of 32-bit words and come back from anywhere. All kinds
// have in common:
//
//   word 0   length of the block in bytes
//   word 1   class id of the cue that wrote it
//   one word, in a place of the class's choice, that makes the sum of all words 0xFFFFFFFF
//
// A block that contains others counts each of them as 0xFFFFFFFF in its own sum.
#pragma once

#include <cstdint>

#include "kernel/runtime/fatal.h"

// The damage check: length and sum are right. It says nothing about what the words mean.
bool kvc_checkTemplate(const uint32_t* tmpl);

uint32_t kvc_wordSum(const uint32_t* words, int32_t count);

// The length that a block gives itself.
inline int32_t kvc_wordsOf(const uint32_t* form) {
  krt_require(form);
  return int32_t(form[0] >> 2);
}

// The length of a block that is to be written; fatal when its length in bytes would overflow int32.
inline int32_t kvc_templateWords(int64_t words) {
  krt_require(words <= INT32_MAX / 4);
  return int32_t(words);
}

// Fills in the check word of a written block. That word must be 0 before the call.
void kvc_sealTemplate(uint32_t* form, int32_t words, int32_t checkWord);

// Reads a block with bounds checks. A length that exceeds the available words is fatal.
class kvc_TemplateReader {
 public:
  // `available` words can be read at `form`; the kind of template has at least `headerWords`.
  kvc_TemplateReader(const uint32_t* form, int32_t available, int32_t headerWords = 2)
      : form_(form) {
    krt_require(form && available >= 1);
    words_ = kvc_wordsOf(form);
    krt_require(words_ >= headerWords && words_ <= available);
  }

  const uint32_t* form() const { return form_; }
  int32_t words() const { return words_; }
  uint32_t classId() const { return form_[1]; }
  uint32_t operator[](int32_t i) const { return form_[i]; }  // unchecked
  const uint32_t* from(int32_t i) const { return form_ + i; }

  // Fatal unless the block has this many words. Compute a count from the block's fields in 64 bits.
  void requireWords(int64_t words) const { krt_require(words <= words_); }
  void requireIntact(uint32_t classId) const {
    krt_require(form_[1] == classId && kvc_wordSum(form_, words_) == 0xFFFFFFFFu);
  }

  // The block contained in this one at word `at`.
  kvc_TemplateReader contained(int32_t at) const {
    krt_require(at >= 0 && words_ - at >= 2);
    return kvc_TemplateReader(form_ + at, words_ - at);
  }

 private:
  const uint32_t* form_;
  int32_t words_ = 0;
};

// How deep templates may contain templates: reading and comparing them is recursive.
constexpr int32_t kvc_MAX_TEMPLATE_DEPTH = 1000;
