// All windows of a set go through one stage before any of them enters the next, and after each
// stage the survivors are packed into fewer runs. Within a stage the records are the outer loop and
// the runs the inner one, so a record is decoded once for many windows. Its sum is an integer, so
// the records may be sorted by shape; all float steps are those of the feature, lane by lane.
//
// Idle lanes load, compute and store like the others. Since runs do not overlap, they harm nobody.
#include "stagedfeature/grey/rect_lanes.h"

#include "kernel/runtime/round_lanes.h"
#include "stagedfeature/feature/sequence.h"
#include "stagedfeature/grey/rect_lanes_ops.h"

namespace {

using Record = qlf_RectLanes::Record;
using Stage = qlf_RectLanes::Stage;
using Run = qlf_WindowRuns::Run;

constexpr int32_t mostLanes = 8;

template <class Body>
KRT_INLINE auto inLanes(const Body& body) {
  return krt_wide<krt_SSSE3, krt_SSE42, krt_AVX2>(body);
}

Record layOut(const qlf_CompactRectData& data) {
  Record record = {data};
  int32_t steps = 0;
  for (int32_t bin = 1; bin < Record::binCount; ++bin) {
    const uint32_t rise = uint32_t(record.activation(bin)) - uint32_t(record.activation(bin - 1));
    if (rise == 0) continue;
    ++steps;
    record.belowStep = (bin << Record::binShift) - 1;
    record.rise = rise;
  }
  record.singleStep = steps <= 1;
  return record;
}

Stage layOut(std::span<const qlf_CompactRectData> records, float threshold) {
  Stage stage;
  stage.threshold = threshold;
  for (const qlf_CompactRectData& data : records) {
    const Record record = layOut(data);
    if (record.singleStep) stage.baseSum += uint32_t(record.activation(0));
    stage.records.append(record);
  }
  std::stable_sort(stage.records.begin(), stage.records.end(), [](auto& a, auto& b) {
    return std::pair(a.singleStep, a.type) < std::pair(b.singleStep, b.type);
  });
  return stage;
}

// The sums of the windows from `corner` on. Only signed lanes convert to float quickly, so the two
// halves of a sum are converted apart; adding them rounds once, as the unsigned conversion does.
template <class L>
KRT_INLINE typename L::Floats windowSums(const uint32_t* corner, const qlf_Patch& patch) {
  using Ints = typename L::Ints;
  using Floats = typename L::Floats;
  constexpr int32_t singleCell = 18;
  const auto sums = qsf_shapeResponse<singleCell, typename L::Bits>(corner, patch.width,
                                                                    patch.height * patch.intWidth);
  return __builtin_convertvector(Ints(sums >> 16), Floats) * 65536.0f +
         __builtin_convertvector(Ints(sums & 0xFFFF), Floats);
}

// qsf_rectNorm(qsf_inverseDeviation(variance)) in every lane.
template <class L>
KRT_INLINE typename L::Ints norms(const typename L::Floats& variance) {
  using Floats = typename L::Floats;
  Floats invDev;
  for (int32_t lane = 0; lane < L::count; ++lane)
    invDev[lane] = qsf_inverseDeviation(variance[lane]);
  const Floats norm = variance > 0 ? invDev * qsf_RECT_NORM_SCALE : Floats();
  typename L::Ints rounded;
  krt_roundLanes(norm, rounded);
  return rounded;
}

// The gate of a scan refuses a variance that equals the minimum; a feature lets it pass.
enum class AtMinimum { refuse, pass };

void keepVaried(qlf_WindowBand& band, qlf_WindowRuns& runs, float invArea, float minVariance,
                AtMinimum atMinimum) {
  inLanes([&]<class L>(L) {
    const qlf_Patch patch = band.origin;
    for (Run& run : runs.runs()) {
      const auto mean = windowSums<L>(patch.linearCorner + run.first, patch) * invArea;
      const auto variance =
          windowSums<L>(patch.squaredCorner + run.first, patch) * invArea - mean * mean;
      run.alive &= ~qlf_laneBits(atMinimum == AtMinimum::refuse ? minVariance >= variance
                                                                : minVariance > variance);
      if (run.alive != 0) krt_store(&band.norm[run.first], norms<L>(variance));
    }
  });
  runs.regroup();
}

void clearWindows(krt_TmplArr<float>& values, const qlf_WindowRuns& runs) {
  for (const Run run : runs.runs()) std::fill_n(&values[run.first], mostLanes, 0.0f);
}

// As many runs as stay in the first-level cache, on their way through one stage.
template <class L>
class Batch {
 public:
  static constexpr size_t capacity = 64;

