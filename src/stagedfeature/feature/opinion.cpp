/*
 * Streams the fields that verdicts share and ranks a grey verdict by a single number.
 */
#include "stagedfeature/feature/opinion.h"

#include "kernel/basic/squash.h"
#include "kernel/runtime/object_class.h"

KBS_CLASS(qcf_Opinion, qsf_Verdict);
KBS_CLASS(qlf_Opinion, qsf_Verdict);

void qsf_Verdict::verdictFields(kbs_FieldIo& io) {
  io.bareVersion(100);
  io("activity =   ", activity);
  io("stage =      ", stage);
  io("stages =     ", stages);
  io("status =     ", status);
  io("confidence = ", confidence);
}

double qlf_Opinion::score() const {
  constexpr float confidenceScale = 0.001f;  // a confidence of 1000 is squashed to 0.46
  // An accepted verdict left its cascade early, so it counts as having passed every active stage:
  // accepted with stage 5 of stages 20, it ranks as 20.
  const uint32_t stagesPassed = status >= accepted ? stages : stage;
  return stagesPassed + 0.5 * kbs_squash(confidenceScale * confidence) + 0.5;
}

void qlf_Opinion::fields(kbs_FieldIo& io) {
  verdictFields(io);
  io("hit = ", hit);
}
