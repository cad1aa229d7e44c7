#pragma once

#include <cstddef>
#include <functional>
#include <initializer_list>
#include <iterator>
#include <list>
#include <string>
#include <string_view>
#include <unordered_map>
#include <utility>

#include "engine/base/error.h"

namespace scenix {

namespace detail {
// Lets text maps be searched by string_view and literals without making a string.
struct TextHash {
  using is_transparent = void;
  size_t operator()(std::string_view text) const noexcept {
    return std::hash<std::string_view>()(text);
  }
};
template <class K>
struct MapKey {
  using Hash = std::hash<K>;
  using Equal = std::equal_to<K>;
  using Argument = const K&;
};
template <>
struct MapKey<std::string> {
  using Hash = TextHash;
  using Equal = std::equal_to<>;
  using Argument = std::string_view;
};
}  // namespace detail

// A hash map that is walked in the order in which its keys first entered. Storing under a present
// key keeps its place. References stay valid until their entry is erased.
template <class K, class V>
class OrderedMap {
 public:
  using Key = typename detail::MapKey<K>::Argument;
  using Entry = std::pair<const K, V>;
  using Entries = std::list<Entry>;
  using iterator = typename Entries::iterator;
  using const_iterator = typename Entries::const_iterator;

  OrderedMap() = default;
  OrderedMap(std::initializer_list<Entry> entries) {
    for (const Entry& entry : entries) Set(entry.first, entry.second);
  }
  OrderedMap(const OrderedMap& other) {
    for (const Entry& entry : other.entries_) Set(entry.first, entry.second);
  }
  OrderedMap(OrderedMap&& other) noexcept { Swap(other); }
  OrderedMap& operator=(OrderedMap other) noexcept {
    Swap(other);
    return *this;
  }

  V* Find(Key key) {
    auto found = index_.find(key);
    return found == index_.end() ? nullptr : &found->second->second;
  }
  const V* Find(Key key) const { return const_cast<OrderedMap*>(this)->Find(key); }
  bool Contains(Key key) const { return index_.find(key) != index_.end(); }

  V& operator[](Key key) {
    if (V* present = Find(key)) return *present;
    return Append(K(key), V());
  }

  V& Set(Key key, V value) {
    if (V* present = Find(key)) return *present = std::move(value);
    return Append(K(key), std::move(value));
  }

  bool Erase(Key key) {
    auto found = index_.find(key);
    if (found == index_.end()) return false;
    auto entry = found->second;
    index_.erase(found);
    entries_.erase(entry);
    return true;
  }
  iterator Erase(iterator entry) {
    index_.erase(index_.find(entry->first));
    return entries_.erase(entry);
  }

  void Clear() {
    index_.clear();
    entries_.clear();
  }
  void Reserve(size_t count) { index_.reserve(count); }

  size_t Size() const noexcept { return entries_.size(); }
  bool Empty() const noexcept { return entries_.empty(); }
  iterator begin() noexcept { return entries_.begin(); }
  iterator end() noexcept { return entries_.end(); }
  const_iterator begin() const noexcept { return entries_.begin(); }
  const_iterator end() const noexcept { return entries_.end(); }

  void Swap(OrderedMap& other) noexcept {
    entries_.swap(other.entries_);
    index_.swap(other.index_);
  }

  friend bool operator==(const OrderedMap& a, const OrderedMap& b) {
    return a.entries_ == b.entries_;
  }

 private:
  V& Append(K key, V value) {
    entries_.emplace_back(key, std::move(value));
    index_.emplace(std::move(key), std::prev(entries_.end()));
    return entries_.back().second;
  }

  Entries entries_;
  std::unordered_map<K, iterator, typename detail::MapKey<K>::Hash,
                     typename detail::MapKey<K>::Equal>
      index_;
};

}  // namespace scenix