  KRT_INLINE Batch(qlf_WindowBand& band, std::span<Run> runs, const Stage& stage)
      : band_(band), runs_(runs) {
    for (size_t i = 0; i < runs.size(); ++i) {
      norms_[i] = krt_load<Bits>(&band.norm[runs[i].first]);
      sums_[i] = Bits() + stage.baseSum;
    }
  }

  KRT_INLINE void add(const Record& record) {
    qsf_withShape(record.type, [&](auto shape) KRT_INLINE_LAMBDA {
      if (record.singleStep)
        addEach<shape.value>(record, StepTable{record.belowStep, record.rise});
      else
        addEach<shape.value>(record, FullTable{record.actArr, record.actShift % 32});
    });
  }

  KRT_INLINE void finish(float threshold, bool withConfidence) {
    for (size_t i = 0; i < runs_.size(); ++i) {
      Run& run = runs_[i];
      const Floats activity = addToActivity(&band_.activity[run.first], Ints(sums_[i]));
      run.alive &= ~qlf_laneBits(threshold > activity);
      if (withConfidence) addWhereAlive(&band_.confidence[run.first], activity - threshold, run);
    }
  }

 private:
  using Bits = typename L::Bits;
  using Ints = typename L::Ints;
  using Floats = typename L::Floats;
  using Doubles = typename L::Doubles;

  struct StepTable {
    int32_t belowStep;
    uint32_t rise;

    KRT_INLINE Bits operator()(const Ints& argument) const {
      return Bits(argument > belowStep) & rise;
    }
  };

  struct FullTable {
    std::array<int8_t, Record::binCount> activations;
    int32_t shift;

    // Every processor can clamp 16-bit lanes, and only the upper half of an argument matters.
    KRT_INLINE Bits operator()(const Ints& argument) const {
      using Halves = krt_Vector<int16_t, 2 * L::count>;
      const Halves lowest = {}, highest = lowest + 0x0FFF;
      Halves halves = Halves(argument);
      halves = halves > lowest ? halves : lowest;
      Ints lanes = Ints(halves < highest ? halves : highest);
      qlf_lookUpTopBytes(L(), activations.data(), lanes);
      return Bits(lanes) << shift;
    }
  };

  template <int32_t shape, class Table>
  KRT_INLINE void addEach(const Record& record, const Table table) {
    const ptrdiff_t intWidth = band_.origin.intWidth;
    const uint32_t* const origin = band_.origin.linearCorner + record.y * intWidth + record.x;
    const ptrdiff_t colStep = record.w, rowStep = record.h * intWidth;
    const uint32_t weight = record.argWeight, offset = uint32_t(record.argOffset);
    const std::span<const Run> runs = runs_;
    for (size_t i = 0; i < runs.size(); ++i) {
      Bits argument = qsf_shapeResponse<shape, Bits>(origin + runs[i].first, colStep, rowStep);
      qlf_multiplyTwice(L(), argument, weight, norms_[i]);
      sums_[i] += table(Ints(argument + offset));
    }
  }

  KRT_INLINE static Floats addToActivity(float* activity, const Ints& sums) {
    const Doubles before = __builtin_convertvector(krt_load<Floats>(activity), Doubles);
    const Doubles added = __builtin_convertvector(sums, Doubles) * qsf_RECT_ACTIVITY_UNIT;
    const Floats after = __builtin_convertvector(before + added, Floats);
    krt_store(activity, after);
    return after;
  }

