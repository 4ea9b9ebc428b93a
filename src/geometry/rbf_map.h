// What the radial-basis warps of the plane and of space share. A warp carries each point of one
// cluster onto that of another: an affine fit, and a radial kernel on every source point, whose
// weights make up for what the fit leaves.
#pragma once

#include "geometry/rbf_type.h"
#include "kernel/basic/float_arr.h"
#include "tensor/alt_type.h"
#include "tensor/vector_map.h"

template <class Self, class Interface, class Cluster, class Alt>
class kge_RBFMap : public kbs_ObjectImpl<Self, Interface> {
 public:
  using Point = typename Cluster::Element;

  kge_RBFMap() { alt_.initIdentity(); }
  kge_RBFMap(const kge_RBFMap& other) : kge_RBFMap() { *this = other; }
  kge_RBFMap& operator=(const kge_RBFMap& other);
  bool operator==(const kbs_Object& other) const override;
  void clear() override;
  void fields(kbs_FieldIo& io);

  int32_t type() const { return type_; }
  void setType(int32_t type);
  int32_t altType() const { return altType_; }
  void setAltType(int32_t type);
  float sigma() const { return sigma_; }
  void setSigma(float sigma);  // the kernel's width, where its type takes one
  const Cluster& srcCluster() const { return srcCluster_; }
  const Cluster& dstCluster() const { return dstCluster_; }
  // Without force an equal cluster changes nothing, so the warp needs no new init.
  void setSrcCluster(const Cluster& cluster, bool force);
  void setDstCluster(const Cluster& cluster, bool force);

  // Runs by itself on the first use after a change. Fatal for clusters of different sizes.
  bool init() const;
  const Alt& alt() const;  // the affine part

  using Interface::map;
  void map(const Point& in, Point& out) const override;

 protected:
  static constexpr int32_t axes = int32_t(sizeof(Point) / sizeof(float));

  // So few points leave nothing to the kernels.
  bool isAffine() const { return srcCluster_.size() <= axes || type_ == kge_RBF_IDENTITY; }

  int32_t type_ = kge_RBF_LINEAR;
  int32_t altType_ = kts_LINEAR;
  Cluster srcCluster_;
  Cluster dstCluster_;
  // What init makes of the fields above. The automatic kernels also set sigma.
  mutable float sigma_ = 1.0f;
  mutable bool initialised_ = false;
  mutable Alt alt_;
  mutable kbs_FloatArr localSqDist_;    // widths of the local kernels, one for each source point
  mutable kbs_FloatArr coeffs_[axes];  // weights, one for each source point
};
