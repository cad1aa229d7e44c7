#pragma once

#include <memory>
#include <utility>
#include <vector>

#include "engine/base/delegate.h"
#include "engine/base/error.h"
#include "engine/base/log.h"
#include "engine/object/shared_ref.h"

namespace Druv::Common {

// Recycles plain objects: Get gives an idle one, or a new one when there is none, and Release takes
// it back. Nothing is allocated once enough objects exist. Either action may be null; it runs on
// every object handed out or taken back. One thread at a time.
template <class T>
class ClassPool {
 public:
  using Action = scenix::Delegate<void(const scenix::SharedRef<T>&)>;

  explicit ClassPool(Action actionOnGet = {}, Action actionOnRelease = {})
      : m_ActionOnGet(std::move(actionOnGet)), m_ActionOnRelease(std::move(actionOnRelease)) {}

  scenix::SharedRef<T> Get() {
    scenix::SharedRef<T> element;
    if (m_Stack.empty()) {
      element = scenix::SharedRef<T>(new T(), Mark());
      ++countAll_;
    } else {
      element = std::move(m_Stack.back());
      m_Stack.pop_back();
      MarkOf(element)->idle = false;
    }
    if (m_ActionOnGet) m_ActionOnGet(element);
    return element;
  }

  // An object that is idle already is reported and left alone. Throws Error for one that no pool of
  // T made.
  void Release(const scenix::SharedRef<T>& element) {
    Mark* mark = MarkOf(element);
    if (mark == nullptr) throw scenix::Error("an object goes back to a pool that it isn't from");
    if (mark->idle) {
      scenix::Log::Error(
          "Internal error. Trying to destroy object that is already released to pool.");
      return;
    }
    if (m_ActionOnRelease) m_ActionOnRelease(element);
    mark->idle = true;
    m_Stack.push_back(element);
  }

  int countAll() const noexcept { return countAll_; }
  int countActive() const noexcept { return countAll_ - countInactive(); }
  int countInactive() const noexcept { return static_cast<int>(m_Stack.size()); }

 private:
  // Travels with each object as its deleter, so that a second release is known at once.
  struct Mark {
    void operator()(T* element) const noexcept { delete element; }
    bool idle = false;
  };
  static Mark* MarkOf(const scenix::SharedRef<T>& element) noexcept {
    return std::get_deleter<Mark>(element);
  }

  std::vector<scenix::SharedRef<T>> m_Stack;
  Action m_ActionOnGet;
  Action m_ActionOnRelease;
  int countAll_ = 0;
};

}  // namespace Druv::Common
