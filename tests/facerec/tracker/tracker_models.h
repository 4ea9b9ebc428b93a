// Tracker modules around the detector of find_faces.txt, for tests and benchmarks.
#pragma once

#include <string>

// The two eyes, as that detector places them.
inline const std::string trackedEyesText = R"(kgp_SpatialGraph 1.01 raw tag = "" spatial tag = ""
  principal mat = kts_Float3DMat ( ( 1, 0, 0 ), ( 0, 1, 0 ), ( 0, 0, 1 ) )
  nodes:
  id = 0 bf = 0X80000000 pos = ( -1, 0, 0 )
  id = 1 bf = 0X80000000 pos = ( 1, 0, 0 )
  end_of_nodes
)";

// The numbers depend on each other. The middle of the eyes lies at (32, 32 - 6) in the work window
// of width 64, and the reference distance of 16 puts the eyes at 24 and 40, the first two points
// of the cluster. The size has to match the number of points.
inline const std::string gaborFlowText = R"(qtr_GaborFlow 1.01
  gabor param = kgc_GaborParam kgc_GaborParam version = 1.00
    levels = 3  directions = 4  maximum = 1.2  factor = 0.6  sigma = 3.5  precision = 3
  ref graph = )" + trackedEyesText + R"(
  ref distance = qde_RefDistance 1.00 id1 = 0  id2 = 1  value = 16
  work width = 64
  y offs = -6
  init cluster = kge_Cluster2D 1.00 size = 7
    ( 24, 26 ) ( 40, 26 ) ( 32, 26 ) ( 32, 35 ) ( 26, 42 ) ( 38, 42 ) ( 32, 44 )
  disp iterations = 2
  sim thr = 0.7
  conf offset = -0.6
  track type = kts_RIGID
)";

// These fields stand in the middle of both tracker forms, so the order here and in the caller has
// to follow the reader. The large second value of `p init` lets x and y learn their rate of motion
// quickly, while scale and roll have no filter.
inline std::string trackPartsText() {
  const std::string kalman =
      "qtr_KalmanScalarFilter 1.00 p init = ( 1, 1000, 0 ) q = ( 1, 10, 0 ) r = 1\n";
  return R"(
  revisor = qtr_ScanRevisor 1.01
    region = qde_BoxParam 1.00 aspect ratio = 1  scale = 8  offset = ( 0, 0.08 )
    ref distance = qde_RefDistance 1.00 id1 = 0  id2 = 1  value = 0
    size ratio = 2  roll range = 20  pan range = 20  sensitivity = 0
  flow = )" +
         gaborFlowText + "filter = qtr_RigidPlanarFilter 1.00 ref graph = " + trackedEyesText +
         "x filter = " + kalman + "y filter = " + kalman + R"(
    scale filter = NULL  roll filter = NULL  smoothness = 1
  graph sim thr = [ 0.6, 0.8 ]
)";
}

// It detects once a second and revises four times a second. `finder` is the text of find_faces.txt.
inline std::string trackerModelText(const std::string& finder, bool severalFaces) {
  // Only the detector's own text is wanted, up to the field after it. Without "detector ="
  // substr() throws, and without "slant start" the rest of the text is taken.
  const size_t start = finder.find("detector =");
  const std::string detector = finder.substr(start, finder.find("slant start") - start);
  // The multiple tracker nests its parts in a track and puts the revision interval before the
  // detection interval; the single one has them directly and the other way round. Equal ends keep
  // the intervals independent of the quality.
  const std::string tracker =
      severalFaces ? "qtr_MultiTracker 1.00 " + detector + "track = qtr_StdTrack 1.01" +
                         trackPartsText() + R"(
  revision interval = [ 0.25, 0.25 ]  quality = 1  smoothness = 0
  match graph sim thr = 0.4  identity graph sim thr = 0.6
  detection interval = [ 1, 1 ]
  blind region = NULL)"
                   : "qtr_StdTracker 1.00 " + detector + trackPartsText() +
                         "detection interval = [ 1, 1 ]  revision interval = [ 0.25, 0.25 ]";
  return "qde_TrackerModule 1.01 tracker = " + tracker + R"(
  scale range = [ 20, 100 ]  roll range = [ -10, 10 ]  pan range = [ 0, 0 ]  tilt range = [ 0, 0 ]
  detector sensitivity = 0  detector sensitivity offset = -1
  quality = 1  smoothness = 0.5  frame rate = 30
pass color image = false  allow region change = false  allow roll change = false
allow pan change = false  allow tilt change = false  allow sensitivity change = false
allow smoothness change = true  allow quality change = true
box param = qde_BoxParam 1.00 aspect ratio = 1  scale = 4.66  offset = ( 0, 0.13 )
)";
}
