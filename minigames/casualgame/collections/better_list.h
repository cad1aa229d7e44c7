#pragma once

#include <algorithm>
#include <memory>
#include <utility>
#include <vector>

#include "engine/base/delegate.h"
#include "engine/base/format.h"
#include "engine/object/shared_ref.h"

namespace global {

// A list over a bare array that grows in large steps and never shrinks by itself. The array is open
// to its users; its slots from `size` on are no elements.
template <class T>
class BetterList {
 public:
  using Storage = scenix::SharedRef<std::vector<T>>;
  using CompareFunc =
      scenix::Delegate<int(const T& left, const T& right)>;  // above 0: left is later

  Storage buffer;  // null until the first growth
  int size = 0;

  // Any slot of the array. Throws Error outside of it.
  T& operator[](int index) const {
    if (index < 0 || index >= Capacity()) {
      throw scenix::Error(
          scenix::Format("index {0} is outside an array of {1}", index, Capacity()));
    }
    return (*buffer)[static_cast<size_t>(index)];
  }
  int Capacity() const noexcept { return buffer ? static_cast<int>(buffer->size()) : 0; }

  void AllocateMore() {
    Reallocate(std::max(2 * Capacity(), kLeastCapacity), size > 0 ? Capacity() : 0);
  }
  void Trim() {
    if (size <= 0)
      buffer = nullptr;
    else if (size < Capacity())
      Reallocate(size, size);
  }
  void Clear() noexcept { size = 0; }  // the slots keep what they hold
  void Release() noexcept {
    size = 0;
    buffer = nullptr;
  }
  // The list's own array, trimmed.
  Storage ToArray() {
    Trim();
    return buffer;
  }

  void Add(T item) { Insert(size, std::move(item)); }
  // At the end for an index that no element has.
  void Insert(int index, T item) {
    if (!buffer || size == Capacity()) AllocateMore();
    if (index < 0 || index > size) index = size;
    for (int i = size; i > index; --i) (*this)[i] = std::move((*this)[i - 1]);
    (*this)[index] = std::move(item);
    ++size;
  }

  int IndexOf(const T& item) const {
    for (int i = 0; buffer && i < size; ++i) {
      if ((*this)[i] == item) return i;
    }
    return -1;
  }
  bool Contains(const T& item) const { return IndexOf(item) >= 0; }

  bool Remove(const T& item) {
    const int index = IndexOf(item);
    RemoveAt(index);
    return index >= 0;
  }
  // Nothing for an index that no element has.
  void RemoveAt(int index) {
    if (!buffer || index < 0 || index >= size) return;
    for (--size; index < size; ++index) (*this)[index] = std::move((*this)[index + 1]);
    (*this)[size] = T();
  }
  // T's default for an empty list.
  T Pop() { return buffer && size != 0 ? std::exchange((*this)[--size], T()) : T(); }

  // In place, and equal elements keep their order. Each pass begins where the last found disorder.
  void Sort(const CompareFunc& comparer) {
    int start = 0;
    for (bool isChanged = true; std::exchange(isChanged, false);) {
      for (int i = start; i < size - 1; ++i) {
        if (comparer((*this)[i], (*this)[i + 1]) > 0) {
          std::swap((*this)[i], (*this)[i + 1]);
          isChanged = true;
        } else if (!isChanged) {
          start = std::max(i - 1, 0);
        }
      }
    }
  }

  // A walk sees what is added on the way.
  struct Enumerator {
    const BetterList* list;
    int index = 0;

    T& operator*() const { return (*list)[index]; }
    void operator++() noexcept { ++index; }
    bool operator==(std::default_sentinel_t) const noexcept {
      return !list->buffer || index >= list->size;
    }
  };
  Enumerator GetEnumerator() const noexcept { return {this}; }
  Enumerator begin() const noexcept { return GetEnumerator(); }
  std::default_sentinel_t end() const noexcept { return {}; }

 private:
  static constexpr int kLeastCapacity = 32;

  void Reallocate(int capacity, int kept) {
    auto array = std::make_shared<std::vector<T>>(static_cast<size_t>(capacity));
    if (kept > 0) std::copy_n(buffer->begin(), kept, array->begin());
    buffer = std::move(array);
  }
};

}  // namespace global
