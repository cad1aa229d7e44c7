/*
 * Connects the classes of C++ with kInitChunk, the Lua chunk that builds what scripts see of them.
 * OpenClasses runs the chunk with a table of the lookup functions here and keeps the six values it
 * returns in the registry. PushNewMetatable, ClassAt and PushClass use these, so they need
 * OpenClasses to have run and its result to be with LuaCore. In a lookup, a class is a light
 * userdata and a member is a name. Methods and fields are found in C++ first, and functions for
 * them are then pushed within Protect.
 */
#include "engine/lua/lua_class.h"

#include <algorithm>
#include <lua.hpp>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include <fmt/core.h>

#include "engine/base/error.h"
#include "engine/lua/container_chunk.h"
#include "engine/lua/init_chunk.h"
#include "engine/lua/lua_call.h"
#include "engine/lua/lua_function.h"
#include "engine/lua/script_object.h"
#include "engine/lua/view.h"
#include "engine/object/type_of.h"

namespace scenix {

namespace {

// The argument has to be the light userdata of a class, as Find returns it; it is used without a
// test.
const Class& ClassArgument(lua_State* state) noexcept {
  return *static_cast<const Class*>(lua_touserdata(state, 1));
}

// Only a string counts as a name. lua_tolstring would turn a number on the stack into a string,
// while FindStatic still needs to see the number. The view points into Lua's own string, so it is
// good only while that stays on the stack.
std::string_view KeyArgument(lua_State* state, int index) noexcept {
  size_t length = 0;
  const char* text =
      lua_type(state, index) == LUA_TSTRING ? lua_tolstring(state, index, &length) : "";
  return {text, length};
}

// Whether a name leads to a class, or is the beginning of one.
int Find(lua_State* state) {
  const std::string_view name = KeyArgument(state, 1);
  const Class* found = Class::Find(name);
  // Only a full name counts; a class found by anything else is treated as not found.
  if (found != nullptr && found->GetFullName() == name) {
    lua_pushlightuserdata(state, const_cast<Class*>(found));
    return 1;
  }
  bool isNamespace = false;
  for (const Class* type : Class::All()) {
    const std::string_view fullName = type->GetFullName();
    // The name must end right before a dot. With a class Scene.Light, "Scene" is a beginning
    // because character 5 is the dot, but "Sce" is not. The longer size keeps that index within
    // the full name.
    isNamespace |=
        fullName.size() > name.size() && fullName.starts_with(name) && fullName[name.size()] == '.';
  }
  lua_pushnil(state);
  lua_pushboolean(state, isNamespace);
  return 2;
}

// The methods of a name that can be told apart, those of the class before those of its bases.
std::vector<const MethodInfo*> MethodsOf(const Class& type, std::string_view name) {
  std::vector<const MethodInfo*> methods;
  for (const MethodInfo* method : type.FindMethods(name)) {
    const bool isHidden = std::ranges::any_of(methods, [&](const MethodInfo* other) {
      // Else a component's own x:Destroy() would be taken for Object.Destroy(x).
      if (method->isStatic && !other->isStatic) return other->owner != method->owner;
      // An override has the type of the base's method and comes before it, so the base's is left
      // out. Another overload has another type and stays. Types are compared by address.
      return other->type == method->type && other->isStatic == method->isStatic;
    });
    if (!isHidden) methods.push_back(method);
  }
  return methods;
}

// The name and the kind must both match, so a static field isn't found through an object, nor a
// field of objects through the class.
const FieldInfo* FieldOf(const Class& type, std::string_view name, bool isStatic) noexcept {
  const FieldInfo* field = type.FindField(name);
  return field != nullptr && field->name == name && field->isStatic == isStatic ? field : nullptr;
}

// Gives a value that stays, or else a getter, or else what adds to and takes from an event.
int PushMember(lua_State* state, const std::vector<const MethodInfo*>& methods,
               const FieldInfo* field) {
  if (!methods.empty()) return PushMethods(state, methods), 1;
  if (field == nullptr) return 0;
  // The position tells what is given: a method comes first, a getter second behind one nil, and
  // the two functions of an event third and fourth behind two.
  lua_pushnil(state);
  if (field->type->form != TypeInfo::Form::Event) return PushGetter(state, *field), 2;
  lua_pushnil(state);
  PushAdder(state, *field);
  PushRemover(state, *field);
  return 4;
}

int PushExtensions(lua_State* state, int object, std::string_view name) {
  std::vector<const MethodInfo*> methods;
  for (const MethodInfo* method : Class::FindExtensions(name)) {
    // An extension takes the object as its first parameter, so those that it doesn't fit are left
    // out. If several remain, CallBest chooses among them at each call.
    if (Fit(state, object, *method->type->parameters[0].type) > 0) methods.push_back(method);
  }
  if (methods.empty()) return 0;
  return Protect(state, 0, [&](lua_State* inner) { return PushMethods(inner, methods), 1; });
}

int FindExtensionOfValue(lua_State* state) {
  return PushExtensions(state, 1, KeyArgument(state, 2));
}

// (class, name, object). A name that a map lacks is nil, whatever helpers there are.
int FindMember(lua_State* state) {
  const Class& type = ClassArgument(state);
  const std::string_view name = KeyArgument(state, 2);
  const std::vector<const MethodInfo*> methods = MethodsOf(type, name);
  const FieldInfo* field = FieldOf(type, name, false);
  if (methods.empty() && field == nullptr) {
    // Extensions are looked for only when the class has neither a method nor a field of the name,
    // so they can't replace a member.
    return type.GetContainer() == nullptr ? PushExtensions(state, 3, name) : 0;
  }
  return Protect(state, 0, [&](lua_State* inner) { return PushMember(inner, methods, field); });
}

// What reads and what writes object[key]; nil for what the class lacks.
int FindIndexer(lua_State* state) {
  const MethodInfo* getter = ClassArgument(state).FindIndexer(MethodInfo::Role::GetsItem);
  const MethodInfo* setter = ClassArgument(state).FindIndexer(MethodInfo::Role::SetsItem);
  // The getter decides: a class that only has a setter for items gives nothing at all.
  if (getter == nullptr) return 0;
  return Protect(state, 0, [&](lua_State* inner) {
    PushItemGetter(inner, *getter);
    if (setter != nullptr) PushMethods(inner, {&setter, 1});
    return lua_gettop(inner);
  });
}

int FindStatic(lua_State* state) {
  const Class& type = ClassArgument(state);
  const std::string_view name = KeyArgument(state, 2);
  const std::vector<const MethodInfo*> methods = MethodsOf(type, name);
  const Constant* constant = type.FindConstant(name);
  const std::string_view* enumerator = nullptr;
  // A number is turned back into the name of its constant: with Red = 0 and Blue = 1, the key 1
  // gives "Blue". The search doesn't stop at a match, so the last of several equal constants gives
  // the name.
  if (lua_type(state, 2) == LUA_TNUMBER) {
    for (const Constant& candidate : type.GetConstants()) {
      if (candidate.value.ToDouble() == lua_tonumber(state, 2)) enumerator = &candidate.name;
    }
  }
  return Protect(state, 0, [&](lua_State* inner) {
    // A constant comes before methods and static fields of the same name.
    if (constant != nullptr) return PushValue(inner, constant->value), 1;
    if (enumerator != nullptr) return PushValue(inner, TypeOf<std::string_view>(), enumerator), 1;
    return PushMember(inner, methods, FieldOf(type, name, true));
  });
}

// Nothing for a key that the indexer takes.
template <bool IsStatic>
int FindSetter(lua_State* state) {
  const Class& type = ClassArgument(state);
  const std::string_view name = KeyArgument(state, 2);
  const FieldInfo* field = FieldOf(type, name, IsStatic);
  if (!IsStatic && field == nullptr && type.FindMethod(name) == nullptr &&
      type.FindIndexer(MethodInfo::Role::SetsItem) != nullptr) {
    return 0;
  }
  // The name of a method gets here even if the class has an indexer, so assigning to it is refused
  // and doesn't store an item.
  if (field == nullptr || field->isReadOnly) {
    throw Error(fmt::format("{}.{} can't be set", type.GetFullName(), name));
  }
  return Protect(state, 0, [&](lua_State* inner) { return PushSetter(inner, *field), 1; });
}

int FindConstructor(lua_State* state) {
  const Class& type = ClassArgument(state);
  std::vector<const MethodInfo*> constructors;
  for (const MethodInfo& constructor : type.GetConstructors()) constructors.push_back(&constructor);
  // None of several fits a call without arguments, unless it takes none: then C++'s own does.
  const auto takesNone = [](const MethodInfo* each) { return each->type->inputs == 0; };
  // Only the class is on the stack when the call had no arguments. The emptied list makes
  // PushConstructors choose Construct; a lone constructor is kept even then.
  if (lua_gettop(state) == 1 && constructors.size() > 1 &&
      std::ranges::none_of(constructors, takesNone)) {
    constructors.clear();
  }
  return Protect(state, 0, [&](lua_State* inner) {
    PushConstructors(inner, type, constructors);
    return 1;
  });
}

int IsNull(lua_State* state) {
  const ScriptObject* object = ScriptObject::At(state, 1);
  if (object != nullptr) RequireThreadFor(*object->type);
  bool isNull = lua_isnoneornil(state, 1);
  // An object with an id is looked up in the table, so one that is gone or marked as destroyed is
  // null though the script still holds its userdata. Others have no id and are asked directly.
  if (object != nullptr && object->id != 0) {
    const Object* alive = ObjectTable::Find(object->id);
    isNull = alive == nullptr || alive->IsMarkedDestroyed();
  } else if (object != nullptr) {
    isNull = object->IsAbsent();
  }
  lua_pushboolean(state, isNull);
  return 1;
}

int Text(lua_State* state) {
  const ScriptObject* object = ScriptObject::At(state, 1);
  // A lent object or a view is only named; any other value is read into a Value and written out as
  // text.
  const bool isNamed = object == nullptr ? View::At(state, 1) != nullptr : object->isLent;
  // Made outside the protected part, so that the string is freed even if pushing it raises.
  const std::string text = isNamed ? NameOfValue(state, 1) : ToText(ReadValue(state, 1));
  return Protect(state, 0, [&](lua_State* inner) {
    PushValue(inner, TypeOf<std::string>(), &text);
    return 1;
  });
}

// The runtime asks when both have an equality.
int AreEqualRecords(lua_State* state) {
  const Class* first = ClassOfObjectAt(state, 1);
  const Class* second = ClassOfObjectAt(state, 2);
  // Both classes must get their equality from the same class, and both objects are then read as
  // that one. So two classes that share the equality of a base can be equal to each other. The
  // receivers are fetched only when this holds; otherwise the answer is false.
  const Class* type = first == nullptr ? nullptr : first->FindEquality();
  if (type != nullptr) RequireThreadFor(*first);
  lua_pushboolean(state,
                  type != nullptr && second != nullptr && second->FindEquality() == type &&
                      type->AreEqual(ReceiverAt(state, 1, *type), ReceiverAt(state, 2, *type)));
  return 1;
}

int Release(lua_State* state) {
  // A script can get at this function and call it with anything.
  if (ScriptObject::At(state, 1) == nullptr) return 0;
  auto* object = static_cast<ScriptObject*>(lua_touserdata(state, 1));
  // Hands over only what the object shares. The memory of the userdata itself stays with the
  // runtime.
  LuaCore::Current().Release(std::move(object->shared));
  return 0;
}

}  // namespace

ClassFunctions OpenClasses(lua_State* state) {
  // The C values have to be the topmost ones on the stack, in the order of CValues. If there were
  // five of them and nine values in all, the first would be at 9 - 5 + 1 = 5.
  const int types = lua_gettop(state) - CValues::kCount + 1;
  if (luaL_loadbuffer(state, kInitChunk, std::char_traits<char>::length(kInitChunk), "=Init") !=
      0) {
    lua_error(state);
  }
  lua_newtable(state);
  const luaL_Reg functions[] = {{"Find", &Enter<&Find, &AdmitAnybody>},
                                {"FindMember", &Enter<&FindMember, &AdmitAnybody>},
                                {"FindSetter", &Enter<&FindSetter<false>, &AdmitAnybody>},
                                {"FindStatic", &Enter<&FindStatic, &AdmitAnybody>},
                                {"FindStaticSetter", &Enter<&FindSetter<true>, &AdmitAnybody>},
                                {"FindConstructor", &Enter<&FindConstructor, &AdmitAnybody>},
                                {"FindIndexer", &Enter<&FindIndexer, &AdmitAnybody>},
                                {"FindExtension", &FindExtension},
                                {"AreEqual", &Enter<&AreEqualRecords, &AdmitAnybody>},
                                {"IsNull", &Enter<&IsNull, &AdmitAnybody>},
                                {"Text", &Enter<&Text, &AdmitAnybody>},
                                {"Release", &Release},
                                {nullptr, nullptr}};
  luaL_register(state, nullptr, functions);
  OpenContainers(state);
  for (int i = CValues::Vector2; i < CValues::kCount; ++i) lua_pushvalue(state, types + i);
  // The arguments are the table of functions, what OpenContainers leaves on the stack, and the C
  // values from Vector2 on.
  lua_call(state, 2 + CValues::kCount - CValues::Vector2, 6);
  ClassFunctions made;
  // luaL_ref takes the topmost value, so this goes backwards through the results: the chunk
  // returns metatable first and weakValues last. A change of order has to be made in both places.
  made.weakValues = luaL_ref(state, LUA_REGISTRYINDEX);
  made.callbacks = luaL_ref(state, LUA_REGISTRYINDEX);
  made.views = luaL_ref(state, LUA_REGISTRYINDEX);
  made.open = luaL_ref(state, LUA_REGISTRYINDEX);
  made.classes = luaL_ref(state, LUA_REGISTRYINDEX);
  made.metatable = luaL_ref(state, LUA_REGISTRYINDEX);
  return made;
}

void PushNewMetatable(lua_State* state, const Class& type) {
  const TypeInfo* container = type.GetContainer();
  lua_rawgeti(state, LUA_REGISTRYINDEX, LuaCore::Current().GetClassFunctions().metatable);
  lua_pushlightuserdata(state, const_cast<Class*>(&type));
  // A class can have a container type that is neither list nor map; it is then treated by whether
  // it is an object.
  if (container != nullptr && container->IsContainer())
    lua_pushstring(state, container->form == TypeInfo::Form::List ? "list" : "map");
  else
    lua_pushstring(state, type.IsObject() ? "object" : "shared");
  lua_pushboolean(state, type.FindEquality() != nullptr);
  lua_call(state, 3, 1);
}

int FindExtension(lua_State* state) {
  return Enter<&FindExtensionOfValue, &AdmitAnybody>(state);
}

const Class* ClassAt(lua_State* state, int index) noexcept {
  // Those of the vectors are C values.
  const int kind = lua_type(state, index);
  // C values have a type number above LUA_TTHREAD, so tables and C values pass, and others are
  // turned away without a lookup.
  if (kind != LUA_TTABLE && kind <= LUA_TTHREAD) return nullptr;
  // Copied before anything else is pushed, since a negative index would then mean another value.
  lua_pushvalue(state, index);
  lua_rawgeti(state, LUA_REGISTRYINDEX, LuaCore::Current().GetClassFunctions().classes);
  lua_insert(state, -2);
  // The table is used both ways: here it leads from a script's class to the pointer, and in
  // PushClass from the pointer to the script's class. A miss gives nil, for which lua_touserdata
  // returns null.
  lua_rawget(state, -2);
  const void* type = lua_touserdata(state, -1);
  lua_pop(state, 2);
  return static_cast<const Class*>(type);
}

void PushClass(lua_State* state, const Class* type) {
  if (type == nullptr) return lua_pushnil(state);
  lua_rawgeti(state, LUA_REGISTRYINDEX, LuaCore::Current().GetClassFunctions().classes);
  lua_pushlightuserdata(state, const_cast<Class*>(type));
  lua_rawget(state, -2);
  lua_remove(state, -2);
  if (!lua_isnil(state, -1)) return;
  lua_pop(state, 1);
  // Reached only for a class that the table doesn't have yet. The chunk's function gets the
  // pointer and the full name, and its one result stays on the stack.
  lua_rawgeti(state, LUA_REGISTRYINDEX, LuaCore::Current().GetClassFunctions().open);
  lua_pushlightuserdata(state, const_cast<Class*>(type));
  PushValue(state, TypeOf<std::string>(), &type->GetFullName());
  lua_call(state, 2, 1);
}

}  // namespace scenix
