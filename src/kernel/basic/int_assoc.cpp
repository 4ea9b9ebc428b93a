#include "kernel/basic/int_assoc.h"

#include "kernel/runtime/object_class.h"

KBS_CLASS(kbs_IntAssoc, kbs_Object);

namespace {
void insertAt(kbs_IntArr& array, int32_t position, int32_t value) {
  array.append(value);
  std::copy_backward(array.begin() + position, array.end() - 1, array.end());
  array[position] = value;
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
  const auto readEntry = [&] {
    int32_t id;
    kbs_String name;
    if (in.isText()) {
      in.readI32(id);
      in.expectKeyword("=");
      in.skipBlanks();
      name.readLine(in);
    } else {
      name.readLine(in);
      in.readI32(id);
    }
    add(name, id);
  };
  if (!in.isText() || in.acceptKeyword("numberOfAssocs =")) {  // in text the older form
    const int32_t count = in.readCount(5);
    for (int32_t i = 0; i < count; ++i) readEntry();
  } else {
    while (!in.acceptKeyword("end_of_list")) readEntry();
  }
  return in;
}
