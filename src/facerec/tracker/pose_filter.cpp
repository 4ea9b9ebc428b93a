/*
 * Smooths a face through the few parameters of a pose instead of node by node. `measure` fits the
 * centred reference graph to the landmarks, each parameter passes through its own scalar filter,
 * and `place` rebuilds the landmarks from the reference. `filter` leaves pose, time and confidence
 * in `state_`, from which `predict` continues. A reset only sets a flag there; the scalar filters
 * are restarted by the next `filter` call that measures a usable pose.
 */
#include "facerec/tracker/pose_filter.h"

#include "detector/rotation.h"
#include "facerec/tracker/scalar_filter.h"
#include "facerec/tracker/version_line.h"
#include "graph/graph_pair.h"
#include "kernel/runtime/convert.h"
#include "kernel/runtime/object_class.h"

KBS_ABSTRACT_CLASS(qtr_Filter, kbs_Object);
KBS_CLASS(qtr_RigidFilter, qtr_PoseFilter);
KBS_CLASS(qtr_RigidPlanarFilter, qtr_PoseFilter);

namespace {

// The determinant of a fit between flat graphs is 0 or rounding noise, that of a scaled rotation
// the cube of its scale.
bool spansSpace(const kts_Float3DMat& m) {
  double sumOfSquares = 0;
  for (const double element : {m.m00, m.m01, m.m02, m.m10, m.m11, m.m12, m.m20, m.m21, m.m22})
    sumOfSquares += element * element;
  // For a rotation scaled by s the nine squares add up to 3s², so this is s. With s = 2 the sum is
  // 12, the scale 2 and the determinant 8, far above the limit of 0.08. Mirrored fits have a
  // negative determinant and fail as well.
  const double scale = std::sqrt(sumOfSquares / 3);
  return m.det() > 0.01 * scale * scale * scale;
}

bool allFinite(const auto& values) {
  return std::all_of(values.begin(), values.end(), [](float v) { return std::isfinite(v); });
}

float scaleOf(float logScale) { return float(std::exp(double(logScale))); }

}  // namespace

bool qtr_Filter::operator==(const kbs_Object& other) const {
  return other.isKindOf(qtr_Filter::descriptor());
}

void qtr_smoothGraph(qtr_Filter& filter, float conf, double time, float similarityThreshold,
                     kgp_SpatialGraph& graph) {
  // Written as a negation so that a NaN confidence also counts as lost.
  if (!(conf > 0)) return filter.reset();
  kgp_SpatialGraph filtered;
  filter.filter(conf, time, graph, filtered);
  if (kgp_similarity(filtered, graph) > similarityThreshold)
    graph = filtered;
  else
    filter.reset();
}

void qtr_PoseFilter::setSmoothness(float value) {
  smoothness = value;
  reset();
}

auto qtr_PoseFilter::scalarFilters() const -> ScalarFilters {
  // The entries not set here stay null, which the loops over the parameters take as "not
  // smoothed".
  ScalarFilters filters = {};
  filters[X] = xFilter.asOptional<qtr_ScalarFilter>();
  filters[Y] = yFilter.asOptional<qtr_ScalarFilter>();
  filters[LOG_SCALE] = scaleFilter.asOptional<qtr_ScalarFilter>();
  filters[ROLL] = rollFilter.asOptional<qtr_ScalarFilter>();
  return filters;
}

// With its centre at the origin, the reference turns and scales about that centre, and the fit's
// translation is the position of the face. The copy is made anew on each call, into storage shared
// by `filter` and `predict`.
const kgp_SpatialGraph& qtr_PoseFilter::centredReference() const {
  kgp_SpatialGraph& reference = state_->reference;
  reference.copy(refGraph.as<kgp_Graph>());
  reference.translateAll(kts_Float3DVec() - reference.center(kgp_ALL_NODES));
  return reference;
}

void qtr_PoseFilter::place(const kgp_SpatialGraph& reference, const Pose& pose,
                           kgp_SpatialGraph& out) const {
  out = reference;
  // The pose has no shift in depth, so the centre of the result lies at depth 0.
  out.transform({{pose[X], pose[Y], 0}, matrixOf(pose)}, out, kgp_ALL_NODES);
}

float qtr_PoseFilter::filter(float conf, double time, const kgp_SpatialGraph& in,
                             kgp_SpatialGraph& out) {
  const kgp_SpatialGraph& reference = centredReference();
  const std::optional<Pose> measured = measure(reference, in);
  // This comes before the scalar filters, whose history a NaN or an infinity could spoil.
  if (!measured || !allFinite(*measured)) {
    reset();
    out = in;
    return conf;
  }

  const ScalarFilters filters = scalarFilters();
  // After a reset or a negative time the scalar filters start afresh and predict nothing.
  const bool predictable = !state_->resetPending && state_->time >= 0;
  // `predictable` had to be worked out first, because this clears the flag.
  if (std::exchange(state_->resetPending, false))
    for (qtr_ScalarFilter* scalar : filters)
      if (scalar) scalar->reset();
  // Less confidence means more assumed noise: smoothness 1 at confidence 0.5 gives 2. Without a
  // positive confidence the division is left out.
  const float weight = conf > 0 ? smoothness / conf : smoothness;
  Pose& pose = state_->pose = *measured;
  // The step from 180 to -180 degrees is no movement.
  if (predictable && filters[ROLL]) {
    // In degrees, with 178 predicted and -179 measured, `ahead` is -357, which rounds to -1 turn,
    // and the roll becomes 181. The filtered roll may therefore leave the range of a single turn.
    const float ahead = pose[ROLL] - filters[ROLL]->predict(time);
    pose[ROLL] -= fullTurn() * float(krt_roundToInt32(ahead / fullTurn()));
  }
  for (size_t i = 0; i < pose.size(); ++i)
    if (filters[i]) pose[i] = filters[i]->filter(time, pose[i], weight);
  place(reference, pose, out);
  state_->time = time;
  return state_->conf = conf;
}

