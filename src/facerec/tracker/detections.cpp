#include "facerec/tracker/detections.h"

void qtr_placeLandmarks(qde_Detector& detector, const qde_DetInfo& face, const kim_Image& image,
                        kgp_SpatialGraph& graph, float& conf) {
  if (!detector.graphOf(face, image, graph, &conf)) return;
  if (face.act < 0) conf = face.act;
}
