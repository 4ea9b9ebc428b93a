/*
 * Gives the training parameters and the training state their stream form, the parameters nested in
 * the state. Clearing the state starts it afresh but leaves the parameters as they were.
 */
#include "statistics/svm_train.h"

#include "kernel/runtime/object_class.h"

KBS_CLASS(kst_SVMTrainParam, kbs_Object);
KBS_CLASS(kst_SVMTrainData, kbs_Object);

void kst_SVMTrainParam::fields(kbs_FieldIo& io) {
  io.bareVersion(100);
  io("smb = ", smb);
  io("tol = ", tol);
  io("eps = ", eps);
  io("cache matrix = ", cacheMatrix);
  io("max iterations = ", maxIterations);
}

void kst_SVMTrainData::fields(kbs_FieldIo& io) {
  io.bareVersion(100);
  io("kernel ref =    ", kernelRef);
  io("train param =   ", trainParam);
  io("vec arr =       ", vecArr);
  io("cls arr =       ", clsArr);
  io("alp arr =       ", alpArr);
  io("err arr =       ", errArr);
  io("max err ind =   ", maxErrInd);
  io("min err ind =   ", minErrInd);
  io("rnd seed =      ", rndSeed);
  io("kernel matrix = ", kernelMatrix);
  io("thr = ", thr);
}

void kst_SVMTrainData::clear() {
  // Copied first, because the assignment below puts the default parameters in place too.
  const kst_SVMTrainParam kept = trainParam;
  *this = kst_SVMTrainData();
  trainParam = kept;
}