float qtr_PoseFilter::predict(double time, kgp_SpatialGraph& out) {
  const kgp_SpatialGraph& reference = centredReference();
  if (state_->resetPending) {
    out = reference;
    return 0;
  }
  const ScalarFilters filters = scalarFilters();
  // Parameters without a filter keep their value from the last filtered frame.
  Pose pose = state_->pose;
  for (size_t i = 0; i < pose.size(); ++i)
    if (filters[i]) pose[i] = filters[i]->predict(time);
  place(reference, pose, out);
  return state_->conf;
}

void qtr_PoseFilter::referenceFields(kbs_FieldIo& io) {
  if (io.reading()) reset();  // The new scalar filters have yet to be started.
  io("ref graph =    ", refGraph);
  io("x filter =     ", xFilter);
  io("y filter =     ", yFilter);
  io("scale filter = ", scaleFilter);
  io("roll filter =  ", rollFilter);
}

auto qtr_RigidFilter::scalarFilters() const -> ScalarFilters {
  ScalarFilters filters = qtr_PoseFilter::scalarFilters();
  filters[TILT] = tiltFilter.asOptional<qtr_ScalarFilter>();
  filters[PAN] = panFilter.asOptional<qtr_ScalarFilter>();
  return filters;
}

auto qtr_RigidFilter::measure(const kgp_SpatialGraph& reference,
                              const kgp_SpatialGraph& graph) const -> std::optional<Pose> {
  // Two points leave the rotation about their line open. Three always lie in a plane, and such
  // flat fits are turned down by spansSpace.
  if (kgp_commonNodeCount(reference, graph) < 3) return {};
  const kts_Float3DAlt fit = kgp_alt3D(reference, graph, kts_RIGID);
  if (!spansSpace(fit.mat)) return {};
  // The exponent is not quite a third; it stays, so that results remain the same.
  const auto logScale = float(std::log(std::pow(double(fit.mat.det()), double(0.333f))));
  // The order of rotations must be the one in matrixOf, or the angles would build another matrix.
  const kts_Float3DVec angles = qde_anglesFromRotation(fit.mat, qde_PAN_FIRST);
  // The values must follow the order of `Parameter`. The fit's shift in depth is dropped.
  return Pose{fit.vec.x, fit.vec.y, logScale, angles.x, angles.y, angles.z};
}

kts_Float3DMat qtr_RigidFilter::matrixOf(const Pose& pose) const {
  kts_Float3DMat matrix =
      qde_rotationFromAngles({pose[TILT], pose[PAN], pose[ROLL]}, qde_PAN_FIRST);
  return matrix *= scaleOf(pose[LOG_SCALE]);
}

void qtr_RigidFilter::fields(kbs_FieldIo& io) {
  qtr_versionOnceRepeated(io, descriptor(), 101);
  referenceFields(io);
  io("pan filter =   ", panFilter);
  io("tilt filter =  ", tiltFilter);
  io("smoothness = ", smoothness);
}

auto qtr_RigidPlanarFilter::measure(const kgp_SpatialGraph& reference,
                                    const kgp_SpatialGraph& graph) const -> std::optional<Pose> {
  const kts_Float2DAlt fit = kgp_alt2D(reference, graph, kts_RIGID);
  // A determinant of 0 gives minus infinity and a negative one NaN; `filter` then treats the frame
  // as having no pose.
  const auto logScale = float(std::log(std::sqrt(double(fit.mat.det()))));
  // The scale is a common factor of both arguments and doesn't change the angle.
  const auto roll = float(std::atan2(double(fit.mat.yx), double(fit.mat.xx)));
  // A fit in the plane can't tell tilt and pan, so they come from the head's matrix, whose own
  // roll is ignored.
  const kts_Float3DVec head = qde_anglesFromRotation(graph.principalMat, qde_PAN_FIRST);
  return Pose{fit.vec.x, fit.vec.y, logScale, head.x, head.y, roll};
}

// Tilt and pan are left out, so the landmarks only turn and scale within the picture.
kts_Float3DMat qtr_RigidPlanarFilter::matrixOf(const Pose& pose) const {
  return kts_Float3DMat().initRotationZ(pose[ROLL]) *= scaleOf(pose[LOG_SCALE]);
}

void qtr_RigidPlanarFilter::place(const kgp_SpatialGraph& reference, const Pose& pose,
                                  kgp_SpatialGraph& out) const {
  qtr_PoseFilter::place(reference, pose, out);
  // This must follow the base method, which overwrites all of `out`. The right factor acts first:
  // the head is tilted and panned, then rolled and scaled with the landmarks.
  out.principalMat =
      matrixOf(pose) * qde_rotationFromAngles({pose[TILT], pose[PAN], 0}, qde_PAN_FIRST);
}

void qtr_RigidPlanarFilter::fields(kbs_FieldIo& io) {
  qtr_version(io, descriptor(), 100);
  referenceFields(io);
  io("smoothness = ", smoothness);
}
