/*
 * Keeps the items of a record as reference-counted objects under numeric ids, with typed access to
 * the common ones. findObject() answers null for a missing item, while object() is fatal. Items
 * may be shared between ids and with other holders, which getOrCreate() heeds for pictures and
 * copyItem() for whatever it overwrites. The image id, tag, confidence and acquisition time are
 * stored twice, in an item of their own and in the main image info: setters write both, and
 * getters prefer the own item.
 */
#include "pipeline/common_dcr.h"

#include <algorithm>

#include "cue/id_cue.h"
#include "cue/pre_cue.h"
#include "image/image.h"
#include "image/image_info.h"
#include "kernel/basic/number_arrs.h"
#include "kernel/basic/string_list.h"
#include "kernel/basic/value_objs.h"
#include "kernel/runtime/object_class.h"
#include "tensor/rect.h"

KBS_CLASS(kpi_CommonDCR, kbs_DataCarrier);

namespace {
constexpr int32_t firstTemporary = 0x200;  // in the low 12 bits of an id
}

kpi_CommonDCR::kpi_CommonDCR() : items_(krt_new<kbs_ObjectSet>()) { status_ = kpi_CURRENT_FORMAT; }

kbs_Object* kpi_CommonDCR::findObject(int32_t id) const {
  // A slot can exist without an object, so null may also mean an empty slot.
  return items_->contains(id) ? items_->element(id) : nullptr;
}

kbs_Object* kpi_CommonDCR::object(int32_t id) const {
  kbs_Object* found = findObject(id);
  krt_require(found);
  return found;
}

kbs_ObjectRef& kpi_CommonDCR::itemRef(int32_t id) {
  krt_require(id != kpi_UNUSED);
  return items_->insert(id);
}

kbs_Object* kpi_CommonDCR::getOrCreate(int32_t id, const kbs_ClassId& itemClass,
                                       const kbs_Object* input) {
  kbs_ObjectRef& element = itemRef(id);
  // A missing item or one of another class is created anew under this id alone; other ids keep the
  // old object.
  if (!element || element.object->classId().id != itemClass.id) return element.create(itemClass);
  if (const auto* image = kbs_maybe<kim_Image>(element.object.get())) {
    // Counts the references that are accounted for: one for each id here, and the caller's hold if
    // the input is this very picture. With two ids and that hold, a count of 3 allows reuse. A
    // count of 4 means a foreign holder, so a new picture takes its place and the holder keeps the
    // old pixels.
    const int64_t ownReferences = idCount(*image) + (image == input);
    if (image->count > ownReferences) replace(*image, krt_adopt(itemClass.createObject()));
  }
  return element.object.get();
}

int32_t kpi_CommonDCR::idCount(const kbs_Object& item) const {
  int32_t count = 0;
  for (int32_t i = 0; i < items_->size(); ++i) count += items_->element(items_->idAt(i)) == &item;
  return count;
}

// Redirects all ids that point to the item, so ids that shared a picture go on sharing its
// successor.
void kpi_CommonDCR::replace(const kbs_Object& item, const krt_TmplPtr<kbs_Object>& successor) {
  for (int32_t i = 0; i < items_->size(); ++i)
    if (kbs_ObjectRef& element = items_->ref(items_->idAt(i)); element.object.get() == &item)
      element.object = successor;
}

kbs_Object& kpi_CommonDCR::deepCopy(const kbs_Object& other) {
  const auto& record = kbs_as<kpi_CommonDCR>(other);
  const krt_TmplPtr<kbs_ObjectSet> source = record.items_;
  status_ = record.status_;
  // If both records use the same set, copies go into a new one, so the set being walked isn't
  // changed. Otherwise own items that the source lacks stay, except the stale ones dropped below.
  if (items_ == source) items_ = krt_new<kbs_ObjectSet>();
  for (int32_t i = 0; i < source->size(); ++i) {
    const int32_t id = source->idAt(i);
    const kbs_Object* item = source->element(id);
    // Temporaries are not copied: 0x1205 & 0xfff is 0x205 and is skipped, while 0x1105 gives 0x105
    // and is copied.
    if (!item || (id & 0xfff) >= firstTemporary) continue;
    copyItem(id, *item);
  }
  // A picture must not get the colours of the one it replaces, nor a face the pose.
  const auto dropStale = [&](int32_t detail, int32_t main) {
    if (record.findObject(main) && !record.findObject(detail)) items_->remove(detail);
  };
  dropStale(kpi_MAIN_UV_IMAGE, kpi_MAIN_BYTE_IMAGE);
  dropStale(kpi_POSE_INFO, kpi_MAIN_SPATIAL_GRAPH);
  return *this;
}

void kpi_CommonDCR::copyFacade(const kpi_CommonDCR& other) {
  // Facade items that the other record lacks are normally removed here. They stay if this record
  // has a face graph and the other has none.
  const bool keepsFace =
      findObject(kpi_MAIN_SPATIAL_GRAPH) && !other.findObject(kpi_MAIN_SPATIAL_GRAPH);
  for (const int32_t id : {kpi_FACADE_GRAPH, kpi_FACADE_BOUNDING_BOX}) {
    if (const kbs_Object* item = other.findObject(id))
      copyItem(id, *item);
    else if (!keepsFace)
      items_->remove(id);
  }
}

