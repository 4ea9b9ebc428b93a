/*
 * Finds faces in a colour or grey picture by scanning it at several scales and merging the hits.
 * Settings take effect lazily: a change calls unprepare, and the next detectInImage rebuilds the
 * channels and limits through applySettings before it scans. Hits and the best candidate are kept
 * in the shared `work_`, which is reset for each picture.
 */
#include "stagedfeature/colour/precision_detector.h"

#include <limits>

#include "kernel/runtime/object_class.h"
#include "stagedfeature/angle_map.h"

KBS_CLASS(qcf_PrecisionDetector, qcf_ColourChannelArrDetector);

int32_t qcf_PrecisionDetector::detectInImage(const kim_Image& image, const kts_IntRect& region,
                                             qde_DetInfoArr& out) {
  // A grey picture is wrapped as a colour image and goes through the same path once more.
  if (const auto* grey = kbs_maybe<kim_ByteImage>(&image))
    return detectInImage(kim_SegmLCByteImage(*grey), region, out);
  Work& work = *work_;
  if (!work.prepared) {
    work.limits = applySettings(refDistance);
    work.prepared = true;
  }
  const kim_SegmLCByteImage& picture = qcf_fullColourImage(image);
  krt_require(patchWidth() >= 1 && patchHeight() >= 1);

  work.hits.setSize(0);
  work.best = qde_DetInfo();
  work.best.act = std::numeric_limits<float>::lowest();
  const kts_IntRect whole(0, 0, picture.width(), picture.height());
  const kts_IntRect clipped = kts_IntRect().intersect(region, whole);
  // A region that misses the picture is replaced by the whole picture. If no main channel covers
  // the roll range the scan is skipped, and the merge below works on an empty list.
  if (mainChannels.channels().size() > 0) scanScales(picture, clipped.isEmpty() ? whole : clipped);

  // `minHits` comes from the sensitivities: a sum of -2 asks for 3 hits in a face, a sum of 0 or
  // more for 1.
  qde_mergeHits(mergeParam, patchWidth(), patchHeight(), work.hits, work.limits.minHits, out);
  for (qde_DetInfo& face : out) mapAngles<qcf_AngleMap>(face);
  if (out.size() == 0) {
    // Callers get at least one entry. If no face is left, it is the best candidate with its `act`
    // overwritten by -1, and its angles have not been through mapAngles.
    work.best.act = -1;
    out.append(work.best);
  }
  return out.size();
}

qde_DetInfo qcf_PrecisionDetector::mergeDetections(const qde_DetInfoArr& hits,
                                                   const kbs_IntArr& members, int32_t first,
                                                   int32_t memberCount) const {
  return qde_mergeDetections(mergeParam, patchWidth(), patchHeight(), hits, members, first,
                             memberCount);
}

void qcf_PrecisionDetector::fields(kbs_FieldIo& io) {
  // Loaded settings make the prepared channels and limits stale, so the next detection has to
  // build them again.
  if (io.reading()) unprepare();
  io.bareVersion(100);
  io("patch size =                  ", patchSize);
  rangeFields(io);
  io("internal sensitivity =        ", internalSensitivity);
  io("external sensitivity =        ", externalSensitivity);
  io("min variance =                ", minVariance);
  io("scale step =                  ", scaleStep);
  io("border width =                ", borderWidth);
  io("border height =               ", borderHeight);
  io("split size =                  ", splitSize);
  io("downscale exp =               ", downscaleExp);
  io("border softening =            ", borderSoftening);
  mergeFields(io);
  io("ref graph =                   ", referenceGraph);
  io("ref distance =                ", refDistance);
  channelFields(io);
}
