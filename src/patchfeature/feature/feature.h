// Trained classifiers of small grey patches. Their answer is an activity: the larger it is, the
// more the patch resembles what they were trained on, and from 0 on it counts as a hit.
#pragma once

#include <cstdint>

#include "kernel/runtime/object_impl.h"

class kgp_SpatialGraph;
class qpf_Sample;

struct qpf_Size {
  int32_t width = 0;
  int32_t height = 0;

  int64_t area() const { return width > 0 && height > 0 ? int64_t(width) * height : 0; }
  bool fitsInto(const qpf_Size& room) const { return width <= room.width && height <= room.height; }
};

// The mean grey value of a patch and 1 over its standard deviation, which is 0 for a flat patch.
struct qpf_Normalisation {
  float mean;
  float invDev;
};
qpf_Normalisation qpf_normalisation(uint32_t sum, uint32_t sumOfSquares, const qpf_Size& patch);

// Windows of one integral image.
struct qpf_WindowList {
  const uint32_t* integral;
  int32_t stride;
  int32_t count;
  const int32_t* corners;  // for each window the index of the entry at its upper left corner
  const float* invDevs;    // 0 marks a window that is not to be judged
};

class qpf_Feature : public kbs_ObjectImpl<qpf_Feature, kbs_Object> {
 public:
  bool operator==(const kbs_Object& other) const override;  // any other patch feature
  qpf_Feature& assign(const qpf_Feature& other);            // the class-checked copy

  virtual int32_t patchWidth() const = 0;
  virtual int32_t patchHeight() const = 0;
  // How far an evaluation reads from the window's corner; the caller must have that much room. By
  // default it is the patch.
  virtual qpf_Size extent() const { return {patchWidth(), patchHeight()}; }

  virtual bool hasRefGraph() const { return false; }
  virtual const kgp_SpatialGraph& refGraph() const;  // fatal without one
  virtual bool hasRollSteps() const { return false; }

  // Whether it judges windows of an integral image.
  virtual bool judgesWindows() const { return false; }
  // Judges such a window, given by the entry at its upper left corner. Fatal by default.
  virtual float integralActivity(const uint32_t* window, int32_t stride, float invDev) const;
  // The same for many windows; the activities of those that are not judged stay as they are. An
  // override must give the bits of integralActivity.
  virtual void integralActivities(const qpf_WindowList& list, float* activities) const;

  // Judges grey pixels as if they were (pixel - mean) * invDev. Fatal by default.
  virtual float activity(const uint8_t* patch, int32_t stride, float mean, float invDev) const;
  // The same with the patch's own mean and deviation.
  float patchActivity(const uint8_t* patch, int32_t stride) const;
  float sampleActivity(const qpf_Sample& sample) const;  // fatal when the sample is too small

  // Make this the feature of the turned or mirrored patch. All four are fatal by default.
  virtual void rotateClockwise();
  virtual void rotateCounterClockwise();
  virtual void mirrorLeftRight();
  virtual void mirrorTopBottom();
  void turn(int32_t quarterTurns);  // clockwise when the count is positive
};

// A feature that stores its patch size itself.
class qpf_SizedFeature : public qpf_Feature {
 public:
  qpf_Size patchSize;

  int32_t patchWidth() const final { return patchSize.width; }
  int32_t patchHeight() const final { return patchSize.height; }
};
