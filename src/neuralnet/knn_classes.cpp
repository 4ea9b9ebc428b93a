/*
 * Lists the module's classes under consecutive ids from 0xd000 and hands them to the runtime
 * together with a function that creates objects by class id. knn_initModule starts kts first, then
 * registers this table.
 */
#include <iterator>
#include <utility>

#include "kernel/runtime/module_inits.h"
#include "kernel/runtime/module_table.h"

static constexpr kbs_ClassRow rows[] = {
    KBS_NAME_ROW(0xd000, knn_NoClass, knn_NoClass),
    KBS_NAME_ROW(0xd001, knn_Node, knn_Net),
    KBS_NAME_ROW(0xd002, knn_Layer, kbs_Object),
    KBS_NAME_ROW(0xd003, knn_Net, kbs_Object),
    KBS_NAME_ROW(0xd004, knn_LearnParam, kbs_Object),
    KBS_ROW(0xd005, knn_MlpNode, knn_Node),
    KBS_ROW(0xd006, knn_MlpLayer, knn_Layer),
    KBS_ROW(0xd007, knn_MlpNet, knn_Net),
    KBS_ROW(0xd008, knn_MlpLearnParam, knn_LearnParam),
    KBS_ROW(0xd009, knn_FastMlpNet, knn_Net),
    KBS_ROW(0xd00a, knn_TrainParam, kbs_Object),
    KBS_ROW(0xd00b, knn_ActivityScheme, kbs_Object),
    KBS_ROW(0xd00c, knn_BoostedClassifier, knn_Net),
    KBS_ROW(0xd00d, knn_AdaBoostParam, kbs_Object),
};
// One descriptor for each row; constinit makes these and the table ready before any dynamic
// initialization.
static constinit kbs_ClassId descriptors[std::size(rows)];
static constinit kbs_ModuleTable table(rows, descriptors);

kbs_Object* knn_createObject(uint32_t classId) { return table.create(classId); }

void knn_registerModule() { table.registerModule(knn_createObject); }

void knn_initModule() {
  static bool started = false;
  // The flag is set before kts_initModule runs, so a nested call returns at once.
  if (std::exchange(started, true)) return;
  kts_initModule();
  knn_registerModule();
}
