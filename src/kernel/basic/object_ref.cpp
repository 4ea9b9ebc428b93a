/*
 * Clones, creates, compares, writes and reads the single object that a reference holds. Reading
 * looks at the next keyword or header to pick the form. A quoted name goes through loadQuotedFile
 * and readFromFile back into read, this time on the named file's stream. Inline objects come from
 * kbs_readObject, and they may read references of their own, so files and objects can nest; a
 * guard on each of the two paths keeps count.
 */
#include "kernel/basic/object_ref.h"

#include "kernel/basic/file_link.h"
#include "kernel/basic/object_fref.h"
#include "kernel/runtime/in_stream.h"
#include "kernel/runtime/nesting.h"
#include "kernel/runtime/open_stream.h"
#include "kernel/runtime/out_stream.h"

const kbs_ClassId& kbs_ObjectRef::descriptor() {
  static const kbs_ClassId& registered = kbs_classByName("kbs_ObjectRef");
  return registered;
}

kbs_ObjectRef& kbs_ObjectRef::operator=(const kbs_ObjectRef& other) {
  // Assigning a reference to itself must keep its object: a clone would take its place while
  // callers may still point to the old one.
  if (this != &other) object = other.object ? other.object->clone() : nullptr;
  return *this;
}

bool kbs_ObjectRef::operator==(const kbs_ObjectRef& other) const {
  // Covers two empty references as well as a shared object, without comparing contents.
  if (object == other.object) return true;
  return object && other.object && *object == *other.object;
}

kbs_Object* kbs_ObjectRef::setClone(const kbs_Object& other) {
  object = other.clone();
  return object.get();
}

kbs_Object* kbs_ObjectRef::create(const kbs_ClassId& objectClass) {
  krt_require(objectClass.isKindOf(kbs_Object::descriptor()));
  object = krt_adopt(objectClass.createObject());
  return object.get();
}

kbs_Object* kbs_ObjectRef::objectOfClass(const kbs_ClassId& objectClass) const {
  krt_require(object && object->isKindOf(objectClass));
  return object.get();
}

ksm_OutStream& kbs_ObjectRef::write(ksm_OutStream& out) const {
  if (out.isText()) {
    out.writeText("kbs_ObjectRef to ");
    if (!object) out.writeText("NULL ");
  } else {
    descriptor().writeHeader(out);
    // Text marks an absent object with the word NULL; in binary this flag tells whether an object
    // follows.
    out.writeBool(bool(object));
  }
  if (object) object->write(out);
  return out;
}

ksm_InStream& kbs_ObjectRef::read(ksm_InStream& in) {
  if (in.isText()) {
    if (in.peekKeyword("\"")) {
      loadQuotedFile(in);
      return in;
    }
    if (in.acceptKeyword("NULL")) {
      clear();
      return in;
    }
  }
  // Peeking leaves the header in the stream. The file reference and kbs_readObject read it
  // themselves, and the wrapped form takes it with readHeader.
  kbs_ClassId next = kbs_ClassId::peek(in);
  if (next.id == kbs_ObjectFRef::descriptor().id) {
    kbs_ObjectFRef file;
    file.read(in);
    // The object is taken over while `file`, which loaded it, still exists.
    object = file.get();
  } else if (next.id == descriptor().id) {
    // If the stream says that no object is present, the reference ends up empty and doesn't keep
    // its former object.
    clear();
    next.readHeader(in);
    bool present;
    if (in.isText()) {
      in.expectKeyword("to");
      present = !in.acceptKeyword("NULL");
    } else {
      in.readBool(present);
    }
    if (present) object = kbs_readObject(in);
  } else {
    object = kbs_readObject(in);
  }
  return in;
}

void kbs_ObjectRef::readFromFile(const char* fileName) {
  krt_NestingGuard guard(krt_FileChain::current.length, krt_FileChain::current.longest());
  read(*ksm_openInStream(fileName, ksm_DETECT));
}

void kbs_ObjectRef::loadQuotedFile(ksm_InStream& in) {
  // A stream has to permit quoted names before one can open another file.
  krt_require(in.mayNameFiles);
  kbs_String name;
  name.read(in);
  const krt_String directory = kbs_localDirectory(name.c_str(), in);
  readFromFile(kbs_resolveFile(name.c_str(), directory.c_str()).c_str());
}

krt_TmplPtr<kbs_Object> kbs_readObject(ksm_InStream& in) {
  // Held until the object is complete, so objects read inside it count as deeper levels.
  krt_NestingGuard guard(krt_Nesting::objects, krt_FileChain::current.deepestObject());
  const kbs_ClassId next = kbs_ClassId::peek(in);
  krt_require(next.id != 0);
  if (next.id == kbs_ObjectFRef::descriptor().id) {
    kbs_ObjectFRef file;
    file.read(in);
    return file.get();
  }
  const krt_TmplPtr<kbs_Object> object = krt_adopt(next.createObject());
  object->read(in);
  return object;
}
