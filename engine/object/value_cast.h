#pragma once

#include <cstdint>
#include <deque>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>
#include <typeinfo>
#include <unordered_map>
#include <unordered_set>
#include <utility>
#include <vector>

#include "engine/base/event.h"
#include "engine/math/math.h"
#include "engine/object/class.h"
#include "engine/object/name_of.h"
#include "engine/object/value.h"

namespace scenix {

// Conversion between C++ types and Value: `ToValue(x)` and `FromValue<T>(v)`. Numbers convert to
// any number type: a fraction is cut toward zero, and of a whole number the lower bits are kept.
// Everything else must fit exactly. FromValue throws Error naming both types when it doesn't.
template <class T>
struct ValueCast;
template <class T>
constexpr const TypeInfo& TypeOf() noexcept;
// The class of a shared object; that of a list or map is made here.
template <class T>
const Class& SharedClass();
namespace detail {
template <class D>
struct CallbackFor;

// Lists are std::vector and std::deque.
template <class T>
constexpr bool kIsList = false;
template <class T>
constexpr bool kIsList<std::vector<T>> = true;
template <class T>
constexpr bool kIsList<std::deque<T>> = true;
template <class T>
concept ListLike = kIsList<T>;

// Maps are OrderedMap and the maps and sets of the standard library.
template <class M>
struct MapParts {};
template <class K, class T>
struct MapParts<OrderedMap<K, T>> {
  using Key = K;
  using Item = T;
};
template <class K, class T, class... Rest>
struct MapParts<std::map<K, T, Rest...>> : MapParts<OrderedMap<K, T>> {};
template <class K, class T, class... Rest>
struct MapParts<std::unordered_map<K, T, Rest...>> : MapParts<OrderedMap<K, T>> {};
template <class K, class... Rest>
struct MapParts<std::set<K, Rest...>> : MapParts<OrderedMap<K, bool>> {};
template <class K, class... Rest>
struct MapParts<std::unordered_set<K, Rest...>> : MapParts<OrderedMap<K, bool>> {};
template <class T>
concept MapLike = requires {
  typename MapParts<T>::Key;
};

// A map of any type as a map of Values, and such a one entered into `map`. Keys that are numbers
// become their text. Throws Error for keys that are neither.
Value MapToValue(const TypeInfo& type, const void* map);
void MapFromValue(const TypeInfo& type, void* map, const Value& value);
}  // namespace detail

[[noreturn]] void ThrowWrongValue(const char* wanted, const Value& got);

// The whole number that a key's text stands for. Throws Error when it is none.
int64_t NumberFromKey(const std::string& key);

// The list or map in `value`, or that of what a script's table holds now. Throws Error when it is
// something else.
std::shared_ptr<ValueList> ListFrom(const Value& value, const char* wanted = "list");
std::shared_ptr<ValueMap> MapFrom(const Value& value);

// A shared object of class `made`. An engine object that is held through an interface stays one.
Value SharedToValue(std::shared_ptr<void> whole, const Class& made);

// The shared object in `value` as `type` sees it; null for an engine object that has ended. Throws
// Error when it is none, or no `type`.
std::shared_ptr<void> SharedFrom(const Value& value, const Class& type);
// The same for what can't be absent: an object that has ended is an Error, too.
std::shared_ptr<void> PresentFrom(const Value& value, const Class& type);

// The parts of the casts that are the same for all types.
namespace detail {
Value FloatsToValue(std::span<const float> numbers);
void FloatsFromValue(std::span<float> numbers, const Value& value);
Value RecordToValue(void* made, void (*end)(void*), const Class& type);
Value CallbackToValue(const TypeInfo& type, void* callback);  // moves out of it
// Gives where the callback lies: in `value`, or in `spare`, which is an empty one.
const void* CallbackFromValue(const TypeInfo& type, void* spare, const Value& value);
}  // namespace detail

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

// The numbers that a Value holds as they are.
template <class T>
constexpr bool kIsExact = std::is_floating_point_v<T> || std::is_same_v<T, int32_t> ||
                          std::is_same_v<T, uint32_t> || std::is_same_v<T, int64_t>;

// Numbers and enumerations; every other type without a conversion of its own is a registered class,
// which crosses as a copy.
template <class T>
struct ValueCast {
  static Value To(const T& value) {
    if constexpr (std::is_same_v<T, bool> || std::is_floating_point_v<T>)
      return Value(value);
    else if constexpr (requires { value.weak_from_this(); })
      return Value(SharedObject{std::make_shared<T>(value), &ClassOf<T>()});
    else if constexpr (std::is_class_v<T>)
      return detail::RecordToValue(
          new T(value), [](void* made) { delete static_cast<T*>(made); }, ClassOf<T>());
    else if constexpr (std::is_same_v<T, uint64_t>)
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
    } else if constexpr (std::is_class_v<T>) {
      return *static_cast<const T*>(PresentFrom(value, ClassOf<T>()).get());
    } else {
      if constexpr (kIsExact<T>) {
        if (const T* exact = value.As<T>()) return *exact;
      }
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
  static Value To(const Value& value) { return value; }
  static Value From(const Value& value) { return value; }
};

template <>
struct ValueCast<std::string> {
  static Value To(const std::string& value) { return Value(value); }
  static std::string From(const Value& value) {
    if (const std::string* text = value.AsText()) return *text;
    if (value.IsNone()) return {};
    ThrowWrongValue("text", value);
  }
};
template <>
struct ValueCast<std::string_view> {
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
  static Value To(const Bytes& value) { return Value(value); }
  static Bytes From(const Value& value);
};

template <class T>
struct ValueCast<Ref<T>> {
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

// A class as a value: what scripts hand over for a type.
template <>
struct ValueCast<const Class*> {
  static Value To(const Class* type) {
    if (type == nullptr) return {};
    return Value(
        SharedObject{{std::shared_ptr<void>(), const_cast<Class*>(type)}, &ClassOf<Class>()});
  }
  static const Class* From(const Value& value) {
    if (value.IsNone()) return nullptr;
    return static_cast<const Class*>(PresentFrom(value, ClassOf<Class>()).get());
  }
};

template <>
struct ValueCast<ClassReference> {
  static Value To(const ClassReference& value) { return ToValue(value.type); }
  static ClassReference From(const Value& value) {
    if (value.IsNone()) ThrowWrongValue("class", value);
    return {FromValue<const Class*>(value)};
  }
};

// Shared plain objects, and the shared lists and maps of Value themselves. An object is given as
// the class that it was made as, when that is registered.
template <class T>
struct ValueCast<std::shared_ptr<T>> {
  using Plain = std::remove_const_t<T>;
  static Value To(const std::shared_ptr<T>& value) {
    if (!value) return {};
    auto object = std::const_pointer_cast<Plain>(value);
    if constexpr (std::is_same_v<Plain, ValueList> || std::is_same_v<Plain, ValueMap>) {
      return Value(std::move(object));
    } else {
      if constexpr (std::is_polymorphic_v<Plain>) {
        if (typeid(*value) != typeid(Plain)) {
          if (const Class* made = Class::OfObject(typeid(*value))) {
            return SharedToValue({object, dynamic_cast<void*>(object.get())}, *made);
          }
        }
      }
      return Value(SharedObject{std::move(object), &SharedClass<Plain>()});
    }
  }
  static std::shared_ptr<T> From(const Value& value) {
    if (value.IsNone()) return nullptr;
    if constexpr (std::is_same_v<Plain, ValueList>) {
      return ListFrom(value);
    } else if constexpr (std::is_same_v<Plain, ValueMap>) {
      return MapFrom(value);
    } else {
      return std::static_pointer_cast<T>(SharedFrom(value, SharedClass<Plain>()));
    }
  }
};

template <class T>
struct ValueCast<SharedRef<T>> : ValueCast<std::shared_ptr<T>> {};

template <detail::ListLike L>
struct ValueCast<L> {
  using T = typename L::value_type;
  static Value To(const L& items) {
    ValueList list;
    list.reserve(items.size());
    for (const auto& item : items) list.push_back(ToValue<T>(item));
    return Value(std::move(list));
  }
  static L From(const Value& value) {
    if (value.IsNone()) return {};
    const auto list = ListFrom(value);
    L items;
    if constexpr (std::is_same_v<L, std::vector<T>>) items.reserve(list->size());
    for (const Value& item : *list) items.push_back(FromValue<T>(item));
    return items;
  }
};

template <detail::MapLike M>
struct ValueCast<M> {
  static Value To(const M& entries) { return detail::MapToValue(TypeOf<M>(), &entries); }
  static M From(const Value& value) {
    M entries;
    detail::MapFromValue(TypeOf<M>(), &entries, value);
    return entries;
  }
};

template <class T>
struct ValueCast<std::optional<T>> {
  static Value To(const std::optional<T>& value) { return value ? ToValue<T>(*value) : Value(); }
  static std::optional<T> From(const Value& value) {
    if (value.IsNone()) return std::nullopt;
    return FromValue<T>(value);
  }
};

// Vectors, quaternions and colours are lists of their numbers: [x, y, z], [r, g, b, a].
template <class T, int N>
struct NumbersCast {
  static Value To(const T& value) {
    return detail::FloatsToValue({reinterpret_cast<const float*>(&value), N});
  }
  static T From(const Value& value) {
    T result;
    detail::FloatsFromValue({reinterpret_cast<float*>(&result), N}, value);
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

template <class R, class... A>
struct ValueCast<Delegate<R(A...)>> {
  using D = Delegate<R(A...)>;
  static Value To(D value) {
    return value ? detail::CallbackToValue(TypeOf<D>(), &value) : Value();
  }
  static D From(const Value& value) {
    D spare;
    return *static_cast<const D*>(detail::CallbackFromValue(TypeOf<D>(), &spare, value));
  }
};

template <class... A>
struct ValueCast<Event<A...>> {};

}  // namespace scenix

#include "engine/object/type_of.h"  // the casts above call it
