// Modules that judge an attribute of the record's face. A face that lacks the landmarks for this
// loses its approval and gets no result; otherwise the approved bit stays as it is.
#pragma once

#include "graph/spatial_graph.h"
#include "image/image.h"
#include "kernel/basic/object_ref.h"
#include "kernel/basic/scratch.h"
#include "pipeline/module.h"

struct qcl_Face {
  krt_TmplPtr<kim_Image> image;
  krt_TmplPtr<kgp_SpatialGraph> graph;
};

// The record's own picture and landmarks, shared; when one of them is missing, those of its
// pre-cue. Fatal without either. The picture is a colour one if the caller asks for it and there is
// one.
qcl_Face qcl_getImageAndGraph(const kpi_CommonDCR& record, bool passColorImage);

// Writes the confidence of a qcl_BinClassifier into the record.
//
// Command "get class tag": the argument is null or points to the index 0; gives a const char*.
class qcl_BinClassifierModule : public kbs_ObjectImpl<qcl_BinClassifierModule, kpi_Module> {
 public:
  kbs_ObjectRef classifier;
  bool passColorImage = false;

  bool canExecute(const krt_String& command) const override;
  std::intptr_t execute(const krt_String& command, const void* argument) override;
  void resolveRefs() override { classifier.resolveRefs(); }
  void releaseBuffers() override { classifier.releaseBuffers(); }
  void fields(kbs_FieldIo& io);

 protected:
  void inProcess() override;
};

// Writes what a qcl_MultiClassifier says into the record: the confidence, kpi_CLASS_INFO,
// kpi_CLASS_TYPE and, where there is one, kpi_CLASS_VALUE.
//
// A number is returned as a pointer into the module, and the next command may overwrite it. Without
// a classifier that pointer is null. The commands:
//   "get number of classes"  gives a const int32_t*
//   "get class tag"          takes a pointer to a class index, gives a const char*
//   "get class type"         takes the same, gives a const int32_t*
class qcl_MultiClassifierModule : public kbs_ObjectImpl<qcl_MultiClassifierModule, kpi_Module> {
 public:
  kbs_ObjectRef classifier;
  // A kbs_IntAssoc from class tags to class types. Other classes get 0x8000 + their index.
  kbs_ObjectRef classTypeAssoc;
  bool passColorImage = false;
  int32_t classValueDcrId = -1;  // unless negative, a second item that takes the class value

  bool canExecute(const krt_String& command) const override;
  std::intptr_t execute(const krt_String& command, const void* argument) override;
  void resolveRefs() override { classifier.resolveRefs(); }
  void releaseBuffers() override { classifier.releaseBuffers(); }
  void fields(kbs_FieldIo& io);

 protected:
  void inProcess() override;

 private:
  const char* classTag(int32_t index) const;
  int32_t classType(int32_t index) const;
  std::intptr_t answer(int32_t number);
  void storeClassValue(float value);

  kbs_Scratch<int32_t> answer_;
};
