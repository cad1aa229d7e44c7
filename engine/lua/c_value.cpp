/*
 * Defines 64-bit integers and the engine's vectors as C values of LuaJIT and carries their bytes
 * between C++ and scripts. Open has to run first: it keeps a reference to each type and learns the
 * number the runtime gave it. TypeAt then knows a value by the number in its header, and Push
 * makes a value from the reference and fills it.
 */
#include "engine/lua/c_value.h"

#include <cstring>
#include <lua.hpp>

#include "engine/base/error.h"
#include "engine/lua/lua_class.h"

namespace scenix {

namespace {

constexpr int kCValue = 10;  // lua_type of them
// Bytes in the order of CValues::Type: two 64-bit integers, then vectors of 2, 3, 4, 4 and 4
// floats.
constexpr size_t kSizes[] = {8, 8, 8, 12, 16, 16, 16};

// A value is preceded by its header, which ends with the number of its type.
constexpr size_t kTypeBefore = sizeof(void*) == 8 ? 6 : 2;

// Gives the types in the order of CValues::Type.
constexpr char kTypes[] = R"lua(
  local ffi, FindExtension = require "ffi", ...

  local function Define(name, ...)
    local fields = {...}
    ffi.cdef("struct scenix_" .. name .. " { float " .. table.concat(fields, ", ") .. "; };")
    local type = ffi.typeof("struct scenix_" .. name)
    local helpers = {}
    return ffi.metatype(type, {
      __index = function(value, key)
        local helper = helpers[key] or FindExtension(value, key)
        if not helper then error(name .. " has no member " .. tostring(key), 2) end
        helpers[key] = helper
        return helper
      end,
      __eq = function(a, b)
        if not (ffi.istype(type, a) and ffi.istype(type, b)) then return false end
        for i = 1, #fields do
          if a[fields[i]] ~= b[fields[i]] then return false end
        end
        return true
      end,
      __tostring = function(value)
        local texts = {}
        for i = 1, #fields do texts[i] = ("%.7g"):format(value[fields[i]]) end
        return "(" .. table.concat(texts, ", ") .. ")"
      end,
    })
  end

  return ffi.typeof "int64_t", ffi.typeof "uint64_t",
         Define("Vector2", "x", "y"), Define("Vector3", "x", "y", "z"),
         Define("Vector4", "x", "y", "z", "w"), Define("Quaternion", "x", "y", "z", "w"),
         Define("Color", "r", "g", "b", "a")
)lua";

uint16_t TypeNumber(const void* value) noexcept {
  uint16_t number;
  std::memcpy(&number, static_cast<const char*>(value) - kTypeBefore, sizeof(number));
  return number;
}

}  // namespace

void CValues::Open(lua_State* state) {
  const int top = lua_gettop(state);
  if (luaL_loadbuffer(state, kTypes, sizeof(kTypes) - 1, "=types") != 0) lua_error(state);
  lua_pushcfunction(state, &FindExtension);
  lua_call(state, 1, kCount);
  for (int i = 0; i < kCount; ++i) {
    lua_pushvalue(state, top + 1 + i);
    makers_[i] = luaL_ref(state, LUA_REGISTRYINDEX);
    // Sixteen bytes are enough for the largest type, so this serves for a sample of each, whose
    // header tells the number.
    constexpr char kNothing[16] = {};
    Push(state, static_cast<Type>(i), kNothing);
    ids_[i] = TypeNumber(lua_topointer(state, -1));
    lua_pop(state, 1);
  }
  // The runtime gives a type's number as its value as a number.
  for (int i = 0; i < kCount; ++i) {
    lua_getglobal(state, "tonumber");
    lua_pushvalue(state, top + 1 + i);
    lua_call(state, 1, 1);
    // Checks the numbers read from the headers against the runtime's own answer. If the header lay
    // elsewhere, TypeAt would mistake types, so Open raises an error instead.
    if (lua_tointeger(state, -1) != ids_[i]) {
      luaL_error(state, "this script runtime keeps C values in a way that is not known");
    }
    lua_pop(state, 1);
  }
}

size_t CValues::SizeOf(Type type) noexcept {
  return kSizes[type];
}

CValues::Type CValues::TypeAt(lua_State* state, int index) const noexcept {
  // Must come first, as only C values have the header that TypeNumber reads in front of them.
  if (lua_type(state, index) != kCValue) return Other;
  const uint16_t number = TypeNumber(lua_topointer(state, index));
  int type = 0;
  while (type < kCount && ids_[type] != number) ++type;
  return static_cast<Type>(type);
}

void CValues::Push(lua_State* state, Type type, const void* bytes) const {
  lua_rawgeti(state, LUA_REGISTRYINDEX, makers_[type]);
  lua_call(state, 0, 1);
  // The value was made just now and nothing else refers to it, so writing over its bytes changes
  // no other value.
  std::memcpy(const_cast<void*>(lua_topointer(state, -1)), bytes, kSizes[type]);
}

}  // namespace scenix
