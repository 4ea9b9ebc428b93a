// Reference-counted pointers to images, and the ways to make an image without knowing its class.
#pragma once

#include "image/image.h"

class kim_ImagePtr : public krt_TmplPtr<kim_Image> {
 public:
  using krt_TmplPtr<kim_Image>::krt_TmplPtr;
  kim_ImagePtr() = default;
  kim_ImagePtr(const krt_TmplPtr<kim_Image>& image) : krt_TmplPtr<kim_Image>(image) {}

  // These make the pointer hold a new image. Fatal for a type or class that cannot be created.
  void createByType(int32_t type);
  void create(const kbs_ClassId& imageClass);
  void read(ksm_InStream& in);  // an image given inline, of any class
};

using kim_ByteImagePtr = krt_TmplPtr<class kim_ByteImage>;
using kim_UVByteImagePtr = krt_TmplPtr<class kim_UVByteImage>;
using kim_RGBByteImagePtr = krt_TmplPtr<class kim_RGBByteImage>;
