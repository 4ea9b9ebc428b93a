// The shipped photographs as feature vector creators get them, and a reference face that fits.
#pragma once

#include <algorithm>
#include <cmath>

#include "featurevector/creator/feature_vector_creator.h"
#include "graph/spatial_graph.h"
#include "image/byte_image.h"
#include "kernel/basic/dot_product.h"
#include "kernel/runtime/file_in_stream.h"
#include "support/faces.h"
#include "tensor/float2d_alt.h"
#include "tensor/vec_utils.h"

inline void addNode(kgp_SpatialGraph& graph, int32_t id, const kts_Float3DVec& position,
                    uint32_t groups = 0) {
  kgp_SpatialNode* node = graph.appendNode();
  node->id = id;
  node->position = position;
  node->groupBitField.word |= groups;
}

// Eyes, nose and mouth, which are in group 0 but for the nose. Group 1 holds the right eye.
inline kgp_SpatialGraph referenceFace() {
  kgp_SpatialGraph graph;
  addNode(graph, 0, {-25, 0, 0}, 1);
  addNode(graph, 1, {25, 0, 0}, 3);
  addNode(graph, 9, {0, 29, -20});
  addNode(graph, 45, {0, 55, -5}, 1);
  return graph;
}

struct FaceScene {
  kim_ByteImage image;
  kgp_SpatialGraph landmarks;

  explicit FaceScene(const KnownFace& face) {
    ksm_FileInStream file(photographPath(face.picture).c_str(), ksm_PGM);
    image.read(file);
    addNode(landmarks, 0, {face.leftEye.x, face.leftEye.y, 0});
    addNode(landmarks, 1, {face.rightEye.x, face.rightEye.y, 0});
    addNode(landmarks, 9, {face.nose.x, face.nose.y, 0});
    addNode(landmarks, 45, {face.mouth.x, face.mouth.y, 0});
  }

  // The same face, turned by 9 degrees, enlarged and shifted.
  FaceScene moved(float scale = 1.15f) const {
    kts_Float2DAlt map;
    map.initRotation(0.157f, kts_Float2DVec(landmarks.node(2).position));
    map.mat = map.mat * kts_Float2DMat::diagonal(scale);
    map.vec += kts_Float2DVec(7.3f, 11.6f);
    FaceScene scene = *this;
    scene.image.sampleAffine(image, map, 3 * image.width(), 3 * image.height());
    scene.landmarks.transform2D(map, kgp_ALL_NODES);
    return scene;
  }

  kts_FloatVec features(qfr_FeatureVectorCreator& creator) const {
    kts_FloatVec vec(3);
    creator.create(image, landmarks, vec);
    return vec;
  }
};

inline float dot(const kts_FloatVec& a, const kts_FloatVec& b) {
  return a.size() == b.size() ? kbs_dotProductFloat(a.data(), b.data(), a.size()) : NAN;
}

inline float correlation(kts_FloatVec a, kts_FloatVec b) {
  for (kts_FloatVec* vec : {&a, &b}) {
    kts_subtractMean(*vec);
    vec->normalize();
  }
  return dot(a, b);
}

// A moved face gives nearly the same vector, other faces don't, and nothing stays from a call.
inline void expectRecognition(qfr_FeatureVectorCreator& creator, float leastForSame,
                              float mostForOthers, float scale = 1.15f) {
  const FaceScene scene(knownFaces[0]);
  const kts_FloatVec vec = scene.features(creator);
  EXPECT_GT(correlation(vec, scene.moved(scale).features(creator)), leastForSame);
  for (int other : {1, 3, 7})
    EXPECT_LT(correlation(vec, FaceScene(knownFaces[other]).features(creator)), mostForOthers);
  const kts_FloatVec again = scene.features(creator);
  EXPECT_TRUE(std::equal(again.begin(), again.end(), vec.begin(), vec.end()));
}
