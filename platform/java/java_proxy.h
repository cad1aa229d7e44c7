#pragma once

#include <memory>
#include <mutex>
#include <string_view>
#include <utility>

#include "platform/java/java_calls.h"

namespace Druv::Android {

// A Java object of the interface whose methods are the registered ones of `target`.
JavaRef Implement(std::string_view interfaceName, const scenix::SharedObject& target);

// A new T that Java can call: T names its interface as `kInterface` and registers the methods under
// their Java names. It is an argument of Java calls. Java keeps the T alive as long as it likes,
// and calls it on threads of its own.
template <class T>
class JavaProxy {
 public:
  template <class... A>
  static JavaProxy Make(A&&... arguments) {
    JavaProxy proxy;
    proxy.target_ = std::make_shared<T>(std::forward<A>(arguments)...);
    proxy.java_ = Implement(T::kInterface, {proxy.target_, &scenix::ClassOf<T>()});
    return proxy;
  }

  explicit operator bool() const noexcept { return target_ != nullptr; }
  T* operator->() const noexcept { return target_.get(); }
  operator scenix::Value() const { return scenix::ToValue(java_); }

 private:
  scenix::SharedRef<T> target_;
  JavaRef java_;
};

// A value that the main thread and Java's threads both read and replace.
template <class T>
class Locked {
 public:
  Locked() = default;
  explicit Locked(T value) : value_(std::move(value)) {}

  T Get() const {
    std::lock_guard lock(mutex_);
    return value_;
  }
  void Set(T value) {
    std::lock_guard lock(mutex_);
    std::swap(value_, value);  // the former one ends after the lock
  }

 private:
  mutable std::mutex mutex_;
  T value_{};
};

}  // namespace Druv::Android
