/*
 * Implements two lists: kbs_ObjectList holds objects, kbs_ObjectFList holds links that can load
 * them from files. Both share writeList and readAnyList, which takes a list in its own form,
 * another container, or lines of file names, and hands the last two to the list's copy. The
 * transfer mode runs through copy and assign down to the single element. File names become objects
 * by way of a kbs_ObjectFList, whose links load when an element is asked for.
 */
#include "kernel/basic/object_list.h"

#include "kernel/basic/string_list.h"
#include "kernel/runtime/nesting.h"
#include "kernel/runtime/object_class.h"
#include "kernel/runtime/paths.h"

KBS_CLASS(kbs_ObjectList, kbs_ObjectCollection);
KBS_CLASS(kbs_ObjectFList, kbs_ObjectCollection);

namespace {

// Binary lists start with their count. Text has no count and needs the closing word instead, which
// readList looks for.
template <class Elements>
void writeList(ksm_OutStream& out, const Elements& elements) {
  if (!out.isText()) out.writeI32(elements.size());
  for (int32_t i = 0; i < elements.size(); ++i) {
    if (out.isText()) out.writeText("\n");
    elements[i].write(out);
  }
  if (out.isText()) out.writeText("\nend_of_list\n");
}

// Everything behind the header of the list's own class.
template <class List, class Elements>
void readList(ksm_InStream& in, List& list, Elements& elements) {
  if (!in.isText()) {
    const int32_t count = in.readCount(1, true);
    // Elements are added one at a time, so the list grows only with what has been read, whatever
    // the count claims.
    for (int32_t i = 0; i < count; ++i) elements.append().read(in);
  } else if (in.acceptKeyword("load")) {
    krt_require(in.mayNameFiles);
    // The file may itself say load and name a further one. The guard keeps that chain within its
    // longest length.
    krt_NestingGuard guard(krt_FileChain::current.length, krt_FileChain::current.longest());
    kbs_String name;
    name.read(in);
    list.readFromFile(kbs_findFile(name.c_str(), kbs_SEARCH_PATH, krt_READABLE));
  } else {
    while (!in.acceptKeyword("end_of_list")) {
      // The closing word may be missing at the end of the file, provided that at least one element
      // was read.
      if (in.eof() && elements.size() > 0) break;
      elements.append().read(in);
    }
  }
}

// A list takes what stands in the stream: its own form, another container, or plain file names.
template <class List, class Elements>
ksm_InStream& readAnyList(ksm_InStream& in, List& list, Elements& elements) {
  // Only looks at the class, so that the branch chosen can still read the header itself.
  const kbs_ClassId next = kbs_ClassId::peek(in);
  if (next.isKindOf(List::descriptor())) {
    list.clear();
    // Names the base class to read the header alone; the virtual read would come back to this
    // function.
    list.kbs_Object::read(in);
    readList(in, list, elements);
  } else if (next.id != 0) {
    kbs_ObjectRef other;
    other.read(in);
    krt_require(bool(other));
    // The strings would be taken as file names, so the stream must permit those here too.
    if (other.object->isKindOf(kbs_StringListObj::descriptor())) krt_require(in.mayNameFiles);
    list.copy(*other.object, kbs_SHARE);  // nobody else holds what has just been read
  } else {
    krt_require(in.isText() && in.mayNameFiles);  // no binary file is a list of names
    kbs_StringList names;
    names.readLines(in);
    kbs_ObjectFList files;
    files.setFileNames(names);
    // A kbs_ObjectFList takes over the names, while a kbs_ObjectList takes the objects behind
    // them.
    list.copy(files);
  }
  return in;
}

}  // namespace

void kbs_ObjectList::assign(const kbs_ObjectCollection& other, int32_t mode) {
  if (this == &other) return;
  elements_.setSize(other.size());
  for (int32_t i = 0; i < size(); ++i) kbs_transfer(other, other.idAt(i), mode, elements_[i]);
}

// Unlike in kbs_ObjectArr, an object already there stays even if the classes differ, and its own
// copy has to cope: a held kbs_DoubleArr given a kbs_FloatArr remains a kbs_DoubleArr with
// converted values.
void kbs_ObjectList::setElement(int32_t i, const kbs_Object& other) {
  if (kbs_Object* held = element(i))
    held->copy(other);
  else
    elements_[i].setClone(other);
}

// Looks for the very object, by address and not by value. The result is size() when it is not in
// the list.
int32_t kbs_ObjectList::indexOf(const kbs_Object& object) const {
  int32_t i = 0;
  while (i < size() && element(i) != &object) ++i;
  return i;
}

kbs_Object& kbs_ObjectList::copy(const kbs_Object& other, int32_t mode) {
  // A list of strings is taken as file names, and the objects are cloned whatever the mode.
  if (const auto* names = kbs_maybe<kbs_StringListObj>(&other)) {
    kbs_ObjectFList files;
    files.setFileNames(names->list);
    assign(files, kbs_CLONE);
  } else {
    // The cast below would let every container through, a kbs_ObjectSet too; this narrows it to
    // three classes.
    krt_require(other.isKindOf(kbs_ObjectList::descriptor()) ||
                other.isKindOf(kbs_ObjectArr::descriptor()) ||
                other.isKindOf(kbs_ObjectFList::descriptor()));
    assign(kbs_as<kbs_ObjectCollection>(other), mode);
  }
  return *this;
}

