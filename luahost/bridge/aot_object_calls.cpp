// Calls by id: what is registered is called as the kind that the arguments ask for.

#include <cstdint>
#include <exception>
#include <memory>
#include <string_view>
#include <type_traits>

#include "core/logging/trace_log.h"
#include "engine/base/log.h"
#include "luahost/bridge/aot_object_container.h"
#include "luahost/bridge/callable.h"
#include "luahost/bridge/method_handle.h"

namespace Wexel {

using scenix::Log;
using scenix::TypeInfo;
using scenix::ValueList;

namespace {
constexpr std::string_view kMissing = "no object registered for ID:{0}  (expected {1})";
}

// Looks for a callable kept for this id and object first, and only then in the registry. For
// Invoke("Shop_Open", shop, 7) the first call finds a method, binds it as Action<1> and keeps it
// under the id and shop; the second call finds that callable at once. A registered callable is
// used directly and not kept. IsOfKind is asked only of values that come from the registry.
template <class D, class... A>
typename D::Result AotObjectContainer::Call(std::string_view id, const Value& obj,
                                            const A&... params) {
  using R = typename D::Result;
  // A function, so that the name is put together only when a message needs it.
  const auto kind = [] { return KindName(!std::is_void_v<R>, sizeof...(A)); };
  try {
    const Value* callable = FindDelegate(id, obj);
    if (callable == nullptr) {
      callable = _objects->Find(id);
      if (callable == nullptr) {
        Log::Error(kMissing, id, kind());
        // For a call without a result R is void, and returning void() is allowed, so the same line
        // serves both kinds.
        return R();
      }
      if (const MethodHandle* method = MethodHandle::From(*callable)) {
        // Binding is inside the try as well: a method that doesn't fit `obj` ends in the log like
        // a failed call, and nothing is kept.
        KeepDelegate(id, obj, scenix::ToValue(method->Bind<D>(obj)));
        // `callable` still points at the method in the registry. It has to point at the kept
        // callable before the call below.
        callable = FindDelegate(id, obj);
      } else if (!IsOfKind<D>(*callable)) {
        Log::Error("type mismatch for ID:{0}  (expected {1}), type:{2}", id, kind(),
                   TypeNameOf(*callable));
        return R();
      }
    }
    return CallAs<D>(*CallableIn(*callable), params...);
  } catch (const std::exception& error) {
    // The placeholders go by number, so the kind can stand in front of the error in the text
    // though it is passed last.
    Log::Error("invoke (expected {2}) error for ID:{0}, error: {1}", id,
               Druv::Base::TraceLog::TextOf(error), kind());
    return R();
  }
}

// The number of parameters alone picks the kind: each overload passes its own on to Call as
// Action<N>, whose result is void.
void AotObjectContainer::Invoke(std::string_view id, const Value& obj) {
  return Call<Action<0>>(id, obj);
}
void AotObjectContainer::Invoke(std::string_view id, const Value& obj, const Value& param1) {
  return Call<Action<1>>(id, obj, param1);
}
void AotObjectContainer::Invoke(std::string_view id, const Value& obj, const Value& param1,
                                const Value& param2) {
  return Call<Action<2>>(id, obj, param1, param2);
}
void AotObjectContainer::Invoke(std::string_view id, const Value& obj, const Value& param1,
                                const Value& param2, const Value& param3) {
  return Call<Action<3>>(id, obj, param1, param2, param3);
}
void AotObjectContainer::Invoke(std::string_view id, const Value& obj, const Value& param1,
                                const Value& param2, const Value& param3, const Value& param4) {
  return Call<Action<4>>(id, obj, param1, param2, param3, param4);
}
void AotObjectContainer::Invoke(std::string_view id, const Value& obj, const Value& param1,
                                const Value& param2, const Value& param3, const Value& param4,
                                const Value& param5) {
  return Call<Action<5>>(id, obj, param1, param2, param3, param4, param5);
}
// The same with Func<N>. A result of none can come from the callable or from a failure, which only
// the log tells apart.
scenix::Value AotObjectContainer::InvokeWithReturn(std::string_view id, const Value& obj) {
  return Call<Func<0>>(id, obj);
}
scenix::Value AotObjectContainer::InvokeWithReturn(std::string_view id, const Value& obj,
                                                   const Value& param1) {
  return Call<Func<1>>(id, obj, param1);
}
scenix::Value AotObjectContainer::InvokeWithReturn(std::string_view id, const Value& obj,
                                                   const Value& param1, const Value& param2) {
  return Call<Func<2>>(id, obj, param1, param2);
}
scenix::Value AotObjectContainer::InvokeWithReturn(std::string_view id, const Value& obj,
                                                   const Value& param1, const Value& param2,
                                                   const Value& param3) {
  return Call<Func<3>>(id, obj, param1, param2, param3);
}
scenix::Value AotObjectContainer::InvokeWithReturn(std::string_view id, const Value& obj,
                                                   const Value& param1, const Value& param2,
                                                   const Value& param3, const Value& param4) {
  return Call<Func<4>>(id, obj, param1, param2, param3, param4);
}
scenix::Value AotObjectContainer::InvokeWithReturn(std::string_view id, const Value& obj,
                                                   const Value& param1, const Value& param2,
                                                   const Value& param3, const Value& param4,
                                                   const Value& param5) {
  return Call<Func<5>>(id, obj, param1, param2, param3, param4, param5);
}

namespace {

// A whole number that a parameter of this type takes, in the kind that it comes back as.
template <class T>
scenix::Value Whole(const scenix::Value& number) {
  // The cast cuts off what doesn't fit: 300 becomes 44 for uint8_t.
  return scenix::ToValue(static_cast<T>(number.ToInt()));
}

// Picks the number's new kind by the form of the parameter, not by the number's own value.
scenix::Value Converted(const scenix::Value& number, const TypeInfo& type) {
  // Asked before the form, so that an enumeration isn't treated as a plain number.
  if (type.type != nullptr) return number;  // an enumeration
  switch (type.form) {
    case TypeInfo::Form::Int32:
      return Whole<int32_t>(number);
    case TypeInfo::Form::UInt32:
      return Whole<uint32_t>(number);
    case TypeInfo::Form::Float:
      // Doesn't go through Whole, so the fraction stays: 2.5 is still 2.5.
      return static_cast<float>(number.ToDouble());
    case TypeInfo::Form::UInt8:
      return Whole<uint8_t>(number);
    case TypeInfo::Form::Int16:
      return Whole<int16_t>(number);
    case TypeInfo::Form::UInt16:
      return Whole<uint16_t>(number);
    case TypeInfo::Form::Int64:
    case TypeInfo::Form::UInt64:
      // Both 64-bit forms are handed on as int64_t.
      return Whole<int64_t>(number);
    default:
      return number;
  }
}

// Fits the list to the parameters before the call. With parameters (int32 a, out b, float c) and
// the list {1.0, 2.5}, a takes the first entry as int32 1, b takes none, and c takes the second as
// float 2.5.
scenix::Value CallMethod(const MethodHandle& method, const scenix::Value& obj,
                         const scenix::Value& args) {
  const scenix::SharedRef<ValueList> list = scenix::FromValue<scenix::SharedRef<ValueList>>(args);
  if (list == nullptr) return method.Invoke(obj, {});
  // The place in the list, which falls behind the place among the parameters after each Out.
  size_t next = 0;
  for (const scenix::Parameter& parameter : method.GetMethod().type->parameters) {
    // A list may be shorter than the parameters; Invoke gets it at the length it has.
    if (next == list->size()) break;
    if (parameter.way == scenix::Parameter::Way::Out) continue;
    // A reference into the caller's own list: the converted number stays there after the call.
    scenix::Value& argument = (*list)[next++];
    if (argument.As<double>() != nullptr) argument = Converted(argument, *parameter.type);
  }
  return method.Invoke(obj, *list);
}

// What messages of one of the two list calls name.
struct Kinds {
  // For an id that isn't registered or a value of no fitting kind. The other three name the way of
  // calling that threw.
  const char* expected;
  const char* method;
  const char* withList;
  const char* without;
};

// Gives a void callable a result of none, so that CallWithList can be written once for actions and
// functions.
template <class D, class... A>
scenix::Value ResultOf(const scenix::AnyDelegate& callable, const A&... arguments) {
  if constexpr (std::is_void_v<typename D::Result>)
    return CallAs<D>(callable, arguments...), scenix::Value();
  else
    return CallAs<D>(callable, arguments...);
}

// Calls a registered value: a method, or a callable that takes the list or nothing.
template <class WithList, class Without>
scenix::Value CallWithList(std::string_view id, const scenix::Value& value,
                           const scenix::Value& obj, const scenix::Value& args,
                           const Kinds& kinds) {
  // Both answers are found before the try, because the handler needs them to name what was called.
  const MethodHandle* method = MethodHandle::From(value);
  const bool takesList = IsOfKind<WithList>(value);
  if (method == nullptr && !takesList && !IsOfKind<Without>(value)) {
    Log::Error("object type mismatch for ID:{0}  (expected {1}), type:{2}", id, kinds.expected,
               TypeNameOf(value));
    return {};
  }
  try {
    // A method is invoked directly on `obj` here: no callable is bound, looked up or kept, unlike
    // in Call.
    if (method != nullptr) return CallMethod(*method, obj, args);
    if (takesList)
      return ResultOf<WithList>(*CallableIn(value),
                                scenix::FromValue<scenix::SharedRef<ValueList>>(args));
    // What takes nothing is still called when there are arguments; they are dropped.
    return ResultOf<Without>(*CallableIn(value));
  } catch (const std::exception& error) {
    Log::Error("{2} invoke (expected {3}) error for ID:{0}, error: {1}", id,
               Druv::Base::TraceLog::TextOf(error), method != nullptr ? "methodInfo" : "object",
               method != nullptr ? kinds.method
               : takesList       ? kinds.withList
                                 : kinds.without);
    return {};
  }
}

}  // namespace

void AotObjectContainer::InvokeWithParams(std::string_view id, const Value& obj,
                                          const Value& args) {
  static constexpr Kinds kKinds{"Action", "MethodInfo", "Action<object[]>", "Action"};
  // A copy of its own, so the call doesn't work on the registry's entry, which the callable may
  // replace or remove while it runs.
  Value value;
  if (TryGetObject(id, value))
    CallWithList<ArrayAction, Action<0>>(id, value, obj, args, kKinds);
  else
    Log::Error(kMissing, id, kKinds.expected);
}

scenix::Value AotObjectContainer::InvokeWithReturnParams(std::string_view id, const Value& obj,
                                                         const Value& args) {
  static constexpr Kinds kKinds{"Func<object[], object>", "MethodInfo(object[], object)",
                                "Func<object[], object>", "Func<object[], object>"};
  Value value;
  if (TryGetObject(id, value)) {
    // The same path as InvokeWithParams, only with kinds that have a result, which is handed
    // through.
    return CallWithList<ArrayFunc, Func<0>>(id, value, obj, args, kKinds);
  }
  Log::Error(kMissing, id, kKinds.expected);
  return {};
}

}  // namespace Wexel
