// Lists and arrays of strings.
#pragma once

#include "kernel/basic/node_list.h"
#include "kernel/basic/string.h"
#include "kernel/basic/tmpl_arr.h"
#include "kernel/runtime/object_impl.h"

class kbs_StringList : public kbs_NodeList<kbs_String> {
 public:
  kbs_StringList& append(const kbs_StringList& other);
  using kbs_NodeList::append;
  int32_t indexOf(const krt_String& text) const;  // size() when there is none
  bool operator==(const kbs_StringList& other) const;

  ksm_OutStream& write(ksm_OutStream& out) const;  // text: one a line, then "end_of_list"
  ksm_InStream& read(ksm_InStream& in);
  ksm_InStream& readLines(ksm_InStream& in);  // every line to the end of the stream
};

class kbs_StringListObj : public kbs_ObjectImpl<kbs_StringListObj, kbs_Object> {
 public:
  kbs_StringList list;

  bool operator==(const kbs_Object& other) const override;
  void clear() override { list.clear(); }
  void fields(kbs_FieldIo& io);
};

class kbs_StringObj : public kbs_ObjectImpl<kbs_StringObj, kbs_Object> {
 public:
  kbs_StringObj() = default;
  explicit kbs_StringObj(const krt_String& text) : value(text) {}

  kbs_String value;

  bool operator==(const kbs_Object& other) const override;
  void clear() override { value = kbs_String(); }
  void fields(kbs_FieldIo& io);
};

class kbs_StringArr : public kbs_ObjectImpl<kbs_StringArr, kbs_Object>,
                      public krt_TmplArr<kbs_String> {
 public:
  int32_t indexOf(const krt_String& text) const;  // size() when there is none

  bool operator==(const kbs_Object& other) const override;
  void clear() override { clearArr(); }
  void fields(kbs_FieldIo& io);
};
