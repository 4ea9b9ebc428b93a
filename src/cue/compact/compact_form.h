// Reads the memory form of a compact template in place (compact_cue.h shows the layout).
#pragma once

#include "cue/compact/compact_product.h"
#include "cue/template_form.h"

class kvc_CompactForm : public kvc_TemplateReader {
 public:
  static constexpr int32_t headerWords = 10;

  kvc_CompactForm(const uint32_t* form, int32_t available)
      : kvc_TemplateReader(form, available, headerWords) {
    // The product is taken in 64 bits, so a huge size cannot overflow past the test; a size above
    // 2^31 - 1 reads as negative and fails. 128 codes of 6 bits are 768 bits, or 24 words after
    // the header.
    krt_require(size() >= 0 && bits() >= 2 && bits() <= 16 &&
                int64_t(size()) * bits() <= int64_t(words() - headerWords) * 32);
  }

  explicit kvc_CompactForm(const uint32_t* form) : kvc_CompactForm(form, kvc_wordsOf(form)) {}

  int32_t formatId() const { return int32_t(form()[3]); }
  // Signed 16.16 fixed point: 0x8000 gives 0.5, 0xffff8000 gives -0.5.
  float fermiCenter() const { return float(int32_t(form()[4])) * 0x1p-16f; }
  float fermiFactor() const { return float(int32_t(form()[5])) * 0x1p-16f; }
  // An unsigned fraction of 2^32: 0x80000000 gives 0.5.
  float invNorm() const { return float(form()[6]) * 0x1p-32f; }
  int32_t size() const { return int32_t(form()[7]); }
  int32_t bits() const { return int32_t(form()[8]); }
  kvc_PackedCodes codes() const {
    return {form() + headerWords, 2 * int64_t(words() - headerWords), size(), bits()};
  }
};
