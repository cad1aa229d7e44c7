#pragma once

#include <atomic>
#include <memory>
#include <type_traits>
#include <utility>
#include <vector>

#include "engine/object/shared_ref.h"

namespace Druv::Base {

// Static variables that are put back to their first values together. Each one joins a group where
// it is defined, so that there is no list to keep, and its type stays what it is. In one .cpp:
//
//   StaticGroup Manager::perStart;    // reset by the restart
//   StaticGroup Manager::perProcess;  // never reset
//   float Manager::threshold = perStart.Add(threshold, 222);
//   Names Manager::hosts = perProcess.Add(hosts);
//
// A class that does so has a test that FindUngroupedStatics (test_statics.h) finds nothing. Main
// thread.
class StaticGroup {
 public:
  StaticGroup();
  StaticGroup(const StaticGroup&) = delete;
  StaticGroup& operator=(const StaticGroup&) = delete;

  // Each of these answers the variable's first value.
  template <class T>
  T Add(T& variable) {
    Enter({&variable, nullptr, [](void* place, const void*) { Replace<T>(place, T()); }});
    return T();
  }
  template <class T>
  T Add(T& variable, std::type_identity_t<T> first) {
    Enter({&variable, std::make_shared<T>(first), [](void* place, const void* value) {
             Replace<T>(place, *static_cast<const T*>(value));
           }});
    return first;
  }
  template <class T>
  T Add(std::atomic<T>& variable, std::type_identity_t<T> first) {
    Enter({&variable, std::make_shared<T>(first), [](void* place, const void* value) {
             *static_cast<std::atomic<T>*>(place) = *static_cast<const T*>(value);
           }});
    return first;
  }
  // For what takes more than an assignment: a lock, a clean-up, a new object each time.
  template <class T>
  T AddWith(T& variable, void (*reset)(), std::type_identity_t<T> (*first)() = nullptr) {
    Enter({&variable, nullptr, nullptr, reset});
    return first != nullptr ? first() : T();
  }

  void Reset();  // in the order of their definitions

  // Whether this is the address of a group, or of a variable in one.
  static bool IsGrouped(const void* address);

 private:
  struct Member {
    void* place;
    scenix::SharedRef<const void> first;
    void (*assign)(void* place, const void* first);
    void (*reset)() = nullptr;
  };

  // The old value ends after the variable has its new one: its end may run code that looks.
  template <class T>
  static void Replace(void* place, T value) {
    std::swap(*static_cast<T*>(place), value);
  }
  void Enter(Member member);

  std::vector<Member> members_;
};

}  // namespace Druv::Base
