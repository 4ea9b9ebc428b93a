// Makes a kvc_FloatCue of the grey levels around the nodes of a graph. Each patch gives a vector of
// mean 0 and length 1; they are joined and scaled to length 1 together.
#pragma once

#include "cue/maker/face_frame.h"
#include "kernel/basic/scratch.h"
#include "pipeline/run_module.h"
#include "tensor/float_vec.h"

class qfh_AdvancedConverter : public kbs_ObjectImpl<qfh_AdvancedConverter, kpi_Module> {
 public:
  kbs_ObjectRef lmRef;  // optional: a module that runs first, mostly a landmarker
  qfh_PatchFrame frame;
  kbs_ObjectRef localVecMap;   // optional: a kts_VectorMap for the vector of each patch
  kbs_ObjectRef globalVecMap;  // optional: one for the joined vector

  void forgetFaces() override { kpi_forgetFaces(lmRef.object.get()); }
  void fields(kbs_FieldIo& io);

 protected:
  void inProcess() override;

 private:
  const kts_FloatVec& patchVector(const kts_Float2DVec& center);

  struct Work {
    qfr_NormalisedFace face;
    kim_ByteImage patch;
    kts_FloatVec patchVector;
    kts_FloatVec joined;
  };
  kbs_Scratch<Work> work_;
};
