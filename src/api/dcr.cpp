#include <idrel/face.h>

#include <algorithm>
#include <cmath>
#include <cstring>

#include "cue/maker/template_maker.h"
#include "cue/pre_cue.h"
#include "detector/rotation.h"
#include "graph/spatial_graph.h"
#include "image/image_info.h"
#include "kernel/basic/float_arr.h"
#include "kernel/basic/number_arrs.h"
#include "kernel/basic/value_objs.h"
#include "kernel/runtime/mem_in_stream.h"
#include "kernel/runtime/mem_out_stream.h"
#include "kernel/runtime/nesting.h"
#include "kernel/runtime/open_stream.h"
#include "pipeline/common_dcr.h"
#include "pipeline/record_image.h"
#include "tensor/rect.h"

void qmx_DCR::rawInit() { record_ = new kpi_CommonDCR; }

qmx_DCR::qmx_DCR() { rawInit(); }

qmx_DCR::qmx_DCR(const qmx_DCR& other) : qmx_DCR(other.dcr()) {}

qmx_DCR::qmx_DCR(const kpi_CommonDCR& record) {
  rawInit();
  *record_ = record;
}

qmx_DCR::~qmx_DCR() { delete record_; }

qmx_DCR& qmx_DCR::operator=(const qmx_DCR& other) {
  *record_ = other.dcr();
  return *this;
}

qmx_DCR& qmx_DCR::operator=(const kpi_CommonDCR& record) {
  *record_ = record;
  return *this;
}

qmx_DCR& qmx_DCR::copy(const qmx_DCR& other) {
  kpi_CommonDCR own;  // other handles may share the old items
  own.deepCopy(other.dcr());
  kpi_dropStrayColours(own.items());
  return *this = own;
}

void qmx_DCR::free() { record_->clear(); }

qmx_Module& qmx_DCR::operator>>(qmx_Module& module) const {
  module.in(*this);
  return module;
}

qmx_DCR& qmx_DCR::operator>>(qmx_DCR& target) const { return target = *this; }

// ---- The face -----------------------------------------------------------------------------------

bool qmx_DCR::approved() const { return record_->approved(); }
void qmx_DCR::approved(bool on) { record_->setApproved(on); }
float qmx_DCR::confidence() const { return record_->confidence(); }
void qmx_DCR::confidence(float value) { record_->setConfidence(value); }
float qmx_DCR::classConfidence(qmx_ObjectClassType type) const {
  return record_->classConfidence(type);
}
float qmx_DCR::age() const { return record_->item<kbs_FloatObj>(kpi_AGE).value; }
int qmx_DCR::trackID() const { return record_->trackId(); }

template <class Value>
static void store(Value* target, Value value) {
  if (target) *target = value;
}

void qmx_DCR::getBoundingBox(float* xMin, float* yMin, float* xMax, float* yMax) const {
  const kts_FloatRect box(*record_->object(kpi_FACADE_BOUNDING_BOX));
  store(xMin, box.vecMin.x);
  store(yMin, box.vecMin.y);
  store(xMax, box.vecMax.x);
  store(yMax, box.vecMax.y);
}

void qmx_DCR::getBoundingBox(float& xMin, float& yMin, float& xMax, float& yMax) const {
  getBoundingBox(&xMin, &yMin, &xMax, &yMax);
}

bool qmx_DCR::getPoseAngles(float* tilt, float* pan, float* roll) const {
  kts_Float3DVec pose;
  if (const auto* angles = record_->find<kbs_FloatArr>(kpi_POSE_INFO)) {
    if (angles->size() < 3) return false;
    pose = {(*angles)[0], (*angles)[1], (*angles)[2]};
  } else if (const auto* graph = record_->find<kgp_SpatialGraph>(kpi_MAIN_SPATIAL_GRAPH)) {
    pose = qde_anglesFromRotation(graph->principalMat, qde_PAN_FIRST);
  } else {
    return false;
  }
  store(tilt, pose.x);
  store(pan, pose.y);
  store(roll, pose.z);
  return true;
}

// ---- Landmarks ----------------------------------------------------------------------------------

static const kgp_SpatialNode& landmark(const kpi_CommonDCR& record, int index) {
  return std::as_const(record.item<kgp_SpatialGraph>(kpi_FACADE_GRAPH)).node(index);
}

int qmx_DCR::numberOfNodes() const {
  const auto* graph = record_->find<kgp_SpatialGraph>(kpi_FACADE_GRAPH);
  return graph ? graph->nodeCount() : 0;
}

int qmx_DCR::nodeID(int index) const { return landmark(*record_, index).id; }
float qmx_DCR::nodeXPosition(int index) const { return landmark(*record_, index).position.x; }
float qmx_DCR::nodeYPosition(int index) const { return landmark(*record_, index).position.y; }
float qmx_DCR::nodeZPosition(int index) const { return landmark(*record_, index).position.z; }

bool qmx_DCR::getNodePosition(int nodeId, float* x, float* y, float* z) const {
  const auto* graph = record_->find<kgp_SpatialGraph>(kpi_FACADE_GRAPH);
  const int32_t index = graph ? graph->indexOfId(nodeId) : -1;
  if (index < 0) return false;
  const kts_Float3DVec& position = graph->node(index).position;
  store(x, position.x);
  store(y, position.y);
  store(z, position.z);
  return true;
}

