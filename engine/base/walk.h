#pragma once

#include <algorithm>
#include <concepts>
#include <cstddef>
#include <iterator>
#include <memory_resource>
#include <optional>
#include <ranges>
#include <type_traits>
#include <utility>
#include <vector>

namespace scenix {

namespace detail {
template <class T>
struct WalkItem {
  using Key = T;
  using Item = T;
};
template <class K, class V>
struct WalkItem<std::pair<const K, V>> {
  using Key = K;
  using Item = std::pair<K, V>;
};
}  // namespace detail

// Goes over a list, set or map that the calls inside may change, as everything can that scripts may
// replace or listen to:
//
//   for (const auto& child : Walk(children)) child->Stop();
//   for (const auto& [id, role] : Walk(roles)) role->LateUpdate();
//
// It visits what the container had at the beginning, in that order, but for what has been taken out
// before its turn (a list can tell that of items with an equality only); what is put in waits for
// the next walk. An item is a copy, held while it is used. The container has to outlive the walk.
// Up to 32 items or so are walked without allocating.
template <class C>
class Walk {
  using Kind = detail::WalkItem<std::ranges::range_value_t<const C>>;
  using Key = typename Kind::Key;
  static constexpr bool kIsMap = !std::is_same_v<Key, typename Kind::Item>;

 public:
  using Item = typename Kind::Item;

  explicit Walk(const C& container) : container_(container) {
    if constexpr (requires { container.Size(); }) {
      keys_.reserve(container.Size());
    } else {
      keys_.reserve(container.size());
    }
    for (const auto& item : container) {
      if constexpr (kIsMap) {
        keys_.push_back(item.first);
      } else {
        keys_.push_back(item);
      }
    }
  }
  explicit Walk(const C&&) = delete;  // a temporary needs none: nobody else can change it
  Walk(const Walk&) = delete;
  Walk& operator=(const Walk&) = delete;

  class Iterator {
   public:
    const Item& operator*() const noexcept {
      if constexpr (kIsMap) {
        return *walk_.entry_;
      } else {
        return walk_.keys_[walk_.next_];
      }
    }
    Iterator& operator++() {
      ++walk_.next_;
      walk_.SkipGone();
      return *this;
    }
    bool operator==(std::default_sentinel_t) const noexcept {
      return walk_.next_ == walk_.keys_.size();
    }

   private:
    friend Walk;
    explicit Iterator(Walk& walk) noexcept : walk_(walk) {}
    Walk& walk_;
  };
  Iterator begin() {
    SkipGone();
    return Iterator(*this);
  }
  std::default_sentinel_t end() const noexcept { return {}; }

 private:
  void SkipGone() {
    while (next_ < keys_.size() && !Reach(keys_[next_])) ++next_;
  }

  // False when it isn't in the container any more.
  bool Reach(const Key& key) {
    if constexpr (!kIsMap && requires { container_.find(key); }) {
      return container_.find(key) != container_.end();
    } else if constexpr (!kIsMap) {
      if constexpr (std::equality_comparable<Key>) return ReachInList(key);
      return true;
    } else if constexpr (requires { container_.Find(key); }) {
      const auto* value = container_.Find(key);
      if (value != nullptr) entry_.emplace(key, *value);
      return value != nullptr;
    } else {
      const auto found = container_.find(key);
      if (found != container_.end()) entry_.emplace(key, found->second);
      return found != container_.end();
    }
  }

  // Most often it is right behind the last one, or a little before that.
  bool ReachInList(const Key& item) {
    const auto begin = container_.begin();
    const auto expected = begin + std::min(place_, std::ssize(container_));
    auto found = expected;
    if (found == container_.end() || !(*found == item)) {
      while (found != begin && !(found[-1] == item)) --found;
      found = found != begin ? found - 1 : std::find(expected, container_.end(), item);
    }
    if (found == container_.end()) return false;
    place_ = found - begin + 1;
    return true;
  }

  static constexpr size_t kRoom = 512;

  const C& container_;
  alignas(std::max_align_t) std::byte room_[kRoom];
  std::pmr::monotonic_buffer_resource memory_{room_, kRoom};
  std::pmr::vector<Key> keys_{&memory_};
  size_t next_ = 0;
  std::ptrdiff_t place_ = 0;  // in a list: behind the item that was reached last
  std::conditional_t<kIsMap, std::optional<Item>, std::nullptr_t> entry_{};
};

}  // namespace scenix
