// Scores compact cues and their templates with one of three similarity maps.
#pragma once

#include "cue/compact/compact_form.h"
#include "cue/relator.h"

enum kvc_SimMap : int32_t {
  kvc_SM_RAW_SIM = 0,         // from the dot product, straight
  kvc_SM_STD_FERMI_SIM = 1,   // through the logistic function
  kvc_SM_SOFT_FERMI_SIM = 2,  // the same, with a little slope left at both ends
};

class kvc_CompactCueRelator : public kbs_ObjectImpl<kvc_CompactCueRelator, kvc_Relator> {
 public:
  kvc_SimMap simMap = kvc_SM_STD_FERMI_SIM;

  float relate(const kvc_Cue& a, const kvc_Cue& b) const override;
  float relateMem(const uint32_t* a, int32_t aWords, const uint32_t* b,
                  int32_t bWords) const override;
  void relateGallery(const uint32_t* probe, const kvc_Gallery& gallery,
                     float* scores) const override;

  void fields(kbs_FieldIo& io);
};

// The score of two compact templates, 0 to 1. Their class ids are not looked at.
float kvc_compactRelateMem(const uint32_t* a, int32_t aWords, const uint32_t* b, int32_t bWords,
                           kvc_SimMap simMap);

// The same for one template, the probe, and many others, whose lengths come from their first words.
// The probe has to outlive it. Products are collected, and turned into scores a batch at a time.
class kvc_CompactProbe {
 public:
  kvc_CompactProbe(const uint32_t* probe, kvc_SimMap simMap);

  void add(const uint32_t* tmpl, float& score);  // `score` is set by `finish` at the latest
  void finish();

 private:
  static constexpr int32_t batchSize = 32;

  kvc_CompactForm probe_;
  kvc_PackedProbe codes_;
  kvc_SimMap simMap_;
  int32_t waiting_ = 0;
  float products_[batchSize] = {};
  float invNorms_[batchSize] = {};
  float centers_[batchSize] = {};
  float factors_[batchSize] = {};
  float* scores_[batchSize] = {};
};
