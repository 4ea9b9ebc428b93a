// Makes the quantised template of a face, a bare qqc_Cue. It can also keep a pre-template instead,
// a small picture of the face with its landmarks, and make the template from that later.
#pragma once

#include "pipeline/run_module.h"

class kgp_SpatialGraph;
class qqc_Cue;

// Model files store the numbers. An unknown number acts as qqc_PRE_CUE_OFF.
enum qqc_PreCueMode : int32_t {
  qqc_PRE_CUE_OFF = 0,      // a template, from the pre-template only when there is no picture
  qqc_PRE_CUE_OUT = 1,      // a pre-template in place of the template
  qqc_PRE_CUE_IN = 2,       // a template from the pre-template
  qqc_PRE_CUE_RESTORE = 3,  // unpacks the pre-template into a picture and landmarks
};

class qqc_Converter : public kbs_ObjectImpl<qqc_Converter, kpi_Module> {
 public:
  kbs_ObjectRef lmRef;                    // optional: a module that runs first, mostly a landmarker
  kbs_ObjectRef featureVectorCreatorRef;  // a qfr_FeatureVectorCreator
  kbs_ObjectRef qtzRef;                   // a qqc_Quantizer
  int32_t cueFormatId = 0;
  kbs_ObjectRef normRelatorRef;  // optional: the qqc_Relator by which the template gets norm 1
  bool setConfidence = false;    // the creator's confidence becomes an item of the record
  qqc_PreCueMode preCueMode = qqc_PRE_CUE_OFF;
  kbs_ObjectRef preCueCreator;  // a kvc_PreCueCreator, for qqc_PRE_CUE_OUT

  // "get template id" returns the address of the format id. "set pretemplate mode" takes the text
  // "off", "out", "in" or "restore", in either case; "out" provides a creator when there is none.
  bool canExecute(const krt_String& command) const override;
  std::intptr_t execute(const krt_String& command, const void* argument) override;

  void forgetFaces() override { kpi_forgetFaces(lmRef.object.get()); }
  void fields(kbs_FieldIo& io);

 protected:
  void inProcess() override;

 private:
  void setPreCueMode(const char* word);

  // Each `face` is a record with the picture and the landmarks; it may share this module's items.
  bool startsFromPreCue() const;
  kpi_CommonDCR faceFromPreCue() const;
  void restore(const kpi_CommonDCR& face);
  void makePreCue(const kpi_CommonDCR& face);
  void makeTemplate(const kpi_CommonDCR& face);
  float inverseNorm(const qqc_Cue& cue) const;
};

// The built-in model of a face in space, with 68 nodes. Its eyes lie 2 apart.
kgp_SpatialGraph qqc_masterGraph();
