// The verdict of a cascade on one patch. Features add to it, so that several of them in a row read
// like one long cascade.
#pragma once

#include "kernel/runtime/object_impl.h"

class qsf_Verdict : public kbs_Object {
 public:
  enum Status : int32_t {
    rejected = -1,
    passed = 0,    // every active stage, without a decision
    accepted = 1,  // before the last stage had to be asked
  };

  float activity = 0;   // the sum over all records that were evaluated
  uint32_t stage = 0;   // the stages passed before the decision
  uint32_t stages = 0;  // the active stages of the features that were asked
  int32_t status = passed;
  float confidence = 0;  // by how much the activity was above the thresholds of the passed stages

  // How a verdict stands before the first feature is asked.
  void reset() {
    activity = confidence = 0;
    stage = stages = 0;
    status = rejected;
  }

 protected:
  void verdictFields(kbs_FieldIo& io);
};

class qcf_Opinion : public kbs_ObjectImpl<qcf_Opinion, qsf_Verdict> {
 public:
  void fields(kbs_FieldIo& io) { verdictFields(io); }
};

class qlf_Opinion : public kbs_ObjectImpl<qlf_Opinion, qsf_Verdict> {
 public:
  int32_t hit = 1;  // the number of hits that the verdict stands for

  // Ranks verdicts: the stages passed, and a fraction that grows with the confidence.
  double score() const;

  void fields(kbs_FieldIo& io);
};
