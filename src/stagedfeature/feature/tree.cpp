/*
 * Evaluates decision trees by passing one opinion down a single path. Each branch adds the
 * activity of its `eval` to the running sum, compares the sum with its threshold and hands over to
 * `pos` or `neg`, until a feature is missing or is no branch. Rotation and mirroring reach all
 * children, as any path may be taken later.
 */
#include "stagedfeature/feature/tree.h"

#include "kernel/runtime/object_class.h"

KBS_CLASS(qlf_Branch, qlf_Feature);
KBS_CLASS(qlf_Tree, qlf_Feature);

template <class Action>
static void forEachChild(const qlf_Branch& branch, const Action& action) {
  for (const kbs_ObjectRef* child : {&branch.eval, &branch.pos, &branch.neg})
    if (*child) action(child->as<qlf_Feature>());
}

qsf_Footprint qlf_Branch::footprint() const {
  qsf_Footprint largest;
  forEachChild(*this, [&](const qlf_Feature& child) { largest.include(child.footprint()); });
  return largest;
}

int32_t qlf_Branch::evaluate(const qlf_Patch& patch, qlf_Opinion& opinion) const {
  if (!eval) return opinion.status;
  // The sum includes what earlier nodes added: 0.2 from above and 0.4 from here make 0.6, which
  // takes `pos` at a threshold of 0.5.
  opinion.activity += eval.as<qlf_Feature>().activity(patch);
  opinion.confidence = opinion.activity;
  const bool below = thr > opinion.activity;  // NaN takes the positive side.
  // Set before the child runs, since it is the final verdict when there is no child on that side.
  opinion.status = below ? qsf_Verdict::rejected : qsf_Verdict::passed;
  const kbs_ObjectRef& next = below ? neg : pos;
  return next ? next.as<qlf_Feature>().evaluate(patch, opinion) : opinion.status;
}

// Runs the whole evaluation and drops the verdict, so a branch used as another's `eval`
// contributes the sum along its path.
float qlf_Branch::activity(const qlf_Patch& patch) const {
  qlf_Opinion opinion;
  evaluate(patch, opinion);
  return opinion.activity;
}

void qlf_Branch::rotate(float degrees) {
  forEachChild(*this, [=](qlf_Feature& child) { child.rotate(degrees); });
}

void qlf_Branch::mirror(float axis) {
  forEachChild(*this, [=](qlf_Feature& child) { child.mirror(axis); });
}

void qlf_Branch::fields(kbs_FieldIo& io) {
  io.bareVersion(100);
  io("eval = ", eval);
  io("thr =  ", thr);
  io("pos =  ", pos);
  io("neg =  ", neg);
}

qsf_Footprint qlf_Tree::footprint() const {
  return root ? root.as<qlf_Feature>().footprint() : qsf_Footprint();
}

int32_t qlf_Tree::evaluate(const qlf_Patch& patch, qlf_Opinion& opinion) const {
  // Without a root only the return value says `passed`; the opinion is not touched.
  return root ? root.as<qlf_Feature>().evaluate(patch, opinion) : qsf_Verdict::passed;
}

int32_t qlf_Tree::evaluate(const qlf_Patch& patch) const {
  qlf_Opinion opinion;
  opinion.reset();
  return evaluate(patch, opinion);
}

float qlf_Tree::activity(const qlf_Patch& patch) const {
  qlf_Opinion opinion;
  opinion.reset();
  evaluate(patch, opinion);
  return opinion.activity;
}

void qlf_Tree::rotate(float degrees) {
  if (!root) return;
  root.as<qlf_Feature>().rotate(degrees);
  // The tree's pose is stored apart from those of its features, so it has to be turned along with
  // them.
  poseSpecs.rotateRoll(degrees);
}

void qlf_Tree::mirror(float axis) {
  if (!root) return;
  root.as<qlf_Feature>().mirror(axis);
  poseSpecs.mirror(axis);
}

void qlf_Tree::fields(kbs_FieldIo& io) {
  io.bareVersion(100);
  io("root =  ", root);
  io("specs = ", poseSpecs);
}
