#include <gtest/gtest.h>

#include <memory>

#include "neuralnet/boosted_classifier.h"
#include "neuralnet/fast_mlp_net.h"
#include "neuralnet/mlp_net.h"
#include "support/expect_fatal.h"
#include "support/make_vec.h"

namespace {

// Writes down what is drawn. Clones write on the same paper.
class Recorder : public kgr_Graphics {
 public:
  krt_TmplPtr<kbs_Object> clone() const override { return krt_new<Recorder>(*this); }
  int32_t width() const override { return 200; }
  int32_t height() const override { return 300; }
  void setColor(int32_t r, int32_t g, int32_t b) override { note("color", r, g, b, 0); }
  void drawLine(int32_t x1, int32_t y1, int32_t x2, int32_t y2) override {
    note("line", x1, y1, x2, y2);
  }
  void fillRect(int32_t x, int32_t y, int32_t w, int32_t h) override { note("rect", x, y, w, h); }
  void drawCircle(int32_t, int32_t, int32_t) override {}
  void drawDot(int32_t, int32_t, int32_t) override {}
  void drawBitmap(int32_t, int32_t, int32_t, int32_t, const kgr_Bitmap&, int32_t, int32_t, int32_t,
                  int32_t) override {}

  struct Call {
    std::string what;
    int32_t a, b, c, d;
    bool operator==(const Call&) const = default;
  };
  std::shared_ptr<std::vector<Call>> calls = std::make_shared<std::vector<Call>>();

  std::vector<Call> rects() const {  // the outer one of each cell
    std::vector<Call> result;
    for (size_t i = 0; i < calls->size(); ++i)
      if ((*calls)[i].what == "rect") result.push_back((*calls)[i++]);
    return result;
  }

 private:
  void note(const char* what, int32_t a, int32_t b, int32_t c, int32_t d) {
    calls->push_back({what, a, b, c, d});
  }
};

TEST(WeightPicture, BarsOfANode) {
  knn_MlpNode node;
  node.weightArr = makeVec({3, -4});
  node.threshold = 1;
  Recorder target;
  node.drawScaled(target, 0, 0, 100, 100);
  std::vector<Recorder::Call> expected = {{"color", 255, 255, 255, 0},
                                          {"rect", 0, 0, 100, 100},
                                          {"rect", 1, 1, 98, 98},
                                          {"line", 0, 50, 100, 50},
                                          {"color", 0, 255, 0, 0}};
  for (int32_t k = 0; k < 23; ++k) expected.push_back({"line", 4 + k, 0, 4 + k, 50});
  for (int32_t k = 0; k < 23; ++k) expected.push_back({"line", 35 + k, 100, 35 + k, 50});
  expected.push_back({"color", 255, 0, 0, 0});
  for (int32_t k = 0; k < 23; ++k) expected.push_back({"line", 66 + k, 40, 66 + k, 50});
  EXPECT_EQ(*target.calls, expected);
}

TEST(WeightPicture, BandsOfLayersAndCellsOfNodes) {
  knn_MlpNet net;
  Recorder empty;
  net.draw(empty, 0, 0);
  EXPECT_TRUE(empty.calls->empty());

  net.setInputSize(2);
  for (const int32_t size : {3, 1}) {
    net.addLayer().setNodeCount(size);
    net.layer(net.layerCount() - 1).build();  // with all weights 0
  }
  const std::vector<Recorder::Call> cells = {{"rect", 20, 100, 60, 100},
                                             {"rect", 80, 100, 60, 100},
                                             {"rect", 140, 100, 60, 100},
                                             {"rect", 20, 200, 180, 100}};
  Recorder target, fastTarget;
  net.draw(target, 20, 100);
  EXPECT_EQ(target.rects(), cells);
  knn_FastMlpNet fast;
  fast.copy(net);
  fast.draw(fastTarget, 20, 100);
  EXPECT_EQ(*fastTarget.calls, *target.calls);
  EXPECT_FATAL(knn_BoostedClassifier().draw(target, 0, 0));
}

}  // namespace
