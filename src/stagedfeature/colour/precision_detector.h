// The face detector for colour pictures. It takes a kim_SegmLCByteImage with a colour for each
// pixel, or a grey picture, whose colours are neutral. `detect` always gives a record; when there
// is no face, it is the best window with activity -1. A region that misses the picture stands for
// all of it. One object serves one call at a time.
#pragma once

#include "image/int_image.h"
#include "image/segm_lc_byte_image.h"
#include "stagedfeature/channel_arr_detector.h"
#include "stagedfeature/colour/image3c.h"
#include "stagedfeature/feature/patch_size.h"

using qcf_ColourChannelArrDetector = qsf_ChannelArrDetector<qsf_StagedDetector, qcf_ChannelArr>;

class qcf_PrecisionDetector final
    : public kbs_ObjectImpl<qcf_PrecisionDetector, qcf_ColourChannelArrDetector>,
      private qsf_HitSink<qcf_ColourFamily> {
 public:
  // Lengths are in pixels of the window.
  qcf_PatchSize patchSize;
  float minVariance = 0;    // The pre channels skip a window whose luminance varies no more.
  float scaleStep = 0;      // above 1
  int32_t borderWidth = 0;  // how far a window may reach beyond the region
  int32_t borderHeight = 0;
  // A larger region is scanned in sections, which saves memory. Where they would still take too
  // much, they are made smaller.
  int32_t splitSize = 65000;
  int32_t downscaleExp = 0;   // the octaves that are averaged down before the picture is halved
  float borderSoftening = 0;  // see qcf_Image3C::fillBorder
  float refDistance = 0;      // the reference distance of a face that fills the window

  int32_t patchWidth() const override { return patchSize.width; }
  int32_t patchHeight() const override { return patchSize.height; }

  // One detection of the hits whose indices stand at members[first] and after it.
  qde_DetInfo mergeDetections(const qde_DetInfoArr& hits, const kbs_IntArr& members, int32_t first,
                              int32_t memberCount) const;

  void fields(kbs_FieldIo& io);

 private:
  // The picture, or its scan region after some halvings.
  struct Source {
    const kim_SegmLCByteImage* image;
    kts_IntRect region;   // the scan region in that image
    kts_Int2DVec offset;  // of that image in the picture
    int32_t halvings = 0;
  };

  struct Work {
    bool prepared = false;
    ScanLimits limits;
    kim_SegmLCByteImage halves[2];  // They take turns as the source.
    kbs_IntArr samplingBuffer;
    qcf_Image3C section;
    kts_Float3DVec sectionMapping;
    krt_TmplArr<kts_IntRect> excludedWindows;  // by their corners in the section
    kim_IntImage sums;                         // of the section's rows from sumsTop to sumsEnd
    kim_IntImage squares;
    int32_t sumsTop = 0;
    int32_t sumsEnd = 0;
    qde_DetInfoArr hits;
    qde_DetInfo best;
  };

  void unprepare() override { work_->prepared = false; }
  int32_t detectInImage(const kim_Image& image, const kts_IntRect& region,
                        qde_DetInfoArr& out) override;

  void scanScales(const kim_SegmLCByteImage& picture, const kts_IntRect& region);
  float scaleLimit(const kts_IntRect& region) const;
  bool halveFor(float scale, Source& source);
  void scanSections(const Source& source, const kts_IntRect& region, float scale);
  void prepareExclusions(const kts_IntRect& section);
  void scanWindows();
  void sumRows(int32_t top, int64_t rows);
  void scanAround(qcf_Patch& window, int32_t x, int32_t y, int32_t reach);
  const qcf_Patch& place(qcf_Patch& window, int32_t x, int32_t y) const;
  void addHit(const qcf_Patch& window, const qcf_Opinion& verdict, const qcf_Specs& specs,
              int32_t channelIndex) override;

  kbs_Scratch<Work> work_;
};
