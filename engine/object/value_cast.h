#pragma once

#include <cstdint>
#include <limits>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <tuple>
#include <type_traits>
#include <typeinfo>
#include <utility>
#include <vector>

#include "engine/base/event.h"
#include "engine/math/math.h"
#include "engine/object/class.h"
#include "engine/object/value.h"

namespace scenix {

// Conversion between C++ types and Value: `ToValue(x)` and `FromValue<T>(v)`. Numbers convert to
// any number type that can hold them, a fraction is cut toward zero; everything else must fit
// exactly. FromValue throws Error naming both types when it doesn't.
template <class T>
struct ValueCast;

[[noreturn]] void ThrowWrongValue(const char* wanted, const Value& got);

template <class T>
Value ToValue(const T& value) {
  return ValueCast<T>::To(value);
}
template <class T>
T FromValue(const Value& value) {
  return ValueCast<T>::From(value);
}
inline Value ToValue(std::string_view text) {
  return Value(text);
}
inline Value ToValue(const char* text) {
  return Value(text);
}

template <class T>
struct ValueCast {
  // Whatever has no conversion of its own is a plain object that everybody shares.
  static_assert(std::is_arithmetic_v<T> || std::is_enum_v<T>,
                "no conversion between this type and Value; hold it in a shared_ptr");
  static constexpr Value::Kind kKind = std::is_same_v<T, bool>       ? Value::Kind::Bool
                                       : std::is_same_v<T, float>    ? Value::Kind::Float
                                       : std::is_floating_point_v<T> ? Value::Kind::Double
                                       : sizeof(T) > 4               ? Value::Kind::Int64
                                       : std::is_same_v<T, uint32_t> ? Value::Kind::UInt32
                                                                     : Value::Kind::Int32;
  static Value To(T value) {
    if constexpr (std::is_same_v<T, bool> || std::is_floating_point_v<T>)
      return Value(value);
    else if constexpr (sizeof(T) > 4)
      return Value(static_cast<int64_t>(value));
    else if constexpr (std::is_same_v<T, uint32_t>)
      return Value(value);
    else
      return Value(static_cast<int32_t>(value));
  }
  static T From(const Value& value) {
    if constexpr (std::is_same_v<T, bool>) {
      if (const bool* exact = value.As<bool>()) return *exact;
      ThrowWrongValue("bool", value);
    } else {
      if (!value.IsNumber()) ThrowWrongValue("number", value);
      if constexpr (std::is_floating_point_v<T>)
        return static_cast<T>(value.ToDouble());
      else
        return static_cast<T>(value.ToInt());
    }
  }
};

template <>
struct ValueCast<Value> {
  static constexpr Value::Kind kKind = Value::Kind::None;
  static Value To(const Value& value) { return value; }
  static Value From(const Value& value) { return value; }
};

template <>
struct ValueCast<std::string> {
  static constexpr Value::Kind kKind = Value::Kind::Text;
  static Value To(const std::string& value) { return Value(value); }
  static std::string From(const Value& value) {
    if (const std::string* text = value.AsText()) return *text;
    if (value.IsNone()) return {};
    ThrowWrongValue("text", value);
  }
};
template <>
struct ValueCast<std::string_view> {
  static constexpr Value::Kind kKind = Value::Kind::Text;
  static Value To(std::string_view value) { return Value(value); }
  // Lives as long as the Value.
  static std::string_view From(const Value& value) {
    if (const std::string* text = value.AsText()) return *text;
    if (value.IsNone()) return {};
    ThrowWrongValue("text", value);
  }
};

template <>
struct ValueCast<Bytes> {
  static constexpr Value::Kind kKind = Value::Kind::Bytes;
  static Value To(const Bytes& value) { return Value(value); }
  static Bytes From(const Value& value) {
    if (const Bytes* bytes = value.AsBytes()) return *bytes;
    if (const std::string* text = value.AsText()) return Bytes(text->begin(), text->end());
    if (value.IsNone()) return {};
    ThrowWrongValue("bytes", value);
  }
};

template <class T>
struct ValueCast<Ref<T>> {
  static constexpr Value::Kind kKind = Value::Kind::Object;
  using Element = T;
  static Value To(const Ref<T>& value) { return Value(value); }
  static Ref<T> From(const Value& value) {
    if (value.IsNone()) return nullptr;
    const Ref<Object>* object = value.As<Ref<Object>>();
    if (object == nullptr) ThrowWrongValue("engine object", value);
    Object* alive = object->Get();
    if (alive != nullptr && !alive->GetClass()->IsA(ClassOf<T>())) {
      ThrowWrongValue(ClassOf<T>().GetFullName().c_str(), value);
    }
    return Ref<T>::FromToken(object->Token());
  }
};

// Shared plain objects, and the shared lists and maps of Value themselves.
template <class T>
struct ValueCast<std::shared_ptr<T>> {
  static constexpr Value::Kind kKind = std::is_same_v<T, ValueList>  ? Value::Kind::List
                                       : std::is_same_v<T, ValueMap> ? Value::Kind::Map
                                                                     : Value::Kind::Shared;
  using Element = T;
  static Value To(const std::shared_ptr<T>& value) {
    if (!value) return {};
    if constexpr (kKind == Value::Kind::Shared)
      return Value(SharedObject{value, &ClassOf<T>()});
    else
      return Value(value);
  }
  static std::shared_ptr<T> From(const Value& value) {
    if (value.IsNone()) return nullptr;
    if constexpr (kKind == Value::Kind::Shared) {
      const SharedObject* shared = value.As<SharedObject>();
      if (shared == nullptr || !shared->type->IsA(ClassOf<T>())) {
        ThrowWrongValue(ClassOf<T>().GetFullName().c_str(), value);
      }
      void* object = shared->type->Upcast(shared->object.get(), ClassOf<T>());
      return std::shared_ptr<T>(shared->object, static_cast<T*>(object));
    } else {
      if (const std::shared_ptr<T>* container = value.As<std::shared_ptr<T>>()) return *container;
      ThrowWrongValue(kKind == Value::Kind::List ? "list" : "map", value);
    }
  }
};

template <class T>
struct ValueCast<std::vector<T>> {
  static constexpr Value::Kind kKind = Value::Kind::List;
  static Value To(const std::vector<T>& items) {
    ValueList list;
    list.reserve(items.size());
    for (const auto& item : items) list.push_back(ToValue<T>(item));
    return Value(std::move(list));
  }
  static std::vector<T> From(const Value& value) {
    if (value.IsNone()) return {};
    const ValueList* list = value.AsList();
    if (list == nullptr) ThrowWrongValue("list", value);
    std::vector<T> items;
    items.reserve(list->size());
    for (const Value& item : *list) items.push_back(FromValue<T>(item));
    return items;
  }
};

template <class T>
struct ValueCast<OrderedMap<std::string, T>> {
  static constexpr Value::Kind kKind = Value::Kind::Map;
  static Value To(const OrderedMap<std::string, T>& entries) {
    ValueMap map;
    for (const auto& [key, item] : entries) map.Set(key, ToValue<T>(item));
    return Value(std::move(map));
  }
  static OrderedMap<std::string, T> From(const Value& value) {
    OrderedMap<std::string, T> entries;
    if (value.IsNone()) return entries;
    const ValueMap* map = value.AsMap();
    if (map == nullptr) ThrowWrongValue("map", value);
    for (const auto& [key, item] : *map) entries.Set(key, FromValue<T>(item));
    return entries;
  }
};

template <class T>
struct ValueCast<std::optional<T>> {
  static constexpr Value::Kind kKind = ValueCast<T>::kKind;
  static Value To(const std::optional<T>& value) { return value ? ToValue<T>(*value) : Value(); }
  static std::optional<T> From(const Value& value) {
    if (value.IsNone()) return std::nullopt;
    return FromValue<T>(value);
  }
};

// Vectors, quaternions and colours are lists of their numbers: [x, y, z], [r, g, b, a].
template <class T, int N>
struct NumbersCast {
  static constexpr Value::Kind kKind = Value::Kind::List;
  static Value To(const T& value) {
    ValueList list;
    for (int i = 0; i < N; ++i) list.push_back(Value(reinterpret_cast<const float*>(&value)[i]));
    return Value(std::move(list));
  }
  static T From(const Value& value) {
    const ValueList* list = value.AsList();
    if (list == nullptr || list->size() != N) ThrowWrongValue("list of numbers", value);
    T result;
    for (int i = 0; i < N; ++i) {
      if (!(*list)[static_cast<size_t>(i)].IsNumber()) ThrowWrongValue("list of numbers", value);
      reinterpret_cast<float*>(&result)[i] =
          static_cast<float>((*list)[static_cast<size_t>(i)].ToDouble());
    }
    return result;
  }
};
template <>
struct ValueCast<Vector2> : NumbersCast<Vector2, 2> {};
template <>
struct ValueCast<Vector3> : NumbersCast<Vector3, 3> {};
template <>
struct ValueCast<Vector4> : NumbersCast<Vector4, 4> {};
template <>
struct ValueCast<Quaternion> : NumbersCast<Quaternion, 4> {};
template <>
struct ValueCast<Color> : NumbersCast<Color, 4> {};

// A delegate inside a Value.
template <class R, class... A>
class TypedDelegate final : public AnyDelegate {
 public:
  explicit TypedDelegate(Delegate<R(A...)> delegate) : delegate_(std::move(delegate)) {}
  const std::type_info& Signature() const noexcept override { return typeid(R(A...)); }
  Value Call(std::span<const Value> arguments) const override {
    if (arguments.size() != sizeof...(A)) {
      throw Error("callback takes " + std::to_string(sizeof...(A)) + " arguments, got " +
                  std::to_string(arguments.size()));
    }
    return Spread(arguments, std::index_sequence_for<A...>());
  }
  bool Equals(const AnyDelegate& other) const noexcept override {
    return other.Signature() == Signature() &&
           static_cast<const TypedDelegate&>(other).delegate_ == delegate_;
  }
  const Delegate<R(A...)>& Get() const noexcept { return delegate_; }

