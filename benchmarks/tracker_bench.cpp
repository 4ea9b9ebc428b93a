// A frame in which three faces are tracked, beside a full detection of the same frame.
// Run it from the project's root.
#include <benchmark/benchmark.h>
#include <idrel/face.h>

#include <fstream>
#include <sstream>

#include "facerec/tracker/tracker_models.h"
#include "image/byte_image.h"
#include "tensor/rect.h"

namespace {

kim_ByteImage groupPhotograph() {
  kim_ByteImage image;
  image.readFromFile("examples/pictures/group.pgm");
  return image;
}

// The picture sways by two pixels. The tracker revises four times a second and detects once; time
// that stands still leaves only the flow.
void frames(benchmark::State& state, double secondsPerFrame) {
  std::stringstream finder;
  finder << std::ifstream("models/find_faces.txt").rdbuf();
  const std::string model = trackerModelText(finder.str(), true);
  qmx_GeneralModule tracker;
  tracker.read(model.data(), unsigned(model.size()));

  kim_ByteImage pictures[2] = {groupPhotograph(), {}};
  pictures[1].assignSection(pictures[0], {2, 0, pictures[0].width() + 2, pictures[0].height()});
  int64_t frame = 0, faces = 0;
  const auto step = [&] {
    const kim_ByteImage& picture = pictures[frame % 2];
    qmx_DCR record;
    record.putGrayByteImage(picture.data(), unsigned(picture.width()), unsigned(picture.height()));
    record.setAcquisitionTime(double(frame++) * secondsPerFrame);
    record >> tracker;
    while (tracker.out().approved()) ++faces;
  };
  step();
  for (auto _ : state) step();
  state.counters["faces"] = double(faces) / double(frame);
}
BENCHMARK_CAPTURE(frames, flowOnly, 0.0)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(frames, thirtyASecond, 1 / 30.0)->Unit(benchmark::kMillisecond);

void fullDetection(benchmark::State& state) {
  qmx_GeneralModule finder;
  finder.read("models/find_faces.txt");
  const float eyeDistances[] = {20, 100};  // as the tracker's
  finder.execute("set range", eyeDistances);
  qmx_DCR record;
  record.readGrayByteImage("examples/pictures/group.pgm");
  for (auto _ : state) (record >> finder).out();
}
BENCHMARK(fullDetection)->Unit(benchmark::kMillisecond);

}  // namespace
