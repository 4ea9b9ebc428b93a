// A trained classifier that scores a window of a centre-surround bit image.
#pragma once

#include "bitfeature/feature/windows.h"
#include "kernel/runtime/object_impl.h"

class qbf_Feature : public kbs_ObjectImpl<qbf_Feature, kbs_Object> {
 public:
  bool operator==(const kbs_Object& other) const override;  // any other bit feature

  virtual int32_t patchWidth() const = 0;
  virtual int32_t patchHeight() const = 0;
  // How many column words it reads, at most qbf_MAX_COLUMNS. By default the patch width.
  virtual int32_t columnsRead() const { return patchWidth(); }

  // The score of the window whose column words start here.
  virtual float activity(const uint32_t* words) const = 0;
  // The same scores, bit for bit, for many windows at once.
  virtual void activities(const qbf_Windows& windows, float* out) const = 0;
};
