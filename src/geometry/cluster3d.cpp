#include "geometry/cluster3d.h"

#include "geometry/cluster2d.h"
#include "geometry/point_cluster_impl.h"

template class kge_PointCluster<kge_Cluster3D, kge_Object3D, kts_Float3DVec, kts_VectorMap3D>;

template <>
struct kbs_ElementForm<kge_Cluster3D> {
  static constexpr bool raw = false;
  static constexpr uint64_t minBytes = 18;  // header, two versions, count
};

kge_Cluster3D::kge_Cluster3D(const kge_Cluster3D& other) : kge_Cluster3D() { *this = other; }

kge_Cluster3D& kge_Cluster3D::operator=(const kge_Cluster3D& other) {
  if (this == &other) return *this;
  setSize(other.size());
  std::copy(other.begin(), other.end(), begin());
  return *this;
}

kbs_Object& kge_Cluster3D::copy(const kbs_Object& other) {
  if (const auto* flat = kbs_maybe<kge_Cluster2D>(&other)) {
    setSize(flat->size());
    for (int32_t i = 0; i < size(); ++i) (*this)[i] = kts_Float3DVec((*flat)[i]);
    return *this;
  }
  return *this = kbs_as<kge_Cluster3D>(other);
}

void kge_Cluster3D::fields(kbs_FieldIo& io) {
  io.label("version nr. of kge_Cluster3D = ");
  io.inlineVersion(100);
  io.lineEnd();
  pointFields(io);
}

void kge_Cluster3D::initGrid(float x0, float y0, float z0, int32_t nx, int32_t ny, int32_t nz,
                             float dx, float dy, float dz) {
  clear();
  if (nx < 1 || ny < 1 || nz < 1) return;
  krt_require(int64_t(nx) * ny <= INT32_MAX && int64_t(nx) * ny * nz <= INT32_MAX);
  setSize(nx * ny * nz);
  kts_Float3DVec* point = data();
  for (int32_t iz = 0; iz < nz; ++iz)
    for (int32_t iy = 0; iy < ny; ++iy)
      for (int32_t ix = 0; ix < nx; ++ix)
        *point++ = {x0 + float(ix) * dx, y0 + float(iy) * dy, z0 + float(iz) * dz};
}

void kge_Cluster3D::initGrid(float x0, float y0, float z0, int32_t nx, int32_t ny, int32_t nz,
                             float step) {
  initGrid(x0, y0, z0, nx, ny, nz, step, step, step);
}

KBS_CLASS(kge_Cluster3D, kge_Object3D);

bool kge_Cluster3DArr::operator==(const kbs_Object& other) const {
  const auto* array = kbs_maybe<kge_Cluster3DArr>(&other);
  return array && kge_clusterArrEqual<kge_Cluster3D>(*this, *array);
}

void kge_Cluster3DArr::fields(kbs_FieldIo& io) { kge_clusterArrFields<kge_Cluster3D>(io, *this); }
KBS_CLASS(kge_Cluster3DArr, kbs_Object);
