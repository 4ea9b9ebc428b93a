// A record's picture and its colours, which a record keeps apart.
#pragma once

#include "image/image.h"
#include "pipeline/common_dcr.h"

class kim_UVByteImage;

// The colours of the main picture, or null. Those of another size belong to a picture that a module
// has put aside, and are left for its return.
kim_UVByteImage* kpi_recordColours(kbs_ObjectSet& items);

// For a module that has written another picture into this image: if it is the main one, colours
// that would be taken for its own are dropped.
void kpi_dropOldColours(kpi_CommonDCR& record, const kim_Image& written);

// For items that travel without the others: drops the colours unless a grey picture of their size
// is among them. Under another id it may be the photograph, which a module can bring back.
void kpi_dropStrayColours(kbs_ObjectSet& items);

// What a detector or classifier looks at: the grey image among a record's items; fatal when there
// is none. When colour is allowed and it has colours, a kim_SegmLCByteImage that shares both.
krt_TmplPtr<kim_Image> kpi_recordImage(kbs_ObjectSet& items, bool allowColor);
