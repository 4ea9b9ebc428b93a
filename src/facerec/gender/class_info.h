// Where both gender modules leave their result.
#pragma once

#include "kernel/basic/value_objs.h"
#include "pipeline/common_dcr.h"

// The confidences of the classes 1 and 2. Those of other classes stay in the record.
inline void qgc_writeClassInfo(kpi_CommonDCR& record, float class1, float class2) {
  auto& classInfo = record.make<kbs_ObjectSet>(kpi_CLASS_INFO);
  classInfo.insert(1).setClone(kbs_FloatObj(class1));
  classInfo.insert(2).setClone(kbs_FloatObj(class2));
}
