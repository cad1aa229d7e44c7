#pragma once

#include <atomic>
#include <memory>
#include <mutex>
#include <type_traits>

#include "engine/base/error.h"
#include "engine/object/shared_ref.h"

namespace Druv::Base {

// The one object of a class, made at its first use on the main thread:
//
//   class Downloads : public Singleton<Downloads> { ... };
//   Downloads::Instance()->Start();
//
// The class may put `_instance` to null; the next use then makes a new one.
template <class T>
class Singleton {
 public:
  static const scenix::SharedRef<T>& Instance() {
    if (_instance == nullptr) _instance = std::make_shared<T>();
    return _instance;
  }

 protected:
  static inline scenix::SharedRef<T> _instance;
};

}  // namespace Druv::Base

namespace Druv::Script {

// The same for first uses on any thread, and for classes that nobody else may make: T's constructor
// without arguments isn't public, and T names TSingleton<T> as its friend. The object lives to the
// end of the process.
template <class T>
class TSingleton {
 public:
  static T& Instance() {
    if (T* instance = _instance.load(std::memory_order_acquire)) return *instance;
    std::lock_guard lock(syslock);
    if (T* instance = _instance.load(std::memory_order_relaxed)) return *instance;
    T* made = Make();
    _instance.store(made, std::memory_order_release);
    return *made;
  }

 private:
  static T* Make() {
    constexpr bool kPublic = std::is_default_constructible_v<T>;
    if constexpr (!kPublic && requires { new T(); }) {
      return new T();
    } else {
      throw scenix::Error("class must contain a private constructor");
    }
  }

  static inline std::atomic<T*> _instance = nullptr;
  static inline std::mutex syslock;
};

}  // namespace Druv::Script
