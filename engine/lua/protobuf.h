#pragma once

struct lua_State;

namespace scenix {

// Makes protocol messages known to scripts, as module "pb" and under its older name "protobuf":
//
//   local pb = require "pb"
//   pb.load(bytes)                                        -- a set of descriptors, once
//   local bytes = pb.encode("game.Login", {name = "Ada", roles = {"KING", 4}})
//   local login = pb.decode("game.Login", bytes)
//
// A message is a table of its fields, a repeated field a list, a map a table. Enumerators are read
// as their names and written by name or number. 64-bit integers keep all their bits; as keys of a
// map, those that no Lua number holds are decimal text. When a field isn't set, decode gives its
// default, but nil for messages, members of a oneof and fields marked optional in proto3. Whatever
// doesn't fit raises an error that names the field.
void OpenProtobuf(lua_State* state);  // may raise

}  // namespace scenix
