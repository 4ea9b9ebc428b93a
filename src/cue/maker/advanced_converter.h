// Makes a template from the vector that a feature vector creator takes from the face: mapped, cut,
// normalised and, as a rule, quantised into a kvc_CompactCue.
#pragma once

#include "cue/maker/template_maker.h"

class kts_FloatVec;
class kvc_FloatCue;

class qfr_AdvancedConverter : public kbs_ObjectImpl<qfr_AdvancedConverter, qfr_TemplateMaker> {
 public:
  kbs_ObjectRef lmRef;                 // optional: a module that runs first, mostly a landmarker
  kbs_ObjectRef featureVectorCreator;  // a qfr_FeatureVectorCreator
  kbs_ObjectRef cueMapperRef;          // optional (cue_mapper.h)
  int32_t outDim = -1;                 // leading elements that are kept; negative: all
  int32_t cueBits = 8;                 // of each element: 2 to 16, or 32 for a kvc_FloatCue
  int32_t cueFormatId = 0;
  float fermiCenter = -1;      // -1: that of the mapper, or else 0
  float fermiFactor = -1;      // -1: that of the mapper, or else 4
  bool setConfidence = false;  // the creator's confidence becomes that of the record
  bool normalizeVec = true;
  // Stores a kvc_ObjectCue with a set: 0 the vector, 1 the length that it had before normalising.
  bool createObjectCue = false;
  bool createConfCue = false;  // there is no such cue; setting it is fatal

  int32_t templateId() const override { return cueFormatId; }

  void forgetFaces() override { kpi_forgetFaces(lmRef.object.get()); }
  void fields(kbs_FieldIo& io);

 protected:
  void inProcess() override;

 private:
  void mapAndCalibrate(kvc_FloatCue& cue) const;
  krt_TmplPtr<kvc_Cue> objectCue(const kts_FloatVec& vec, float length) const;
};