void qmx_DCR::setFaceCoordinates(float x0, float y0, float x1, float y1, float x2, float y2) {
  constexpr float farthest = 1e10f;
  // The ids of the eyes and of the mouth in the landmark graphs of model files.
  const struct {
    int32_t id;
    float x, y;
  } points[] = {{0, x0, y0}, {1, x1, y1}, {45, x2, y2}};
  kgp_SpatialGraph graph;
  for (const auto& point : points) {
    if (!(point.x <= farthest && point.y <= farthest)) continue;
    krt_require(std::isfinite(point.x) && std::isfinite(point.y));
    kgp_SpatialNode& node = *graph.appendNode();
    node.id = point.id;
    node.position = {point.x, point.y, 0};
  }
  krt_require(graph.nodeCount() >= 2);
  record_->make<kgp_SpatialGraph>(kpi_MAIN_SPATIAL_GRAPH) = graph;
}

// ---- Templates ----------------------------------------------------------------------------------

unsigned int qmx_DCR::templateSize() const {
  if (!record_->findObject(kpi_MAIN_VISUAL_CUE)) return 0;
  return 4 * uint32_t(kpi_storedTemplate(*record_).memSize());
}

int qmx_DCR::getTemplate(void* buffer, unsigned int size) const {
  const kvc_Cue& cue = kpi_storedTemplate(*record_);
  krt_require(buffer && cue.memSize() <= int64_t(size / 4));
  return cue.memWrite(static_cast<uint32_t*>(buffer), int32_t(size / 4));
}

unsigned int qmx_DCR::preTemplateSize() const {
  const auto* preCue = record_->find<kvc_PreCue>(kpi_PRE_CUE);
  return preCue ? uint32_t(preCue->binarySize()) : 0;
}

unsigned int qmx_DCR::getPreTemplate(void* buffer, unsigned int size) const {
  const kvc_PreCue& preCue = *record_->preCue();
  const uint32_t expected = uint32_t(preCue.binarySize());
  krt_require(expected <= size);
  ksm_MemOutStream out(buffer, size, ksm_BINARY);
  preCue.write(out);
  krt_require(out.size() == expected);
  return expected;
}

// Records and pre-templates may come from strangers.
template <class Target>
static void readBlob(const void* data, unsigned int size, Target& target) {
  const krt_FileChainGuard chain({.fromStranger = true});
  ksm_MemInStream in(data, size, ksm_BINARY);
  in.mayNameFiles = false;
  target.read(in);
}

template <class Target>
static void readFile(const char* fileName, Target& target) {
  const krt_FileChainGuard chain({.fromStranger = true});
  target.read(*ksm_openInStream(fileName, ksm_DETECT));
}

// Both read everything before the record changes.
void qmx_DCR::putPreTemplate(const void* data, unsigned int size) {
  kbs_ObjectRef read;
  readBlob(data, size, read);
  record_->itemRef(kpi_PRE_CUE).object = read.object;
}

void qmx_DCR::readPreTemplate(const char* fileName) {
  kbs_ObjectRef read;
  readFile(fileName, read);
  record_->itemRef(kpi_PRE_CUE).object = read.object;
}

// ---- Where the picture comes from ---------------------------------------------------------------

int qmx_DCR::imageID() const { return record_->imageId(); }
void qmx_DCR::imageID(int id) { record_->setImageId(id); }
int qmx_DCR::imageNr() const { return record_->imageNr(); }
void qmx_DCR::imageNr(int number) {
  record_->make<kim_ImageInfo>(kpi_MAIN_IMAGE_INFO).imageNumber = number;
}
double qmx_DCR::acquisitionTime() const { return record_->acquisitionTime(); }
void qmx_DCR::setAcquisitionTime(double seconds) { record_->setAcquisitionTime(seconds); }

void qmx_DCR::getImageTag(char* buffer, int length) const {
  const char* tag = record_->imageTag().c_str();
  if (length < 1) return;
  krt_require(buffer);
  std::strncpy(buffer, tag, size_t(length));
}

void qmx_DCR::putImageTag(const char* tag) { record_->setImageTag(tag ? tag : ""); }

// ---- User data and whole records ----------------------------------------------------------------

unsigned int qmx_DCR::userDataSize() const {
  const auto* data = record_->find<kbs_ByteArr>(kpi_USER_DATA);
  return data ? uint32_t(data->size()) : 0;
}

unsigned int qmx_DCR::getUserData(void* buffer, unsigned int size) const {
  krt_require(buffer || size == 0);
  return record_->getUserData(buffer, size);
}

void qmx_DCR::putUserData(const void* data, unsigned int size) { record_->setUserData(data, size); }

void qmx_DCR::write(const char* fileName) const { record_->writeToFile(fileName, ksm_BINARY); }

void qmx_DCR::read(const char* fileName) { readFile(fileName, *record_); }

int qmx_DCR::write(void* buffer, unsigned int capacity) const {
  ksm_MemOutStream out(buffer, std::min<uint32_t>(capacity, INT32_MAX), ksm_BINARY);
  record_->write(out);
  return int(out.size());
}

void qmx_DCR::read(const void* data, unsigned int size) { readBlob(data, size, *record_); }
