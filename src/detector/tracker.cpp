/*
 * Streams tracks and their lists, and defines when trackers count as equal.
 */
#include "detector/tracker.h"

#include "detector/record_list.h"
#include "kernel/runtime/object_class.h"

KBS_ABSTRACT_CLASS(qde_TrackInfo, kbs_Object);
KBS_CLASS(qde_TrackInfoArr, kbs_Object);
KBS_ABSTRACT_CLASS(qde_Tracker, kbs_Object);

void qde_TrackInfo::fields(kbs_FieldIo& io) {
  io.bareVersion(100);
  io("graph = ", graph);
  io("id =    ", id);
  io("conf = ", conf);
}

void qde_TrackInfoArr::fields(kbs_FieldIo& io) { qde_listFields<qde_TrackInfo>(io, *this); }

// Looks at the class alone, so differing settings or tracks in progress don't make two trackers
// unequal here.
bool qde_Tracker::operator==(const kbs_Object& other) const { return other.isKindOf(descriptor()); }
