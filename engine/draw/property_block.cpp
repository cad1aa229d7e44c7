/*
 * Keeps shader values in a short list keyed by small numbers. A name becomes its number in the
 * constructor of ShaderProperty, whether it comes from C++, a script or a call by name, so the
 * block compares ids and not texts. Set replaces whatever is stored for the property, of whatever
 * kind; Get hands a value back only to a caller that asks for the kind that was stored.
 */
#include "engine/draw/property_block.h"

#include <algorithm>
#include <lua.hpp>
#include <map>
#include <mutex>

#include "engine/lua/lua_value.h"
#include "engine/math/scalar.h"
#include "engine/object/register.h"

namespace scenix {

namespace {
constexpr char kWanted[] = "the text or id of a shader's property";
}

ShaderProperty::ShaderProperty(std::string_view name) {
  // Local to the function, so that properties made in other files during static initialisation
  // find them ready.
  static std::mutex mutex;
  static std::map<std::string, int32_t, std::less<>> ids;
  const std::lock_guard lock(mutex);
  const auto known = ids.find(name);
  // Ids count up from 1 in the order of first use, which leaves 0 for a property made without a
  // name; they mean nothing in another run.
  id = known != ids.end() ? known->second : ids.emplace(name, ids.size() + 1).first->second;
}

void ScriptCast<ShaderProperty>::Push(lua_State* state, ShaderProperty property) {
  lua_pushinteger(state, property.id);
}

ShaderProperty ScriptCast<ShaderProperty>::Read(lua_State* state, int index) {
  if (!Fits(state, index)) ThrowMisfit(state, index, kWanted);
  // The type is asked first because lua_tostring would turn a number on the stack into text: the
  // number 5 is an id, the string "5" a name.
  if (lua_type(state, index) == LUA_TSTRING) return lua_tostring(state, index);
  return TruncateToInt(lua_tonumber(state, index));
}

bool ScriptCast<ShaderProperty>::Fits(lua_State* state, int index) {
  return lua_isstring(state, index) != 0;  // numbers too
}

Value ValueCast<ShaderProperty>::To(ShaderProperty property) {
  return property.id;
}

ShaderProperty ValueCast<ShaderProperty>::From(const Value& value) {
  if (const std::string* text = value.AsText()) return *text;
  if (!value.IsNumber()) ThrowWrongValue(kWanted, value);
  return TruncateToInt(value.ToDouble());
}

void PropertyBlock::Set(ShaderProperty property, Held value) {
  const auto entry = std::ranges::find(entries_, property, &Entry::property);
  if (entry == entries_.end())
    entries_.push_back({property, std::move(value)});
  else
    entry->value = std::move(value);
}

template <class T>
T PropertyBlock::Get(ShaderProperty property, T zero) const noexcept {
  const auto entry = std::ranges::find(entries_, property, &Entry::property);
  // For another kind get_if gives null, so a float read as a vector is zero.
  const T* value = entry == entries_.end() ? nullptr : std::get_if<T>(&entry->value);
  return value == nullptr ? zero : *value;
}

float PropertyBlock::GetFloat(ShaderProperty property) const noexcept {
  return Get(property, 0.0f);
}
int32_t PropertyBlock::GetInt(ShaderProperty property) const noexcept {
  // Floats hold whole numbers exactly up to 16777216; 16777217 reads back as 16777216.
  return TruncateToInt(GetFloat(property));
}
Vector4 PropertyBlock::GetVector(ShaderProperty property) const noexcept {
  return Get(property, Vector4(0));
}
Matrix4 PropertyBlock::GetMatrix(ShaderProperty property) const noexcept {
  // All zeros, not the identity.
  return Get(property, Matrix4(0));
}
Ref<Texture> PropertyBlock::GetTexture(ShaderProperty property) const noexcept {
  return Get(property, Ref<Texture>());
}
PropertyBlock::Buffer PropertyBlock::GetBuffer(ShaderProperty property) const noexcept {
  return Get(property, Buffer());
}

bool PropertyBlock::Has(ShaderProperty property) const noexcept {
  return std::ranges::find(entries_, property, &Entry::property) != entries_.end();
}

void PropertyBlock::AddMissing(const PropertyBlock& defaults) {
  for (const Entry& entry : defaults.entries_) {
    // A value of another kind also keeps the default out. Given the block itself, this adds
    // nothing, so the list doesn't change while it is walked.
    if (!Has(entry.property)) entries_.push_back(entry);
  }
}

namespace {
// Buffers are not registered, so the register offers no way to them.
const auto kPropertyBlock = Register<PropertyBlock>()
                                .Method<&PropertyBlock::SetFloat>()
                                .Method<&PropertyBlock::SetInt>()
                                .Method<&PropertyBlock::SetVector>()
                                .Method<&PropertyBlock::SetColor>()
                                .Method<&PropertyBlock::SetMatrix>()
                                .Method<&PropertyBlock::SetTexture>()
                                .Method<&PropertyBlock::GetFloat>()
                                .Method<&PropertyBlock::GetInt>()
                                .Method<&PropertyBlock::GetVector>()
                                .Method<&PropertyBlock::GetColor>()
                                .Method<&PropertyBlock::GetMatrix>()
                                .Method<&PropertyBlock::GetTexture>()
                                .Method<&PropertyBlock::Clear>();
}

}  // namespace scenix
