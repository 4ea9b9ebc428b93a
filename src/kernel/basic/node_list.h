// A list whose elements stay where they are in memory when others come and go.
#pragma once

#include <cstdint>
#include <memory>
#include <vector>

template <class T>
class kbs_NodeList {
 public:
  kbs_NodeList() = default;
  kbs_NodeList(const kbs_NodeList& other) { *this = other; }
  // Assigns element by element; those that both lists have keep their place in memory.
  kbs_NodeList& operator=(const kbs_NodeList& other) {
    if (this == &other) return *this;
    setSize(other.size());
    for (int32_t i = 0; i < size(); ++i) (*this)[i] = other[i];
    return *this;
  }

  int32_t size() const { return int32_t(nodes_.size()); }
  T& operator[](int32_t i) { return *nodes_[size_t(i)]; }
  const T& operator[](int32_t i) const { return *nodes_[size_t(i)]; }

  T& insert(int32_t i, T element = T()) {
    return **nodes_.insert(nodes_.begin() + i, std::make_unique<T>(std::move(element)));
  }
  T& append(T element = T()) { return insert(size(), std::move(element)); }
  void remove(int32_t i) { nodes_.erase(nodes_.begin() + i); }
  void setSize(int32_t size) {  // new elements are empty, surplus ones go from the end
    while (this->size() > size && this->size() > 0) nodes_.pop_back();
    while (this->size() < size) append();
  }
  void clear() { nodes_.clear(); }

 private:
  std::vector<std::unique_ptr<T>> nodes_;
};
