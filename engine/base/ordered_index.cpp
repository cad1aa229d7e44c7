/*
 * Keeps nodes in a ring in the order they were appended and, at the same time, in chains by hash.
 * The ring runs through head_, which stands for both ends. Reserve has to make buckets before the
 * first Append, which doesn't grow them itself.
 */
#include "engine/base/ordered_index.h"

#include <algorithm>
#include <bit>
#include <utility>

namespace scenix::detail {

void OrderedIndex::Reserve(size_t count) {
  if (count == 0 || (buckets_ != nullptr && count <= size_t{1} << (64 - shift_))) return;
  // For 5 nodes there are 8 buckets and shift_ is 61, so the check above lets up to 8 pass. The
  // upper clamp keeps bit_ceil within range.
  const size_t buckets = std::bit_ceil(std::clamp(count, size_t{4}, size_t{1} << 62));
  // The allocation comes first: if it throws, the old buckets are still in place.
  delete[] std::exchange(buckets_, new Node*[buckets]());
  shift_ = 64 - std::countr_zero(buckets);
  for (Node* node = head_.next; node != &head_; node = node->next) AddToBucket(node);
}

void OrderedIndex::AddToBucket(Node* node) noexcept {
  node->nextInBucket = std::exchange(buckets_[BucketOf(node->hash)], node);
}

void OrderedIndex::Append(Node* node, size_t hash) noexcept {
  node->hash = hash;
  node->next = &head_;
  // In an empty ring the old last node is head_ itself, so the next line sets head_.next.
  node->previous = std::exchange(head_.previous, node);
  node->previous->next = node;
  AddToBucket(node);
  ++size_;
}

// The node must be in this index with its hash unchanged, or the walk along the chain won't meet
// it. It is unlinked, not freed.
void OrderedIndex::Remove(Node* node) noexcept {
  Node** link = &buckets_[BucketOf(node->hash)];
  while (*link != node) link = &(*link)->nextInBucket;
  *link = node->nextInBucket;
  node->previous->next = node->next;
  node->next->previous = node->previous;
  --size_;
}

void OrderedIndex::Clear(void (*end)(Node*)) noexcept {
  OrderedIndex taken;
  Swap(taken);
  // Steps on before the call, so `end` may free the node. The index is already empty by then.
  for (Node* node = taken.head_.next; node != &taken.head_;) end(std::exchange(node, node->next));
}

void OrderedIndex::Swap(OrderedIndex& other) noexcept {
  std::swap(head_, other.head_);
  std::swap(buckets_, other.buckets_);
  std::swap(size_, other.size_);
  std::swap(shift_, other.shift_);
  // The swapped heads have new addresses, but the outer nodes, or an empty head, still point to
  // the old ones. Needs size_ already swapped.
  CloseRing();
  other.CloseRing();
}

void OrderedIndex::CloseRing() noexcept {
  if (size_ == 0)
    head_.next = head_.previous = &head_;
  else
    head_.next->previous = head_.previous->next = &head_;
}

}  // namespace scenix::detail
