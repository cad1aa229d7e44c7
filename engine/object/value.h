#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <typeinfo>
#include <utility>
#include <variant>
#include <vector>

#include "engine/base/bytes.h"
#include "engine/base/delegate.h"
#include "engine/base/format.h"
#include "engine/base/ordered_map.h"
#include "engine/object/ref.h"
#include "engine/object/type_info.h"

namespace scenix {

class Class;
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
  virtual ~AnyDelegate() = default;
  // The callback, a Delegate, and its type. Both are null for a function of a script: it fits every
  // type.
  virtual const TypeInfo* Type() const noexcept = 0;
  virtual const void* Get() const noexcept = 0;
  // The script's function that is behind it, null when there is none.
  virtual std::shared_ptr<ScriptFunction> Script() const = 0;

  // Converts the arguments to the declared types and calls. Throws Error when they don't fit.
  Value Call(std::span<const Value> arguments) const;
  bool Equals(const AnyDelegate& other) const noexcept;
};

// One value of any kind, as JSON, tracking events, calls by name, the Java layer and scripts share
// it. The kinds are exact: an Int32 is not an Int64. Lists and maps are shared, not copied: two
// copies of a Value see the same list.
class Value {
 public:
  enum class Kind : uint8_t {
    None,
    Bool,
    Int32,
    UInt32,
    Int64,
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

  Value() noexcept = default;
  Value(std::nullptr_t) noexcept {}
  Value(bool value) noexcept : data_(value) {}
  Value(int32_t value) noexcept : data_(value) {}
  Value(uint32_t value) noexcept : data_(value) {}
  Value(int64_t value) noexcept : data_(value) {}
  Value(float value) noexcept : data_(value) {}
  Value(double value) noexcept : data_(value) {}
  Value(std::string value) noexcept : data_(std::move(value)) {}
  Value(std::string_view value) : data_(std::string(value)) {}
  Value(const char* value) : data_(std::string(value)) {}
  Value(Bytes value) : data_(std::make_shared<const Bytes>(std::move(value))) {}
  Value(ValueList value) : data_(std::make_shared<ValueList>(std::move(value))) {}
  Value(ValueMap value) : data_(std::make_shared<ValueMap>(std::move(value))) {}
  // Of these, what holds nothing is None.
  Value(std::shared_ptr<ValueList> value) noexcept { Hold(std::move(value)); }
  Value(std::shared_ptr<ValueMap> value) noexcept { Hold(std::move(value)); }
  Value(std::shared_ptr<const AnyDelegate> value) noexcept { Hold(std::move(value)); }
  Value(SharedObject value) noexcept {
    if (value.object.get() != nullptr) data_ = std::move(value);
  }
  template <class T>
  Value(const Ref<T>& value) noexcept {
    if (value.GetInstanceId() != 0) data_ = Ref<Object>(value);
  }

  Kind GetKind() const noexcept { return static_cast<Kind>(data_.index()); }
  bool IsNone() const noexcept { return data_.index() == 0; }
  // None, or an engine object that has ended.
  bool IsAbsent() const noexcept;
  bool IsInteger() const noexcept;  // Int32, UInt32 or Int64
  bool IsNumber() const noexcept;   // an integer, Float or Double

  // The stored value when it is exactly of type T (one of the types above), else null.
  template <class T>
  const T* As() const noexcept {
    return std::get_if<T>(&data_);
  }
  const std::string* AsText() const noexcept { return As<std::string>(); }
  const Bytes* AsBytes() const noexcept;
  ValueList* AsList() const noexcept;
  ValueMap* AsMap() const noexcept;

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
  void Hold(std::shared_ptr<T> value) noexcept {
    if (value != nullptr) data_ = std::move(value);
  }

  std::variant<std::monostate, bool, int32_t, uint32_t, int64_t, float, double, std::string,
               std::shared_ptr<const Bytes>, std::shared_ptr<ValueList>, std::shared_ptr<ValueMap>,
               Ref<Object>, SharedObject, std::shared_ptr<const AnyDelegate>>
      data_;
};

// The value as text: none is empty, booleans are "True" and "False", lists and maps are JSON.
std::string ToText(const Value& value);

// Format with arguments that are only known while the client runs.
std::string FormatValues(std::string_view pattern, std::span<const Value> arguments);

}  // namespace scenix
