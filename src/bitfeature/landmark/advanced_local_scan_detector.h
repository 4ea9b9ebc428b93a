// Searches its scan nodes on several levels, each with bit parameters and features of its own:
// `bitParam` may be a collection, and `featureArr` one of collections. It can work on a reduced
// image and set outliers aside. Reading drops the scan nodes that are named "-".
#pragma once

#include "bitfeature/landmark/local_scan_info.h"
#include "bitfeature/landmark/local_scanner.h"
#include "bitfeature/landmark/scan_node_detector.h"

class kbs_ObjectCollection;

class qbf_AdvancedLocalScanDetector
    : public kbs_ObjectImpl<qbf_AdvancedLocalScanDetector, qbf_ScanNodeDetector> {
 public:
  int32_t scaleExp = 0;  // the patch size counts samples of the image reduced by 2^scaleExp
  bool interpolatedWarping = true;
  float warpScaleThreshold = 2.0f;  // the sampling distance of kim_warp
  float outlierDistance = -1.0f;    // in pixels of the work image; 0 or less: no test
  // Each level filters the windows that the one before has left; this needs scaleExp 0. Otherwise
  // the best window of any level wins.
  bool sequentialFilter = false;
  // Nodes that were not found stay where they were expected. Otherwise they have no say, unless
  // they belong to the better half.
  bool resetUndetectedPositions = false;
  bool keepInputNodes = false;    // those that the reference graph lacks
  bool weightedPosition = false;  // the filter takes the mean of the windows that are left

  // A start graph that gives no sensible work image comes back as it is, with confidence 0.
  float locate(const kim_ByteImage& image, const kgp_SpatialGraph& in,
               kgp_SpatialGraph& out) override;

  void fields(kbs_FieldIo& io);

 private:
  void readUncountedNodes(kbs_FieldIo& io);
  void dropUnusedNodes();

  void prepareLevels();
  void findNodes(const kim_ByteImage& image);
  bool enterSearchRect(int32_t node);
  void scanNodes();
  void scanNodesSequential();
  void filterCandidates(int32_t level, int32_t node);

  struct Level {
    const qbf_BitParam* bitParam;
    std::vector<const qbf_Feature*> features;
  };
  struct Work {
    std::vector<Level> levels;  // point into the model, for one `locate`
    qbf_LocalScanner scanner;
    std::vector<qbf_LocalScanInfo> scanInfos;
  };
  kbs_Scratch<Work> work_;
};

// The collections of features, one for each level, that a detector's `featureArr` holds.
std::vector<const kbs_ObjectCollection*> qbf_featureLevels(const kbs_ObjectRef& featureArr);
