// Runs a finder as an application does.
#pragma once

#include <idrel/face.h>

#include <algorithm>
#include <cmath>
#include <vector>

#include "graph/spatial_graph.h"
#include "image/byte_image.h"
#include "pipeline/module.h"
#include "support/faces.h"

struct FoundFace {
  kts_Float2DVec centre;
  float side = 0;
  float confidence = 0;
  kts_Float2DVec leftEye, rightEye;

  float eyeLineDegrees() const {
    // In pictures y grows downwards, so the angle is positive when the right eye is the lower one.
    // Eyes at (201.7, 100.7) and (246.6, 103.6) give about 3.7 degrees.
    return float(std::atan2(rightEye.y - leftEye.y, rightEye.x - leftEye.x) * 180 / M_PI);
  }
};

inline void sortBySize(std::vector<FoundFace>& faces) {
  std::sort(faces.begin(), faces.end(), [](auto& a, auto& b) { return a.side < b.side; });
}

inline qmx_DCR recordWith(const kim_ByteImage& picture) {
  qmx_DCR record;
  record.dcr().setImageCopy(picture);
  return record;
}

// All approved faces, in the order in which they are handed out.
inline std::vector<FoundFace> findFaces(qmx_Module& finder, const qmx_DCR& record) {
  std::vector<FoundFace> faces;
  record >> finder;
  // The record goes in once, and each call of out hands over another result. The first one that
  // isn't approved ends the loop and isn't kept.
  for (qmx_DCR result = finder.out(); result.approved(); result = finder.out()) {
    float left, top, right, bottom;
    result.getBoundingBox(left, top, right, bottom);
    faces.push_back({{(left + right) / 2, (top + bottom) / 2},
                     right - left,
                     result.confidence(),
                     {result.nodeXPosition(0), result.nodeYPosition(0)},
                     {result.nodeXPosition(1), result.nodeYPosition(1)}});
  }
  return faces;
}

// A record that isn't approved gets the next face that waits, unless the finder was told to forget.
inline void expectToKeepWaitingFaces(kpi_Module& finder, const kpi_CommonDCR& original) {
  // Approval is switched on and off below, so this works on a copy of its own.
  kpi_CommonDCR record;
  record.deepCopy(original);
  finder.processApprovedOnly = true;
  // Each round starts with an approved record, so the second doesn't depend on what the first left
  // behind. The picture must leave a face waiting after that step, or the round without forgetting
  // fails. The finder keeps processApprovedOnly set afterwards.
  for (const bool forgets : {false, true}) {
    record.setApproved(true);
    finder.in(record);
    if (forgets) finder.forgetFaces();
    record.setApproved(false);
    EXPECT_EQ(finder.in(record).out().approved(), !forgets) << finder.classId().name;
  }
}

inline testing::AssertionResult liesAt(const kts_Float2DVec& point, float x, float y,
                                       float tolerance = 0.01f) {
  // The tolerance is a distance in the plane, not one for each axis: being off by 0.008 in both x
  // and y fails at 0.01. A coordinate that is not a number fails as well.
  if (std::hypot(point.x - x, point.y - y) <= tolerance) return testing::AssertionSuccess();
  return testing::AssertionFailure()
         << "(" << point.x << ", " << point.y << ") is not at (" << x << ", " << y << ")";
}

inline testing::AssertionResult nodeLiesAt(const qmx_DCR& record, int id, float x, float y,
                                           float tolerance = 0.01f) {
  kts_Float2DVec point;
  // A missing node gets a message of its own; otherwise it would be reported as a point in the
  // wrong place.
  if (!record.getNodePosition(id, &point.x, &point.y, nullptr))
    return testing::AssertionFailure() << "there is no node " << id;
  return liesAt(point, x, y, tolerance);
}
