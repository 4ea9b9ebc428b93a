/*
 * Measures how the Gabor phases differ between the points of a small ring around each selected
 * node, less the advance that the kernel's own wave makes over the same step. create sizes the
 * vector, then describeLevel runs once for each level and fills that level's block of all nodes.
 * For each node placeRing sets the points, the jets are taken there, and writeDifferences turns
 * pairs of points into angles. These steps hand over points and jets through the work state, so
 * their order matters.
 */
#include "featurevector/creator/grad_phase_creator.h"

#include <cmath>
#include <numbers>

#include "gabor/phase_math.h"
#include "kernel/runtime/object_class.h"
#include "tensor/float_vec.h"

KBS_CLASS(qfr_GradPhaseFeatureVectorCreator, qfr_JetCreator);

static constexpr double fullTurn = 2 * std::numbers::pi;

float qfr_GradPhaseFeatureVectorCreator::create(const kim_Image& image,
                                                const kgp_SpatialGraph& graph, kts_FloatVec& out) {
  normalise(image, graph, work_->face);
  requireParametricBank();
  // Real rings have a few points. A damaged count must not keep the caller busy for hours.
  krt_require(displacements <= 65536);
  const int32_t nodes = work_->face.frame.cluster2D(qfr_groupMask(filterBit)).size();
  // With 4 levels, 8 directions, 6 ring points and triangles, a block has 8 * 12 = 96 values and a
  // node takes 4 * 96 = 384.
  const int32_t differences = qfr_checkedCount(displacements, triangles ? 2 : 1);
  const int32_t blockSize = qfr_checkedCount(gaborParam.directions, differences);
  out.setSize(qfr_checkedCount(qfr_checkedCount(nodes, gaborParam.levels), blockSize));

  if (out.size() > 0) {
    work_->jetImages.setSize(gaborParam.levels);
    for (int32_t level = 0; level < gaborParam.levels; ++level)
      describeLevel(level, blockSize, out);
  }
  qfr_applyVectorMap(vectorMap, out);
  return 1;
}

// Fills this level's block of every node.
void qfr_GradPhaseFeatureVectorCreator::describeLevel(int32_t level, int32_t blockSize,
                                                      kts_FloatVec& out) {
  // The one-level bank starts at the wave number of this level. With a factor of 0.5, level 2 has
  // a quarter of the maximum.
  const double waveNumber = gaborParam.maximum * std::pow(double(gaborParam.factor), level);
  kgc_GaborParam bank;
  bank.init(1, gaborParam.directions, waveNumber, 1, gaborParam.sigma, gaborParam.precision);
  // The wavelength is a full turn divided by the wave number, so the ring grows as the waves get
  // longer.
  const float ringRadius = float(fullTurn / bank.maximum) * radius;
  kgc_APhSpcCueImg& jetImage = work_->jetImages[level];
  jetImage.setImage(work_->face.image, bank);

  const kgp_SpatialGraph& frame = work_->face.frame;
  int32_t nodesDone = 0;
  for (int32_t i = 0; i < frame.nodeCount(); ++i) {
    const kgp_SpatialNode& node = frame.node(i);
    if (!isSelected(node)) continue;
    placeRing(node, ringRadius);
    jetImage.cues(work_->points, work_->jets);
    // The outer loop runs over the levels, but the vector is ordered by node first. With 4 levels,
    // level 1 of the third selected node starts at block 2 * 4 + 1 = 9.
    float* next = &out[(nodesDone++ * gaborParam.levels + level) * blockSize];
    for (int32_t point = 1; point <= displacements; ++point) {
      // The ring is closed: its first point follows its last. Index 0 is the centre and no part of
      // the ring.
      const int32_t previous = point > 1 ? point - 1 : displacements;
      next = writeDifferences(0, point, isMirrored(node), next);
      if (triangles) next = writeDifferences(previous, point, isMirrored(node), next);
    }
  }
}

void qfr_GradPhaseFeatureVectorCreator::placeRing(const kgp_SpatialNode& node, float ringRadius) {
  const kts_Float2DVec centre(node.position);
  // A mirrored node gets its ring flipped from left to right, so that each point number means the
  // matching place on the other side of the face.
  const double across = isMirrored(node) ? -ringRadius : ringRadius;
  kge_Cluster2D& points = work_->points;
  points.setSize(displacements + 1);
  points[0] = centre;
  for (int32_t i = 0; i < displacements; ++i) {
    const double angle = float(i * fullTurn / displacements);
    points[i + 1] = centre + kts_Float2DVec(float(across * std::cos(angle)),
                                            float(ringRadius * std::sin(angle)));
  }
}

// One angle for each direction, between two of the points. Returns the end of what it wrote.
float* qfr_GradPhaseFeatureVectorCreator::writeDifferences(int32_t from, int32_t to, bool mirrored,
                                                           float* out) const {
  const kgc_APhHomCueArr& jets = work_->jets;
  const int32_t directions = gaborParam.directions;
  const kts_Float2DVec step = work_->points[to] - work_->points[from];
  for (int32_t i = 0; i < directions; ++i) {
    // Mirroring turns direction i into directions - i, and the remainder keeps 0 at 0. With 8
    // directions, output 3 reads kernel 5.
    const int32_t kernel = mirrored ? (directions - i) % directions : i;
    const kts_Float2DVec& wave = jets.bank().kArr[kernel];  // its y points upwards
    const float advance = wave.x * step.x + wave.y * -step.y;
    const int32_t predicted = kgc_phaseFromRadians(advance);
    // This is in raw phase units and may lie outside one turn. The residue is taken after the
    // prediction is subtracted, and gives radians.
    const int32_t measured = jets.row(to)[kernel].phase.value - jets.row(from)[kernel].phase.value;
    out[i] = float(kgc_phaseResidue(uint32_t(measured - predicted)));
  }
  // The other directions were exchanged with their partners. Direction 0 has none, so its mirrored
  // wave shows in the sign alone.
  if (mirrored) out[0] = -out[0];
  return out + directions;
}

void qfr_GradPhaseFeatureVectorCreator::fields(kbs_FieldIo& io) {
  const int32_t version = io.bareVersion(102);
  io("gabor param =            ", gaborParam);
  io("ref graph =              ", refGraph);
  io("filter bit =             ", filterBit);
  io("mirror bit =             ", mirrorBit);
  io("eye distance =           ", eyeDistance);
  io("work width =             ", workWidth);
  if (version >= 102) io("background suppression = ", backgroundSuppression);
  io("hist equalization =      ", histEqualization);
  io("radius =                 ", radius);
  io("displacements =          ", displacements);
  if (version >= 101) io("triangles =              ", triangles);
  io("vector map =             ", vectorMap);
}
