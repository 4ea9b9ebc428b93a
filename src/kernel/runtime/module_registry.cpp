#include "kernel/runtime/module_registry.h"

#include <cstring>
#include <iterator>

namespace {

// clang-format off
constinit kbs_FamilyId families[] = {
    {0, "Kernel", "k"},     {1, "Perception", "q"}, {2, "Reserved2", "A"},   {3, "Reserved3", "B"},
    {4, "Reserved4", "C"},  {5, "Reserved5", "D"},  {6, "Reserved6", "E"},   {7, "Reserved7", "F"},
    {8, "Reserved8", "G"},  {9, "Reserved9", "H"},  {10, "Reserved10", "I"}, {11, "Reserved11", "J"},
    {12, "Reserved12", "K"}, {13, "Reserved13", "L"}, {14, "Reserved14", "M"},
};

constinit kbs_ModuleId kernelModules[] = {
    {0, "Basic", "bs"},         {1, "Tensor", "ts"},        {2, "Graphics", "gr"},
    {3, "Geometry", "ge"},      {4, "Image", "im"},         {5, "Application", "ap"},
    {6, "ImageTrafo", "it"},    {7, "Graph", "gp"},         {8, "UIComponents", "uc"},
    {9, "JetComparison", "cm"}, {10, "GraphMatch", "gm"},   {11, "API", "pi"},
    {12, "Statistics", "st"},   {13, "NeuralNet", "nn"},    {14, "AdaptedNet", "an"},
    {15, "ElasticMatch", "em"}, {16, "UI", "ui"},           {17, "Measure", "ms"},
    {18, "HCodec", "hc"},       {19, "GraphUI", "gu"},      {20, "MultiCue", "mc"},
    {21, "VisualCue", "vc"},    {22, "GaborCue", "gc"},     {23, "Sample", "sa"},
    {24, "OldVideoSource", "ov"}, {25, "FixedGaborCue", "fg"}, {26, "Audio", "au"},
    {27, "AudioUI", "ai"},      {28, "Zip", "zp"},          {29, "VideoSource", "vs"},
    {30, "VideoSourceAPI", "va"}, {31, "RectangleFeature", "rf"},
};

// Modules without classes keep a place and a code that no class name uses.
constinit kbs_ModuleId perceptionModules[] = {
    {1024, "Base", "bs"},             {1025, "FaceRec", "fr"},        {1026, "Reserved2", "xa"},
    {1027, "Reserved3", "xb"},        {1028, "Reserved4", "xc"},      {1029, "Reserved5", "xd"},
    {1030, "Reserved6", "xe"},        {1031, "Reserved7", "xf"},      {1032, "Reserved8", "xg"},
    {1033, "Reserved9", "xh"},        {1034, "Reserved10", "xi"},     {1035, "Reserved11", "xj"},
    {1036, "Reserved12", "xk"},       {1037, "Reserved13", "xl"},     {1038, "Reserved14", "xm"},
    {1039, "Reserved15", "xn"},       {1040, "Reserved16", "xo"},     {1041, "Reserved17", "xp"},
    {1042, "Reserved18", "xq"},       {1043, "FeatureMap", "fs"},     {1044, "Reserved20", "xr"},
    {1045, "HighResTemplate", "fh"},  {1046, "BitFeature", "bf"},     {1047, "Reserved23", "xs"},
    {1048, "Reserved24", "xt"},       {1049, "Reserved25", "xu"},     {1050, "Reserved26", "xv"},
    {1051, "Reserved27", "xw"},       {1052, "PatchFeature", "pf"},   {1053, "Reserved29", "xx"},
    {1054, "Reserved30", "xy"},       {1055, "Detector", "de"},       {1056, "Reserved32", "xz"},
    {1057, "Reserved33", "ya"},       {1058, "Reserved34", "yb"},     {1059, "QuantisedCue", "qc"},
    {1060, "GenderClassifier", "gc"}, {1061, "GreyFeature", "lf"},    {1062, "CueSearch", "cs"},
    {1063, "ColourFeature", "cf"},    {1064, "FeatureVector", "fv"},  {1065, "Tracker", "tr"},
    {1066, "Classifier", "cl"},       {1067, "PreTemplate", "pt"},    {1068, "Operator", "op"},
};
// clang-format on

constexpr int32_t familyCount = std::size(families);

const kbs_ModuleId* findModule(const char* className) {
  const size_t length = std::strlen(className);
  if (length < 3) return nullptr;
  for (const kbs_FamilyId& family : families) {
    if (family.letter[0] != className[0]) continue;
    for (int32_t i = 0; i < family.moduleCount; ++i)
      if (std::memcmp(family.modules[i].code, className + 1, 2) == 0) return &family.modules[i];
    return nullptr;
  }
  return nullptr;
}

const kbs_ClassId* findClass(const char* className) {
  const kbs_ModuleId* module = findModule(className);
  if (!module) return nullptr;
  for (int32_t i = 0; i < module->classCount; ++i)
    if (std::strcmp(module->classes[i].name, className) == 0) return &module->classes[i];
  return nullptr;
}

// Null when the registry has no such place.
const kbs_ClassId* classAt(uint32_t family, uint32_t module, uint32_t index) {
  if (family >= uint32_t(familyCount) || module >= uint32_t(families[family].moduleCount))
    return nullptr;
  const kbs_ModuleId& owner = families[family].modules[module];
  return index < uint32_t(owner.classCount) ? &owner.classes[index] : nullptr;
}

void registerModule(int32_t family, kbs_ModuleId* modules, int32_t moduleCount, uint32_t moduleId,
                    kbs_ClassId* table, int32_t count, kbs_Factory factory) {
  if (!families[family].modules) kbs_FamilyId::setModules(family, modules, moduleCount);
  const int32_t index = moduleId & 0x3ff;
  krt_require(index < moduleCount);
  modules[index].setClasses(count, table, factory, families[family]);
}

}  // namespace

