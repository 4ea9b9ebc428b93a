// Cues, templates and relators for the tests.
#pragma once

#include <algorithm>
#include <random>
#include <string>
#include <vector>

#include "cue/compact/compact_cue.h"
#include "cue/float_cue.h"
#include "cue/quantised/quantised_cue.h"
#include "cue/quantised/quantised_relator.h"
#include "kernel/basic/object_set.h"
#include "kernel/basic/string.h"
#include "kernel/basic/value_objs.h"
#include "kernel/runtime/mem_out_stream.h"
#include "support/templates.h"

// Takes the values as they are, without normalising them; centre and factor keep their defaults.
inline kvc_FloatCue floatCue(const std::vector<float>& values, int32_t format = 0) {
  kvc_FloatCue cue;
  cue.format = format;
  cue.vec.setSize(int32_t(values.size()));
  std::copy(values.begin(), values.end(), cue.vec.begin());
  return cue;
}

// Goes through a float cue, so the format passes on, and stores the vector with the given number
// of bits.
inline kvc_CompactCue compactCue(const std::vector<float>& values, int32_t bits,
                                 int32_t format = 0) {
  kvc_CompactCue cue;
  cue.set(floatCue(values, format), bits);
  return cue;
}

inline float relateMem(const kvc_Relator& relator, const Template& a, const Template& b) {
  return relator.relateMem(a.data(), int32_t(a.size()), b.data(), int32_t(b.size()));
}

// Reads the 32 random bits as a signed number and divides by 2^31, which gives values from -1 to
// 1: 0x80000000 becomes -1, 0x40000000 becomes 0.5.
inline std::vector<float> randomValues(std::mt19937& random, size_t count) {
  std::vector<float> values(count);
  for (float& value : values) value = float(int32_t(random())) * 0x1p-31f;
  return values;
}

// Four-bit codes in words, eight in each.
inline qqc_Cue quantisedCue(const std::vector<uint32_t>& words, int32_t format = 7) {
  qqc_Cue cue;
  cue.bits = 4;
  cue.packSize = 8;
  // The size counts codes, not words: two words make 16. It has to be set before the copy, which
  // writes straight into data.
  cue.setSize(int32_t(words.size()) * 8);
  std::copy(words.begin(), words.end(), cue.data.begin());
  cue.format = format;
  return cue;
}

// The text form of a quantised relator. Most settings are strings that go into the text unchanged,
// so a test can replace a single one by name and leave the rest at the defaults.
struct RelatorText {
  std::vector<float> weights;
  int32_t bits = 4;
  std::string thresholds = "kbs_FloatArr size = 0 (  )";
  std::string unbiasExp = "1";
  std::string groupFraction = "0";
  std::string simFactor = "1";
  std::string simDelta = "0";
  std::string logisticMap = "false";
  std::string imageStampFactor = "1";
  std::string cueFormatId = "-1";

  std::string str() const {
    kbs_ObjectSet data;
    kbs_FloatArr array(int32_t(weights.size()));
    std::copy(weights.begin(), weights.end(), array.begin());
    // Slot 0 holds the weights, slot 1 the bits of a code.
    data.set(0, array);
    data.set(1, kbs_IntObj(bits));
    ksm_MemOutStream out(ksm_TEXT);
    kbs_ObjectRef(data).write(out);
    return "qqc_Relator 1.02\ndata = " +
           std::string(reinterpret_cast<const char*>(out.data()), size_t(out.size())) +
           "\ntrm thr arr = " + thresholds + "\nunbias exp = " + unbiasExp +
           "\ngroup fraction = " + groupFraction +
           "\napply internal delta = false\nsim factor = " + simFactor +
           "\nsim delta = " + simDelta + "\nlogistic map = " + logisticMap +
           "\nimage stamp factor = " + imageStampFactor +
           "\nimage stamp thr = 0.98\ncue format id = " + cueFormatId + "\n";
  }
  void readInto(qqc_Relator& relator) const { relator.readFromString(str().c_str()); }
};
