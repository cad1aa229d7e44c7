#pragma once

#include <algorithm>
#include <string>
#include <utility>
#include <vector>

#include "engine/base/error.h"

namespace System::Collections::Generic {

// A list that can give up an element in constant time where the order doesn't matter. Its owner's
// thread only. An index outside the list throws Error.
template <class T>
class FastList {
 public:
  void Add(T item) {
    if (_items.size() == _items.capacity()) {
      _items.reserve(std::max(_defaultCapacity, _items.capacity() * 2));
    }
    _items.push_back(std::move(item));
  }

  T& operator[](int index) { return _items[Check(index)]; }
  const T& operator[](int index) const { return _items[Check(index)]; }
  int Count() const noexcept { return static_cast<int>(_items.size()); }

  void RemoveAt(int index) {
    _items.erase(_items.begin() + static_cast<std::ptrdiff_t>(Check(index)));
  }

  // Puts the last element in the place of the removed one and returns it; T's default when the last
  // one itself was removed.
  T RemoveAtSwap(int index) {
    const size_t at = Check(index);
    const size_t last = _items.size() - 1;
    if (at != last) _items[at] = std::move(_items[last]);
    _items.resize(last);
    return at == last ? T{} : _items[at];
  }

  void Clear() noexcept { _items.clear(); }

 private:
  static constexpr size_t _defaultCapacity = 4;

  size_t Check(int index) const {
    if (index >= 0 && static_cast<size_t>(index) < _items.size()) return static_cast<size_t>(index);
    throw scenix::Error("index " + std::to_string(index) + " is outside a list of " +
                        std::to_string(_items.size()));
  }

  std::vector<T> _items;
};

}  // namespace System::Collections::Generic
