#pragma once

#include <algorithm>
#include <unordered_map>

namespace global {

// Counts the keys that have been set: an owner that waits for a number of things marks each one and
// compares `initCount` with that number.
template <class T>
class CountDictionary {
 public:
  CountDictionary() = default;
  explicit CountDictionary(int capacity) {
    dic.reserve(static_cast<size_t>(std::max(capacity, 0)));
  }

  bool operator[](const T& key) const {
    const auto found = dic.find(key);
    return found != dic.end() && found->second;
  }

  // Counts the key unless its flag is on, also when `value` is false.
  void Add(const T& key, bool value) {
    bool& flag = dic[key];
    if (!flag) ++initCount;
    flag = value;
  }
  void Remove(const T& key) {
    bool& flag = dic[key];
    if (flag) --initCount;
    flag = false;
  }
  void Clear() {
    dic.clear();
    initCount = 0;
  }

  int initCount = 0;

 private:
  std::unordered_map<T, bool> dic;
};

}  // namespace global
