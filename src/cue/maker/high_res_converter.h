// Makes a template of the fine texture of a face. Each patch around a node gives a vector: a band
// of its magnitude spectrum, weighted by the frequency. The template is a qfr_SivCue of these
// vectors, in which those patches weigh most that tell faces apart best.
#pragma once

#include "cue/maker/face_frame.h"
#include "cue/maker/template_maker.h"
#include "featurevector/creator/patch_spectrum.h"
#include "tensor/float_vec_arr.h"

class qfh_Converter : public kbs_ObjectImpl<qfh_Converter, kpi_Module> {
 public:
  kbs_ObjectRef lmRef;  // optional: a module that runs first, mostly a landmarker
  qfh_FaceGate gate;
  // The patch width is a power of two from 8 on.
  qfh_PatchFrame frame = {.refGraph = {}, .patchBit = 0, .warpImage = true};

  // Each is empty, one kbs_FloatObj for all patches, or a kbs_FloatArr with a value per patch.
  kbs_ObjectRef fMin;        // lower limit of the band, in radians per pixel; empty: 0
  kbs_ObjectRef fMax;        // upper limit, exclusive; empty: 2 pi
  kbs_ObjectRef errorRates;  // the equal error rate of the patch alone; empty: all weigh the same
  kbs_ObjectRef thresholds;  // only carried into the cue; empty: 0

  int32_t cueVectors = -1;  // how many patches are used, lowest error rate first; -1: all

  // What happens to the vector of a patch, in this order.
  bool zeroAvg = false;
  bool normalize = true;  // before the maps and at the end; otherwise only the mean length is 1
  kbs_ObjectRef uniMap;   // optional: a kts_VectorMap for all patches
  kbs_ObjectRef vectorMapArr;  // optional: a kbs_ObjectArr with one for each
  int32_t subDim = -1;         // leading elements that are kept; -1: all
  int32_t cueBits = 0;         // per element: 1 for a qfh_BitCue, 2 to 16, or 32 for floats

  int32_t cueFormatId = 0;
  float fermiCenter = 0.5f;
  float fermiFactor = 4;
  bool createBitVecArrCue = false;  // packs vectors of 1 bit into a cue that has a memory form
  kbs_ObjectRef regionAnalyzer;     // there is no such class; running with one is fatal

  void forgetFaces() override { kpi_forgetFaces(lmRef.object.get()); }
  void fields(kbs_FieldIo& io);

 protected:
  void inProcess() override;

 private:
  // A patch is identified by its index among the patch nodes.
  kbs_IntArr bestPatches(int32_t count) const;
  void takeBand(const kim_FloatImage& spectrum, int32_t patch, kts_FloatVec& vec) const;
  void mapVector(int32_t patch, kts_FloatVec& vec) const;
  kbs_FloatArr weights(const kbs_IntArr& patches) const;
  krt_TmplPtr<kvc_Cue> makeCue(const kbs_IntArr& patches, const kts_FloatVecArr& vectors) const;

  struct Work {
    qfr_NormalisedFace face;
    qfr_PatchSpectrum spectrum;
    kts_FloatVecArr vectors;
  };
  kbs_Scratch<Work> work_;
};
