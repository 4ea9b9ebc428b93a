/*
 * Makes images from a class descriptor, a type code or a stream, and leaves the result in the
 * pointer itself. Type codes for single images and pyramids are turned into a class name and go
 * through create, while stereo codes construct their class directly.
 */
#include "image/image_ptr.h"

#include "image/stereo_image.h"
#include "kernel/basic/object_ref.h"

void kim_ImagePtr::create(const kbs_ClassId& imageClass) {
  // Tested before anything is created, so a class that is not an image never gets as far as an
  // object.
  krt_require(imageClass.isKindOf(kim_Image::descriptor()));
  *this = krt_adopt(&kbs_as<kim_Image>(*imageClass.createObject()));
}

void kim_ImagePtr::createByType(int32_t type) {
  switch (type) {
    case kim_BYTE_IMAGE:
      return create(kbs_classByName("kim_ByteImage"));
    case kim_FLOAT_IMAGE:
      return create(kbs_classByName("kim_FloatImage"));
    case kim_COMPLEX_IMAGE:
      return create(kbs_classByName("kim_ComplexImage"));
    case kim_ABS_PHASE_IMAGE:
      return create(kbs_classByName("kim_AbsPhaseImage"));
    case kim_RGB_BYTE_IMAGE:
      return create(kbs_classByName("kim_RGBByteImage"));
    case kim_SEGM_LC_BYTE_IMAGE:
      return create(kbs_classByName("kim_SegmLCByteImage"));
    case kim_INT_IMAGE:
      return create(kbs_classByName("kim_IntImage"));
    case kim_SHORT_IMAGE:
      return create(kbs_classByName("kim_ShortImage"));
    case kim_PYRAMIDAL_IMAGE:
    // A pyramid is accepted with or without its pixel type: 256 and 256 + 1 = 257 give the same
    // class.
    case kim_PYRAMIDAL_IMAGE + kim_BYTE_IMAGE:
      return create(kbs_classByName("kim_PyramidalImage"));
    case kim_STEREO_IMAGE:
    case kim_STEREO_IMAGE + kim_BYTE_IMAGE:
    case kim_STEREO_IMAGE + kim_RGB_BYTE_IMAGE:
    case kim_STEREO_IMAGE + kim_UV_BYTE_IMAGE:
    case kim_STEREO_IMAGE + kim_SEGM_LC_BYTE_IMAGE:
    // One class serves all the stereo codes, so the code is handed to its constructor to tell them
    // apart, here 512 + 256 + 1 = 769.
    case kim_STEREO_IMAGE + kim_PYRAMIDAL_IMAGE + kim_BYTE_IMAGE:
      *this = krt_new<kim_StereoImage>(type);
      return;
  }
  // Reached by codes without a case, such as the sequences; the cases above all return.
  krt_fatal();
}

void kim_ImagePtr::read(ksm_InStream& in) {
  // Peeking leaves the class id in the stream, where kbs_readObject needs it again.
  krt_require(kbs_ClassId::peek(in).isKindOf(kim_Image::descriptor()));
  // This local reference keeps the object alive until the pointer has taken its own.
  const krt_TmplPtr<kbs_Object> object = kbs_readObject(in);
  *this = krt_TmplPtr<kim_Image>(&kbs_as<kim_Image>(*object));
}
