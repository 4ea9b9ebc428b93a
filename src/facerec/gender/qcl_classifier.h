// Judges the gender of the record's face with one binary classifier of attributes.
#pragma once

#include "pipeline/module.h"

class qgc_QclClassifier : public kbs_ObjectImpl<qgc_QclClassifier, kpi_Module> {
 public:
  kbs_ObjectRef binClassifier;  // a qcl_BinClassifier
  int32_t classType = 0;        // the class whose confidence it gives: 2, or else class 1
  bool passColorImage = false;  // when the record has one

  void resolveRefs() override { binClassifier.resolveRefs(); }
  void releaseBuffers() override { binClassifier.releaseBuffers(); }

  void fields(kbs_FieldIo& io);

 protected:
  void inProcess() override;
};
