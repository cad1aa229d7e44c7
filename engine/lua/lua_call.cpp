/*
 * Turns C++ methods, fields, events, constructors and callbacks into Lua closures, and carries out
 * the calls that these receive. The Push functions give a closure one upvalue that leads to the
 * description of what it calls, and the function behind the closure gets it back with Upvalue.
 * Arguments are read from the Lua stack into slots, the invoker works on these, and a result
 * leaves as plain bytes in a PlainResult or is pushed within Protect. Reading an argument may run
 * a script, so a receiver found earlier may have to be found again before it is used.
 */
#include "engine/lua/lua_call.h"

#include <cstring>
#include <lua.hpp>
#include <new>
#include <string>
#include <utility>
#include <vector>

#include <fmt/core.h>

#include "engine/base/error.h"
#include "engine/lua/field_lock.h"
#include "engine/lua/foreign_value.h"
#include "engine/lua/known_value.h"
#include "engine/lua/lua_env.h"
#include "engine/lua/lua_function.h"
#include "engine/lua/lua_value_compound.h"
#include "engine/lua/script_object.h"
#include "engine/lua/static_undo.h"
#include "engine/lua/view.h"
#include "engine/object/call_frame.h"
#include "engine/object/type_of.h"
#include "engine/scene/component.h"

