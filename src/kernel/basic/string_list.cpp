/*
 * Searches, compares and streams sequences of strings, and wraps them as objects. kbs_StringList
 * has separate write and read methods that must agree on the format, while the object classes
 * describe their fields once for both directions. Binary lists carry a count; text lists run to a
 * closing keyword.
 */
#include "kernel/basic/string_list.h"

#include "kernel/runtime/object_class.h"

KBS_CLASS(kbs_StringListObj, kbs_Object);
KBS_CLASS(kbs_StringObj, kbs_Object);
KBS_CLASS(kbs_StringArr, kbs_Object);

kbs_StringList& kbs_StringList::append(const kbs_StringList& other) {
  const int32_t count = other.size();  // `other` may be this list
  // The temporary holds the text apart from the list while append changes it, which matters when a
  // list is appended to itself.
  for (int32_t i = 0; i < count; ++i) append(kbs_String(other[i]));
  return *this;
}

int32_t kbs_StringList::indexOf(const krt_String& text) const {
  // A text that isn't found gives size(), so callers compare with that and not with -1.
  int32_t i = 0;
  while (i < size() && !((*this)[i] == text)) ++i;
  return i;
}

bool kbs_StringList::operator==(const kbs_StringList& other) const {
  if (size() != other.size()) return false;
  for (int32_t i = 0; i < size(); ++i)
    if (!((*this)[i] == other[i])) return false;
  return true;
}

ksm_OutStream& kbs_StringList::write(ksm_OutStream& out) const {
  if (out.isText()) {
    out.writeText("\n");
  } else {
    // The zero in front of the count is a marker that read insists on.
    out.writeI32(0);
    out.writeI32(size());
  }
  for (int32_t i = 0; i < size(); ++i) {
    (*this)[i].write(out);
    if (out.isText()) out.writeText("\n");
  }
  if (out.isText()) out.writeText("end_of_list\n");
  return out;
}

ksm_InStream& kbs_StringList::read(ksm_InStream& in) {
  clear();
  // Stays -1 when no count is given; the entries then run up to end_of_list or the end of the
  // data.
  int32_t count = -1;
  if (!in.isText()) {
    int32_t marker;
    in.readI32(marker);
    krt_require(marker == 0);
    count = in.readCount(1);
  } else if (in.acceptKeyword("size =")) {  // the older form
    count = in.readCount(1);
  }
  if (count >= 0) {
    // append returns the new entry, which then reads itself in place.
    for (int32_t i = 0; i < count; ++i) append(kbs_String()).read(in);
  } else {
    while (!in.acceptKeyword("end_of_list") && !in.eof()) append(kbs_String()).read(in);
  }
  return in;
}

ksm_InStream& kbs_StringList::readLines(ksm_InStream& in) {
  clear();
  while (!in.eof()) {
    kbs_String line;
    line.readLine(in);
    // Empty lines are kept, except for one at which the data ends: nothing behind the last line
    // feed is no line.
    if (!line.isEmpty() || !in.eof()) append(line);
  }
  return in;
}

bool kbs_StringListObj::operator==(const kbs_Object& other) const {
  // The base comparison comes first because the cast takes the class of `other` for granted.
  return kbs_Object::operator==(other) && list == static_cast<const kbs_StringListObj&>(other).list;
}

void kbs_StringListObj::fields(kbs_FieldIo& io) { io.value(list); }

bool kbs_StringObj::operator==(const kbs_Object& other) const {
  return kbs_Object::operator==(other) && value == static_cast<const kbs_StringObj&>(other).value;
}

void kbs_StringObj::fields(kbs_FieldIo& io) { io.value(value); }

int32_t kbs_StringArr::indexOf(const krt_String& text) const {
  return int32_t(std::find(begin(), end(), text) - begin());
}

bool kbs_StringArr::operator==(const kbs_Object& other) const {
  const auto* strings = kbs_maybe<kbs_StringArr>(&other);
  // Given both ends, std::equal also finds arrays of different length unequal.
  return strings && std::equal(begin(), end(), strings->begin(), strings->end());
}

void kbs_StringArr::fields(kbs_FieldIo& io) {
  io.bareVersion(100);
  io.label("size = ");
  if (io.reading()) {
    // The size must be set before the loop below, which reads into the entries that exist by then.
    setSize(io.in().readCount(1));
  } else {
    io.out().writeI32(size());
    io.lineEnd();
  }
  // The same loop serves both directions: io.value fills each entry when reading and writes it
  // otherwise.
  for (kbs_String& text : *this) {
    io.value(text);
    io.lineEnd();
  }
}
