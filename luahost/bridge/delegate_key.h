#pragma once

#include <cstddef>
#include <cstdint>
#include <cstring>
#include <functional>
#include <string>
#include <string_view>

#include "engine/base/ordered_map.h"
#include "engine/object/value.h"
#include "engine/object/value_cast.h"

namespace Wexel {

// A registered id together with the object that its callable is bound to.
struct DelegateKey {
  std::string id;
  scenix::Value target;
};

// The same for look-ups, without copying.
struct DelegateKeyView {
  std::string_view id;
  const scenix::Value& target;

  DelegateKeyView(std::string_view registeredId, const scenix::Value& boundTo) noexcept
      : id(registeredId), target(boundTo) {}
  DelegateKeyView(const DelegateKey& key) noexcept : id(key.id), target(key.target) {}
  explicit operator DelegateKey() const { return {std::string(id), target}; }
};

using DelegateMap = scenix::OrderedMap<DelegateKey, scenix::Value>;

// Objects, lists and maps are the same when they are one object, plain values when they are equal.
bool IsSameValue(const scenix::Value& a, const scenix::Value& b) noexcept;
inline bool IsSameTarget(const scenix::Value& a, const scenix::Value& b) noexcept {
  const auto* shared = a.As<scenix::SharedObject>();
  const auto* other = b.As<scenix::SharedObject>();
  return shared != nullptr && other != nullptr ? *shared == *other : IsSameValue(a, b);
}

inline bool operator==(const DelegateKey& a, const DelegateKeyView& b) noexcept {
  return a.id == b.id && IsSameTarget(a.target, b.target);
}

size_t HashValue(const scenix::Value& value) noexcept;
inline size_t HashTarget(const scenix::Value& target) noexcept {
  const auto* shared = target.As<scenix::SharedObject>();
  return shared != nullptr ? reinterpret_cast<uintptr_t>(shared->object.get()) : HashValue(target);
}

// Made of the last letters, where the ids of one target differ.
inline size_t HashKey(const DelegateKeyView& key) {
  uint64_t end = key.id.size();
  if (end >= sizeof end)
    std::memcpy(&end, key.id.data() + end - sizeof end, sizeof end);
  else
    end = std::hash<std::string_view>()(key.id);
  return end ^ HashTarget(key.target);
}

}  // namespace Wexel

template <>
struct scenix::detail::MapKey<Wexel::DelegateKey> {
  using Argument = const Wexel::DelegateKeyView&;
  struct Hash {
    size_t operator()(const Wexel::DelegateKeyView& key) const { return Wexel::HashKey(key); }
  };
};
