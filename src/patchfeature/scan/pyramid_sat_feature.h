// The classifier for one roll of a family of head poses: a cheap pre feature on a coarse grid, then
// a main feature for each pose where that has fired. Angles are degrees.
#pragma once

#include <vector>

#include "kernel/basic/object_list.h"
#include "kernel/basic/scratch.h"
#include "patchfeature/scan/block_scan.h"

class qpf_PyramidSatFeature : public kbs_ObjectImpl<qpf_PyramidSatFeature, qpf_Feature> {
 public:
  int32_t preScanStride = 1;  // no pre scan below 2
  float preScanActivity = 0;  // which the pre feature must exceed
  kbs_ObjectRef preFeature;   // one feature
  kbs_ObjectRef mainFeature;  // one feature, or a collection
  // One entry for each main feature: its tilt, pan and roll, its landmarks in the patch, and the
  // factor of its activity. The roll is a multiple of 45 and only matters for mirroring.
  kts_Float3DVecArr mainPoseList;
  kbs_ObjectList mainGraphList;
  kbs_FloatArr mainWeightArr;

  // Makes the fields above ready for scanning; reading does it too. Weights of another number than
  // the main features all become 1; poses or graphs of another number are fatal.
  void prepare();

  int32_t patchWidth() const override;
  int32_t patchHeight() const override;
  bool hasRollSteps() const override;
  void mirrorLeftRight() override;

  // Appends the hits of the scanner's current scale to `out`, and replaces `best` by any window
  // that is stronger.
  void scan(const qpf_SatScanner& scanner, float contrastThreshold, qde_DetInfoArr& out,
            qde_DetInfo& best);
  // Turns the features that scan, clockwise for a positive count, and sets the roll of their hits.
  void rotate(int32_t quarterTurns, float roll);
  // Appends clones of the graphs. From then on the gdx of a hit is its graph's place in that list.
  void collectGraphs(kbs_ObjectList& graphs);
  void compactFeatures();

  void fields(kbs_FieldIo& io);

 private:
  void requireWindowFeatures() const;
  void keepPlainGraphs();

  struct Work {
    std::vector<qpf_ScanChannel> channels;
    qpf_BlockScan blockScan;
  };

  // The features that scan. `prepare` shares them with the fields; a copy has clones of its own, so
  // turning it leaves its patch size as it was.
  kbs_ObjectRef scanningPre_;
  kbs_ObjectArr scanningMains_;
  float roll_ = 0;
  kbs_IntArr graphPositions_;
  kbs_Scratch<Work> work_;
};
