#pragma once

#include <optional>
#include <unordered_map>
#include <utility>
#include <vector>

namespace CasualGame::lib_Pelvar {

// A map that is walked in the order of its slots. A new key takes the slot that was freed last, and
// else comes after all others.
template <class K, class V>
class SlotMap {
 public:
  V* Find(const K& key) {
    const auto found = index_.find(key);
    return found == index_.end() ? nullptr : &slots_[found->second]->second;
  }

  // Leaves a present entry as it is.
  V& Add(const K& key, V value = {}) {
    if (V* present = Find(key)) return *present;
    size_t slot = slots_.size();
    if (freed_.empty()) {
      slots_.emplace_back();
    } else {
      slot = freed_.back();
      freed_.pop_back();
    }
    index_.emplace(key, slot);
    return slots_[slot].emplace(key, std::move(value)).second;
  }

  void Remove(const K& key) {
    if (const auto entry = index_.extract(key)) {
      slots_[entry.mapped()].reset();
      freed_.push_back(entry.mapped());
    }
  }

  template <class Visit>
  void ForEach(const Visit& visit) const {
    for (const auto& slot : slots_) {
      if (slot) visit(slot->first, slot->second);
    }
  }

  size_t size() const noexcept { return index_.size(); }
  void clear() noexcept {
    slots_.clear();
    freed_.clear();
    index_.clear();
  }

 private:
  std::vector<std::optional<std::pair<K, V>>> slots_;
  std::vector<size_t> freed_;
  std::unordered_map<K, size_t> index_;
};

}  // namespace CasualGame::lib_Pelvar