kbs_Object& kbs_ObjectList::deepCopy(const kbs_Object& other) {
  // Takes only a kbs_ObjectList, whereas copy converts other containers.
  const auto& list = kbs_as<kbs_ObjectList>(other);
  if (this == &list) return *this;
  elements_.setSize(list.size());
  for (int32_t i = 0; i < size(); ++i) kbs_deepCopy(list.element(i), elements_[i]);
  return *this;
}

bool kbs_ObjectList::operator==(const kbs_Object& other) const {
  const auto* list = kbs_maybe<kbs_ObjectList>(&other);
  return list && sameElements(*list);
}

ksm_OutStream& kbs_ObjectList::write(ksm_OutStream& out) const {
  kbs_Object::write(out);
  writeList(out, elements_);
  return out;
}

ksm_InStream& kbs_ObjectList::read(ksm_InStream& in) { return readAnyList(in, *this, elements_); }

void kbs_ObjectFList::setFileNames(const kbs_StringList& names) {
  clear();
  for (int32_t i = 0; i < names.size(); ++i) elements_.append().link.setName(names[i]);
}

krt_TmplPtr<kbs_Object> kbs_ObjectFList::elementPtr(int32_t i) const {
  // Loads through a copy of the link, so that the list does not hold on to the object: it lives as
  // long as the caller keeps the pointer. An object that is already loaded is shared.
  kbs_FileLink link = at(i).link;
  return link.loaded();
}

void kbs_ObjectFList::setElement(int32_t i, const kbs_Object& other) {
  if (kbs_Object* held = element(i))
    held->copy(other);
  else
    elements_[i].setClone(other);
}

void kbs_ObjectFList::unload(int32_t i, bool recursive) {
  // Without a file name the object could not be read again, so it stays and only containers inside
  // it are unloaded. With a name the list lets go of it, and the next request loads it anew.
  if (at(i).link.fileName().isEmpty())
    kbs_ObjectCollection::unload(i, recursive);
  else
    elements_[i].link.object = nullptr;
}

kbs_Object& kbs_ObjectFList::copy(const kbs_Object& other, int32_t mode) {
  if (this == &other) return *this;
  if (const auto* files = kbs_maybe<kbs_ObjectFList>(&other)) {
    elements_.setSize(files->size());
    // Sharing copies the link, so both lists hold the same loaded object; otherwise the assignment
    // of the reference clones it. A file not yet loaded stays so in either case.
    for (int32_t i = 0; i < size(); ++i)
      if (mode == kbs_SHARE)
        elements_[i].link = files->elements_[i].link;
      else
        elements_[i] = files->elements_[i];
  } else if (const auto* names = kbs_maybe<kbs_StringListObj>(&other)) {
    setFileNames(names->list);
  } else {
    const auto& list = kbs_as<kbs_ObjectList>(other);
    clear();
    for (int32_t i = 0; i < list.size(); ++i) {
      // The transfer needs a kbs_ObjectRef as its target, so the object passes through one. The
      // new link has no file name and will be written with the object inline.
      kbs_ObjectRef element;
      kbs_transfer(list, i, mode, element);
      elements_.append().link.object = element.object;
    }
  }
  return *this;
}

kbs_Object& kbs_ObjectFList::deepCopy(const kbs_Object& other) {
  const auto& files = kbs_as<kbs_ObjectFList>(other);
  if (this == &files) return *this;
  // Only elements below this index were there before: going from 3 to 5 elements, 0 to 2 may hold
  // something to fill, while 3 and 4 are new.
  const int32_t kept = std::min(size(), files.size());
  elements_.setSize(files.size());
  for (int32_t i = 0; i < size(); ++i) {
    const kbs_Object* source = files.element(i);
    kbs_Object* held = i < kept ? element(i) : nullptr;
    if (held && source) {
      // The held object is filled in place, so whoever shares it sees the change.
      held->deepCopy(*source);
    } else {
      kbs_ObjectRef copied;
      kbs_deepCopy(source, copied);
      // Only the object of the link is replaced here; its file name is not touched.
      elements_[i].link.object = copied.object;
    }
  }
  return *this;
}

bool kbs_ObjectFList::operator==(const kbs_Object& other) const {
  const auto* files = kbs_maybe<kbs_ObjectFList>(&other);
  return files && sameElements(*files);
}

void kbs_ObjectFList::resolveRefs() {
  for (int32_t i = 0; i < size(); ++i) elements_[i].link.makeInline();
}

ksm_OutStream& kbs_ObjectFList::write(ksm_OutStream& out) const {
  kbs_Object::write(out);
  // Each element writes itself as a kbs_ObjectFRef does, so one with a file name goes out as the
  // name and is not loaded for it.
  writeList(out, elements_);
  return out;
}

ksm_InStream& kbs_ObjectFList::read(ksm_InStream& in) { return readAnyList(in, *this, elements_); }
