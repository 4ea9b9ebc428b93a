// Brings items of a record into a reference frame: fits an affine map from one item, such as the
// landmarks, onto a reference object, then moves pictures, graphs and points through it. The new
// pictures are grey.
#pragma once

#include "kernel/basic/int_arr.h"
#include "kernel/basic/object_fref.h"
#include "pipeline/module.h"
#include "tensor/alt_type.h"
#include "tensor/float3d_alt.h"

class kpi_AltCnv : public kbs_ObjectImpl<kpi_AltCnv, kpi_Module> {
 public:
  kpi_ObjectId srcRefObjId = kpi_MAIN_SPATIAL_GRAPH;  // what is fitted
  kbs_ObjectFRef dstRefObjRef;     // onto this rectangle, graph or cluster; without one nothing is
  kbs_Flags groupBf = 0xFFFFFFFF;  // the nodes of graphs that take part
  kts_AltType altType = kts_RIGID;
  kbs_ObjectRef preAltRef;  // maps before and after the fitted one
  kbs_ObjectRef postAltRef;
  kpi_ObjectId effAltId = kpi_TEMP_ALT;  // receives the whole map
  kbs_IntArr srcObjIds;                  // what is moved, if the record has it
  kbs_IntArr dstObjIds;                  // and where to, one for each
  int32_t width = 128;                   // of the pictures made
  int32_t height = 128;

  void resolveRefs() override;
  void clear() override;

  void fields(kbs_FieldIo& io);

 protected:
  void inProcess() override;

 private:
  void listFields(kbs_FieldIo& io);
  kts_Float2DAlt fit(const kbs_Object& source, const kbs_Object& destination) const;
  void transformItems(const kts_Float3DAlt& map);
};
