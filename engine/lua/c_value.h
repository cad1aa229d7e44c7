#pragma once

#include <cstddef>
#include <cstdint>

#include "engine/object/type_info.h"

struct lua_State;

namespace scenix {

// The script runtime's own C values, which its C interface can't tell apart: 64-bit integers and
// the vectors of the engine. For scripts they are values like numbers, with fields x, y, z, w or
// r, g, b, a.
class CValues {
 public:
  enum Type { Int64, UInt64, Vector2, Vector3, Vector4, Quaternion, Color, kCount, Other = kCount };

  // Defines the types in a new runtime and leaves them on the stack, in the order of Type. May
  // raise, also when the runtime keeps such values in another way than we know.
  void Open(lua_State* state);

  static size_t SizeOf(Type type) noexcept;
  static bool IsVector(TypeInfo::Form form) noexcept {
    return form >= TypeInfo::Form::Vector2 && form <= TypeInfo::Form::Color;
  }
  static Type TypeOfVector(TypeInfo::Form form) noexcept {
    return static_cast<Type>(Vector2 + static_cast<int>(form) -
                             static_cast<int>(TypeInfo::Form::Vector2));
  }

  // Other for everything that is none of them.
  Type TypeAt(lua_State* state, int index) const noexcept;
  // A new value with these bytes. May raise.
  void Push(lua_State* state, Type type, const void* bytes) const;

 private:
  uint16_t ids_[kCount];  // by which the runtime knows the types
  int makers_[kCount];    // references to the types
};

}  // namespace scenix
