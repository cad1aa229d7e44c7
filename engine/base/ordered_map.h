/*
 * Entries are nodes that hang in an untyped index: the index links and buckets them, while the map
 * allocates, casts, compares and deletes them. A call with a key hashes it once and searches the
 * one bucket chain for that hash; when the key is absent, storing calls hand the same hash on to
 * Append. Copying goes through Set and moving through Swap, so a move exchanges indexes and
 * touches no entry.
 */
#pragma once

#include <cstddef>
#include <functional>
#include <initializer_list>
#include <iterator>
#include <string>
#include <string_view>
#include <type_traits>
#include <utility>

#include "engine/base/error.h"
#include "engine/base/ordered_index.h"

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
  using Argument = const K&;
};
// Text keys travel as string_view through hashing and searching; a string is made only when Append
// stores a new key.
template <>
struct MapKey<std::string> {
  using Hash = TextHash;
  using Argument = std::string_view;
};
}  // namespace detail

// A hash map that is walked in the order in which its keys first entered. Storing under a present
// key keeps its place. References and iterators stay valid until their entry is erased.
template <class K, class V>
class OrderedMap {
  using Link = detail::OrderedIndex::Node;
  struct Node;

 public:
  using Key = typename detail::MapKey<K>::Argument;
  using Entry = std::pair<const K, V>;

  template <class E>
  class Iterator {
   public:
    using iterator_category = std::bidirectional_iterator_tag;
    using value_type = Entry;
    using difference_type = ptrdiff_t;
    using pointer = E*;
    using reference = E&;

    Iterator() noexcept = default;
    explicit Iterator(Link* link) noexcept : link_(link) {}
    // Turns an iterator into a const_iterator but not the reverse: `const Other` can equal E only
    // when E is const.
    template <class Other, class = std::enable_if_t<std::is_same_v<const Other, E>>>
    Iterator(const Iterator<Other>& other) noexcept : link_(other.link_) {}

    // Must not be used on end(): its link is the bare ring head, which has no entry behind it.
    E& operator*() const noexcept { return static_cast<Node*>(link_)->entry; }
    E* operator->() const noexcept { return &**this; }
    // The nodes form a ring through the head, so ++ on the last entry gives end() and -- on end()
    // gives the last entry.
    Iterator& operator++() noexcept { return link_ = link_->next, *this; }
    Iterator& operator--() noexcept { return link_ = link_->previous, *this; }
    Iterator operator++(int) noexcept { return Iterator(std::exchange(link_, link_->next)); }
    Iterator operator--(int) noexcept { return Iterator(std::exchange(link_, link_->previous)); }
    bool operator==(const Iterator&) const noexcept = default;

   private:
    friend OrderedMap;
    template <class>
    friend class Iterator;
    Link* link_ = nullptr;
  };
  using iterator = Iterator<Entry>;
  using const_iterator = Iterator<const Entry>;

  OrderedMap() noexcept = default;
  // Delegating makes the object complete before the first Set, so that the destructor frees what
  // was stored if a later copy throws. Of duplicate keys the first gives the place and the last
  // the value.
  OrderedMap(std::initializer_list<Entry> entries) : OrderedMap() {
    for (const Entry& entry : entries) Set(entry.first, entry.second);
  }
  OrderedMap(const OrderedMap& other) : OrderedMap() {
    Reserve(other.Size());
    for (const Entry& entry : other) Set(entry.first, entry.second);
  }
  OrderedMap(OrderedMap&& other) noexcept { Swap(other); }
  // The argument is already a copy or a moved map, so a copy that throws leaves this map as it
  // was, and assigning a map to itself works. The former entries end with `other`.
  OrderedMap& operator=(OrderedMap other) noexcept {
    Swap(other);
    return *this;
  }
  ~OrderedMap() { Clear(); }

  V* Find(Key key) {
    Node* found = Search(key, Hash(key));
    return found == nullptr ? nullptr : &found->entry.second;
  }
  const V* Find(Key key) const { return const_cast<OrderedMap*>(this)->Find(key); }
  bool Contains(Key key) const { return Search(key, Hash(key)) != nullptr; }
  // The key's place in the order; end() when it has none.
  const_iterator Locate(Key key) const {
    Node* found = Search(key, Hash(key));
    return found == nullptr ? end() : const_iterator(found);
  }

  V& operator[](Key key) {
    const size_t hash = Hash(key);
    if (Node* present = Search(key, hash)) return present->entry.second;
    return Append(key, hash, V());
  }

  V& Set(Key key, V value) {
    const size_t hash = Hash(key);
    if (Node* present = Search(key, hash)) return present->entry.second = std::move(value);
    return Append(key, hash, std::move(value));
  }

  // The key may belong to the entry that is erased, as it isn't read after the search.
  bool Erase(Key key) {
    Node* found = Search(key, Hash(key));
    if (found != nullptr) Erase(iterator(found));
    return found != nullptr;
  }
  // The successor is read before the node is deleted. Unlinking comes before deleting, so that a
  // value's destructor that looks at the map no longer finds the entry. `entry` must not be end().
  iterator Erase(iterator entry) {
    const iterator next(entry.link_->next);
    index_.Remove(entry.link_);
    Delete(entry.link_);
    return next;
  }

  // A value's destructor may put new entries into the map, so this repeats until none are left.
  void Clear() noexcept {
    while (!Empty()) index_.Clear(&Delete);
  }
  void Reserve(size_t count) { index_.Reserve(count); }

  size_t Size() const noexcept { return index_.Size(); }
  bool Empty() const noexcept { return Size() == 0; }
  iterator begin() noexcept { return iterator(index_.End()->next); }
  iterator end() noexcept { return iterator(index_.End()); }
  const_iterator begin() const noexcept { return const_iterator(index_.End()->next); }
  const_iterator end() const noexcept { return const_iterator(index_.End()); }

  void Swap(OrderedMap& other) noexcept { index_.Swap(other.index_); }

  // Order counts: maps with the same entries that entered in a different order are unequal.
  friend bool operator==(const OrderedMap& a, const OrderedMap& b) {
    if (a.Size() != b.Size()) return false;
    for (auto left = a.begin(), right = b.begin(); left != a.end(); ++left, ++right) {
      if (!(*left == *right)) return false;
    }
    return true;
  }

 private:
  struct Node : Link {
    Entry entry;
  };

  static size_t Hash(Key key) { return typename detail::MapKey<K>::Hash()(key); }
  // Link has no virtual destructor, so the cast is needed for the key and value to be destroyed.
  static void Delete(Link* link) noexcept { delete static_cast<Node*>(link); }

  // Comparing the full hashes first spares a key comparison for nodes that merely share the
  // bucket.
  Node* Search(Key key, size_t hash) const {
    for (Link* link = index_.Bucket(hash); link != nullptr; link = link->nextInBucket) {
      auto* node = static_cast<Node*>(link);
      if (node->hash == hash && node->entry.first == key) return node;
    }
    return nullptr;
  }

  // The key must be absent, which callers have checked. What can throw, growing the buckets and
  // making the node, comes before linking, which can't, so a failure leaves the entries unchanged.
  V& Append(Key key, size_t hash, V&& value) {
    Reserve(Size() + 1);
    Node* node = new Node{{}, Entry(K(key), std::move(value))};
    index_.Append(node, hash);
    return node->entry.second;
  }

  detail::OrderedIndex index_;
};

}  // namespace scenix
