// Work state that is no part of its owner's value: buffers, caches, pointers into the owner. A copy
// of the owner starts without it, and an owner that is assigned to forgets its own.
#pragma once

#include <memory>

template <class T>
class kbs_Scratch {
 public:
  kbs_Scratch() = default;
  kbs_Scratch(const kbs_Scratch&) {}
  kbs_Scratch& operator=(const kbs_Scratch&) {
    reset();
    return *this;
  }

  // Const operations of the owner may work with it too.
  T& operator*() const { return value_; }
  T* operator->() const { return &value_; }

  void reset() const {
    std::destroy_at(&value_);
    std::construct_at(&value_);
  }

 private:
  mutable T value_ = T();
};
