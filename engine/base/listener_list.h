#pragma once

#include <algorithm>
#include <cstddef>
#include <memory>
#include <unordered_map>
#include <utility>
#include <vector>

namespace scenix {

// Listeners in the order in which they came, equal ones too. L tests false when it is empty; Hash
// and Equal go by what it calls. To add or remove one takes as long among thousands as among few.
// Callers see to threads.
template <class L, class Hash = std::hash<L>, class Equal = std::equal_to<L>>
class ListenerList {
 public:
  using Items = std::vector<L>;

  void Add(L listener) {
    shown_ = nullptr;
    places_.emplace(Hash()(listener), items_.size());
    items_.push_back(std::move(listener));
  }

  // Takes the latest equal one. False when there is none.
  bool Remove(const L& listener) {
    const auto found = Find(listener);
    if (found == places_.end()) return false;
    shown_ = nullptr;
    items_[found->second] = L();
    places_.erase(found);
    if (items_.size() > 2 * places_.size()) CloseGaps();
    return true;
  }

  bool Contains(const L& listener) const { return Find(listener) != places_.end(); }
  bool IsEmpty() const noexcept { return places_.empty(); }

  // The list as it is now, which later changes leave alone: to be walked while listeners come and
  // go.
  const std::shared_ptr<const Items>& Get() const {
    if (shown_ == nullptr) {
      auto shown = std::make_shared<Items>();
      shown->reserve(places_.size());
      std::ranges::copy_if(items_, std::back_inserter(*shown), [](const L& l) { return bool(l); });
      shown_ = std::move(shown);
    }
    return shown_;
  }

 private:
  using Places = std::unordered_multimap<size_t, size_t>;  // by hash

  typename Places::const_iterator Find(const L& listener) const {
    auto latest = places_.end();
    const auto [begin, end] = places_.equal_range(Hash()(listener));
    for (auto place = begin; place != end; ++place) {
      const bool isLater = latest == places_.end() || place->second > latest->second;
      if (isLater && Equal()(items_[place->second], listener)) latest = place;
    }
    return latest;
  }

  void CloseGaps() {
    std::erase_if(items_, [](const L& listener) { return !listener; });
    places_.clear();
    for (size_t i = 0; i < items_.size(); ++i) places_.emplace(Hash()(items_[i]), i);
  }

  Items items_;  // a removed one leaves an empty place
  Places places_;
  mutable std::shared_ptr<const Items> shown_;
};

}  // namespace scenix
