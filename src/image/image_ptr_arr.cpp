/*
 * Looks the class up by name on the first call and keeps the reference for later ones.
 */
#include "image/image_ptr_arr.h"

const kbs_ClassId& kim_ImgPtrArr::classId() const {
  static const kbs_ClassId& registered = kbs_classByName("kim_ImgPtrArr");
  return registered;
}
