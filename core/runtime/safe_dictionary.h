#pragma once

#include <mutex>
#include <utility>

#include "engine/base/error.h"
#include "engine/base/ordered_map.h"

namespace Common {

// A map that any number of threads share. Each call is one step for the others; for several steps
// in one, use IterExe or a lock of your own.
template <class K, class V>
class SafeDictionary {
 public:
  using Key = typename scenix::OrderedMap<K, V>::Key;

  explicit SafeDictionary(int capacity = 0) {
    if (capacity > 0) _Dictionary.Reserve(static_cast<size_t>(capacity));
  }

  // Throws Error for a missing key.
  V Get(Key key) const {
    std::lock_guard lock(_Padlock);
    if (const V* value = _Dictionary.Find(key)) return *value;
    throw scenix::Error("key not found in a SafeDictionary");
  }
  void Set(Key key, V value) {
    std::lock_guard lock(_Padlock);
    if (V* present = _Dictionary.Find(key)) {
      *present = std::move(value);
    } else {
      RequireNoWalk();
      _Dictionary.Set(key, std::move(value));
    }
  }

  // False, and V's default in `value`, for a missing key.
  bool TryGetValue(Key key, V& value) const {
    std::lock_guard lock(_Padlock);
    const V* present = _Dictionary.Find(key);
    value = present == nullptr ? V{} : *present;
    return present != nullptr;
  }
  bool ContainsKey(Key key) const {
    std::lock_guard lock(_Padlock);
    return _Dictionary.Contains(key);
  }

  void Remove(Key key) {
    std::lock_guard lock(_Padlock);
    if (!_Dictionary.Contains(key)) return;
    RequireNoWalk();
    _Dictionary.Erase(key);
  }
  void Clear() {
    std::lock_guard lock(_Padlock);
    RequireNoWalk();
    _Dictionary.Clear();
  }

  // Calls action(key, value) for every entry in order of entering, under the lock. The action may
  // use this map, but adding or removing keys throws Error; what it throws ends the walk. It must
  // not wait for a thread that needs the map.
  template <class Action>
  void IterExe(Action&& action) {
    std::lock_guard lock(_Padlock);
    const Walk walk(walks_);
    for (auto& [key, value] : _Dictionary) action(key, value);
  }

 private:
  struct Walk {
    explicit Walk(int& count) : count(count) { ++count; }
    ~Walk() { --count; }
    int& count;
  };

  void RequireNoWalk() const {
    if (walks_ > 0) throw scenix::Error("the keys of a SafeDictionary can't change during IterExe");
  }

  mutable std::recursive_mutex _Padlock;
  scenix::OrderedMap<K, V> _Dictionary;
  int walks_ = 0;
};

}  // namespace Common
