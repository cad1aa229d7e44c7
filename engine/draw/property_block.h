#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <utility>
#include <variant>
#include <vector>

#include "engine/base/bytes.h"
#include "engine/draw/texture.h"

struct lua_State;

namespace scenix {

// Names a value of shaders, by its text or by the id that stands for the text in this run. Made
// from a text it costs a look-up, so hot paths keep one. Any thread.
struct ShaderProperty {
  ShaderProperty() = default;
  ShaderProperty(int32_t id) noexcept : id(id) {}
  ShaderProperty(std::string_view name);
  ShaderProperty(const char* name) : ShaderProperty(std::string_view(name)) {}
  ShaderProperty(const std::string& name) : ShaderProperty(std::string_view(name)) {}
  friend bool operator==(ShaderProperty, ShaderProperty) = default;

  int32_t id = 0;
};

class Value;
template <class T>
struct ScriptCast;
template <class T>
struct ValueCast;

// Scripts and calls by name give the text or the id.
template <>
struct ScriptCast<ShaderProperty> {
  static void Push(lua_State* state, ShaderProperty property);
  static ShaderProperty Read(lua_State* state, int index);
  static bool Fits(lua_State* state, int index);
};
template <>
struct ValueCast<ShaderProperty> {
  static Value To(ShaderProperty property);
  static ShaderProperty From(const Value& value);
};

// Values for a shader: those of a material, those that one renderer puts over its material's, or
// the global ones. What isn't there, or is of another kind, reads as zero. Whole numbers are floats
// and colours are vectors; bits are kept as they were given.
class PropertyBlock {
 public:
  using Buffer = SharedRef<const Bytes>;  // its owner may go on writing to it

  void SetFloat(ShaderProperty property, float value) { Set(property, value); }
  void SetInt(ShaderProperty property, int32_t value) { Set(property, static_cast<float>(value)); }
  void SetVector(ShaderProperty property, const Vector4& value) { Set(property, value); }
  void SetColor(ShaderProperty property, const Color& value) { Set(property, ToVector(value)); }
  void SetMatrix(ShaderProperty property, const Matrix4& value) { Set(property, value); }
  void SetTexture(ShaderProperty property, Ref<Texture> value) { Set(property, value); }
  void SetBuffer(ShaderProperty property, Buffer value) { Set(property, std::move(value)); }

  float GetFloat(ShaderProperty property) const noexcept;
  int32_t GetInt(ShaderProperty property) const noexcept;
  Vector4 GetVector(ShaderProperty property) const noexcept;
  Color GetColor(ShaderProperty property) const noexcept { return ToColor(GetVector(property)); }
  Matrix4 GetMatrix(ShaderProperty property) const noexcept;
  Ref<Texture> GetTexture(ShaderProperty property) const noexcept;
  Buffer GetBuffer(ShaderProperty property) const noexcept;

  bool Has(ShaderProperty property) const noexcept;
  bool IsEmpty() const noexcept { return entries_.empty(); }
  void Clear() noexcept { entries_.clear(); }
  void AddMissing(const PropertyBlock& defaults);

 private:
  using Held = std::variant<float, Vector4, Matrix4, Ref<Texture>, Buffer>;
  struct Entry {
    ShaderProperty property;
    Held value;
  };

  void Set(ShaderProperty property, Held value);
  template <class T>
  T Get(ShaderProperty property, T zero) const noexcept;

  std::vector<Entry> entries_;  // a handful: searched in turn
};

}  // namespace scenix
