#pragma once

#include <concepts>
#include <memory>
#include <queue>
#include <ranges>
#include <stack>
#include <unordered_set>
#include <vector>

#include "minigames/casualgame/collections/lender.h"
#include "minigames/casualgame/collections/slot_map.h"

// Empty containers to borrow for a while, so that code which runs in every frame needs no new ones.
// There is a pool for each kind and type of element. What New gives is the caller's until he hands
// it to the same pool's Free, which throws Error for anything else. Any thread.
namespace CasualGame::lib_Pelvar::TulmG::Pool {

// How a pool's refusal speaks of its containers.
struct PoolWords {
  std::string_view kind, parameter;
};

template <class Container, const PoolWords& Words>
class ContainerPool {
 public:
  using Item = scenix::SharedRef<Container>;

  static Item New() {
    return lender_.Lend([] { return std::make_shared<Container>(); }, [](Container&) {});
  }
  static void Free(const Item& container) {
    lender_.TakeBack(container, Words.kind, Words.parameter, [](Container& used) {
      if constexpr (requires { used.clear(); })
        used.clear();
      else
        while (!used.empty()) used.pop();
    });
  }

 private:
  static inline Lender<Container> lender_;
};

inline constexpr PoolWords kListWords{"list", "list"};
inline constexpr PoolWords kSetWords{"polyh set", "HashSet"};
inline constexpr PoolWords kDictionaryWords{"dictionary", "dictionary"};
inline constexpr PoolWords kQueueWords{"queue", "queue"};
inline constexpr PoolWords kStackWords{"stack", "stack"};

template <class T>
using TulmListPool = ContainerPool<std::vector<T>, kListWords>;
template <class T, class Hash = std::hash<T>>
using HashSetPool = ContainerPool<std::unordered_set<T, Hash>, kSetWords>;
template <class T>
using QueuePool = ContainerPool<std::queue<T>, kQueueWords>;
template <class T>
using StackPool = ContainerPool<std::stack<T, std::vector<T>>, kStackWords>;

template <class K, class V>
class DictionaryPool : public ContainerPool<SlotMap<K, V>, kDictionaryWords> {
 public:
  // With the entries of `source`, if there is one.
  static scenix::SharedRef<SlotMap<K, V>> New(const SlotMap<K, V>* source = nullptr) {
    auto dictionary = ContainerPool<SlotMap<K, V>, kDictionaryWords>::New();
    if (source != nullptr) {
      source->ForEach([&](const K& key, const V& value) { dictionary->Add(key, value); });
    }
    return dictionary;
  }
};

// Arrays of exactly the length that is asked for, filled with T's default.
template <class T>
class ArrayPool {
 public:
  using Item = scenix::SharedRef<std::vector<T>>;

  static Item New(int length) {
    if (length < 0)
      throw scenix::Error(scenix::Format("there is no array of {0} elements", length));
    const auto size = static_cast<size_t>(length);
    return lender_.Lend([] { return std::make_shared<std::vector<T>>(); },
                        [size](std::vector<T>& array) { array.resize(size); }, size);
  }
  static void Free(const Item& array) {
    lender_.TakeBack(array, "array", "array", [](std::vector<T>& used) { used.clear(); });
  }

 private:
  static inline Lender<std::vector<T>> lender_;
};

class IPoolable {
 public:
  virtual ~IPoolable() = default;
  virtual void New() = 0;   // when it is handed out
  virtual void Free() = 0;  // when it comes back
};

// `constructor` is called only when no item is idle. An item whose New or Free fails is dropped.
template <std::derived_from<IPoolable> T>
class GenericPool {
 public:
  template <class Constructor>
  static scenix::SharedRef<T> New(const Constructor& constructor) {
    return lender_.Lend(constructor, [](T& item) { item.New(); });
  }
  static void Free(const scenix::SharedRef<T>& item) {
    lender_.TakeBack(item, "item", "item", [](T& used) { used.Free(); });
  }

 private:
  static inline Lender<T> lender_;
};

// Borrowed containers that are filled from any sequence.

template <template <class> class PoolOf>
struct Companion {
  template <class Container>
  static void Free(const scenix::SharedRef<Container>& container) {
    PoolOf<typename Container::value_type>::Free(container);
  }

 protected:
  template <std::ranges::range Source>
  static auto Fill(Source&& source) {
    auto container = PoolOf<std::ranges::range_value_t<Source>>::New();
    for (const auto& element : source) {
      if constexpr (requires { container->push(element); })
        container->push(element);
      else
        container->insert(container->end(), element);
    }
    return container;
  }
};

template <class T>
using PlainHashSetPool = HashSetPool<T>;

struct XListPool : Companion<TulmListPool> {
  static auto ToListPooled(std::ranges::range auto&& source) { return Fill(source); }
};
struct XHashSetPool : Companion<PlainHashSetPool> {
  static auto ToHashSetPooled(std::ranges::range auto&& source) { return Fill(source); }
};
struct XQueuePool : Companion<QueuePool> {
  static auto ToQueuePooled(std::ranges::range auto&& source) { return Fill(source); }
};
struct XStackPool : Companion<StackPool> {
  static auto ToStackPooled(std::ranges::range auto&& source) { return Fill(source); }
};
struct XArrayPool : Companion<ArrayPool> {
  template <std::ranges::forward_range Source>
  static auto ToArrayPooled(Source&& source) {
    auto array = ArrayPool<std::ranges::range_value_t<Source>>::New(
        static_cast<int>(std::ranges::distance(source)));
    size_t index = 0;
    for (const auto& element : source) array->at(index++) = element;
    return array;
  }
};
struct XDictionaryPool {
  template <class K, class V>
  static void Free(const scenix::SharedRef<SlotMap<K, V>>& dictionary) {
    DictionaryPool<K, V>::Free(dictionary);
  }
};

}  // namespace CasualGame::lib_Pelvar::TulmG::Pool

namespace CasualGame::lib_Pelvar::TulmG {

// The same for objects of any class, which come back as they were left.
template <class T>
class ManualPool {
 public:
  template <class Constructor>
  static scenix::SharedRef<T> New(const Constructor& constructor) {
    return lender_.Lend(constructor, [](T&) {});
  }
  static void Free(const scenix::SharedRef<T>& item) {
    lender_.TakeBack(item, "item", "item", [](T&) {});
  }

 private:
  static inline Pool::Lender<T> lender_;
};

}  // namespace CasualGame::lib_Pelvar::TulmG
