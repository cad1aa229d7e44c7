#pragma once

#include <algorithm>
#include <functional>
#include <optional>
#include <type_traits>
#include <unordered_map>
#include <utility>
#include <vector>

#include "engine/base/limits.h"
#include "engine/scene/async_copy.h"

// Pools of any kind of item, without a limit. Main thread.
namespace CasualGame::lib_Pelvar::TulmG {

template <class T>
struct TulmObjectPoolContainer {
  T Item{};
  bool Used = false;

  void Consume() noexcept { Used = true; }
  void Release() noexcept { Used = false; }
};

// The slots of a pool. The search for a free one goes round, from the one after the last that was
// handed out. An engine object that has ended is passed over, and its slot taken by the next one
// that is made because none is free.
template <class T>
class PoolSlots {
 public:
  int Count() const noexcept { return static_cast<int>(list.size()); }
  int CountUsedItems() const noexcept { return static_cast<int>(lookup.size()); }
  const std::vector<TulmObjectPoolContainer<T>>& GetSlots() const noexcept { return list; }

  // Nothing for an item that isn't in use.
  void ReleaseItem(const T& item) {
    if (const auto used = lookup.extract(item)) list[used.mapped()].Release();
  }
  // All slots are free afterwards; no item ends.
  void Dispose() {
    for (const auto& slot : list) ReleaseItem(slot.Item);
  }

 protected:
  std::optional<T> TakeFree() {
    for (size_t step = 0; step < list.size(); ++step) {
      lastIndex = (lastIndex + 1) % list.size();
      if (!list[lastIndex].Used && !IsGone(list[lastIndex].Item)) return Take(lastIndex);
    }
    return std::nullopt;
  }

  T Take(size_t slot) {
    list[slot].Consume();
    lookup.emplace(list[slot].Item, slot);
    return list[slot].Item;
  }

  // Both give the item's slot. The second looks through all slots, as TakeFree has just done.
  size_t Append(T item) {
    list.push_back({std::move(item)});
    return list.size() - 1;
  }
  size_t Refill(T item) {
    size_t slot = 0;
    while (slot < list.size() && !IsGone(list[slot].Item)) ++slot;
    if (slot == list.size()) return Append(std::move(item));
    ReleaseItem(list[slot].Item);
    list[slot].Item = std::move(item);
    return slot;
  }

  static int WarmCount(int capacity) {
    return static_cast<int>(
        scenix::CheckedCount(std::max(capacity, 0), "items to warm a pool with", 10'000));
  }

 private:
  // One that is marked would end in its next user's hands.
  static bool IsGone(const T& item) {
    if constexpr (std::is_convertible_v<T, scenix::Ref<scenix::Object>>) {
      const scenix::Ref<scenix::SceneObject> object = scenix::SceneObjectOf(item);
      return !item || item->IsMarkedDestroyed() || (object && object->IsMarkedDestroyed());
    }
    return false;
  }

  std::vector<TulmObjectPoolContainer<T>> list;
  std::unordered_map<T, size_t> lookup;  // the slots in use
  size_t lastIndex = 0;
};

// Makes an item when none is free.
template <class T>
class TulmObjectPool : public PoolSlots<T> {
 public:
  TulmObjectPool(std::function<T()> factory, int initialSize) : factoryFunc(std::move(factory)) {
    Warm(initialSize);
  }

  void Warm(int capacity) {
    for (int left = this->WarmCount(capacity); left > 0; --left) CreateContainer();
  }
  size_t CreateContainer() { return this->Append(factoryFunc()); }
  T GetItem() {
    const std::optional<T> item = this->TakeFree();
    return item ? *item : this->Take(this->Refill(factoryFunc()));
  }

 private:
  std::function<T()> factoryFunc;
};

// Its items arrive later, and a slot is there from then on. It must outlive what it has begun.
template <class T>
class TulmObjectAsyncPool : public PoolSlots<T> {
 public:
  using ItemCreatedCallback = std::function<void(T)>;
  using GetItemCallback = std::function<void(T)>;
  using ContainerCreateCallback = std::function<void(size_t slot)>;
  using FactoryFuncAsync = std::function<void(ItemCreatedCallback)>;

  TulmObjectAsyncPool(FactoryFuncAsync func, int initialSize) : factoryFunc(std::move(func)) {
    Warm(initialSize);
  }

  void Warm(int capacity) {
    for (int left = this->WarmCount(capacity); left > 0; --left) CreateContainerAsync(nullptr);
  }
  void CreateContainerAsync(ContainerCreateCallback callback) {
    factoryFunc([this, callback = std::move(callback)](T item) {
      const size_t slot = this->Append(std::move(item));
      if (callback) callback(slot);
    });
  }
  // A free item is given inside the call; else the caller gets a new one.
  void GetItemAsync(GetItemCallback callback) {
    if (const std::optional<T> item = this->TakeFree()) return callback(*item);
    factoryFunc([this, callback](T item) { callback(this->Take(this->Refill(std::move(item)))); });
  }

 private:
  FactoryFuncAsync factoryFunc;
};

}  // namespace CasualGame::lib_Pelvar::TulmG
