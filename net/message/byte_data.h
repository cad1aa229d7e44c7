#pragma once

#include <bit>
#include <cstdint>
#include <cstring>
#include <memory>
#include <span>

#include "core/runtime/thread_queue.h"
#include "engine/base/bytes.h"
#include "engine/object/value_cast.h"

namespace Druv::Base {

// A buffer: the size of `data` is its capacity, and the first `nLen` bytes are in use.
struct ByteData {
  scenix::Bytes data;
  int32_t nLen = 0;
};

// Buffers and messages travel in queue nodes. A node belongs to whoever has it.
template <class T>
using Node = QueueNode<scenix::SharedRef<T>>;
template <class T>
using NodePtr = std::unique_ptr<Node<T>>;
template <class T>
using NodeQueue = ThreadQueue<scenix::SharedRef<T>>;

template <class T>
NodePtr<T> MakeNode() {
  return std::make_unique<Node<T>>(std::make_shared<T>());
}

// `size` bytes from `offset` on. Both may come from a script: throws Error when they aren't inside.
std::span<const uint8_t> PartOf(const scenix::Bytes& bytes, int32_t offset, int32_t size);

// Writes `from` into a buffer that has room for it. (The standard's copy of a range goes byte by
// byte here.)
inline void CopyInto(scenix::Bytes& to, int32_t offset, std::span<const uint8_t> from) noexcept {
  if (!from.empty()) std::memcpy(&to[offset], from.data(), from.size());
}

// The wire is little-endian, like every processor that the client runs on.
static_assert(std::endian::native == std::endian::little);

}  // namespace Druv::Base

// Scripts get a node of their own around the same item.
template <class T>
struct scenix::ValueCast<Druv::Base::NodePtr<T>> {
  using Node = Druv::Base::Node<T>;
  static Value To(const Druv::Base::NodePtr<T>& node) {
    return node ? ToValue(std::make_shared<Node>(node->item)) : Value();
  }
  static Druv::Base::NodePtr<T> From(const Value& value) {
    const auto node = FromValue<scenix::SharedRef<Node>>(value);
    return node && node->item ? std::make_unique<Node>(node->item) : nullptr;
  }
};
