#pragma once

#include <mutex>
#include <string_view>
#include <unordered_map>
#include <vector>

namespace Druv::Common {

// Finds pairs by key in a list as it was at the first search; of two equal keys the first counts.
// Any thread.
template <class Pair>
class KeyIndex {
 public:
  const Pair* Find(const std::vector<Pair>& pairs, std::string_view key) const {
    std::call_once(made_, [&] {
      pairs_ = pairs;
      for (const Pair& pair : pairs_) index_.emplace(pair.key, &pair);
    });
    const auto found = index_.find(key);
    return found == index_.end() ? nullptr : found->second;
  }

 private:
  mutable std::once_flag made_;
  mutable std::vector<Pair> pairs_;  // scripts can replace the list
  mutable std::unordered_map<std::string_view, const Pair*> index_;
};

}  // namespace Druv::Common
