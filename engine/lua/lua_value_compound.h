#pragma once

#include "engine/object/type_info.h"
#include "engine/object/value.h"

struct lua_State;

namespace scenix {

// The part of ReadValue for what has parts: each makes the value in raw memory, or throws Error.

// A copy of a table, a view or a shared container; nil is an empty one.
void ReadContainer(lua_State* state, int index, const TypeInfo& type, void* memory);
// A copy of a record or of a view of one; or a new one with the fields that a table names.
void ReadRecord(lua_State* state, int index, const TypeInfo& type, void* memory);
// A shared object itself. What isn't shared (a view, a table for a list or map) is copied to a new
// one, and a table stands for an interface that takes tables.
void ReadShared(lua_State* state, int index, const TypeInfo& type, void* memory);

// Throws Error for nil as an item of a list of shared objects or classes: whoever walks one counts
// on them.
void RequireListItem(lua_State* state, int index, const TypeInfo& list);

// A view that a function is given for something shared reaches it as a copy. This writes what the
// function has changed in that copy to the view.
class LentView {
 public:
  // Before the call; `given` is what ReadShared has made of the view at `index`.
  LentView(lua_State* state, int index, const TypeInfo& type, const void* given);
  void TakeBack();

 private:
  lua_State* state_;
  int index_;
  const TypeInfo& type_;
  Value given_;
  Value before_;
};

}  // namespace scenix
