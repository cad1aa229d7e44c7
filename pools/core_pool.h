/*
 * Keeps idle elements for reuse, in one capped list for each category. BasePool finds or makes the
 * list of a category and hands the work to it; elements in use are not tracked. The create and
 * destroy functions come from the caller and may call back into the pools, so elements are taken
 * out of the containers before any destroy function runs.
 */
#pragma once

#include <algorithm>
#include <functional>
#include <iterator>
#include <list>
#include <unordered_map>
#include <utility>

#include "engine/base/log.h"

namespace GenericObjectPool {

// Idle elements up to a cap: the one released last is taken first, the one released longest ago
// goes when there are too many.
template <class T>
class CorePool {
 public:
  using Create = std::function<T()>;
  using Destroy = std::function<void(const T&)>;

  void SetMaxCachedCount(int count) { maxCachedCount = count; }
  int Count() const { return static_cast<int>(pool.size()); }

  // Elements that test false, such as references to ended objects, are logged and dropped on the
  // way. Without a create function an empty pool gives T().
  T GetElement(const Create& createElement) {
    while (!pool.empty()) {
      T element = std::move(pool.front());
      pool.pop_front();
      if (element) return element;
      scenix::Log::Error("GetElement Null element");
    }
    return createElement ? createElement() : T();
  }

  void ReleaseElement(const T& element, const Destroy& destroyElement) {
    pool.push_front(element);
    std::list<T> evicted;  // all before the first call, which may end this pool
    // With a cap of 2, releasing c into {b, a} leaves {c, b} and evicts a. With a cap of 0 the
    // element just released goes at once. A negative cap stops at the empty list.
    while (Count() > maxCachedCount && !pool.empty()) {
      evicted.splice(evicted.end(), pool, std::prev(pool.end()));
    }
    for (const T& oldest : evicted) {
      if (destroyElement) destroyElement(oldest);
    }
  }

  void Clear(const Destroy& destroyElement) {
    // The list is emptied first, so what a destroy function releases here stays for later and is
    // not part of this pass.
    for (const T& element : std::exchange(pool, {})) {
      if (destroyElement) destroyElement(element);
    }
  }

  bool Contains(const T& element) const {
    return std::find(pool.begin(), pool.end(), element) != pool.end();
  }

 private:
  std::list<T> pool;
  int maxCachedCount = 20;
};

// One CorePool for each category.
template <class Type, class T>
class BasePool {
 public:
  using Create = typename CorePool<T>::Create;
  using DestroyFunc = typename CorePool<T>::Destroy;

  // A lower cap counts from the next release on.
  void SetMaxCachedCount(Type type, int maxCount) {
    // Remembered apart from the pools, so the cap also holds for a pool made later or made again
    // after Destroy.
    maxCountSet[type] = maxCount;
    if (const auto found = cachedPool.find(type); found != cachedPool.end()) {
      found->second.SetMaxCachedCount(maxCount);
    }
  }

  CorePool<T> CreatePool(Type type) const {
    CorePool<T> pool;
    const auto cap = maxCountSet.find(type);
    pool.SetMaxCachedCount(cap == maxCountSet.end() ? defaultCachedCount : cap->second);
    return pool;
  }

  T GetElement(Type type, const Create& createElement) {
    return PoolOf(type).GetElement(createElement);
  }
  void ReleaseElement(Type type, const T& element, const DestroyFunc& destroyFunc) {
    PoolOf(type).ReleaseElement(element, destroyFunc);
  }
  bool IsIdle(const T& element) const {
    return std::any_of(cachedPool.begin(), cachedPool.end(),
                       [&](const auto& entry) { return entry.second.Contains(element); });
  }

  void Destroy(const DestroyFunc& destroy) {
    for (auto& [type, pool] : std::exchange(cachedPool, {})) pool.Clear(destroy);
  }
  void Destroy(Type type, const DestroyFunc& destroy) {
    // Out of the map before the calls: a release into this category meanwhile starts a new pool.
    auto pool = cachedPool.extract(type);
    if (!pool.empty()) pool.mapped().Clear(destroy);
  }

  int TotalCount() const {
    int count = 0;
    for (const auto& [type, pool] : cachedPool) count += pool.Count();
    return count;
  }

 private:
  CorePool<T>& PoolOf(Type type) {
    // The reference stays valid when callbacks add other categories, as an unordered_map doesn't
    // move its elements.
    const auto found = cachedPool.find(type);
    return found != cachedPool.end() ? found->second
                                     : cachedPool.emplace(type, CreatePool(type)).first->second;
  }

  std::unordered_map<Type, CorePool<T>> cachedPool;
  int defaultCachedCount = 20;
  std::unordered_map<Type, int> maxCountSet;
};

}  // namespace GenericObjectPool
