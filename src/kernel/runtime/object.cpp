#include "kernel/runtime/object.h"

#include "kernel/basic/string.h"
#include "kernel/runtime/mem_in_stream.h"
#include "kernel/runtime/mem_out_stream.h"
#include "kernel/runtime/open_stream.h"

const kbs_ClassId& kbs_Object::descriptor() {
  static const kbs_ClassId& registered = kbs_classByName("kbs_Object");
  return registered;
}

kbs_Object& kbs_Object::copy(const kbs_Object&) { return *this; }

bool kbs_Object::operator==(const kbs_Object& other) const {
  return classId().id == other.classId().id;
}

const kbs_ClassId& kbs_Object::classId() const { return descriptor(); }

ksm_OutStream& kbs_Object::write(ksm_OutStream& out) const { return classId().writeHeader(out); }

ksm_InStream& kbs_Object::read(ksm_InStream& in) {
  kbs_ClassId header;
  header.readHeader(in);
  krt_require(header.isKindOf(kbs_Object::descriptor()));
  return in;
}

kbs_Object& kbs_Object::deepCopy(const kbs_Object& other) { return copy(other); }

krt_TmplPtr<kbs_Object> kbs_Object::clone() const {
  krt_TmplPtr<kbs_Object> result = krt_adopt(classId().createObject());
  result->copy(*this);
  return result;
}

void kbs_Object::writeToFile(const krt_String& fileName, int32_t mode) const {
  const krt_TmplPtr<ksm_FileOutStream> out = ksm_openOutStream(fileName, mode, true);
  write(*out);
  out->close();  // a full disk must be met here, not in the destructor
}

void kbs_Object::readFromFile(const krt_String& fileName) {
  read(*ksm_openInStream(fileName, ksm_DETECT));
}

void kbs_Object::writeToString(kbs_String& text) const {
  ksm_MemOutStream out(ksm_TEXT);
  write(out);
  text = kbs_String(reinterpret_cast<const char*>(out.data()), out.size());
}

void kbs_Object::readFromString(const kbs_String& text) {
  // The terminating zero belongs to the text that is read.
  ksm_MemInStream in(text.c_str(), text.length() + 1, ksm_TEXT);
  read(in);
}
