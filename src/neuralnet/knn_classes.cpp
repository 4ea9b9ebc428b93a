#include <iterator>
#include <utility>

#include "kernel/runtime/module_inits.h"
#include "kernel/runtime/module_table.h"

static constexpr kbs_ClassRow rows[] = {
    {0xd000, "knn_NoClass", "knn_NoClass", nullptr},
    {0xd001, "knn_Node", "knn_Net", nullptr},
    {0xd002, "knn_Layer", "kbs_Object", nullptr},
    {0xd003, "knn_Net", "kbs_Object", nullptr},
    {0xd004, "knn_LearnParam", "kbs_Object", nullptr},
    {0xd005, "knn_MlpNode", "knn_Node", &kbs_create<class knn_MlpNode>},
    {0xd006, "knn_MlpLayer", "knn_Layer", &kbs_create<class knn_MlpLayer>},
    {0xd007, "knn_MlpNet", "knn_Net", &kbs_create<class knn_MlpNet>},
    {0xd008, "knn_MlpLearnParam", "knn_LearnParam", &kbs_create<class knn_MlpLearnParam>},
    {0xd009, "knn_FastMlpNet", "knn_Net", &kbs_create<class knn_FastMlpNet>},
    {0xd00a, "knn_TrainParam", "kbs_Object", &kbs_create<class knn_TrainParam>},
    {0xd00b, "knn_ActivityScheme", "kbs_Object", &kbs_create<class knn_ActivityScheme>},
    {0xd00c, "knn_BoostedClassifier", "knn_Net", &kbs_create<class knn_BoostedClassifier>},
    {0xd00d, "knn_AdaBoostParam", "kbs_Object", &kbs_create<class knn_AdaBoostParam>},
};
static constinit kbs_ClassId descriptors[std::size(rows)];
static constinit kbs_ModuleTable table(rows, descriptors);

kbs_Object* knn_createObject(uint32_t classId) { return table.create(classId); }

void knn_registerModule() { table.registerModule(knn_createObject); }

void knn_initModule() {
  static bool started = false;
  if (std::exchange(started, true)) return;
  kts_initModule();
  knn_registerModule();
}
