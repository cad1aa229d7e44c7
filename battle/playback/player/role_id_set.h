#pragma once

#include <cstdint>
#include <set>

namespace Druv::Battle {

// Ids of roles that the client and the scripts share.
class RoleIdSet {
 public:
  bool Add(uint32_t id) { return ids_.insert(id).second; }
  bool Remove(uint32_t id) { return ids_.erase(id) > 0; }
  bool Contains(uint32_t id) const { return ids_.contains(id); }
  void Clear() { ids_.clear(); }
  int32_t Count() const { return static_cast<int32_t>(ids_.size()); }

  auto begin() const { return ids_.begin(); }
  auto end() const { return ids_.end(); }

 private:
  std::set<uint32_t> ids_;
};

}  // namespace Druv::Battle
