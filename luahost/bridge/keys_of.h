#pragma once

#include <type_traits>
#include <vector>

namespace Wexel {

// A new list of the map's keys, in its order.
template <class Map>
auto KeysOf(const Map& map) {
  std::vector<std::remove_const_t<typename Map::Entry::first_type>> keys;
  keys.reserve(map.Size());
  for (const auto& entry : map) keys.push_back(entry.first);
  return keys;
}

}  // namespace Wexel
