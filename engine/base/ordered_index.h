#pragma once

#include <cstddef>

namespace scenix::detail {

// What every OrderedMap does alike: nodes in a ring by the order of their entry, and in buckets by
// their hash. It owns the buckets; the nodes are the map's.
class OrderedIndex {
 public:
  struct Node {
    Node* next;
    Node* previous;
    Node* nextInBucket;
    size_t hash;
  };

  OrderedIndex() noexcept = default;
  ~OrderedIndex() { delete[] buckets_; }
  OrderedIndex(const OrderedIndex&) = delete;
  OrderedIndex& operator=(const OrderedIndex&) = delete;

  size_t Size() const noexcept { return size_; }
  // The ring's head: behind the last node and before the first.
  Node* End() const noexcept { return const_cast<Node*>(&head_); }
  // The first of a chain of nodes, among which are all that have this hash.
  Node* Bucket(size_t hash) const noexcept {
    return buckets_ == nullptr ? nullptr : buckets_[BucketOf(hash)];
  }

  void Reserve(size_t count);
  // There must be room for it.
  void Append(Node* node, size_t hash) noexcept;
  void Remove(Node* node) noexcept;
  // The index is empty before the first node is ended, and that may use the index again.
  void Clear(void (*end)(Node*)) noexcept;
  void Swap(OrderedIndex& other) noexcept;

 private:
  // Numbers are their own hash, so that the bits have to be mixed.
  size_t BucketOf(size_t hash) const noexcept { return hash * 0x9E3779B97F4A7C15 >> shift_; }
  void AddToBucket(Node* node) noexcept;
  void CloseRing() noexcept;

  Node head_{&head_, &head_, nullptr, 0};
  Node** buckets_ = nullptr;
  size_t size_ = 0;
  int shift_ = 64;  // there are 2 ^ (64 - shift_) buckets
};

}  // namespace scenix::detail