 private:
  template <size_t... I>
  Value Spread([[maybe_unused]] std::span<const Value> arguments, std::index_sequence<I...>) const {
    std::tuple<std::remove_cvref_t<A>...> values{
        FromValue<std::remove_cvref_t<A>>(arguments[I])...};
    if constexpr (std::is_void_v<R>) {
      delegate_(static_cast<A>(std::get<I>(values))...);
      return {};
    } else {
      return ToValue<std::remove_cvref_t<R>>(delegate_(static_cast<A>(std::get<I>(values))...));
    }
  }
  Delegate<R(A...)> delegate_;
};

template <class R, class... A>
struct ValueCast<Delegate<R(A...)>> {
  static constexpr Value::Kind kKind = Value::Kind::Callable;
  static Value To(const Delegate<R(A...)>& value) {
    if (!value) return {};
    return Value(
        std::shared_ptr<const AnyDelegate>(std::make_shared<TypedDelegate<R, A...>>(value)));
  }
  static Delegate<R(A...)> From(const Value& value) {
    if (value.IsNone()) return {};
    const auto* any = value.As<std::shared_ptr<const AnyDelegate>>();
    if (any == nullptr || (*any)->Signature() != typeid(R(A...))) {
      ThrowWrongValue(typeid(R(A...)).name(), value);
    }
    return static_cast<const TypedDelegate<R, A...>&>(**any).Get();
  }
};

}  // namespace scenix
