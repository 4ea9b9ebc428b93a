// What an object remembers between calls and keeps to itself: a copy of the owner starts afresh,
// and an owner that is assigned to keeps what it has. State that must not outlive the owner's
// parameters belongs into a kbs_Scratch instead.
#pragma once

template <class T>
class kbs_OwnState {
 public:
  kbs_OwnState() = default;
  kbs_OwnState(const kbs_OwnState&) {}
  kbs_OwnState& operator=(const kbs_OwnState&) { return *this; }

  T& operator*() { return value_; }
  const T& operator*() const { return value_; }
  T* operator->() { return &value_; }
  const T* operator->() const { return &value_; }

 private:
  T value_ = T();
};
