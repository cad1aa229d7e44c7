#pragma once

#include <cstddef>
#include <functional>
#include <string>
#include <utility>

#include "engine/base/ordered_map.h"
#include "engine/object/type_of.h"

namespace Druv::Base {

// The name of a header as it was written. It equals the same name in any other letter case.
struct HeaderName {
  HeaderName(std::string name) noexcept : text(std::move(name)) {}
  HeaderName(const char* name = "") : text(name) {}
  bool operator==(const HeaderName& other) const;

  std::string text;
};

using HeaderMap = scenix::OrderedMap<HeaderName, std::string>;

}  // namespace Druv::Base

template <>
struct std::hash<Druv::Base::HeaderName> {
  size_t operator()(const Druv::Base::HeaderName& name) const;
};

// For scripts it is its text.
template <>
struct scenix::ScriptCast<Druv::Base::HeaderName> {
  static void Push(lua_State* state, const Druv::Base::HeaderName& name);
  static Druv::Base::HeaderName Read(lua_State* state, int index);
  static bool Fits(lua_State* state, int index);
};
template <>
struct scenix::ValueCast<Druv::Base::HeaderName> {
  static Value To(const Druv::Base::HeaderName& name) { return name.text; }
  static Druv::Base::HeaderName From(const Value& value) { return FromValue<std::string>(value); }
};
