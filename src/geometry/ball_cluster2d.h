// Points with a radius each.
#pragma once

#include "geometry/cluster2d.h"
#include "tensor/float_vec.h"

// radii_ must have as many entries as there are points, in the same order. Any override that
// changes the number or order of the points has to keep this up.
class kge_BallCluster2D : public kbs_ObjectImpl<kge_BallCluster2D, kge_Cluster2D> {
 public:
  // Has to be spelled out, as the declared copy constructor suppresses the implicit one.
  kge_BallCluster2D() = default;
  kge_BallCluster2D(const kge_BallCluster2D& other);
  // A plain cluster brings no radii: those of this one stay.
  kge_BallCluster2D& operator=(const kge_Cluster2D& other) override;
  // Declared so that the compiler does not generate a memberwise one that bypasses the overload
  // above.
  kge_BallCluster2D& operator=(const kge_BallCluster2D& other);
  kbs_Object& copy(const kbs_Object& other) override;
  void fields(kbs_FieldIo& io);
  void clear() override;

  // Read-only, so that callers cannot change the number of radii; radius(i) alters a single one.
  const kts_FloatVec& radii() const { return radii_; }
  float& radius(int32_t i) { return radii_[i]; }

  void setSize(int32_t size) override;
  void append(const kts_Float2DVec& point) override;
  void append(const kge_Cluster2D& other) override;
  void setPoint(int32_t i, const kge_Cluster2D& source, int32_t j) override;

  using kge_Cluster2D::paint;
  // Would hide the other paint overloads of the base class but for the using declaration.
  void paint(const kgr_Graphics& target, int32_t x, int32_t y) const override;
  void scaleAroundCenter(float scale, const kts_Float2DVec& center) override;
  // Scales around the cluster's own center().
  virtual void scaleAroundCenter(float scale);
  void normalize(const kge_Cluster2D& source, const kts_FloatRect& box, float width,
                 float height) override;
  void denormalize(const kge_Cluster2D& source, const kts_FloatRect& box, float width,
                   float height) override;
  void transform(const kts_VectorMap2D& map) override;

 private:
  void scaleRadii(float scale);

  kts_FloatVec radii_;  // one for each point
};
