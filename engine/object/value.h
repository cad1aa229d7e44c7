#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>
#include <typeinfo>
#include <utility>
#include <vector>

#include "engine/base/bytes.h"
#include "engine/base/delegate.h"
#include "engine/base/format.h"
#include "engine/base/ordered_map.h"
#include "engine/object/ref.h"
#include "engine/object/type_info.h"

namespace scenix {

class Class;
class ScriptValue;
class Value;

using ValueList = std::vector<Value>;
using ValueMap = OrderedMap<std::string, Value>;

// A plain object of a registered class, shared by everybody who holds it.
struct SharedObject {
  std::shared_ptr<void> object;
  const Class* type = nullptr;
  friend bool operator==(const SharedObject& a, const SharedObject& b) noexcept {
    return a.object == b.object;
  }
};

// A callback of any signature behind one face, so that a Value can carry it and anybody can call
// it.
class AnyDelegate {
 public:
  // Moves out of `callback`, a Delegate of that type.
  AnyDelegate(const TypeInfo& type, void* callback);
  explicit AnyDelegate(std::shared_ptr<ScriptFunction> function) noexcept;
  ~AnyDelegate();
  AnyDelegate(const AnyDelegate&) = delete;
  AnyDelegate& operator=(const AnyDelegate&) = delete;

  // The callback, a Delegate, and its type. Both are null for a function of a script: it fits every
  // type.
  const TypeInfo* Type() const noexcept { return type_; }
  const void* Get() const noexcept { return type_ == nullptr ? nullptr : callback_; }
  // The script's function that is behind it, null when there is none.
  std::shared_ptr<ScriptFunction> Script() const;

  // Converts the arguments to the declared types and calls. Throws Error when they don't fit.
  Value Call(std::span<const Value> arguments) const;
  bool Equals(const AnyDelegate& other) const noexcept;

 private:
  const TypeInfo* type_ = nullptr;
  alignas(Delegate<void()>) std::byte callback_[sizeof(Delegate<void()>)];  // all are of one size
  std::shared_ptr<ScriptFunction> function_;
};

// One value of any kind, as JSON, tracking events, calls by name, the Java layer and scripts share
// it. The kinds are exact: an Int32 is not an Int64. Lists and maps are shared, not copied: two
// copies of a Value see the same list.
//
// A script's table or vector is held as it is (AsScript), so that scripts get back what they gave.
// It is no list or map: FromValue, WriteJson and ToText read it by themselves, and whoever else
// wants its content asks for OpenTable or ToData.
class Value {
 public:
  enum class Kind : uint8_t {
    None,
    Bool,
    Int32,
    UInt32,
    Int64,
    UInt64,  // only what no Int64 holds
    Float,
    Double,
    Text,
    Bytes,
    List,
    Map,
    Object,
    Shared,
    Callable
  };

  constexpr Value() noexcept : uint64_(0) {}
  constexpr Value(std::nullptr_t) noexcept : uint64_(0) {}
  Value(bool value) noexcept : bool_(value), kind_(Kind::Bool) {}
  Value(int32_t value) noexcept : int32_(value), kind_(Kind::Int32) {}
  Value(uint32_t value) noexcept : uint32_(value), kind_(Kind::UInt32) {}
  Value(int64_t value) noexcept : int64_(value), kind_(Kind::Int64) {}
  Value(uint64_t value) noexcept;
  Value(float value) noexcept : float_(value), kind_(Kind::Float) {}
  Value(double value) noexcept : double_(value), kind_(Kind::Double) {}
  Value(std::string value) noexcept;
  Value(std::string_view value);
  Value(const char* value);
  Value(Bytes value);
  Value(ValueList value);
  Value(ValueMap value);
  // Of these, what holds nothing is None.
  Value(std::shared_ptr<ValueList> value) noexcept;
  Value(std::shared_ptr<ValueMap> value) noexcept;
  Value(std::shared_ptr<const AnyDelegate> value) noexcept;
  Value(SharedObject value) noexcept;
  template <class T>
  Value(const Ref<T>& value) noexcept
      : object_(value), kind_(value.GetInstanceId() == 0 ? Kind::None : Kind::Object) {}

  // What is moved from is none. A value may be assigned a part of itself.
  Value(const Value& other);
  Value(Value&& other) noexcept;
  Value& operator=(const Value& other);
  Value& operator=(Value&& other) noexcept;
  ~Value() {
    if (kind_ >= Kind::Text) Clear();
  }

  Kind GetKind() const noexcept { return kind_; }
  bool IsNone() const noexcept { return kind_ == Kind::None; }
  // None, or an engine object that has ended.
  bool IsAbsent() const noexcept;
  bool IsInteger() const noexcept;  // Int32 to UInt64
  bool IsNumber() const noexcept;   // an integer, Float or Double