namespace scenix {

namespace {

using Way = Parameter::Way;

// The upvalue is a light userdata for most functions, but a full one for the list of CallBest and
// the Value of CallCallback. lua_touserdata gives the address of the data for both.
template <class T>
T& Upvalue(lua_State* state, int index = 1) noexcept {
  return *static_cast<T*>(lua_touserdata(state, lua_upvalueindex(index)));
}

// A function of C++ with what calls of it need.
struct Native {
  std::string_view name;
  const FunctionType& type;
  Invoker invoke;
  std::span<const Value> defaults;
};

Native NativeOf(const MethodInfo& method) noexcept {
  return {method.name, *method.type, method.invoke, method.defaults};
}

// Whether the arguments from `index` on are the items of a last parameter that is a list of values,
// as for a print. One table is that list only if nothing of it is lost that way.
bool AreItems(lua_State* state, int index, const TypeInfo& type) noexcept {
  const TypeInfo& list = type.form == TypeInfo::Form::Optional ? *type.item : type;
  if (&list != &TypeOf<ValueList>()) return false;
  // Several arguments, or one foreign value, are items at once. A lone table is passed as the list
  // itself if it is a plain one, and any other lone value is an item when it doesn't fit the
  // parameter's type. So f(1, 2, 3) gives a list of three, and f({1, 2}) passes the table as the
  // list.
  if (lua_gettop(state) > index || ForeignValue::At(state, index) != nullptr) return true;
  return lua_istable(state, index) ? !IsPlainList(state, index) : Fit(state, index, type) == 0;
}

Value ReadItems(lua_State* state, int index) {
  ValueList items;
  for (const int last = lua_gettop(state); index <= last; ++index) {
    items.push_back(ReadValue(state, index));
  }
  return items;
}

void ReadArgument(lua_State* state, int index, const Native& native, size_t input,
                  const TypeInfo& type, void* memory) {
  // The defaults belong to the last inputs. With three inputs and one default, required is 2, so
  // the input at 2 takes defaults[2 - 2] when it is left out or nil.
  const size_t required = native.type.inputs - native.defaults.size();
  if (input >= required && lua_isnoneornil(state, index)) {
    return type.fromValue(memory, native.defaults[input - required]);
  }
  try {
    if (input + 1 == native.type.inputs && AreItems(state, index, type))
      type.fromValue(memory, ReadItems(state, index));
    else
      ReadValue(state, index, type, memory);
  } catch (const LuaError&) {
    // Passes on as it is. Other errors get the number of the argument, counted from 1 without the
    // receiver and without out parameters, and the name of the function.
    throw;
  } catch (const Error& error) {
    throw Error(fmt::format("argument {} of {}: {}", input + 1, native.name, error.what()));
  }
}

void* ReceiverOf(lua_State* state, const MethodInfo& method) {
  return ReceiverAt(state, 1, *method.owner, method.isConst ? Access::Read : Access::Write);
}

// Calls it with the arguments from `first` on. `viewed` is the method when a view is its receiver:
// that is found again after the arguments, whose reading may run a script.
int CallNative(lua_State* state, const Native& native, void* object, int first, PlainResult& plain,
               const MethodInfo* viewed = nullptr) {
  CallFrame frame;
  std::vector<LentView> lent;
  size_t input = 0;
  for (const Parameter& parameter : native.type.parameters) {
    // An out parameter has a slot but takes no argument of the script. For in, out, in, the slots
    // are 0, 1 and 2, while the script's arguments are at first and first + 1.
    if (parameter.way == Way::Out) {
      frame.Create(*parameter.type);
      continue;
    }
    const int index = first + static_cast<int>(input);
    // Keep follows only when the value has been read into this place, so a read that throws leaves
    // the slot unkept.
    void* memory = frame.Place(*parameter.type);
    // The type is tested first because lua_tonumber gives 0 for what isn't a number, which would
    // hide a wrong argument.
    if (parameter.type->form == TypeInfo::Form::Double && lua_type(state, index) == LUA_TNUMBER)
      *static_cast<double*>(memory) = lua_tonumber(state, index);
    else
      ReadArgument(state, index, native, input, *parameter.type, memory);
    frame.Keep();
    if (parameter.type->form == TypeInfo::Form::Shared && View::At(state, index) != nullptr) {
      lent.emplace_back(state, index, *parameter.type, memory);
    }
    ++input;
  }
  if (viewed != nullptr) object = ReceiverOf(state, *viewed);

  const TypeInfo* type = native.type.result;
  void* memory = type == nullptr ? nullptr : frame.Place(*type);
  const void* result = native.invoke(object, frame.Slots(), memory);
  // The invoker may return an address other than the memory it got. The slot holds a value to keep
  // only if the result was made there.
  if (type != nullptr && result == memory) frame.Keep();
  for (LentView& view : lent) view.TakeBack();
  // A single result that PlainResult can hold is copied out without pushing anything, which spares
  // the call through Protect.
  if (!native.type.hasOutputs) {
    if (type == nullptr) return 0;
    if (PlainResult::Holds(*type)) {
      std::memcpy(plain.bytes, result, type->size);
      plain.type = type;
      return 1;
    }
  }
  // Gives the result first and then the parameters that aren't only inputs, in their order: a
  // function with a result and one out parameter gives two values. Each parameter took one slot
  // before the result did, so frame[i] belongs to parameter i.
  return Protect(state, 0, [&](lua_State* inner) {
    if (type != nullptr) PushValue(inner, *type, result);
    for (size_t i = 0; i < native.type.parameters.size(); ++i) {
      const Parameter& parameter = native.type.parameters[i];
      if (parameter.way != Way::In) PushValue(inner, *parameter.type, frame[i]);
    }
    return lua_gettop(inner);
  });
}

// The short way for methods of numbers alone.
int CallWithNumbers(lua_State* state, PlainResult& plain) {
  const auto& method = Upvalue<const MethodInfo>(state);
  void* object = method.isStatic ? nullptr : ReceiverOf(state, method);
  const std::span<const Parameter> parameters = method.type->parameters;
  // The memory of a double serves for each number, whatever its type, so no CallFrame is needed.
  // TakesNumbers has made sure that nothing else comes here.
  double numbers[FunctionType::kMostParameters];
  void* slots[FunctionType::kMostParameters];
  int index = method.isStatic ? 1 : 2;
  for (size_t i = 0; i < parameters.size(); ++i, ++index) {
    slots[i] = &numbers[i];
    numbers[i] = lua_tonumber(state, index);
    // lua_tonumber gives 0 for a real zero and for what is no number, so a 0 is read again by
    // ReadArgument, which also sees to nil and defaults. A 2.5 for a double is done at once. Other
    // number types are always read there, over the double just written.
    if (numbers[i] == 0 || parameters[i].type->form != TypeInfo::Form::Double) {
      ReadArgument(state, index, NativeOf(method), i, *parameters[i].type, &numbers[i]);
    }
  }
  method.invoke(object, slots, plain.bytes);
  plain.type = method.type->result;
  return 0;
}

// Guards the way through CallWithNumbers, which pushes no outputs and lets the invoker write the
// result straight into the bytes of the PlainResult.
bool TakesNumbers(const FunctionType& type) noexcept {
  return !type.hasOutputs && (type.result == nullptr || type.result->IsNumber()) &&
         std::ranges::all_of(type.parameters,
                             [](const Parameter& parameter) { return parameter.type->IsNumber(); });
}

// Looks only at inputs without a default: with three inputs and one default, at the first two.
// Input 1 is at stack index 2 when a receiver comes before it, and at 1 for a static method.
void RefuseNil(lua_State* state, const MethodInfo& method) {
  for (size_t input = 1; input <= method.type->inputs - method.defaults.size(); ++input) {
    if (lua_isnoneornil(state, static_cast<int>(input) + (method.isStatic ? 0 : 1))) {
      throw NullReference(fmt::format("argument {} of {}: got nil", input, method.name));
    }
  }
}

int CallMethod(lua_State* state, const MethodInfo& method, PlainResult& plain) {
  if (method.refusesNil) RefuseNil(state, method);
  if (method.isStatic) return CallNative(state, NativeOf(method), nullptr, 1, plain);
  // Without parameters nothing is read between finding the receiver and the call, so a view needs
  // no second search.
  const bool isViewed = !method.type->parameters.empty() && View::At(state, 1) != nullptr;
  return CallNative(state, NativeOf(method), ReceiverOf(state, method), 2, plain,
                    isViewed ? &method : nullptr);
}

int CallItemGetter(lua_State* state, PlainResult& plain) {
  const auto& getter = Upvalue<const MethodInfo>(state);
  // Leaves without a result for a key that can't be the indexer's, where CallMethod would throw
  // for the argument.
  if (lua_isnoneornil(state, 2) || Fit(state, 2, *getter.type->parameters[0].type) == 0) return 0;
  return CallMethod(state, getter, plain);
}

int CallOne(lua_State* state, PlainResult& plain) {
  return CallMethod(state, Upvalue<const MethodInfo>(state), plain);
}

// How well the arguments fit all in all; 0 when they don't.
int Fit(lua_State* state, const MethodInfo& method) noexcept {
  const int first = method.isStatic ? 1 : 2;
  const int given = lua_gettop(state) - first + 1;
  const auto inputs = static_cast<int>(method.type->inputs);
  const int required = inputs - static_cast<int>(method.defaults.size());
  // Scripts may give more than is taken, and less than could be.
  int sum = given > inputs ? 1 : given < inputs ? 9 : 10;
  // An exact count of arguments starts with 10, too few with 9 and too many with 1, and each
  // argument adds its own fit. No start is 0, so a method without inputs can be chosen too.
  int input = 0;
  for (const Parameter& parameter : method.type->parameters) {
    if (parameter.way == Way::Out) continue;
    const int index = first + input++;
    const bool isAbsent = lua_isnoneornil(state, index);
    // input already counts from 1 here. A missing argument with a default is passed over and adds
    // nothing; a nil in a required place is judged by its type, and a required one beyond the
    // given ones rules the method out.
    if (isAbsent && input > required) continue;
    if (input > given) return 0;
    const int fit = Fit(state, index, *parameter.type);
    // The last parameter may take the remaining arguments as items though the first of them
    // doesn't fit it as a list. The fit of 0 then adds nothing to the sum.
    if (fit == 0 && !(input == inputs && AreItems(state, index, *parameter.type))) return 0;
    sum += fit;
  }
  return sum;
}

int CallBest(lua_State* state, PlainResult& plain) {
  const MethodInfo* const* methods = &Upvalue<const MethodInfo* const>(state);
  const MethodInfo* best = nullptr;
  int most = 0;
  for (const MethodInfo* const* method = methods; *method != nullptr; ++method) {
    const int fit = Fit(state, **method);
    // Only a better fit replaces the best so far, so fits of 12, 15 and 15 choose the second
    // method.
    if (fit > most) best = *method;
    most = std::max(most, fit);
  }
  if (best == nullptr) {
    std::string given;
    // Starts behind the receiver, so the text names only what the script passed, as in "no Move
    // takes (string, table)".
    for (int i = methods[0]->isStatic ? 1 : 2; i <= lua_gettop(state); ++i) {
      given += (given.empty() ? "" : ", ") + std::string(luaL_typename(state, i));
    }
    throw Error(fmt::format("no {} takes ({})", methods[0]->name, given));
  }
  return CallMethod(state, *best, plain);
}

// Of a value that lies in its owner. A record behind a setter is read, changed and set again.
bool IsViewed(const FieldInfo& field, const void* value) noexcept {
  const TypeInfo& type = *field.type;
  const TypeInfo* shown = View::Shows(type);
  // A view would write past the setter, so a field that has one is viewed only when it is a
  // container.
  if (shown == nullptr || (field.setter != nullptr && !shown->IsContainer())) return false;
  // An optional tells by its size whether it holds something; an empty one has nothing that a view
  // could show.
  return type.form != TypeInfo::Form::Optional || type.list->size(value) != 0;
}

int Get(lua_State* state, PlainResult& plain) {
  const auto& field = Upvalue<const FieldInfo>(state);
  void* object = field.isStatic ? nullptr : ReceiverAt(state, 1, *field.owner);
  // Stands until the function returns, so the value is also copied or pushed under it.
  const FieldLock lock(field, object);
  CallFrame frame;
  const void* value;
  if (field.address != nullptr) {
    value = field.address(object);
  } else {
    void* memory = frame.Place(*field.type);
    value = field.getter(object, nullptr, memory);
    if (value == memory) frame.Keep();
  }
  if (PlainResult::Holds(*field.type)) {
    std::memcpy(plain.bytes, value, field.type->size);
    plain.type = field.type;
    return 1;
  }
  // An empty frame means that the value lies in its owner. One that the getter made in this frame
  // ends with the call, and a view of it would be left without its value.
  if (frame.Count() == 0 && IsViewed(field, value)) return PushFieldView(state, 1, field), 1;
  return Protect(state, 0, [&](lua_State* inner) {
    PushValue(inner, *field.type, value);
    return 1;
  });
}

// An event with the one listener that a script gives, or none.
void ReadEvent(lua_State* state, const TypeInfo& type, CallFrame& frame) {
  // The event takes slot 0, which Set assigns or hands to the setter, and the listener takes slot
  // 1.
  void* event = frame.Create(type);
  ReadValue(state, 2, *type.item, frame.Place(*type.item));
  frame.Keep();
  type.event->add(event, frame[1]);
}

int Set(lua_State* state) {
  const auto& field = Upvalue<const FieldInfo>(state);
  const TypeInfo& type = field.setterType == nullptr ? *field.type : *field.setterType;
  CallFrame frame;
  try {
    if (type.form == TypeInfo::Form::Event) {
      ReadEvent(state, type, frame);
    } else {
      // The value is read before the object is looked up, since reading may run a script that
      // changes what the object's address is good for.
      ReadValue(state, 2, type, frame.Place(type));
      frame.Keep();
    }
  } catch (const Error& error) {
    throw Error(fmt::format("{}: {}", field.name, error.what()));
  }
  const auto findObject = [&] {
    return field.isStatic ? nullptr : ReceiverAt(state, 1, *field.owner, Access::Write);
  };
  // Comes before the setter or the assignment, while the field still has its old value.
  if (field.isStatic) StaticUndo::NoteField(field);
  void* object = findObject();
  const FieldLock lock(field, object);
  if (field.setter != nullptr) return field.setter(object, frame.Slots(), nullptr), 0;
  if (View::Shows(type) != nullptr) {
    // In a.items = a.items the value is a view of the very field that is set. Nothing has to
    // change, and going on would end that view before the assignment.
    if (IsViewOf(state, 2, type, field.address(object))) return 0;
    EndViewsInField(state, 1, field);
    object = findObject();  // the collector may have run scripts
  }
  type.Assign(field.address(object), frame[0]);
  return 0;
}

template <bool Adds>
int Listen(lua_State* state) {
  const auto& field = Upvalue<const FieldInfo>(state);
  const TypeInfo& type = *field.type->item;
  CallFrame frame;
  ReadValue(state, 2, type, frame.Place(type));
  frame.Keep();
  // Found after the listener has been read, for the same reason as in Set.
  void* event =
      field.address(field.isStatic ? nullptr : ReceiverAt(state, 1, *field.owner, Access::Write));
  if constexpr (Adds)
    field.type->event->add(event, frame[0]);
  else
    field.type->event->remove(event, frame[0]);
  return 0;
}

int CallCallback(lua_State* state, PlainResult& plain) {
  // The finalizer set in PushValueBox leaves an empty Value behind, in which As finds no delegate.
  const auto* held = Upvalue<const Value>(state).As<std::shared_ptr<const AnyDelegate>>();
  if (held == nullptr) throw NullReference("call of a callback that has ended");  // by a finalizer
  const AnyDelegate& callback = **held;
  const CallbackInfo& info = *callback.Type()->callback;
  // A callback has no receiver on the stack, so its arguments start at 1. It has no defaults
  // either, and errors call it "callback".
  return CallNative(state, {"callback", *info.type, info.invoke, {}},
                    const_cast<void*>(callback.Get()), 1, plain);
}

int Construct(lua_State* state) {
  const auto& type = Upvalue<const Class>(state);
  if (type.IsA(ClassOf<Component>())) {
    throw Error(type.GetFullName() + " is a component: a scene object makes it");
  }
  Value made;
  if (type.IsObject())
    made = Ref<Object>(type.CreateObject());
  else
    made = type.CreateShared();
  return Protect(state, 0, [&](lua_State* inner) {
    PushValue(inner, made);
    return 1;
  });
}

// Work and Admit are template arguments, so each pair is a C function of its own and the closure
// needs only one upvalue. That is a bare pointer, so what it points to must outlive the closure.
template <auto Work, auto Admit = &AdmitNobody>
void PushFunction(lua_State* state, const void* upvalue) {
  lua_pushlightuserdata(state, const_cast<void*>(upvalue));
  lua_pushcclosure(state, &Enter<Work, Admit>, 1);
}

}  // namespace

int PushErrorText(lua_State* state, const char* text) noexcept {
  try {
    Protect(state, 0, [&](lua_State* inner) {
      lua_pushstring(inner, text);
      return 1;
    });
  } catch (const LuaError&) {
    lua_pushnil(state);  // no memory for it
  }
  // One value is on the stack either way, the text or nil. A negative number can't be taken for a
  // count of results.
  return -1;
}

void PushMethods(lua_State* state, std::span<const MethodInfo* const> methods) {
  // There must be at least one method, as CallBest reads the first one for its error text. A
  // single method needs no choice, so its closure points straight to it.
  if (methods.size() == 1) {
    return TakesNumbers(*methods[0]->type)
               ? PushFunction<&CallWithNumbers, &AdmitByMethod>(state, methods[0])
               : PushFunction<&CallOne, &AdmitByMethod>(state, methods[0]);
  }
  // The list is the runtime's, which needs no end for it: it holds pointers only.
  auto* list = static_cast<const MethodInfo**>(
      lua_newuserdata(state, methods.size_bytes() + sizeof(const MethodInfo*)));
  *std::copy(methods.begin(), methods.end(), list) = nullptr;
  // The list becomes the upvalue and so lives as long as the closure. The null behind its last
  // pointer is where CallBest stops: three methods take four pointers.
  lua_pushcclosure(state, &Enter<&CallBest, &AdmitByMethods>, 1);
}

void PushConstructors(lua_State* state, const Class& type,
                      std::span<const MethodInfo* const> constructors) {
  if (constructors.empty())
    PushFunction<&Construct, &AdmitByClass>(state, &type);
  else
    PushMethods(state, constructors);
}

void PushGetter(lua_State* state, const FieldInfo& field) {
  PushFunction<&Get, &AdmitByField>(state, &field);
}
void PushSetter(lua_State* state, const FieldInfo& field) {
  PushFunction<&Set, &AdmitByField>(state, &field);
}
void PushAdder(lua_State* state, const FieldInfo& event) {
  PushFunction<&Listen<true>>(state, &event);
}
void PushRemover(lua_State* state, const FieldInfo& event) {
  PushFunction<&Listen<false>>(state, &event);
}

void PushItemGetter(lua_State* state, const MethodInfo& getter) {
  PushFunction<&CallItemGetter, &AdmitByMethod>(state, &getter);
}

void PushCallbackFunction(lua_State* state, const Value& callback) {
  const void* address = callback.As<std::shared_ptr<const AnyDelegate>>()->get();
  lua_rawgeti(state, LUA_REGISTRYINDEX, LuaCore::Current().GetClassFunctions().callbacks);
  const int known = lua_gettop(state);
  if (!PushKnownValue(state, known, address)) {
    // The box is the closure's first upvalue, on which both KeepKnownValue and CallbackAt rely.
    PushValueBox(state) = callback;
    lua_pushcclosure(state, &Enter<&CallCallback>, 1);
    KeepKnownValue(state, known, address);
  }
  lua_remove(state, known);
}

const Value* CallbackAt(lua_State* state, int index) noexcept {
  // The C function behind the closure identifies it. Script functions and values that aren't
  // functions give null here, which never matches.
  if (lua_tocfunction(state, index) != &Enter<&CallCallback>) return nullptr;
  lua_getupvalue(state, index, 1);
  // Points into memory that the runtime owns, so it is good only while the function is reachable.
  const auto* callback = static_cast<const Value*>(lua_touserdata(state, -1));
  lua_pop(state, 1);
  return callback;
}

Value& PushValueBox(lua_State* state) {
  auto* value = new (lua_newuserdata(state, sizeof(Value))) Value();
  // Either way the metatable is on the stack afterwards; only the first call for a state has to
  // fill it. The box has its finalizer before the caller puts a value in, so the value is released
  // even if a later step raises.
  if (luaL_newmetatable(state, "scenix.Value") != 0) {
    lua_pushcfunction(state, [](lua_State* inner) {
      // Leaves an empty Value in the box, so a second call finds nothing more to release.
      Value ended = std::exchange(*static_cast<Value*>(lua_touserdata(inner, 1)), {});
      LuaCore& core = LuaCore::Current();
      // On the main thread the value ends with this function. Elsewhere it is handed to the core,
      // so that it doesn't end here.
      if (!core.IsOnMainThread()) core.Release(std::make_shared<Value>(std::move(ended)));
      return 0;
    });
    lua_setfield(state, -2, "__gc");
  }
  lua_setmetatable(state, -2);
  return *value;
}

}  // namespace scenix
