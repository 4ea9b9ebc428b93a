#include "kernel/basic/int_assoc.h"

#include "kernel/runtime/object_class.h"

KBS_CLASS(kbs_IntAssoc, kbs_Object);

namespace {
void insertAt(kbs_IntArr& array, int32_t position, int32_t value) {
  array.append(value);
  std::copy_backward(array.begin() + position, array.end() - 1, array.end());
  array[position] = value;
}

// The order that `add` leaves: ascending, and of equal entries the first one behind the others.
template <class Compare>
kbs_IntArr orderOfAdded(int32_t count, const Compare& compare) {
  kbs_IntArr order(count);
  order.setIndexSequence(kbs_ASCENDING);
  kbs_heapSort(order.data(), count, [&](int32_t a, int32_t b) {
    const int difference = compare(a, b);
    return difference != 0 ? difference > 0 : a > b;
  });
  for (int32_t first = 0, end; first < count; first = end) {
    for (end = first + 1; end < count && compare(order[first], order[end]) == 0;) ++end;
    std::rotate(order.begin() + first, order.begin() + first + 1, order.begin() + end);
  }
  return order;
}
}  // namespace

int32_t kbs_IntAssoc::position(const krt_String& name) const {
  return kbs_String::sortedPosition(name, size(),
                                    [&](int32_t i) -> const krt_String& { return names_[i]; });
}

bool kbs_IntAssoc::find(const krt_String& name, int32_t& id) const {
  const int32_t at = position(name);
  if (at >= size() || !(names_[at] == name)) return false;
  id = ids_[at];
  return true;
}

void kbs_IntAssoc::add(const krt_String& name, int32_t id) {
  const int32_t at = position(name);
  const int32_t byId = kbs_searchSorted(id, ids_, idOrder_);
  names_.insert(at, name);
  insertAt(ids_, at, id);
  for (int32_t& index : idOrder_) index += index >= at;
  insertAt(idOrder_, byId, at);
}

void kbs_IntAssoc::addAll(const std::vector<kbs_String>& names, const kbs_IntArr& ids) {
  const kbs_IntArr byName = orderOfAdded(ids.size(), [&](int32_t a, int32_t b) {
    return krt_String::compare(names[size_t(a)], names[size_t(b)]);
  });
  kbs_IntArr positions(ids.size());
  ids_.setSize(ids.size());
  for (int32_t i = 0; i < ids.size(); ++i) {
    const int32_t entry = byName[i];
    names_.append(names[size_t(entry)]);
    ids_[i] = ids[entry];
    positions[entry] = i;
  }
  idOrder_ = orderOfAdded(ids.size(), [&](int32_t a, int32_t b) {
    return ids[a] == ids[b] ? 0 : ids[a] < ids[b] ? -1 : 1;
  });
  for (int32_t& entry : idOrder_) entry = positions[entry];
}

void kbs_IntAssoc::clear() {
  names_.clear();
  ids_.clear();
  idOrder_.clear();
}

ksm_OutStream& kbs_IntAssoc::write(ksm_OutStream& out) const {
  kbs_Object::write(out);
  if (out.isText())
    out.writeText("\n");
  else
    out.writeI32(size());
  for (int32_t i = 0; i < size(); ++i) {
    if (out.isText()) {
      out.writeI32(ids_[i]);
      out.writeText(" \t= \t");
    }
    names_[i].writeText(out);
    out.writeText("\n");
    if (!out.isText()) out.writeI32(ids_[i]);
  }
  if (out.isText()) out.writeText("end_of_list\n");
  return out;
}

ksm_InStream& kbs_IntAssoc::read(ksm_InStream& in) {
  clear();
  kbs_Object::read(in);
  std::vector<kbs_String> names;
  kbs_IntArr ids;
  const auto readEntry = [&] {
    int32_t id;
    kbs_String& name = names.emplace_back();
    if (in.isText()) {
      in.readI32(id);
      in.expectKeyword("=");
      in.skipBlanks();
      name.readLine(in);
    } else {
      name.readLine(in);
      in.readI32(id);
    }
    ids.append(id);
  };
  if (!in.isText() || in.acceptKeyword("numberOfAssocs =")) {  // in text the older form
    const int32_t count = in.readCount(5);
    for (int32_t i = 0; i < count; ++i) readEntry();
  } else {
    while (!in.acceptKeyword("end_of_list")) readEntry();
  }
  addAll(names, ids);
  return in;
}