  // The stored value when it is exactly of type T (one of the types above), else null.
  template <class T>
  const T* As() const noexcept {
    const auto [kind, member] = PlaceOf<T>();
    return kind_ == kind ? &(this->*member) : nullptr;
  }
  const std::string* AsText() const noexcept { return As<std::string>(); }
  const Bytes* AsBytes() const noexcept;
  ValueList* AsList() const noexcept;
  ValueMap* AsMap() const noexcept;
  const ScriptValue* AsScript() const noexcept;  // its kind is Shared

  // A script's table as a list or map of what it holds now, a vector as the list of its numbers;
  // every other value as it is. An empty table is a map. Throws Error for keys that are neither
  // text nor numbers, and after the end of the script's environment.
  Value OpenTable() const;
  // A copy in which tables are opened to any depth, and that shares no list or map with anybody: it
  // can go to another thread. What is inside of itself is none there. Throws as OpenTable does.
  Value ToData() const;

  // Lenient reading: any number kind, the fraction cut toward zero; `fallback` for everything else.
  int64_t ToInt(int64_t fallback = 0) const noexcept;
  double ToDouble(double fallback = 0) const noexcept;
  bool ToBool(bool fallback = false) const noexcept;
  // The entry of a map; none when this is no map or has no such key.
  const Value& operator[](std::string_view key) const noexcept;
  // The item of a list; none when this is no list or is shorter.
  const Value& operator[](size_t index) const noexcept;

  // Same kind and same content; lists and maps by content, objects by identity.
  friend bool operator==(const Value& a, const Value& b) noexcept;

 private:
  template <class T>
  struct Place {
    Kind kind;
    T Value::*member;
  };
  template <class T>
  static constexpr Place<T> PlaceOf() noexcept {
    using std::is_same_v, std::shared_ptr;
    // clang-format off
    if constexpr (is_same_v<T, bool>) return {Kind::Bool, &Value::bool_};
    else if constexpr (is_same_v<T, int32_t>) return {Kind::Int32, &Value::int32_};
    else if constexpr (is_same_v<T, uint32_t>) return {Kind::UInt32, &Value::uint32_};
    else if constexpr (is_same_v<T, int64_t>) return {Kind::Int64, &Value::int64_};
    else if constexpr (is_same_v<T, uint64_t>) return {Kind::UInt64, &Value::uint64_};
    else if constexpr (is_same_v<T, float>) return {Kind::Float, &Value::float_};
    else if constexpr (is_same_v<T, double>) return {Kind::Double, &Value::double_};
    else if constexpr (is_same_v<T, std::string>) return {Kind::Text, &Value::text_};
    else if constexpr (is_same_v<T, shared_ptr<const Bytes>>) return {Kind::Bytes, &Value::bytes_};
    else if constexpr (is_same_v<T, shared_ptr<ValueList>>) return {Kind::List, &Value::list_};
    else if constexpr (is_same_v<T, shared_ptr<ValueMap>>) return {Kind::Map, &Value::map_};
    else if constexpr (is_same_v<T, Ref<Object>>) return {Kind::Object, &Value::object_};
    else if constexpr (is_same_v<T, SharedObject>) return {Kind::Shared, &Value::shared_};
    else return {Kind::Callable, &Value::callable_};
    // clang-format on
  }

  // Calls `visit` with a pointer to the member that holds a value of this kind.
  template <class F>
  static decltype(auto) WithMember(Kind kind, const F& visit);
  template <class T>
  void Hold(T value) noexcept;       // this is none
  void Take(Value& other) noexcept;  // the same
  void Clear() noexcept;

  // By hand, as nearly every source would pay for the making of a std::variant.
  union {
    uint64_t uint64_;
    bool bool_;
    int32_t int32_;
    uint32_t uint32_;
    int64_t int64_;
    float float_;
    double double_;
    std::string text_;
    std::shared_ptr<const Bytes> bytes_;
    std::shared_ptr<ValueList> list_;
    std::shared_ptr<ValueMap> map_;
    Ref<Object> object_;
    SharedObject shared_;
    std::shared_ptr<const AnyDelegate> callable_;
  };
  Kind kind_ = Kind::None;
};

// The value as text: none is empty, booleans are "True" and "False", lists, maps and plain tables
// are JSON. Other values of scripts are what their tostring says.
std::string ToText(const Value& value);

// Format with arguments that are only known while the client runs.
std::string FormatValues(std::string_view pattern, std::span<const Value> arguments);

}  // namespace scenix
