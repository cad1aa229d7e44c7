#pragma once

#include <memory>
#include <utility>

namespace zerk::MiniGameBase {

// A list that can be walked while it changes: who holds a node can still read it after it has left
// the list. It has no successor then.
template <class T>
class LinkedList {
 public:
  struct Node {
    T value;
    std::shared_ptr<Node> next;
  };

  LinkedList() = default;
  LinkedList(const LinkedList&) = delete;
  LinkedList& operator=(const LinkedList&) = delete;
  ~LinkedList() { Clear(); }

  const std::shared_ptr<Node>& First() const noexcept { return first_; }
  bool IsEmpty() const noexcept { return first_ == nullptr; }
  bool Contains(const T& value) { return *LinkTo(value) != nullptr; }

  void AddLast(T value) {
    *end_ = std::make_shared<Node>(Node{std::move(value), nullptr});
    end_ = &(*end_)->next;
  }
  // The first equal one.
  void Remove(const T& value) {
    if (std::shared_ptr<Node>* link = LinkTo(value); *link != nullptr) Unlink(link);
  }
  void Clear() noexcept {
    while (first_ != nullptr) Unlink(&first_);
  }

 private:
  std::shared_ptr<Node>* LinkTo(const T& value) {
    std::shared_ptr<Node>* link = &first_;
    while (*link != nullptr && !((*link)->value == value)) link = &(*link)->next;
    return link;
  }
  void Unlink(std::shared_ptr<Node>* link) noexcept {
    const std::shared_ptr<Node> node = *link;
    *link = std::move(node->next);
    if (*link == nullptr) end_ = link;
  }

  std::shared_ptr<Node> first_;
  std::shared_ptr<Node>* end_ = &first_;  // the link that is empty
};

}  // namespace zerk::MiniGameBase
