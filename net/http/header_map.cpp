#include "net/http/header_map.h"

#include "engine/base/text.h"
#include "engine/lua/lua_value.h"

using Druv::Base::HeaderName;

bool HeaderName::operator==(const HeaderName& other) const {
  return scenix::ToUpper(text) == scenix::ToUpper(other.text);
}

size_t std::hash<HeaderName>::operator()(const HeaderName& name) const {
  return std::hash<std::string>()(scenix::ToUpper(name.text));
}

void scenix::ScriptCast<HeaderName>::Push(lua_State* state, const HeaderName& name) {
  PushValue(state, TypeOf<std::string>(), &name.text);
}

HeaderName scenix::ScriptCast<HeaderName>::Read(lua_State* state, int index) {
  return std::string(TextAt(state, index));
}

bool scenix::ScriptCast<HeaderName>::Fits(lua_State* state, int index) {
  return Fit(state, index, TypeOf<std::string>()) > 0;
}
