// Judges of an attribute of a face, such as gender or glasses, in a picture with landmarks.
// A classifier may keep work buffers, so one object serves one call at a time.
#pragma once

#include "kernel/runtime/object_impl.h"

class kbs_FloatArr;
class kgp_SpatialGraph;
class kim_Image;

// Judges an attribute that a face has or lacks.
class qcl_BinClassifier : public kbs_ObjectImpl<qcl_BinClassifier, kbs_Object> {
 public:
  bool operator==(const kbs_Object& other) const override;     // any binary classifier
  qcl_BinClassifier& assign(const qcl_BinClassifier& other) {  // the copy of the actual class
    copy(other);
    return *this;
  }

  virtual const char* classTag() const = 0;  // the name of the attribute
  // Whether the landmarks suffice for `classify`, which may be fatal for others; true by default.
  virtual bool canClassify(const kgp_SpatialGraph&) const { return true; }
  // The confidence that the face has it.
  virtual float classify(const kim_Image& image, const kgp_SpatialGraph& graph) const = 0;
};

// Judges an attribute with several classes, of which one wins.
class qcl_MultiClassifier : public kbs_ObjectImpl<qcl_MultiClassifier, kbs_Object> {
 public:
  bool operator==(const kbs_Object& other) const override;  // any multi-class classifier
  qcl_MultiClassifier& assign(const qcl_MultiClassifier& other) {
    copy(other);
    return *this;
  }

  virtual int32_t numberOfClasses() const = 0;
  virtual const char* classTag(int32_t index) const = 0;  // 0 <= index < numberOfClasses()
  // Whether the landmarks suffice for `classify`, which may be fatal for others; true by default.
  virtual bool canClassify(const kgp_SpatialGraph&) const { return true; }
  // Gives a score for each class and returns the confidence. Both pointers may be null. A
  // classifier that has no class value, such as an age, leaves that float as it is.
  virtual float classify(const kim_Image& image, const kgp_SpatialGraph& graph,
                         kbs_FloatArr& scores, int32_t* classIndex, float* classValue) const = 0;
};
