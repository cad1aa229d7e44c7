#pragma once

#include <algorithm>
#include <optional>
#include <string_view>
#include <vector>

#include "engine/base/ordered_map.h"
#include "engine/object/register.h"

namespace CasualGame::lib_Pelvar::TulmG {

// A map that scenes and assets store as two lists. Its holder keeps it in a shared_ptr, registers
// that as Stored, and calls OnAfterDeserialize when it is loaded.
template <class K, class V>
class UDictionary : public scenix::OrderedMap<K, V> {
 public:
  std::vector<K> keyData;
  std::vector<V> valueData;

  SCENIX_REPLACEABLE void OnBeforeSerialize() {
    keyData.clear();
    valueData.clear();
    for (const auto& [key, value] : *this) {
      keyData.push_back(key);
      valueData.push_back(value);
    }
  }
  // Of two equal keys the later counts, and of lists of different lengths the shorter.
  SCENIX_REPLACEABLE void OnAfterDeserialize() {
    this->Clear();
    for (size_t i = 0; i < std::min(keyData.size(), valueData.size()); ++i) {
      this->Set(keyData[i], valueData[i]);
    }
  }

  std::optional<V> TryGetValue(const K& key) const {
    const V* value = this->Find(key);
    return value == nullptr ? std::nullopt : std::optional(*value);
  }

  // For scripts it is a map like any other.
  static bool RegisterAs(std::string_view fullName) {
    scenix::Register<UDictionary>(fullName)
        .template Field<&UDictionary::keyData>("keyData")
        .template Field<&UDictionary::valueData>("valueData")
        .template Container<scenix::OrderedMap<K, V>>()
        .template MethodNamed<&UDictionary::OnBeforeSerialize>("OnBeforeSerialize")
        .template MethodNamed<&UDictionary::OnAfterDeserialize>("OnAfterDeserialize");
    return true;
  }
};

}  // namespace CasualGame::lib_Pelvar::TulmG
