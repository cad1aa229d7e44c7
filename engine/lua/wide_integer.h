#pragma once

#include <cstdint>
#include <optional>

struct lua_State;

namespace scenix {

// 64-bit integers of scripts. A whole number that a Lua number holds exactly is one, so that it can
// be a table's key; the others are values of the runtime's own types int64_t and uint64_t.
void PushWide(lua_State* state, int64_t value);
void PushWide(lua_State* state, uint64_t value);

// The bits of an int64_t or uint64_t value; none for everything else, plain numbers included.
std::optional<uint64_t> ReadWide(lua_State* state, int index);

}  // namespace scenix
