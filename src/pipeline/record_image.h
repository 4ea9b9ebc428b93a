// The picture that a detector or classifier looks at.
#pragma once

#include "image/image.h"
#include "kernel/basic/object_set.h"

// The grey image among a record's items; fatal when there is none. When colour is allowed and the
// items hold a chroma image, a kim_SegmLCByteImage that shares both.
krt_TmplPtr<kim_Image> kpi_recordImage(kbs_ObjectSet& items, bool allowColor);
