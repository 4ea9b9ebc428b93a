// Intrusive reference counting of objects and streams.
#pragma once

#include <cstddef>
#include <cstdint>
#include <utility>

// A new object starts with count 1: its maker's own reference. A copy never takes over a count.
class krt_RefCounted {
 public:
  krt_RefCounted() = default;
  krt_RefCounted(const krt_RefCounted&) {}
  krt_RefCounted& operator=(const krt_RefCounted&) { return *this; }
  virtual ~krt_RefCounted() = default;

  uint32_t count = 1;
};

// Holds one counted reference to a T, which derives from krt_RefCounted.
template <class T>
class krt_TmplPtr {
 public:
  krt_TmplPtr() = default;
  krt_TmplPtr(std::nullptr_t) {}
  // Shares an object that has an owner already; a new one is taken over by krt_adopt.
  krt_TmplPtr(T* object) : object_(object) { retain(); }
  krt_TmplPtr(const krt_TmplPtr& other) : object_(other.object_) { retain(); }
  krt_TmplPtr(krt_TmplPtr&& other) noexcept : object_(std::exchange(other.object_, nullptr)) {}
  template <class U>
  krt_TmplPtr(const krt_TmplPtr<U>& other) : object_(other.get()) {
    retain();
  }
  ~krt_TmplPtr() { release(); }

  krt_TmplPtr& operator=(krt_TmplPtr other) noexcept {
    std::swap(object_, other.object_);
    return *this;
  }

  T* get() const { return object_; }
  T* operator->() const { return object_; }
  T& operator*() const { return *object_; }
  explicit operator bool() const { return object_ != nullptr; }
  friend bool operator==(const krt_TmplPtr& a, const krt_TmplPtr& b) {
    return a.object_ == b.object_;
  }
  friend bool operator==(const krt_TmplPtr& a, std::nullptr_t) { return a.object_ == nullptr; }

 private:
  void retain() {
    if (krt_RefCounted* object = object_) ++object->count;
  }
  void release() {
    krt_RefCounted* object = std::exchange(object_, nullptr);
    if (object && --object->count == 0) delete object;
  }

  T* object_ = nullptr;
};

// Takes over the maker's reference of a new object.
template <class T>
krt_TmplPtr<T> krt_adopt(T* object) {
  krt_TmplPtr<T> pointer(object);
  if (krt_RefCounted* counted = object) --counted->count;
  return pointer;
}

template <class T, class... Arguments>
krt_TmplPtr<T> krt_new(Arguments&&... arguments) {
  return krt_adopt(new T(std::forward<Arguments>(arguments)...));
}
