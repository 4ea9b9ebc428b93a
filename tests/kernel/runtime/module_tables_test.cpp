#include <gtest/gtest.h>

#include <string>

#include "kernel/runtime/class_id.h"

namespace {

struct Module {
  const char* prefix;
  uint32_t firstId;
  uint32_t classes;
};

// Model files and templates store these ids.
constexpr Module modules[] = {
    {"kbs", 0x0, 39},      {"kts", 0x1000, 50},   {"kgr", 0x2000, 10},   {"kge", 0x3000, 15},
    {"kim", 0x4000, 31},   {"kgp", 0x7000, 23},   {"kpi", 0xb000, 38},   {"kst", 0xc000, 20},
    {"knn", 0xd000, 14},   {"kvc", 0x15000, 27},  {"kgc", 0x16000, 35},  {"krf", 0x1f000, 14},
    {"qbs", 0x400000, 1},  {"qfr", 0x401000, 57}, {"qfs", 0x413000, 27}, {"qfh", 0x415000, 31},
    {"qbf", 0x416000, 40}, {"qpf", 0x41c000, 23}, {"qde", 0x41f000, 20}, {"qqc", 0x423000, 15},
    {"qgc", 0x424000, 6},  {"qlf", 0x425000, 26}, {"qcs", 0x426000, 2},  {"qcf", 0x427000, 18},
    {"qfv", 0x428000, 11}, {"qtr", 0x429000, 16}, {"qcl", 0x42a000, 7},  {"qpt", 0x42b000, 7},
    {"qop", 0x42c000, 16},
};

bool isPlaceholder(const std::string& name) {
  return name.size() == 11 && name.substr(4) == "NoClass";
}

TEST(ModuleTables, EveryClassIsKnownByIdAndByName) {
  for (const Module& module : modules) {
    SCOPED_TRACE(module.prefix);
    const uint32_t end = module.firstId + module.classes;
    EXPECT_FALSE(kbs_isClassId(module.firstId));
    EXPECT_FALSE(kbs_isClassId(end));
    for (uint32_t id = module.firstId + 1; id < end; ++id) {
      ASSERT_TRUE(kbs_isClassId(id)) << std::hex << id;
      const kbs_ClassId& classId = kbs_classById(id);
      const std::string name = classId.name;
      EXPECT_EQ(classId.base == nullptr, isPlaceholder(classId.baseName)) << name;
      if (name == "removed" || isPlaceholder(name)) continue;
      EXPECT_EQ(name.substr(0, 4), std::string(module.prefix) + "_");
      uint32_t found = 0;
      EXPECT_TRUE(kbs_isClassName(name.c_str(), &found)) << name;
      EXPECT_EQ(found, id) << name;
    }
  }
}

TEST(ModuleTables, BasesReachAcrossModules) {
  const struct {
    const char* name;
    const char* base;
    bool kindOf;
  } cases[] = {
      {"kts_FloatMat", "kts_VectorMap", true},
      {"kpi_CommonDCR", "kbs_DataCarrier", true},
      {"kgc_APhBunchCue", "kvc_Cue", true},
      {"kst_SVM", "kts_ScalarMap", true},
      {"qbf_ScanDetector", "qde_Detector", true},
      {"qbf_LocalScanDetector", "qde_Detector", false},
      {"qfv_AdvancedFvc", "qfr_FeatureVectorCreator", true},
      {"qfr_FusedCue", "kvc_Cue", true},
      {"qfr_FusedCue", "kpi_Module", false},
      {"kbs_String", "kbs_Object", false},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(kbs_classByName(c.name).isKindOf(kbs_classByName(c.base)), c.kindOf)
        << c.name << " and " << c.base;
  }
}

}  // namespace
