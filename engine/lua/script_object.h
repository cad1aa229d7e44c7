#pragma once

#include <cstdint>
#include <memory>
#include <string>

struct lua_State;

namespace scenix {

class Class;

// What scripts hold of an object of C++. A plain object that nobody shares is lent to them for one
// call (LentObject); afterwards it is absent.
struct ScriptObject {
  static const char kMark;  // its address tells our objects from those of other libraries
  static const ScriptObject* At(lua_State* state, int index) noexcept;

  const void* mark;
  const Class* type;
  int32_t id = 0;  // of an engine object
  bool isLent = false;
  std::shared_ptr<void> shared;  // the plain one

  bool IsAbsent() const noexcept { return id == 0 && shared == nullptr; }
};

// The class of an object, or of the record that a view shows. Null for every other value.
const Class* ClassOfObjectAt(lua_State* state, int index) noexcept;
// What a value is called in error texts.
std::string NameOfValue(lua_State* state, int index);

// Pushes the plain object at an address if scripts know it, and nothing when they don't.
bool PushKnown(lua_State* state, const Class& type, const void* address) noexcept;
// The next object at the address will be another one to the scripts.
void Forget(lua_State* state, const Class& type, const void* address) noexcept;

enum class Access : bool { Read, Write };

// The object, or the record that a view shows, as the members of `owner` want it. Throws Error when
// it is absent or of another class, or refuses the access.
void* ReceiverAt(lua_State* state, int index, const Class& owner, Access access = Access::Read);

}  // namespace scenix
