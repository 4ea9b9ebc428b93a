// The growable buffer behind every typed array, string and picture. A failed allocation is fatal,
// so sizes that come from outside belong here and not into a standard container.
#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <cstdlib>
#include <cstring>
#include <new>
#include <type_traits>
#include <utility>

#include "kernel/runtime/fatal.h"

template <class T>
class krt_TmplArr {
 public:
  using Element = T;

  krt_TmplArr() = default;
  explicit krt_TmplArr(int32_t size) { setSize(size); }
  krt_TmplArr(const krt_TmplArr& other) { assign(other); }
  krt_TmplArr(krt_TmplArr&& other) noexcept { swap(other); }
  ~krt_TmplArr() { release(); }

  // Copies the elements into the buffer at hand when it is large enough.
  krt_TmplArr& operator=(const krt_TmplArr& other) {
    assign(other);
    return *this;
  }
  krt_TmplArr& operator=(krt_TmplArr&& other) noexcept {
    swap(other);
    std::swap(exactSize_, other.exactSize_);  // a rule of the array, not of its contents
    return *this;
  }

  int32_t size() const { return size_; }
  int32_t capacity() const { return capacity_; }
  bool exactSize() const { return exactSize_; }
  bool ownsData() const { return ownsData_; }
  T* data() { return data_; }
  const T* data() const { return data_; }
  T& operator[](int64_t i) { return data_[i]; }
  const T& operator[](int64_t i) const { return data_[i]; }
  T* begin() { return data_; }
  T* end() { return data_ + size_; }
  const T* begin() const { return data_; }
  const T* end() const { return data_ + size_; }

  // With an exact size no spare room is kept: every change of size reallocates.
  void setExactSize(bool exact) { exactSize_ = exact; }

  // For overwriting: the contents are lost when the buffer has to be replaced; a new one is zero.
  // A negative size counts as 0, here and below.
  void setSize(int32_t size) {
    size = std::max(size, 0);
    if (needsOther(size)) {
      release();
      size_ = 0;  // without memory the array is left empty
      allocate(size);
    }
    size_ = size;
  }

  // Keeps the contents.
  void resize(int32_t size) {
    size = std::max(size, 0);
    if (needsOther(size)) {
      krt_TmplArr old(std::move(*this));
      exactSize_ = old.exactSize_;
      allocate(size);
      const int32_t kept = std::min(size, old.size_);
      if constexpr (std::is_trivially_copyable_v<T>) {
        if (kept > 0) std::memcpy(static_cast<void*>(data_), old.data_, sizeof(T) * size_t(kept));
      } else {
        for (int32_t i = 0; i < kept; ++i) data_[i] = std::move(old.data_[i]);
      }
    }
    size_ = size;
  }

  void append(const T& element) {
    T value = element;  // it may live in this array
    const int32_t size = size_;
    krt_require(size < INT32_MAX);
    if (!exactSize_ && size == capacity_)
      resize(int32_t(std::min<int64_t>(std::max<int64_t>(2 * int64_t(size), 1), INT32_MAX)));
    resize(size + 1);
    data_[size] = std::move(value);
  }

  void append(const krt_TmplArr& other) {
    const int32_t count = other.size_;  // `other` may be this array
    for (int32_t i = 0; i < count; ++i) append(other.data_[i]);
  }

  void fill(const T& value) { std::fill(begin(), end(), value); }

  // Frees the buffer; the exact-size rule stays.
  void clearArr() {
    release();
    size_ = 0;
  }

  // Views memory that it never frees. The next growth replaces the view by a buffer of its own.
  void lend(T* data, int32_t size) {
    release();
    data_ = data;
    size_ = size;
  }

  void swap(krt_TmplArr& other) noexcept {
    std::swap(data_, other.data_);
    std::swap(size_, other.size_);
    std::swap(capacity_, other.capacity_);
    std::swap(exactSize_, other.exactSize_);
    std::swap(ownsData_, other.ownsData_);
  }

 private:
  static constexpr bool plain =
      std::is_trivially_copyable_v<T> && alignof(T) <= alignof(std::max_align_t);

  bool needsOther(int32_t size) const {
    return size > capacity_ || (exactSize_ && size != capacity_);
  }

  void assign(const krt_TmplArr& other) {
    if (this == &other) return;
    setSize(other.size_);
    if constexpr (std::is_trivially_copyable_v<T>) {
      if (size_ > 0)
        std::memmove(static_cast<void*>(data_), other.data_, sizeof(T) * size_t(size_));
    } else {
      for (int32_t i = 0; i < size_; ++i) data_[i] = other.data_[i];
    }
  }

  void allocate(int32_t size) {
    krt_require(uint64_t(size) * sizeof(T) <= uint64_t(PTRDIFF_MAX));
    if (size > 0) {
      if constexpr (plain)
        data_ = static_cast<T*>(std::calloc(size_t(size), sizeof(T)));
      else
        data_ = new (std::nothrow) T[size_t(size)]();
      krt_require(data_);
    }
    capacity_ = size;
    ownsData_ = true;
  }

  void release() {
    if (ownsData_) {
      if constexpr (plain)
        std::free(static_cast<void*>(data_));
      else
        delete[] data_;
    }
    data_ = nullptr;
    capacity_ = 0;
    ownsData_ = false;
  }

  T* data_ = nullptr;
  int32_t size_ = 0;
  int32_t capacity_ = 0;
  bool exactSize_ = false;
  bool ownsData_ = false;
};
