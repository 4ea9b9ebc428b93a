/*
 * Sizes the packed codes of a template and carries it to and from its stored forms. In memory a
 * header precedes the data words: memWrite builds and seals that form, and memRead checks it
 * before it changes the cue. The named fields make up a second, versioned form.
 */
#include "cue/quantised/quantised_cue.h"

#include <bit>

#include "cue/template_form.h"
#include "kernel/runtime/object_class.h"

KBS_CLASS(qqc_Cue, kvc_Cue);

void qqc_Cue::setSize(int32_t codes) {
  krt_require(codes >= 0 && packSize > 0);
  data.setExactSize(false);
  // Rounds up to whole words: 100 codes at 8 a word take (100 + 7) / 8 = 13. The sum is made in 64
  // bits, as it could pass INT32_MAX.
  data.setSize(int32_t((int64_t(codes) + packSize - 1) / packSize));
  data.fill(0);
  size = codes;
}

int32_t qqc_Cue::memSize() const {
  // Word 0 holds the length in bytes, four times this count, which the limit keeps within an
  // int32_t.
  krt_require(data.size() <= INT32_MAX / 4 - headerWords);
  return data.size() + headerWords;
}

int32_t qqc_Cue::memWrite(uint32_t* buffer, int32_t maxWords) const {
  const int32_t count = memSize();
  krt_require(count <= maxWords);
  const uint32_t header[headerWords] = {uint32_t(count) * 4,
                                        descriptor().id,
                                        0,
                                        uint32_t(format),
                                        uint32_t(size),
                                        uint32_t(bits),
                                        uint32_t(packSize),
                                        std::bit_cast<uint32_t>(invNorm),
                                        imageStamp,
                                        uint32_t(data.size()),
                                        0};
  std::copy(header, header + headerWords, buffer);
  std::copy(data.begin(), data.end(), buffer + headerWords);
  // Sealing comes last, when header and data are in place; 10 is the index of the check word.
  kvc_sealTemplate(buffer, count, 10);
  return count;
}

int32_t qqc_Cue::memRead(const uint32_t* buffer, int32_t available) {
  const kvc_TemplateReader form(buffer, available, headerWords);
  form.requireIntact(descriptor().id);
  // Word 9 sizes the array and the copy below, so it must not exceed what follows the header.
  krt_require(form[2] == 0 && form[9] <= uint32_t(form.words() - headerWords));
  format = int32_t(form[3]);
  size = int32_t(form[4]);
  bits = int32_t(form[5]);
  packSize = int32_t(form[6]);
  invNorm = std::bit_cast<float>(form[7]);
  imageStamp = form[8];
  data.setSize(int32_t(form[9]));
  std::copy_n(form.from(headerWords), data.size(), data.begin());
  return form.words();
}

void qqc_Cue::fields(kbs_FieldIo& io) {
  io.bareVersion(100);
  io("size =      ", size);
  io("bits =      ", bits);
  io("pack size = ", packSize);
  io("data =      ", data);
  io("format id = ", format);
  io("inv norm =  ", invNorm);
  io("image stamp = ", imageStamp);
}
