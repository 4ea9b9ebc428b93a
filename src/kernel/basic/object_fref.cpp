/*
 * Copies, writes and reads a reference that may stand for a file. The link holds the name and,
 * once loaded, the object; get loads on demand, while copying and writing look at the link
 * directly and so leave an unloaded file alone. Reading accepts several forms and tells them apart
 * by peeking.
 */
#include "kernel/basic/object_fref.h"

#include "kernel/basic/object_ref.h"
#include "kernel/runtime/in_stream.h"
#include "kernel/runtime/out_stream.h"

const kbs_ClassId& kbs_ObjectFRef::descriptor() {
  // Looked up by name at the first call and kept from then on. The name is in the table that
  // kbs_init registers, so that has to come first.
  static const kbs_ClassId& registered = kbs_classByName("kbs_ObjectFRef");
  return registered;
}

kbs_ObjectFRef& kbs_ObjectFRef::operator=(const kbs_ObjectFRef& other) {
  if (this == &other) return *this;
  // Reads link.object and not get(), which would load the file just to copy the reference.
  const krt_TmplPtr<kbs_Object> copied = other.link.object ? other.link.object->clone() : nullptr;
  link = other.link;  // the name and its directory
  link.object = copied;
  return *this;
}

bool kbs_ObjectFRef::equals(const kbs_Object& other) const {
  const kbs_Object* object = get();
  return object && *object == other;
}

kbs_Object* kbs_ObjectFRef::setClone(const kbs_Object& other) {
  const krt_TmplPtr<kbs_Object> copied = other.clone();  // `other` may be the one held
  link.clear();
  link.object = copied;
  return copied.get();
}

ksm_OutStream& kbs_ObjectFRef::write(ksm_OutStream& out) const {
  // A name wins over the object: a loaded object with a file name is written as the name alone.
  const bool named = !link.fileName().isEmpty();
  if (out.isText()) {
    out.writeText("kbs_ObjectFRef to ");
    if (link.isEmpty()) out.writeText("NULL ");
  } else {
    descriptor().writeHeader(out);
    // The second flag follows only when the first is true, and read relies on that.
    out.writeBool(!link.isEmpty());
    if (!link.isEmpty()) out.writeBool(named);
  }
  if (named)
    link.fileName().write(out);
  else if (link.object)
    link.object->write(out);
  return out;
}

static kbs_String readName(ksm_InStream& in) {
  // Names are accepted only from a stream that permits them, whichever form they come in.
  krt_require(in.mayNameFiles);
  kbs_String name;
  name.read(in);
  return name;
}

// The file may be loaded when the application has moved to another directory.
static void readLocalName(ksm_InStream& in, kbs_FileLink& link) {
  const kbs_String name = readName(in);
  krt_String directory = kbs_localDirectory(name.c_str(), in);
  link.setName(name, directory.isEmpty() ? nullptr : directory.normalizePath().c_str());
}

ksm_InStream& kbs_ObjectFRef::read(ksm_InStream& in) {
  clear();
  // In text a quoted name may stand alone, without any class header.
  if (in.isText() && in.peekKeyword("\"")) {
    readLocalName(in, link);
    return in;
  }
  kbs_ClassId next = kbs_ClassId::peek(in);
  krt_require(next.id != 0);
  // The stream holds a plain reference. A temporary one reads it, and the link then shares its
  // object.
  if (next.id == kbs_ObjectRef::descriptor().id) {
    kbs_ObjectRef inlineRef;
    inlineRef.read(in);
    link.object = inlineRef.object;
  } else if (next.id == descriptor().id) {
    // The header is consumed only for this class. In the other cases peeking leaves it for the
    // object's own read.
    next.readHeader(in);
    if (in.isText()) {
      in.expectKeyword("to");
      if (in.peekKeyword("\"")) {
        readLocalName(in, link);
      } else if (!in.acceptKeyword("NULL")) {
        link.readInline(in);
      }
    } else {
      bool present;
      // Stays false when nothing is present, so that neither branch below runs and the link
      // remains empty.
      bool named = false;
      in.readBool(present);
      if (present) in.readBool(named);
      if (named) {
        link.setName(readName(in));
      } else if (present) {
        link.readInline(in);
      }
    }
  } else {
    link.readInline(in);
  }
  return in;
}
