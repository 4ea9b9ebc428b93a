// The lossy coder for the picture of a pre-template. The parameters are no part of what it writes:
// decode with those that coded. A malformed stream is fatal.
#pragma once

#include "featurevector/pretemplate/jpv_param.h"
#include "image/byte_image.h"
#include "image/uv_byte_image.h"
#include "kernel/basic/number_arrs.h"
#include "kernel/basic/scratch.h"

class qpt_Jpv : public kbs_ObjectImpl<qpt_Jpv, kbs_Object> {
 public:
  qpt_Jpv() = default;
  explicit qpt_Jpv(const qpt_JpvParam& parameters) : param(parameters) {}

  qpt_JpvParam param;

  void encodeImage(const kim_ByteImage& image, kbs_ByteArr& out) const;
  void decodeImage(const kbs_ByteArr& in, kim_ByteImage& image) const;
  void encodeChroma(const kim_UVByteImage& image, kbs_ByteArr& out) const;
  void decodeChroma(const kbs_ByteArr& in, kim_UVByteImage& image) const;

  void fields(kbs_FieldIo& io);

 private:
  struct Work {
    kbs_ByteArr raw;  // the stream without its Huffman code
    kim_ByteImage plane;
  };
  kbs_Scratch<Work> work_;
};
