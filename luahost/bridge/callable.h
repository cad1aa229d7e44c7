#pragma once

#include <cstddef>
#include <memory>
#include <string>
#include <utility>

#include "engine/base/delegate.h"
#include "engine/object/value.h"
#include "engine/object/value_cast.h"

namespace Wexel {

namespace detail {
template <size_t>
using AnyObject = const scenix::Value&;
template <class R, class Sequence>
struct CallableOf;
template <class R, size_t... I>
struct CallableOf<R, std::index_sequence<I...>> {
  using Type = scenix::Delegate<R(AnyObject<I>...)>;
};
}  // namespace detail

// The kinds of callables that the registry works with. A native callable is of exactly one kind; a
// function of a script can be called as any.
template <size_t N>
using Action = typename detail::CallableOf<void, std::make_index_sequence<N>>::Type;
template <size_t N>
using Func = typename detail::CallableOf<scenix::Value, std::make_index_sequence<N>>::Type;
using ArrayAction = scenix::Delegate<void(const scenix::SharedRef<scenix::ValueList>& args)>;
using ArrayFunc = scenix::Delegate<scenix::Value(const scenix::SharedRef<scenix::ValueList>& args)>;

constexpr size_t kMostArguments = 5;

// How messages name a kind: "Action<object, object>", "Func<object>".
std::string KindName(bool isFunc, size_t arguments);

// The full name of what a value is, for messages.
std::string TypeNameOf(const scenix::Value& value);

// The callable in a value. Throws Error when there is none.
inline const std::shared_ptr<const scenix::AnyDelegate>& CallableIn(const scenix::Value& value) {
  const auto* callable = value.As<std::shared_ptr<const scenix::AnyDelegate>>();
  if (callable == nullptr) scenix::ThrowWrongValue("function", value);
  return *callable;
}

template <class D>
bool IsOfKind(const scenix::Value& value) {
  const auto* callable = value.As<std::shared_ptr<const scenix::AnyDelegate>>();
  return callable != nullptr &&
         ((*callable)->Type() == &scenix::TypeOf<D>() || (*callable)->Type() == nullptr);
}

// A script's function is of every kind; this tells what it declares. -1 for all else.
inline int CountScriptParameters(const scenix::Value& value) {
  const auto* callable = value.As<std::shared_ptr<const scenix::AnyDelegate>>();
  const auto function = callable == nullptr ? nullptr : (*callable)->Script();
  return function == nullptr ? -1 : function->CountParameters();
}

// Calls a callable as one of kind D. Throws Error when it is of another, and passes on what it
// throws. The call may drop the callable.
template <class D, class... A>
typename D::Result CallAs(const scenix::AnyDelegate& callable, const A&... arguments) {
  if (callable.Type() == &scenix::TypeOf<D>()) [[likely]]
    return (*static_cast<const D*>(callable.Get()))(arguments...);
  const scenix::SharedRef<const scenix::AnyDelegate> borrowed(scenix::SharedRef<void>(), &callable);
  return scenix::FromValue<D>(scenix::Value(borrowed))(arguments...);
}

}  // namespace Wexel
