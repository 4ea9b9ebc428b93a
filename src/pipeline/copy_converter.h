// Rearranges the items of a record: copies one to another id, lets another id share it, removes it.
#pragma once

#include <vector>

#include "pipeline/module.h"

class kpi_CopyCnv : public kbs_ObjectImpl<kpi_CopyCnv, kpi_Module> {
 public:
  static constexpr int32_t copyMode = 1;
  static constexpr int32_t referenceMode = 2;  // as every other number
  struct Entry {
    int32_t mode;
    int32_t source;
    int32_t destination;  // kpi_UNUSED: the source is removed
  };

  std::vector<Entry> entries;  // applied one after the other

  void clear() override;
  ksm_InStream& read(ksm_InStream& in) override;
  ksm_OutStream& write(ksm_OutStream& out) const override;

 protected:
  void inProcess() override;
};
