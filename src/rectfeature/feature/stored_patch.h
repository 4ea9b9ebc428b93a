// What cascades, trees and slant detectors know about their patch besides how to score it.
#pragma once

#include "rectfeature/feature/feature.h"
#include "rectfeature/feature/scan_param.h"

// Holds the reference points, size and scan settings of a patch for the classes that score it.
class krf_StoredPatch : public krf_ScanFeature {
 public:
  const kge_Cluster2D& refCluster() const final { return refCluster_; }
  const kbs_IntArr& refIdArr() const final { return refIds_; }
  int32_t patchWidth() const final { return patchWidth_; }
  int32_t patchHeight() const final { return patchHeight_; }
  const krf_ScanParam& scanParam() const final { return scanParam_; }

  using krf_ScanFeature::assign;
  // Goes through the virtual copy, so that a derived class can accept other kinds, as
  // krf_TreeFeature does with a cascade.
  krf_ScanFeature& assign(const krf_ScanFeature& other) final {
    copy(other);
    return *this;
  }

 protected:
  // For the clear of derived classes; size and scan settings stay as they are.
  void clearReferencePoints() {
    refCluster_.clear();
    refIds_.clearArr();
  }

  kge_Cluster2D refCluster_;
  kbs_IntArr refIds_;
  int32_t patchWidth_ = 0;
  int32_t patchHeight_ = 0;
  krf_ScanParam scanParam_;
};
