#pragma once

#include <algorithm>
#include <cstdint>
#include <functional>
#include <memory>
#include <ranges>
#include <vector>

#include "engine/object/replaceable.h"

namespace CasualGame::lib_Pelvar {

// Choices by weight. The functions that give weights are asked twice for each element.
class RandomHelper {
 public:
  class IRandomObject {
   public:
    virtual ~IRandomObject() = default;
    virtual int32_t Weight() const = 0;
    virtual void SetWeight(int32_t weight) = 0;
  };

  template <class T>
  using List = std::shared_ptr<std::vector<T>>;

  static int32_t GetRandomSeed();  // that nobody can foresee

  // `count` different elements in a new list; the heavier ones tend to be among them, and to come
  // first. The list itself when it has no more. Null for a null list or a count below 1. Throws
  // Error when the weights come to less than nothing.
  template <class T, class WeightFunc>
  static List<T> GetRandomList(const List<T>& list, int32_t count, const WeightFunc& weightFunc) {
    if (list == nullptr || count <= 0) return nullptr;
    if (count >= std::ssize(*list)) return list;
    auto chosen = std::make_shared<std::vector<T>>();
    const auto weightAt = [&](size_t index) -> int32_t { return weightFunc((*list)[index]); };
    for (const size_t index : Choose(list->size(), count, weightAt)) {
      chosen->push_back((*list)[index]);
    }
    return chosen;
  }
  // The same for pointers to IRandomObjects, but for a count below 1, which gives the list itself.
  template <class T>
  static List<T> GetRandomList(const List<T>& list, int32_t count) {
    if (count <= 0) return list;
    return GetRandomList(list, count, [](const T& element) { return element->Weight(); });
  }

  // One item, by its weight plus `add`. The default value when none of these is above 0.
  template <std::ranges::forward_range Items, class WeightSelector>
  SCENIX_REPLACEABLE static std::ranges::range_value_t<Items> WeightRandom(
      const Items& items, const WeightSelector& weightSelector, int32_t add = 0) {
    const auto weightOf = [&](const auto& item) {
      return std::max<int64_t>(0, int64_t{weightSelector(item)} + add);
    };
    int64_t total = 0;
    for (const auto& item : items) total += weightOf(item);
    int64_t rest = DrawBelow(total);
    for (const auto& item : items) {
      if ((rest -= weightOf(item)) < 0) return item;
    }
    return {};
  }

 private:
  static std::vector<size_t> Choose(size_t size, int32_t count,
                                    const std::function<int32_t(size_t)>& weightAt);
  static int64_t DrawBelow(int64_t limit);
};

}  // namespace CasualGame::lib_Pelvar
