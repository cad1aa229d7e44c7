#pragma once

#include <concepts>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "engine/base/format.h"
#include "engine/object/name_of.h"
#include "minigames/base/containers/linked_list.h"

// Plain objects that mini-games use again. Main thread. A pool doesn't know what it has handed out:
// each object is released once, and not used afterwards.
namespace zerk::MiniGameBase {

class IPoolable {
 public:
  virtual ~IPoolable() = default;
  virtual void Init() = 0;   // when it is handed out
  virtual void Reset() = 0;  // when it comes back
};

// "TimeItem" for zerk::MiniGameBase::TimeItem.
template <class T>
std::string ShortNameOf() {
  std::string name = scenix::FullNameOf<T>();
  name = name.substr(0, name.find('<'));
  return name.substr(name.rfind('.') + 1);
}

// A stack of idle objects: the one released last is handed out first.
template <class T>
class BaseObjectPool {
 public:
  virtual ~BaseObjectPool() = default;

  int Count() const noexcept { return static_cast<int>(Items.size()); }
  // Makes more, or drops the ones released last.
  void SetCount(int value) {
    const size_t count = Checked(value);
    Items.reserve(count);
    while (Items.size() < count) Items.push_back(Allocate());
    Items.resize(count);
  }
  void SetMinCount(int count) {
    if (Count() < count) SetCount(count);
  }

  int Capacity() const noexcept { return static_cast<int>(Items.capacity()); }
  void SetCapacity(int value) {
    if (value < Count()) SetCount(value);
    std::vector<scenix::SharedRef<T>> items;
    items.reserve(Checked(value));
    for (auto& item : Items) items.push_back(std::move(item));
    Items = std::move(items);
  }

  scenix::SharedRef<T> Acquire() {
    if (Items.empty()) return Allocate();
    scenix::SharedRef<T> item = std::move(Items.back());
    Items.pop_back();
    return item;
  }
  void Release(scenix::SharedRef<T> item) { Items.push_back(std::move(item)); }

  std::string GetDetails() const {
    return scenix::Format("{0} (Count = {1}, Capacity = {2})", ShortNameOf<T>(), Count(),
                          Capacity());
  }

 protected:
  virtual scenix::SharedRef<T> Allocate() = 0;

  std::vector<scenix::SharedRef<T>> Items;

 private:
  static size_t Checked(int count) {
    if (count < 0) throw scenix::Error(scenix::Format("a pool can't hold {0} objects", count));
    return static_cast<size_t>(count);
  }
};

template <class T>
class SimpleObjectPool : public BaseObjectPool<T> {
 protected:
  scenix::SharedRef<T> Allocate() override { return std::make_shared<T>(); }
};

// One pool for each type, for the life of the process. Releasing null throws NullReference.
class ObjectPool {
 public:
  template <class T>
  static SimpleObjectPool<T>& Pool() {
    static SimpleObjectPool<T> pool;
    return pool;
  }

  template <std::derived_from<IPoolable> T>
  static scenix::SharedRef<T> Acquire() {
    scenix::SharedRef<T> item = Pool<T>().Acquire();
    item->Init();
    return item;
  }
  template <std::derived_from<IPoolable> T>
  static void Release(std::shared_ptr<T> item) {
    scenix::SharedRef(item)->Reset();
    Pool<T>().Release(std::move(item));
  }
  // Releases what a variable holds, if anything, and leaves it empty.
  template <class T>
  static void Release(scenix::SharedRef<T>* variable) {
    if (*variable != nullptr) Release(std::exchange(*variable, nullptr));
  }

  template <class T>
  static scenix::SharedRef<LinkedList<T>> AcquireLinkedList() {
    return Pool<LinkedList<T>>().Acquire();
  }
  template <class T>
  static void Release(std::shared_ptr<LinkedList<T>> list) {
    scenix::SharedRef(list)->Clear();
    Pool<LinkedList<T>>().Release(std::move(list));
  }

  static scenix::SharedRef<std::string> AcquireStringBuilder() {
    return Pool<std::string>().Acquire();
  }
  static void Release(std::shared_ptr<std::string> builder) {
    scenix::SharedRef(builder)->clear();
    Pool<std::string>().Release(std::move(builder));
  }
  static std::string ReleaseToString(scenix::SharedRef<std::string> builder) {
    std::string text = *builder;
    Release(std::move(builder));
    return text;
  }
};

}  // namespace zerk::MiniGameBase