  KRT_INLINE static void addWhereAlive(float* confidence, const Floats& margin, Run run) {
    constexpr uint32_t laneMasks[mostLanes] = {1, 2, 4, 8, 16, 32, 64, 128};
    const Floats before = krt_load<Floats>(confidence);
    const Floats after = (krt_load<Bits>(laneMasks) & run.alive) != 0 ? before + margin : before;
    krt_store(confidence, after);
  }

  qlf_WindowBand& band_;
  const std::span<Run> runs_;
  Bits norms_[capacity];
  Bits sums_[capacity];
};

void runStage(const Stage& stage, qlf_WindowBand& band, qlf_WindowRuns& runs, bool withConfidence) {
  if (runs.isEmpty()) return;
  inLanes([&]<class L>(L) {
    for (std::span<Run> rest = runs.runs(); !rest.empty();) {
      const size_t count = std::min(rest.size(), Batch<L>::capacity);
      Batch<L> batch(band, rest.first(count), stage);
      for (const Record& record : stage.records) batch.add(record);
      batch.finish(stage.threshold, withConfidence);
      rest = rest.subspan(count);
    }
  });
  runs.regroup();
}

}  // namespace

void qlf_WindowBand::reset(const qlf_Patch& corner, int32_t rows) {
  origin = corner;
  windows = rows * corner.intWidth;
  norm.setSize(windows + mostLanes);
  activity.setSize(windows + mostLanes);
  confidence.setSize(windows + mostLanes);
}

void qlf_WindowBand::startRuns(qlf_WindowRuns& runs) const {
  const int32_t lanes = inLanes([]<class L>(L) { return L::count; });
  runs.reset(lanes, windows / lanes + 1);
}

void qlf_WindowBand::gate(qlf_WindowRuns& runs, float invArea, float minVariance) {
  keepVaried(*this, runs, invArea, minVariance, AtMinimum::refuse);
}

void qlf_RectLanes::assign(const qlf_Feature& feature) {
  elements_.clearArr();
  usable_ = append(feature);
}

// Features that decide without running a stage are left to the plain loop.
bool qlf_RectLanes::append(const qlf_Feature& feature) {
  if (const auto* sequence = kbs_maybe<qlf_Sequence>(&feature)) {
    for (int32_t i = 0; i < sequence->activeElements(); ++i)
      if (!append(sequence->element(i))) return false;
    return sequence->activeElements() > 0;
  }
  const auto* rect = kbs_maybe<qlf_CompactRectFeature>(&feature);
  if (!rect || rect->activeStages() < 1) return false;

  Element element = {rect->invArea, rect->minVariance, krt_TmplArr<Stage>(rect->activeStages())};
  const qlf_CompactRectData* next = rect->records.data();
  for (int32_t i = 0; i < element.stages.size(); ++i)
    element.stages[i] = layOut(rect->takeStage(i, next), rect->rejThrArr[i]);
  elements_.append(element);
  return true;
}

void qlf_RectLanes::thin(qlf_WindowBand& band, qlf_WindowRuns& runs) const {
  clearWindows(band.activity, runs);
  for (const Element& element : elements_)
    for (const Stage& stage : element.stages) runStage(stage, band, runs, false);
}

void qlf_RectLanes::judge(qlf_WindowBand& band, qlf_WindowRuns& runs,
                          uint32_t* stagesPassed) const {
  clearWindows(band.activity, runs);
  clearWindows(band.confidence, runs);
  for (const Element& element : elements_) {
    keepVaried(band, runs, element.invArea, element.minVariance, AtMinimum::pass);
    for (const Stage& stage : element.stages) {
      runStage(stage, band, runs, true);
      if (stagesPassed) runs.forEach([=](int32_t window) { ++stagesPassed[window]; });
    }
  }
}
