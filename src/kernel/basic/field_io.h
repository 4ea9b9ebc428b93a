// The stream form of a class: one list of fields, from which it is serialised and read back, in
// text and in binary. Text has one line a field, "label value"; binary only the values, in order.
//
//   void krf_Patch::fields(kbs_FieldIo& io) {
//     const int32_t version = io.version(102);
//     io("patch width =  ", width);
//     if (version >= 102) io("border = ", border);
//   }
//
// Writing always writes the newest version, so `version` tells 102 there.
#pragma once

#include <type_traits>

#include "kernel/basic/enum_names.h"
#include "kernel/basic/value_io.h"

class kbs_FieldIo {
 public:
  // `owner` is the class whose fields these are; its name stands in the version line.
  kbs_FieldIo(ksm_OutStream& out, const kbs_ClassId& owner) : out_(&out), owner_(owner) {}
  kbs_FieldIo(ksm_InStream& in, const kbs_ClassId& owner) : in_(&in), owner_(owner) {}

  bool writing() const { return out_ != nullptr; }
  bool reading() const { return in_ != nullptr; }
  bool isText() const { return out_ ? out_->isText() : in_->isText(); }
  ksm_OutStream& out() { return *out_; }
  ksm_InStream& in() { return *in_; }

  // The version line. A newer version than `newest` is fatal. Its text forms:
  int32_t version(int32_t newest);        // "kbs_Name version = 1.02" and a line end
  int32_t bareVersion(int32_t newest);    // "1.02" and a line end
  int32_t valueVersion(int32_t newest);   // "kbs_Name version = 1.02 " and a line end
  int32_t inlineVersion(int32_t newest);  // "1.02 "

  // A field: label, value, line end. The label is read without its trailing blanks.
  template <class Value>
  void operator()(const char* label, Value& value) {
    this->label(label);
    this->value(value);
    lineEnd();
  }
  // A field that stands in text as the name of its value.
  template <class Enum>
  void operator()(const char* label, Enum& value, const kbs_EnumNames& names) {
    this->label(label);
    this->value(value, names);
    lineEnd();
  }
  // A field that a text may leave out. The value then stays as it is, and the result is false.
  template <class Value, class... Names>
  bool optional(const char* label, Value& value, const Names&... names) {
    if (!follows(label)) return false;
    (*this)(label, value, names...);
    return true;
  }

  // The pieces of a field, for forms that put them together in another way.
  void label(const char* text);
  bool follows(const char* label);    // false only when a text is read that goes on otherwise
  void exactLabel(const char* text);  // read with its trailing blanks
  template <class Value>
  void value(Value& value) {
    if constexpr (std::is_enum_v<Value>) {
      int32_t number = static_cast<int32_t>(value);
      this->value(number);
      if (in_) value = static_cast<Value>(number);
    } else if (out_) {
      kbs_writeValue(*out_, value);
    } else {
      kbs_readValue(*in_, value);
    }
  }
  template <class Enum>
  void value(Enum& value, const kbs_EnumNames& names) {
    int32_t number = static_cast<int32_t>(value);
    if (out_) return void(names.write(*out_, number));
    names.read(*in_, number);
    value = static_cast<Enum>(number);
  }
  void text(const char* written);  // only written, only in text: separators that reading skips
  void lineEnd() { text("\n"); }

 private:
  ksm_OutStream* out_ = nullptr;
  ksm_InStream* in_ = nullptr;
  const kbs_ClassId& owner_;
};
