#include "geometry/cluster2d.h"

#include <cfloat>
#include <cmath>

#include "geometry/cluster3d.h"
#include "geometry/point_cluster_impl.h"

template class kge_PointCluster<kge_Cluster2D, kge_Object2D, kts_Float2DVec, kts_VectorMap2D>;

template <>
struct kbs_ElementForm<kge_Cluster2D> {
  static constexpr bool raw = false;
  static constexpr uint64_t minBytes = 14;  // header, version, count
};

kge_Cluster2D::kge_Cluster2D(const kge_Cluster2D& other) : kge_Cluster2D() { *this = other; }

kge_Cluster2D::kge_Cluster2D(const kge_Cluster3D& other) : kge_Cluster2D() { copy(other); }

kge_Cluster2D& kge_Cluster2D::operator=(const kge_Cluster2D& other) {
  if (this == &other) return *this;
  setSize(other.size());
  std::copy(other.begin(), other.end(), begin());
  return *this;
}

kbs_Object& kge_Cluster2D::copy(const kbs_Object& other) {
  if (const auto* spatial = kbs_maybe<kge_Cluster3D>(&other)) {
    setSize(spatial->size());
    for (int32_t i = 0; i < size(); ++i) (*this)[i] = kts_Float2DVec((*spatial)[i]);
    return *this;
  }
  return *this = kbs_as<kge_Cluster2D>(other);
}

void kge_Cluster2D::fields(kbs_FieldIo& io) {
  if (io.reading()) clear();
  io.inlineVersion(100);
  pointFields(io);
}

void kge_Cluster2D::rotateAroundCenter(float angle, const kts_Float2DVec& center) {
  const kts_Float2DVec c = center;
  const double sine = std::sin(double(angle));
  const double cosine = std::cos(double(angle));
  for (kts_Float2DVec& p : *this) {
    const kts_Float2DVec d = p - c;
    p.x = float(c.x + d.x * cosine - d.y * sine);
    p.y = float(c.y + d.x * sine + d.y * cosine);
  }
}

void kge_Cluster2D::normalize(const kge_Cluster2D& source, const kts_FloatRect& box, float width,
                              float height) {
  const kts_Float2DVec min = box.vecMin;
  const float kx = width / box.width();
  const float ky = height / box.height();
  setSize(source.size());
  for (int32_t i = 0; i < size(); ++i)
    (*this)[i] = {(source[i].x - min.x) * kx, (source[i].y - min.y) * ky};
}

void kge_Cluster2D::denormalize(const kge_Cluster2D& source, const kts_FloatRect& box, float width,
                                float height) {
  const kts_Float2DVec min = box.vecMin;
  const float kx = box.width() / width;
  const float ky = box.height() / height;
  setSize(source.size());
  for (int32_t i = 0; i < size(); ++i)
    (*this)[i] = {min.x + source[i].x * kx, min.y + source[i].y * ky};
}

void kge_Cluster2D::initGrid(float x0, float y0, int32_t columns, int32_t rows, float dx,
                             float dy) {
  krt_require(int64_t(columns) * rows <= INT32_MAX);
  clear();
  if (columns < 1 || rows < 1) return;
  setSize(columns * rows);
  kts_Float2DVec* point = data();
  for (int32_t row = 0; row < rows; ++row)
    for (int32_t column = 0; column < columns; ++column)
      *point++ = {float(column) * dx + x0, float(row) * dy + y0};
}

void kge_Cluster2D::initGrid(int32_t columns, int32_t rows, const kts_FloatRect& box) {
  const auto step = [](float length, int32_t points) {
    return points >= 2 ? length / float(points - 1) : 0.0f;
  };
  initGrid(box.vecMin.x, box.vecMin.y, columns, rows, step(box.width(), columns),
           step(box.height(), rows));
}

void kge_Cluster2D::initGrid(float x0, float y0, int32_t columns, int32_t rows, float step) {
  initGrid(x0, y0, columns, rows, step, step);
}

kts_FloatRect kge_Cluster2D::boundingBox() const {
  if (size() == 0) return {};
  kts_FloatRect box(FLT_MAX, FLT_MAX, -FLT_MAX, -FLT_MAX);
  for (const kts_Float2DVec& p : *this) {
    if (p.x < box.vecMin.x) box.vecMin.x = p.x;
    if (p.y < box.vecMin.y) box.vecMin.y = p.y;
    if (p.x > box.vecMax.x) box.vecMax.x = p.x;
    if (p.y > box.vecMax.y) box.vecMax.y = p.y;
  }
  return box;
}

float kge_Cluster2D::spread() const {
  if (size() < 2) return 0;
  const kts_Float2DVec c = center();
  float sum = 0;
  for (const kts_Float2DVec& p : *this) sum = float(sum + (p - c).sqrNorm());
  return std::sqrt(sum / float(size()));
}

KBS_CLASS(kge_Cluster2D, kge_Object2D);

bool kge_Cluster2DArr::operator==(const kbs_Object& other) const {
  const auto* array = kbs_maybe<kge_Cluster2DArr>(&other);
  return array && kge_clusterArrEqual<kge_Cluster2D>(*this, *array);
}

void kge_Cluster2DArr::fields(kbs_FieldIo& io) { kge_clusterArrFields<kge_Cluster2D>(io, *this); }
KBS_CLASS(kge_Cluster2DArr, kbs_Object);
