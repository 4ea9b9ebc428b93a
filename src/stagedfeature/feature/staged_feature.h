// What the rectangle, quad and wave features share: records of one kind, grouped into stages that
// each end with a threshold on the running activity. The kinds add the evaluation.
#pragma once

#include <span>

#include "kernel/basic/float_arr.h"
#include "kernel/basic/number_arrs.h"
#include "stagedfeature/feature/feature.h"
#include "stagedfeature/feature/record.h"

template <class Family, class Record>
class qsf_StagedFeature : public Family::Feature {
 public:
  using Specs = typename Family::Specs;

  int32_t width = 0;  // of the patch
  int32_t height = 0;
  float minVariance = 0;
  kbs_ShortArr stageSizeArr;  // the number of records in each stage
  kbs_FloatArr rejThrArr;     // A stage rejects an activity below its threshold.
  kbs_FloatArr fprArr;        // false positive rates from the training; only carried along
  Specs poseSpecs;
  int32_t activeStageCount = 0;
  krt_TmplArr<Record> records;  // stage after stage

  int32_t patchWidth() const override { return width; }
  int32_t patchHeight() const override { return height; }
  int32_t recordCount() const override { return records.size(); }
  int32_t stageCount() const override { return stageSizeArr.size(); }
  int32_t activeStages() const override { return activeStageCount; }
  const Specs& specs() const override { return poseSpecs; }
  void setSpecs(const Specs& specs) override { poseSpecs = specs; }
  int32_t setActiveStages(int32_t count) override {
    return activeStageCount = std::min(count, stageSizeArr.size());
  }
  void activateAllStages() override { activeStageCount = stageSizeArr.size(); }

  // Whether more stages may be active than there are is left to the kinds.
  void validate() const override {
    krt_require(records.size() == recordsInStages() && rejThrArr.size() >= stageSizeArr.size());
    for (const Record& record : records) checkRecord(record);
  }

  void rotate(float degrees) override {
    if (degrees == 90 || degrees == -270) {
      turnQuarter(qsf_PatchTransform::rotate90, height, 90);
    } else if (degrees == -90 || degrees == 270) {
      turnQuarter(qsf_PatchTransform::rotateMinus90, width, -90);
    } else if (degrees == 180 || degrees == -180) {
      rotate(90);
      rotate(90);
    } else {
      krt_require(degrees == 0);
    }
  }

  void mirror(float axis) override {
    if (axis == 0) {
      transformRecords(qsf_PatchTransform::mirrorX, width);
      poseSpecs.mirrorHorizontal();
    } else {
      krt_require(axis == 90);
      transformRecords(qsf_PatchTransform::mirrorY, height);
      poseSpecs.mirrorVertical();
    }
  }

  // The records of a stage, for walking the stages in order. `next` starts at records.data().
  std::span<const Record> takeStage(int32_t stage, const Record*& next) const {
    const size_t size = size_t(stageSizeArr[stage]);
    return {std::exchange(next, next + size), size};
  }

 protected:
  virtual void checkRecord(const Record& record) const = 0;  // fatal unless it can be evaluated
  virtual void transformRecord(Record& record, qsf_PatchTransform transform,
                               uint8_t side) const = 0;

  // The stream form begins and ends alike for all kinds. Between the two parts a kind lists
  // "min variance", "stage size arr" and what is its own; after reading it calls `validate`.
  void leadingFields(kbs_FieldIo& io) {
    io.bareVersion(100);
    io("patch width =    ", width);
    io("patch height =   ", height);
  }

  struct TrailingLabels {  // The kinds pad these differently.
    const char* fprArr = "fpr arr = ";
    const char* specs = "specs =   ";
    const char* activeStages = "active stages = ";
  };
  void trailingFields(kbs_FieldIo& io, const TrailingLabels& labels) {
    io("rej thr arr =    ", rejThrArr);
    io(labels.fprArr, fprArr);
    io(labels.specs, poseSpecs);
    io(labels.activeStages, activeStageCount);
    if (io.reading()) makeRoomForRecords(io.in());
    for (Record& record : records) {
      io.value(record);
      io.lineEnd();
    }
  }

 private:
  int32_t recordsInStages() const {
    int64_t sum = 0;
    for (const int16_t size : stageSizeArr) {
      krt_require(size >= 0);
      sum += size;
    }
    krt_require(sum <= INT32_MAX);
    return int32_t(sum);
  }

  void makeRoomForRecords(ksm_InStream& in) {
    constexpr int64_t smallestRecordBytes = 28;
    const int32_t count = recordsInStages();
    krt_require(count * smallestRecordBytes <= in.bytesLeft());
    records.setSize(count);
  }

  void transformRecords(qsf_PatchTransform transform, int32_t side) {
    for (Record& record : records) transformRecord(record, transform, uint8_t(side));
  }

  void turnQuarter(qsf_PatchTransform transform, int32_t side, float degrees) {
    transformRecords(transform, side);
    std::swap(width, height);
    poseSpecs.rotateRoll(degrees);
  }
};
