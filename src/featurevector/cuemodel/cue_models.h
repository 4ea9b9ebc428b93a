// The sites of a three-dimensional face model, in the order in which their features are taken.
#pragma once

#include "featurevector/cuemodel/cue_info.h"
#include "graph/spatial_graph.h"
#include "kernel/basic/object_list.h"

// An index out of range is fatal.
class qfv_CueModel : public kbs_ObjectImpl<qfv_CueModel, kbs_Object> {
 public:
  bool operator==(const kbs_Object& other) const override;  // any other cue model
  qfv_CueModel& assign(const qfv_CueModel& other) {         // as `copy`
    copy(other);
    return *this;
  }

  virtual int32_t size() const = 0;
  // Site i, sharing its maps with the model: they may be large, and they keep prepared tables.
  virtual qfv_CueInfo sharedCueInfo(int32_t i) const = 0;
  // Site i with maps of its own.
  qfv_CueInfo cueInfo(int32_t i) const;
  void cueInfo(int32_t i, qfv_CueInfo& out) const { out.copy(sharedCueInfo(i)); }

  // The length of the jet of one site, and of all jets together.
  int32_t valueCount(int32_t i) const { return sharedCueInfo(i).valueCount(); }
  int32_t totalValueCount() const;
};

class qfv_CueInfoList : public kbs_ObjectImpl<qfv_CueInfoList, qfv_CueModel> {
 public:
  kbs_ObjectList list;  // of qfv_CueInfo

  int32_t size() const override { return list.size(); }
  qfv_CueInfo sharedCueInfo(int32_t i) const override;
  void fields(kbs_FieldIo& io);
};

// Every site of another model, each followed by its mirror image. So files list half a face only.
class qfv_SymCueModel : public kbs_ObjectImpl<qfv_SymCueModel, qfv_CueModel> {
 public:
  kbs_ObjectRef baseModel;  // a qfv_CueModel

  int32_t size() const override;
  qfv_CueInfo sharedCueInfo(int32_t i) const override;
  void fields(kbs_FieldIo& io);
};

// A node with the id -1 at every site.
kgp_SpatialGraph qfv_cueGraph(const qfv_CueModel& model);
