// A scan window by window, without pre-scan and suppression, and a model to run it with.
#pragma once

#include "bitfeature/bit_models.h"

struct Hit {
  float x, y, scale, activity;
  bool operator==(const Hit&) const = default;
};

inline std::vector<Hit> plainScan(qbf_Scanner& scanner, const kim_ByteImage& picture,
                                  const qbf_Feature& feature) {
  scanner.maxScale = -1;
  scanner.scaleStep = ScanModel().scaleStep;
  scanner.borderWidth = 6;
  scanner.borderHeight = 8;
  scanner.init(picture, {4, 1});
  std::vector<Hit> hits;
  do {
    do {
      const float activity = feature.activity(scanner.columnWords());
      if (!(activity > 0)) continue;
      const kts_Float3DVec window = scanner.windowAt(scanner.position());
      hits.push_back({window.x, window.y, window.z, activity});
    } while (scanner.nextPosition(1));
  } while (scanner.nextScale());
  return hits;
}

// Random dense stages of 24 x 24. On the picture's first scale the first stage passes one window in
// ten, and each further one would pass a third.
inline std::string randomCascadeText(const kim_ByteImage& picture, int32_t stageCount) {
  std::mt19937 random(5);
  std::vector<std::string> stages;
  std::vector<float> thresholds;
  for (int32_t i = 0; i < stageCount; ++i) {
    stages.push_back(
        i == 0 ? patternFeatureText("qbf_L04Dns3x3Ftr", 24, randomWords(random, 22 * 17), 0.001f)
               : patternFeatureText("qbf_L06Dns4x4Ftr", 24, randomWords(random, 21 * 26), 0.0001f));
    const kbs_ObjectRef stage = objectFrom(stages.back());
    qbf_Scanner scanner;
    scanner.init(picture, {4, 1});
    std::vector<float> scores;
    do scores.push_back(stage.as<qbf_Feature>().activity(scanner.columnWords()));
    while (scanner.nextPosition(3));
    std::sort(scores.begin(), scores.end());
    thresholds.push_back(scores[i == 0 ? scores.size() * 9 / 10 : scores.size() * 2 / 3]);
  }
  return cascadeText(stages, thresholds);
}
