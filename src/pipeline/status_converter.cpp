#include "pipeline/status_converter.h"

#include "kernel/runtime/object_class.h"

KBS_CLASS(kpi_StatusCnv, kpi_Module);

void kpi_StatusCnv::inProcess() {
  record_.setStatusWord((record_.statusWord().word & statusAnd.word) ^ statusXor.word);
}

void kpi_StatusCnv::fields(kbs_FieldIo& io) {
  io.valueVersion(200);
  io.text("#new status = ( (old status) & (status and) ) ^ (status xor)\n");
  io("status AND = ", statusAnd);
  io("status XOR = ", statusXor);
  endComment(io);
}
