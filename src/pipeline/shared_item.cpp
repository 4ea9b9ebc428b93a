#include "pipeline/shared_item.h"

#include "kernel/runtime/object_class.h"

KBS_CLASS(kpi_SharedItem, kbs_Object);
KBS_CLASS(kpi_SharedItemManager, kbs_Object);

bool kpi_SharedItem::operator==(const kbs_Object& other) const {
  return other.isKindOf(descriptor());
}

void kpi_SharedItem::resolveRefs() {
  if (sharedRef) sharedRef.object->resolveRefs();
}

void kpi_SharedItem::clear() {
  name = kbs_String();
  maintenanceName = kbs_String();
  sharedRef.clear();
}

void kpi_SharedItem::fields(kbs_FieldIo& io) {
  io.version(100);
  io("name = ", name);
  io("maintenance name = ", maintenanceName);
  io("shared ref = ", sharedRef);
}

int32_t kpi_SharedItemManager::indexOf(const kbs_String& name) const {
  for (int32_t i = 0; i < items.size(); ++i) {
    const auto* item = kbs_maybe<kpi_SharedItem>(items.element(i));
    if (item && item->name == name) return i;
  }
  return -1;
}

bool kpi_SharedItemManager::operator==(const kbs_Object& other) const {
  return other.isKindOf(descriptor());
}

void kpi_SharedItemManager::fields(kbs_FieldIo& io) {
  io.version(100);
  io("shared item list = ", items);
}
