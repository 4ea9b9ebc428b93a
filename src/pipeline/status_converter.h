// Sets, clears and toggles status flags of the records that pass, above all their approval:
// the new status is (old AND statusAnd) XOR statusXor.
#pragma once

#include "pipeline/module.h"

class kpi_StatusCnv : public kbs_ObjectImpl<kpi_StatusCnv, kpi_Module> {
 public:
  kpi_StatusCnv() { processApprovedOnly = false; }

  kbs_Flags statusAnd = 0xFFFFFFFF;
  kbs_Flags statusXor = 0;

  void fields(kbs_FieldIo& io);

 protected:
  void inProcess() override;
};