void kbs_FamilyId::setModules(int32_t familyIndex, kbs_ModuleId* table, int32_t count) {
  krt_require(familyIndex >= 0 && familyIndex < familyCount && !families[familyIndex].modules);
  kbs_FamilyId& family = families[familyIndex];
  family.moduleCount = count;
  family.modules = table;
  for (int32_t i = 0; i < count; ++i) krt_require(int32_t(table[i].id & 0x3ff) == i);
}

void kbs_ModuleId::setClasses(int32_t count, kbs_ClassId* table, kbs_Factory moduleFactory,
                              const kbs_FamilyId& owner) {
  krt_require(!family);
  classCount = count;
  classes = table;
  factory = moduleFactory;
  family = &owner;
  for (int32_t i = 0; i < count; ++i) krt_require(int32_t(table[i].id & 0xfff) == i);
  for (int32_t i = 0; i < count; ++i) table[i].resolveBase(*this);
}

const kbs_FamilyId& kbs_familyByIndex(int32_t familyIndex) {
  krt_require(familyIndex >= 0 && familyIndex < familyCount);
  return families[familyIndex];
}

void kbs_registerKernelModule(uint32_t moduleId, kbs_ClassId* table, int32_t count,
                              kbs_Factory factory) {
  registerModule(0, kernelModules, std::size(kernelModules), moduleId, table, count, factory);
}

void qbs_registerPerceptionModule(uint32_t moduleId, kbs_ClassId* table, int32_t count,
                                  kbs_Factory factory) {
  registerModule(1, perceptionModules, std::size(perceptionModules), moduleId, table, count,
                 factory);
}

kbs_ClassId::kbs_ClassId(uint32_t classId) : kbs_ClassId(kbs_classById(classId)) {}
kbs_ClassId::kbs_ClassId(const char* className) : kbs_ClassId(kbs_classByName(className)) {}

void kbs_ClassId::registerClass(uint32_t classId, const char* className,
                                const char* baseClassName) {
  *this = kbs_ClassId();
  id = classId;
  name = className;
  baseName = baseClassName;
}

void kbs_ClassId::resolveBase(const kbs_ModuleId& owner) {
  krt_require(!module);
  module = &owner;
  if (kbs_isClassName(baseName)) {
    base = &kbs_classByName(baseName);
  } else if (baseName[0]) {
    // Only the placeholder of a module may stand for "no base".
    krt_require(std::strlen(baseName) == 11 && std::strcmp(baseName + 4, "NoClass") == 0);
  }
}

kbs_Object* kbs_ClassId::createObject() const {
  krt_require(module && module->factory);
  return module->factory(id);
}

const kbs_ClassId& kbs_classByIndex(int32_t family, int32_t module, int32_t index) {
  const kbs_ClassId* found = classAt(family, module, index);
  krt_require(found);
  return *found;
}

const kbs_ClassId& kbs_classById(uint32_t classId) {
  return kbs_classByIndex(classId >> 22 & 0x3ff, classId >> 12 & 0x3ff, classId & 0xfff);
}

const kbs_ClassId& kbs_classByName(const char* className) {
  const kbs_ClassId* found = findClass(className);
  krt_require(found);
  return *found;
}

bool kbs_isClassId(uint32_t classId) {
  return (classId & 0xfff) != 0 &&
         classAt(classId >> 22 & 0x3ff, classId >> 12 & 0x3ff, classId & 0xfff);
}

bool kbs_isClassName(const char* className, uint32_t* classId) {
  const kbs_ClassId* found = findClass(className);
  if (!found || (found->id & 0xfff) == 0) return false;
  if (classId) *classId = found->id;
  return true;
}
