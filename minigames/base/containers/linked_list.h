#pragma once

#include <memory>
#include <utility>

#include "engine/object/shared_ref.h"

namespace zerk::MiniGameBase {

// A list that can be walked while it changes: who holds a node can still read it after it has left
// the list. It has no successor then.
template <class T>
class LinkedList {
 public:
  struct Node {
    T value;
    scenix::SharedRef<Node> next;
  };

  LinkedList() = default;
  LinkedList(const LinkedList&) = delete;
  LinkedList& operator=(const LinkedList&) = delete;
  ~LinkedList() { Clear(); }

  const scenix::SharedRef<Node>& First() const noexcept { return first_; }
  bool IsEmpty() const noexcept { return first_ == nullptr; }
  bool Contains(const T& value) { return *LinkTo(value) != nullptr; }

  void AddLast(T value) {
    *end_ = std::make_shared<Node>(Node{std::move(value), nullptr});
    end_ = &(*end_)->next;
  }
  // The first equal one.
  void Remove(const T& value) {
    if (scenix::SharedRef<Node>* link = LinkTo(value); *link != nullptr) Unlink(link);
  }
  void Clear() noexcept {
    while (first_ != nullptr) Unlink(&first_);
  }

 private:
  scenix::SharedRef<Node>* LinkTo(const T& value) {
    scenix::SharedRef<Node>* link = &first_;
    while (*link != nullptr && !((*link)->value == value)) link = &(*link)->next;
    return link;
  }
  void Unlink(scenix::SharedRef<Node>* link) noexcept {
    const scenix::SharedRef<Node> node = *link;
    *link = std::move(node->next);
    if (*link == nullptr) end_ = link;
  }

  scenix::SharedRef<Node> first_;
  scenix::SharedRef<Node>* end_ = &first_;  // the link that is empty
};

}  // namespace zerk::MiniGameBase
