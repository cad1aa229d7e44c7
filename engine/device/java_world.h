#pragma once

#include <functional>
#include <initializer_list>
#include <map>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>

#include "engine/base/error.h"
#include "engine/object/value_cast.h"

namespace scenix {

// A Java exception, or a class, method or field that Java doesn't have. The message is Java's.
class JavaError : public Error {
 public:
  using Error::Error;
};

template <class T>
Value ToJava(const T& argument) {
  if constexpr (std::is_constructible_v<Value, const T&>)
    return Value(argument);
  else
    return ToValue(argument);
}

// A Java object as C++ holds it, or a class: its methods and fields are then the static ones. Any
// thread; a call runs on the calling one.
//
// A method is found by its name and the exact types of its arguments: int32_t is Java's int and
// int64_t its long. Null is no value, arrays are lists, and objects come as a
// shared_ptr<JavaObject> inside the Value. Every failure is a JavaError.
class JavaObject {
 public:
  virtual ~JavaObject() = default;

  virtual const std::string& GetClassName() const noexcept = 0;
  virtual Value CallWith(std::string_view method, std::span<const Value> arguments) = 0;
  virtual Value GetField(std::string_view name) = 0;
  virtual void SetField(std::string_view name, Value value) = 0;

  template <class... A>
  Value Call(std::string_view method, const A&... arguments) {
    return CallWith(method, std::initializer_list<Value>{ToJava(arguments)...});
  }
};

// What a proxy does when Java calls it: by method name.
using JavaMethods =
    std::map<std::string, std::function<Value(std::span<const Value> arguments)>, std::less<>>;

// The way to the Java side of the application. Any thread.
class JavaWorld {
 public:
  static JavaWorld& Get();
  virtual ~JavaWorld() = default;

  virtual SharedRef<JavaObject> FindClass(std::string_view fullName) = 0;
  virtual SharedRef<JavaObject> ConstructWith(std::string_view className,
                                              std::span<const Value> arguments) = 0;
  // An object that implements a Java interface. Java keeps it as long as it likes and calls it on
  // threads of its own; an error that leaves a method is logged.
  virtual SharedRef<JavaObject> MakeProxy(std::string_view interfaceName, JavaMethods methods) = 0;

  template <class... A>
  SharedRef<JavaObject> Construct(std::string_view className, const A&... arguments) {
    return ConstructWith(className, std::initializer_list<Value>{ToJava(arguments)...});
  }

  // The static field "currentActivity" of this class is the activity that the game runs in.
  static constexpr std::string_view kPlayerClass = "org.scenix.Player";
  SharedRef<JavaObject> GetActivity();
  // The activity's field that holds the engine's player, an object of that class.
  static constexpr std::string_view kPlayerField = "player";
};

}  // namespace scenix
