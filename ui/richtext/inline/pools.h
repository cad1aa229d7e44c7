#pragma once

#include <memory>
#include <vector>

#include "core/runtime/class_pool.h"

// One pool for each kind of record that inline texts make anew with every change. Main thread.
namespace EmojiText::Lurnip {

template <class T>
using ObjectPool = Druv::Common::ClassPool<T>;

template <class T>
class Pool {
 public:
  static scenix::SharedRef<T> Get() { return pool_.Get(); }
  static void Release(const scenix::SharedRef<T>& element) { pool_.Release(element); }

 private:
  static inline ObjectPool<T> pool_;
};

// Its lists come empty.
template <class T>
class ListPool {
 public:
  using List = scenix::SharedRef<std::vector<T>>;

  static List Get() { return pool_.Get(); }
  static void Release(const List& list) { pool_.Release(list); }
  static void Clear(const List& list) { list->clear(); }

 private:
  static inline ObjectPool<std::vector<T>> pool_{nullptr, &Clear};
};

}  // namespace EmojiText::Lurnip
