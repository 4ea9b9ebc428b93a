// Typed arrays that are objects: the buffer of krt_TmplArr with a class id and a stream form.
//
// Text: "kbs_FloatArr size = 3 ( 1, 2.5, -3 )". Binary: the header, the size, the elements.
#pragma once

#include <type_traits>

#include "kernel/basic/tmpl_arr.h"
#include "kernel/basic/value_io.h"
#include "kernel/runtime/object_impl.h"

// The least number of bytes of an element in a binary stream; raw elements lie there as in memory.
template <class T>
struct kbs_ElementForm {
  static constexpr bool raw = std::is_arithmetic_v<T>;
  static constexpr uint64_t minBytes = raw ? sizeof(T) : 1;
};

// "size = N ( a, b )" and its binary twin, without a class header.
template <class T>
void kbs_writeElements(ksm_OutStream& out, const krt_TmplArr<T>& array) {
  if (out.isText()) out.writeText("size = ");
  out.writeI32(array.size());
  if (out.isText()) {
    const char* separator = " ( ";
    for (const T& element : array) {
      out.writeText(separator);
      kbs_writeValue(out, element);
      separator = ", ";
    }
    out.writeText(array.size() == 0 ? " (  )" : " )");
  } else if constexpr (kbs_ElementForm<T>::raw) {
    out.writeExact(array.data(), sizeof(T), uint64_t(array.size()));
  } else {
    for (const T& element : array) kbs_writeValue(out, element);
  }
}

// What stands in text before the size, the elements and each further element. Some classes ask for
// the blanks behind, too.
struct kbs_ElementLabels {
  const char* size = "size =";
  const char* open = "(";
  const char* separator = ",";
};

template <class T>
void kbs_readElements(ksm_InStream& in, krt_TmplArr<T>& array, const kbs_ElementLabels& labels = {}) {
  if (in.isText()) in.expectKeyword(labels.size);
  array.setSize(in.readCount(kbs_ElementForm<T>::minBytes));
  if (in.isText()) {
    in.expectKeyword(labels.open);
    for (int32_t i = 0; i < array.size(); ++i) {
      if (i > 0) in.expectKeyword(labels.separator);
      if constexpr (std::is_same_v<T, uint8_t>) {  // negative bytes wrap too
        int16_t value;
        in.readI16(value);
        array[i] = uint8_t(value);
      } else {
        kbs_readValue(in, array[i]);
      }
    }
    in.expectKeyword(")");
  } else if constexpr (kbs_ElementForm<T>::raw) {
    in.readExact(array.data(), sizeof(T), uint64_t(array.size()));
  } else {
    for (T& element : array) kbs_readValue(in, element);
  }
}

// The base of the registered arrays. Self adds its numerics and the conversions of its copy.
template <class Self, class T>
class kbs_ValueArr : public kbs_ObjectImpl<Self, kbs_Object>, public krt_TmplArr<T> {
 public:
  using Element = T;

  kbs_ValueArr() = default;
  explicit kbs_ValueArr(int32_t size) : krt_TmplArr<T>(size) {}

  using krt_TmplArr<T>::append;
  Self& append(const T& element) {
    krt_TmplArr<T>::append(element);
    return static_cast<Self&>(*this);
  }
  Self& append(const Self& other) {
    krt_TmplArr<T>::append(static_cast<const krt_TmplArr<T>&>(other));
    return static_cast<Self&>(*this);
  }
  void clear() override { this->clearArr(); }
  ksm_OutStream& write(ksm_OutStream& out) const override {
    kbs_Object::write(out);
    kbs_writeElements<T>(out, *this);
    return out;
  }
  ksm_InStream& read(ksm_InStream& in) override {
    kbs_Object::read(in);
    kbs_readElements<T>(in, *this);
    return in;
  }

 protected:
  // Takes the other array's elements, converted one by one.
  template <class Source, class Convert>
  void convertFrom(const krt_TmplArr<Source>& source, const Convert& convert) {
    this->setSize(source.size());
    for (int32_t i = 0; i < source.size(); ++i) (*this)[i] = convert(source[i]);
  }
};
