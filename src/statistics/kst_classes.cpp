/*
 * Lists the classes of this module under their class ids and makes objects from such an id. The
 * rows feed a table, which creates the objects and is registered together with the function that
 * asks it for them. Start with kst_initModule, which sets up the tensor module first.
 */
#include <iterator>
#include <utility>

#include "kernel/runtime/module_inits.h"
#include "kernel/runtime/module_table.h"

// The last name need not be the direct C++ base: kst_KalmanReg derives from kst_CovarianceKalman,
// which has no row, so kst_Kalman stands here.
static constexpr kbs_ClassRow rows[] = {
    KBS_NAME_ROW(0xc000, kst_NoClass, kst_NoClass),
    KBS_NAME_ROW(0xc001, kst_FloatPCAResult, kst_PCAResult),
    KBS_NAME_ROW(0xc002, kst_Histogram, kst_NoClass),
    KBS_NAME_ROW(0xc003, kst_PCA, kst_NoClass),
    KBS_NAME_ROW(0xc004, kst_PCAResult, kst_NoClass),
    KBS_ROW(0xc005, kst_FloatLinEstResult, kbs_Object),
    KBS_ROW(0xc006, kst_LinearEstimator, kbs_Object),
    KBS_NAME_ROW(0xc007, kst_SvdEstimator, kbs_Object),
    KBS_NAME_ROW(0xc008, kst_Kalman, kbs_Object),
    KBS_ROW(0xc009, kst_KalmanReg, kst_Kalman),
    KBS_ROW(0xc00a, kst_KalmanSeq, kst_Kalman),
    KBS_ROW(0xc00b, kst_KalmanSRIF, kst_Kalman),
    KBS_ROW(0xc00c, kst_LDA, kbs_Object),
    KBS_ROW(0xc00d, kst_ICA, kbs_Object),
    KBS_ROW(0xc00e, kst_SVM, kts_ScalarMap),
    KBS_ROW(0xc00f, kst_SVMTrainParam, kbs_Object),
    KBS_ROW(0xc010, kst_IdentityKernel, kts_ScalarRelation),
    KBS_ROW(0xc011, kst_GaussianKernel, kts_ScalarRelation),
    KBS_ROW(0xc012, kst_SVMTrainData, kbs_Object),
    KBS_ROW(0xc013, kst_FermiKernel, kts_ScalarRelation),
};
static constinit kbs_ClassId descriptors[std::size(rows)];
static constinit kbs_ModuleTable table(rows, descriptors);

kbs_Object* kst_createObject(uint32_t classId) { return table.create(classId); }

void kst_registerModule() { table.registerModule(kst_createObject); }

void kst_initModule() {
  static bool started = false;
  // The flag is set before the work starts, so a repeated or nested call returns at once.
  if (std::exchange(started, true)) return;
  kts_initModule();
  kst_registerModule();
}