void kpi_CommonDCR::copyItem(int32_t id, const kbs_Object& item) {
  kbs_ObjectRef& own = itemRef(id);
  // Emptying the slot first gives up only this reference, so create() can't hand the shared object
  // to deepCopy() for overwriting.
  if (own && own.object->count > 1) own.clear();  // other ids or records keep it as it is
  items_->create(id, item.classId())->deepCopy(item);
}

void kpi_CommonDCR::clear() {
  // A new set is made instead of emptying the old one, since another holder of that set would lose
  // its items too.
  items_ = krt_new<kbs_ObjectSet>();
  setApproved(false);
}

int32_t kpi_CommonDCR::imageId() const {
  if (const auto* id = find<kbs_IntObj>(kpi_IMAGE_ID)) return id->value;
  return item<kim_ImageInfo>(kpi_MAIN_IMAGE_INFO).id;
}

void kpi_CommonDCR::setImageId(int32_t id) {
  make<kim_ImageInfo>(kpi_MAIN_IMAGE_INFO).id = id;
  make<kbs_IntObj>(kpi_IMAGE_ID).value = id;
  // The cue is only kept in step when there is one; it isn't created for the id.
  if (auto* cue = kbs_maybe<kvc_IdCue>(findObject(kpi_MAIN_VISUAL_CUE))) cue->id = id;
}

int32_t kpi_CommonDCR::imageNr() const {
  return item<kim_ImageInfo>(kpi_MAIN_IMAGE_INFO).imageNumber;
}

const kbs_String& kpi_CommonDCR::imageTag() const {
  if (const auto* tag = find<kbs_StringObj>(kpi_IMAGE_TAG)) return tag->value;
  return item<kim_ImageInfo>(kpi_MAIN_IMAGE_INFO).imageTag;
}

void kpi_CommonDCR::setImageTag(const kbs_String& tag) {
  make<kim_ImageInfo>(kpi_MAIN_IMAGE_INFO).imageTag = tag;
  make<kbs_StringObj>(kpi_IMAGE_TAG).value = tag;
}

int32_t kpi_CommonDCR::trackId() const { return item<kbs_IntObj>(kpi_TRACK_ID).value; }

float kpi_CommonDCR::confidence() const {
  if (const auto* confidence = find<kbs_FloatObj>(kpi_CONFIDENCE)) return confidence->value;
  return float(item<kim_ImageInfo>(kpi_MAIN_IMAGE_INFO).confidence);
}

bool kpi_CommonDCR::hasConfidence() const {
  // Matches the two places where confidence() looks.
  return findObject(kpi_CONFIDENCE) || findObject(kpi_MAIN_IMAGE_INFO);
}

void kpi_CommonDCR::setConfidence(float confidence) {
  make<kim_ImageInfo>(kpi_MAIN_IMAGE_INFO).confidence = confidence;
  make<kbs_FloatObj>(kpi_CONFIDENCE).value = confidence;
}

float kpi_CommonDCR::classConfidence(int32_t classType) const {
  const auto* classes = find<kbs_ObjectSet>(kpi_CLASS_INFO);
  // The answer is -1 when the class set, the entry or a float value in it is missing.
  if (!classes || !classes->contains(classType)) return -1;
  const auto* confidence = classes->ref(classType).asOptional<kbs_FloatObj>();
  return confidence ? confidence->value : -1;
}

double kpi_CommonDCR::acquisitionTime() const {
  if (const auto* time = find<kbs_DoubleObj>(kpi_ACQUISITION_TIME)) return time->value;
  return item<kim_ImageInfo>(kpi_MAIN_IMAGE_INFO).acquisitionTime.seconds;
}

void kpi_CommonDCR::setAcquisitionTime(double seconds) {
  make<kbs_DoubleObj>(kpi_ACQUISITION_TIME).value = seconds;
  make<kim_ImageInfo>(kpi_MAIN_IMAGE_INFO).acquisitionTime.seconds = seconds;
}

kts_FloatRect* kpi_CommonDCR::facadeBoundingBox() const {
  return &item<kts_FloatRect>(kpi_FACADE_BOUNDING_BOX);
}

kvc_PreCue* kpi_CommonDCR::preCue(int32_t id) const { return &item<kvc_PreCue>(id); }

void kpi_CommonDCR::setUserData(const void* data, uint32_t size) {
  // The size is stored as a signed number, hence the upper limit. Null data is accepted only with
  // size 0, where nothing is copied.
  krt_require(size <= INT32_MAX && (data || size == 0));
  auto& stored = make<kbs_ByteArr>(kpi_USER_DATA);
  stored.setSize(int32_t(size));
  std::copy_n(static_cast<const uint8_t*>(data), size, stored.begin());
  setApproved(true);
}

uint32_t kpi_CommonDCR::getUserData(void* buffer, uint32_t capacity) const {
  const auto* stored = find<kbs_ByteArr>(kpi_USER_DATA);
  if (!stored) return 0;
  // Data that exceeds the buffer is cut off, and the result is the number of bytes copied, not
  // stored: 10 stored bytes and a capacity of 4 return 4.
  const uint32_t size = std::min(uint32_t(stored->size()), capacity);
  std::copy_n(stored->begin(), size, static_cast<uint8_t*>(buffer));
  return size;
}
