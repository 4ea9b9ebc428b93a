// Finds faces with a chain of bit features. At each scale the first feature sees every window, and
// each further one only those that are left, on a bit image of its own radii. Overlapping windows
// are thinned out within a scale and then across scales. When no window is left at all, the result
// is the best guess among those that were lost, with a score of 0 or less. A picture that is too
// small for the first scale gives the window (0, 0, 0) with the score -1.
#pragma once

#include "bitfeature/scan/pyramid_scanner.h"
#include "bitfeature/scan/scan_settings.h"
#include "tensor/float3d_arrs.h"

class qbf_ChainScan {
 public:
  // Configures the scanner. Fatal for a window without area.
  static void configure(const qbf_ScanSettings& settings, qbf_PyramidScanner& scanner);

  // The lists of the current scale, which are worth keeping from one picture to the next.
  struct Candidates {
    kbs_IntArr indices;
    kbs_FloatArr activities;
  };

  // One scan, into arrays that are emptied first. Fatal unless the settings hold a feature, and
  // bit parameters for each feature.
  qbf_ChainScan(const qbf_ScanSettings& settings, qbf_PyramidScanner& scanner,
                Candidates& candidates, kts_Float3DVecArr& windows, kbs_FloatArr& activities);
  virtual ~qbf_ChainScan() = default;

  // Both return the number of windows; see qbf_Detector. `verify` leaves the scanner's min scale
  // at the scale of its first window.
  int32_t detect(const kim_ByteImage& image);
  int32_t verify(const kim_ByteImage& image, const kts_Float3DVecArr& given);

 protected:
  // `detect` calls this at each scale after the chain. An override may `confirm` the candidates
  // once more. It returns the score of the scale's best guess, which counts if no candidate is
  // left.
  virtual float finishScale() { return chainScore(); }

  // Keeps the candidates that `rate` gives more than 0. Their activity becomes that rating, or with
  // `average` the mean of both.
  void confirm(const std::function<float(const kts_Int2DVec&)>& rate, bool average = true);
  bool anyCandidate() const { return candidates_.indices.size() > 0; }
  float bestActivity() const { return best_.activity; }  // of the last feature that ran

 private:
  void clearCandidates();
  void addCandidate(const kts_Int2DVec& position, float activity);
  void scanWithFirstFeature();
  void refineGridHits();
  void takeGiven(const kts_Float3DVec& window);
  void runChainFrom(size_t first);
  float chainScore() const;
  void report(float guessScore);
  int32_t finish();

  const qbf_ScanSettings& settings_;
  qbf_PyramidScanner& scanner_;
  Candidates& candidates_;
  kts_Float3DVecArr& windows_;
  kbs_FloatArr& activities_;
  std::vector<const qbf_Feature*> features_;
  std::vector<const qbf_BitParam*> bitParams_;

  size_t lastFeature_ = 0;  // that ran at this scale
  qbf_BestWindow best_;
  kts_Float3DVec guess_;
  float guessScore_ = -1.0f;
};
