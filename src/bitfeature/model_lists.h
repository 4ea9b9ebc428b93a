// For model fields that take one part or a collection of parts.
#pragma once

#include <vector>

#include "kernel/basic/object_collection.h"

// Lists the elements of a collection, or else the object itself. Fatal unless all are a T.
template <class T>
void qbf_listParts(const kbs_Object& held, std::vector<const T*>& parts) {
  parts.clear();
  const auto* collection = kbs_maybe<kbs_ObjectCollection>(&held);
  if (!collection) return parts.push_back(&kbs_as<T>(held));
  for (int32_t i = 0; i < collection->size(); ++i)
    parts.push_back(&collection->elementAs<T>(collection->idAt(i)));
}
