#pragma once

#include <algorithm>
#include <cstddef>
#include <vector>

namespace scenix {

class Transform;

// The places below one parent, in their order. Trees end from the back and crowds from the front,
// so neither takes longer in a long list.
class SiblingList {
 public:
  using Iterator = std::vector<Transform*>::iterator;
  using ConstIterator = std::vector<Transform*>::const_iterator;

  Iterator begin() noexcept { return places_.begin() + gone_; }
  Iterator end() noexcept { return places_.end(); }
  ConstIterator begin() const noexcept { return places_.begin() + gone_; }
  ConstIterator end() const noexcept { return places_.end(); }
  bool empty() const noexcept { return begin() == end(); }
  size_t size() const noexcept { return static_cast<size_t>(end() - begin()); }
  Transform* operator[](size_t index) const noexcept {
    return begin()[static_cast<ptrdiff_t>(index)];
  }
  Transform* back() const noexcept { return places_.back(); }

  void push_back(Transform* place) { places_.push_back(place); }
  void Remove(const Transform* place) noexcept {
    if (empty()) return;
    if (back() == place)
      places_.pop_back();
    else if (*begin() == place)
      ++gone_;
    else
      places_.erase(std::remove(begin(), end(), place), end());
    if (static_cast<size_t>(gone_) * 2 <= places_.size()) return;
    places_.erase(places_.begin(), begin());
    gone_ = 0;
  }

 private:
  std::vector<Transform*> places_;
  ptrdiff_t gone_ = 0;  // so many at the front
};

}  // namespace scenix
