// A switch picks one of several alternatives for a face: the feature that suits its pose, say.
#pragma once

#include "kernel/basic/object_ref.h"
#include "kernel/runtime/object_impl.h"

class kgp_SpatialGraph;
class kim_Image;

class qcl_Switch : public kbs_ObjectImpl<qcl_Switch, kbs_Object> {
 public:
  bool operator==(const kbs_Object& other) const override;  // any switch
  qcl_Switch& assign(const qcl_Switch& other) {             // the copy of the actual class
    copy(other);
    return *this;
  }

  virtual int32_t numberOfDecisions() const { return -1; }      // -1: not known
  virtual int32_t decide(const kgp_SpatialGraph& graph) const;  // fatal unless overridden
  // By default the decision for the graph alone.
  virtual int32_t decide(const kim_Image& image, const kgp_SpatialGraph& graph) const;
};

// Decides 1 or 0: whether another switch gives `decision`, rounded, or whether the confidence of a
// binary classifier reaches it. A classifier cannot decide without the picture.
class qcl_BinSwitch : public kbs_ObjectImpl<qcl_BinSwitch, qcl_Switch> {
 public:
  kbs_ObjectRef processor;  // a qcl_Switch or a qcl_BinClassifier
  float decision = 0;

  int32_t numberOfDecisions() const override { return 2; }
  int32_t decide(const kgp_SpatialGraph& graph) const override;
  int32_t decide(const kim_Image& image, const kgp_SpatialGraph& graph) const override;
  void fields(kbs_FieldIo& io);
};
