#pragma once

namespace scenix {

// The first chunk that every script environment runs. It gets a table of our functions (see
// lua_class.cpp) and the types of CValues.
extern const char kInitChunk[];

}  // namespace scenix
