#pragma once

#include <string>
#include <utility>

#include "core/runtime/fast_list.h"
#include "engine/base/format.h"

namespace global {

// Gives out the smallest element first; equal ones in any order. T is ordered by its
// `int CompareTo(const T&)`, negative for "comes before", or by <. One thread at a time. Dequeue
// and Peek of an empty queue throw Error.
template <class T>
class PriorityQueue {
 public:
  using List = System::Collections::Generic::FastList<T>;

  void Enqueue(T item) {
    data.Add(std::move(item));
    for (int child = Count() - 1; child > 0;) {
      const int parent = (child - 1) / 2;
      if (Compare(data[child], data[parent]) >= 0) return;
      std::swap(data[child], data[parent]);
      child = parent;
    }
  }

  T Dequeue() {
    T smallest = std::move(data[0]);
    data.RemoveAtSwap(0);
    for (int parent = 0;;) {
      const int child = SmallerChild(parent);
      if (child < 0 || Compare(data[parent], data[child]) <= 0) return smallest;
      std::swap(data[parent], data[child]);
      parent = child;
    }
  }

  const T& Peek() const { return data[0]; }
  int Count() const { return data.Count(); }
  void Clear() { data.Clear(); }

  // The queue's own list: the children of element i are at 2i + 1 and 2i + 2.
  List& GetData() { return data; }

  std::string ToString() const {
    std::string text;
    for (int i = 0; i < Count(); ++i) text += scenix::Format("{0} ", data[i]);
    return text + "count = " + std::to_string(Count());
  }

  // Whether no element comes after one of its children, which only a change through GetData breaks.
  bool IsConsistent() const {
    for (int child = 1; child < Count(); ++child) {
      if (Compare(data[(child - 1) / 2], data[child]) > 0) return false;
    }
    return true;
  }

 private:
  static int Compare(const T& a, const T& b) {
    if constexpr (requires { a.CompareTo(b); }) {
      return a.CompareTo(b);
    } else {
      return a < b ? -1 : b < a ? 1 : 0;
    }
  }

  // -1 when there is none.
  int SmallerChild(int parent) const {
    const int left = 2 * parent + 1;
    if (left >= Count()) return -1;
    return left + 1 < Count() && Compare(data[left + 1], data[left]) < 0 ? left + 1 : left;
  }

  List data;
};

}  // namespace global
