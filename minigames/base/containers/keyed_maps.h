#pragma once

#include <cstddef>
#include <cstdint>
#include <unordered_map>

// Maps for keys that are small values: a key's hash is the key as a 32-bit number.
namespace zerk::MiniGameBase {

template <class Key>
struct StructComparer {
  size_t operator()(const Key& instance) const {
    return static_cast<size_t>(static_cast<int32_t>(instance));
  }
  bool operator()(const Key& first, const Key& second) const { return first == second; }
};

template <class Key>
struct EnumComparer : StructComparer<Key> {
  using StructComparer<Key>::operator();
  bool operator()(const Key& first, const Key& second) const {
    return static_cast<int32_t>(first) == static_cast<int32_t>(second);
  }
};

template <class Key, class Item>
using StructDictionary = std::unordered_map<Key, Item, StructComparer<Key>, StructComparer<Key>>;

template <class Key, class Item>
using EnumDictionary = std::unordered_map<Key, Item, EnumComparer<Key>, EnumComparer<Key>>;

}  // namespace zerk::MiniGameBase
