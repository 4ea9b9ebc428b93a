// How a face finder sees slanted faces with a detector for upright ones: it scans the picture once
// for each of a few roll angles, rotated by that angle, and maps the windows back.
#pragma once

#include "detector/face_queue.h"
#include "image/byte_image.h"
#include "kernel/basic/string.h"
#include "tensor/float2d_alt.h"

// The angles, in degrees. With fewer than one step only the upright picture is scanned.
struct qfr_SlantSteps {
  float startAngle = 0;
  float stepAngle = 0;
  int32_t steps = 0;

  bool any() const { return steps >= 1; }
  float width() const { return stepAngle * float(steps - 1); }  // from the first to the last

  // Steps to both sides of 0, as far as the nearest one to the given angle. Fatal for a negative
  // angle, and for a positive one while the step is 0.
  void setRoll(float largestRoll);

  // "set roll" takes that angle; "set roll step range" takes a positive step and then that angle.
  // `execute` answers false for any other command.
  static bool canExecute(const krt_String& command);
  bool execute(const krt_String& command, const void* argument);

  void fields(kbs_FieldIo& io);
};

// The picture at one of these steps.
class qfr_SlantedView {
 public:
  // A long strip fills little of its rotated view. The view is left empty when it would be more
  // than this many times as large as the picture.
  static constexpr int32_t maxEnlargement = 16;

  // The upright step is the picture itself. Any other is rotated into the buffer.
  qfr_SlantedView(const kim_ByteImage& picture, const qfr_SlantSteps& slant, int32_t step,
                  kim_ByteImage& buffer);

  const kim_ByteImage& image() const { return *image_; }
  float angle() const { return angle_; }  // radians; the faces that are upright here have -angle
  float degrees() const;

  // The upright window in the picture that has the same centre and scale as one in this view.
  kts_Float3DVec inPicture(const kts_Float3DVec& window, int32_t patchWidth,
                           int32_t patchHeight) const;

 private:
  const kim_ByteImage* image_;
  float angle_;
  kts_Float2DAlt toPicture_;
};

// The faces of a finder whose scan gives bare windows. The arrays are parallel.
struct qfr_SlantedWindows {
  kts_Float3DVecArr windows;
  kbs_FloatArr activities;
  kbs_FloatArr angles;  // of the view in which each was found

  void clear();
  void setAllUpright();
  void append(const qfr_SlantedView& view, const qfr_SlantedWindows& found, int32_t patchWidth,
              int32_t patchHeight);
};

// What such a finder keeps from `in` to `out`, and from one picture to the next.
struct qfr_WindowSearch {
  qde_FaceQueue queue;
  qfr_SlantedWindows faces;
  qfr_SlantedWindows foundInView;
  kim_ByteImage rotated;

  // `graph` holds the landmarks in the patch. The queue must not be empty.
  void writeNextFace(kpi_CommonDCR& record, kgp_SpatialGraph graph, int32_t patchWidth,
                     int32_t patchHeight);
};

// Two windows show the same face when they share more than this part of the smaller one.
inline constexpr float qfr_SAME_FACE_OVERLAP = 0.25f;

// Puts landmarks that are given in the patch on a window, and turns them about its centre by the
// roll, in radians.
void qfr_placeOnWindow(kgp_SpatialGraph& graph, const kts_Float3DVec& window, float roll,
                       int32_t patchWidth, int32_t patchHeight);
