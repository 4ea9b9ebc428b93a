#include "geometry/rbf_map2d.h"

#include "geometry/rbf_map_impl.h"
#include "kernel/runtime/wide.h"

template class kge_RBFMap<kge_RBFMap2D, kts_VectorMap2D, kge_Cluster2D, kts_Float2DAlt>;
KBS_CLASS(kge_RBFMap2D, kts_VectorMap2D);

void kge_RBFMap2D::mapCluster(const kge_Cluster2D& in, kge_Cluster2D& out) const {
  out.setSize(in.size());
  for (int32_t i = 0; i < in.size(); ++i) map(in[i], out[i]);
}

namespace {

constexpr int32_t lanes = 64;

// Adds the kernels of all nodes to a run of pixels. Each pixel adds them up in their order, as the
// map of a single point does; the pixels of the run lie side by side in the vector registers.
KRT_INLINE void addLinearKernels(const kts_Float2DVec* nodes, const float* xCoeffs,
                                 const float* yCoeffs, int32_t count, const float* px, float y,
                                 float* __restrict sumX, float* __restrict sumY) {
  for (int32_t i = 0; i < count; ++i) {
    const float nodeX = nodes[i].x;
    const float dy = y - nodes[i].y;
    const float dySquare = dy * dy;
    const float weightX = xCoeffs[i];
    const float weightY = yCoeffs[i];
    for (int32_t p = 0; p < lanes; ++p) {
      const float dx = px[p] - nodeX;
      const float k = std::sqrt(dx * dx + dySquare);
      sumX[p] += weightX * k;
      sumY[p] += weightY * k;
    }
  }
}

}  // namespace

void kge_RBFMap2D::mapRow(int32_t y, int32_t width, kts_Float2DVec* out) const {
  if (!initialised_) init();
  if (type_ != kge_RBF_LINEAR || isAffine()) return kts_VectorMap2D::mapRow(y, width, out);

  const float rowY = float(y);
  alignas(64) float px[lanes];
  alignas(64) float sumX[lanes];
  alignas(64) float sumY[lanes];
  for (int32_t start = 0; start < width; start += lanes) {
    for (int32_t p = 0; p < lanes; ++p) {
      px[p] = float(start + p);
      const kts_Float2DVec sum = alt_.map({px[p], rowY});
      sumX[p] = sum.x;
      sumY[p] = sum.y;
    }
    krt_wide([&] {
      addLinearKernels(srcCluster_.data(), coeffs_[0].data(), coeffs_[1].data(), srcCluster_.size(),
                       px, rowY, sumX, sumY);
    });
    const int32_t count = std::min(lanes, width - start);
    for (int32_t p = 0; p < count; ++p) out[start + p] = {sumX[p], sumY[p]};
  }
}
