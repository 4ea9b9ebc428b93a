// Computes a template from the grey picture at the landmarks and puts it into the record, together
// with the picture's id.
#pragma once

#include "pipeline/module.h"

class kvc_Cue;
class kvc_CueImage;
class kvc_IdCue;

class kpi_VisualCueCnv : public kbs_ObjectImpl<kpi_VisualCueCnv, kpi_Module> {
 public:
  kpi_VisualCueCnv();
  kpi_VisualCueCnv(const kpi_VisualCueCnv& other) : kpi_VisualCueCnv() { *this = other; }
  kpi_VisualCueCnv& operator=(const kpi_VisualCueCnv& other);
  ~kpi_VisualCueCnv() override;

  kbs_ObjectRef trafoRef;   // the kvc_Trafo that makes an image of cues
  kbs_ObjectRef outCueRef;  // when given, the kind of cue that the template holds, and the last one

  void fields(kbs_FieldIo& io);

 protected:
  void inProcess() override;

 private:
  // Kept from one picture to the next.
  krt_TmplPtr<kvc_CueImage> cueImage_;
  krt_TmplPtr<kvc_Cue> cue_;
  krt_TmplPtr<kvc_IdCue> idCue_;
};
