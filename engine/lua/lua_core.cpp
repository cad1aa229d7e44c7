/*
 * Owns one Lua runtime and leads C++ into it and out again. An entry takes the lock and picks a
 * stack, the main one for the main thread and a borrowed one for others; calls then run under a
 * handler that turns an error into text and traceback, which ThrowError throws as a LuaError.
 * Values that C++ holds sit in the registry and are shared through Hold; letting go of them only
 * queues them, and Tick frees them under the lock. Once End has run, entries are refused and the
 * last to leave closes the runtime.
 */
#include "engine/lua/lua_core.h"

#include <algorithm>
#include <lua.hpp>
#include <string>

#include "engine/base/dense_memory.h"
#include "engine/base/error.h"
#include "engine/base/limits.h"
#include "engine/lua/finalizers.h"
#include "engine/lua/lent_memory.h"
#include "engine/lua/lua_class.h"
#include "engine/lua/lua_env.h"
#include "engine/lua/lua_value.h"
#include "engine/lua/pinned_slots.h"
#include "engine/lua/protobuf.h"
#include "engine/lua/stack_guard.h"
#include "engine/lua/static_undo.h"

namespace scenix {

thread_local LuaCore* LuaCore::current_ = nullptr;

namespace {

// Makes the error at index 1 a table of its text and the traceback.
int DescribeError(lua_State* state) {
  lua_createtable(state, 2, 0);
  // Text is taken as it is; another value is asked for __tostring and stands for itself without
  // one. What is still no text by then is described by its type, as in "an error that is a table".
  if (lua_type(state, 1) == LUA_TSTRING || luaL_callmeta(state, 1, "__tostring") == 0) {
    lua_pushvalue(state, 1);
  }
  if (lua_type(state, -1) != LUA_TSTRING) {
    lua_pushfstring(state, "an error that is a %s", luaL_typename(state, 1));
  }
  lua_rawseti(state, 2, 1);
  lua_settop(state, 2);
  luaL_traceback(state, state, nullptr, 1);
  lua_rawseti(state, 2, 2);
  return 1;
}

std::string ItemText(lua_State* state, int table, int index) {
  lua_rawgeti(state, table, index);
  size_t length = 0;
  const char* text = lua_tolstring(state, -1, &length);
  std::string copy(text == nullptr ? "" : text, length);
  lua_pop(state, 1);
  return copy;
}

[[noreturn]] void ThrowError(lua_State* state) {
  const int top = lua_gettop(state);
  if (lua_istable(state, top)) throw LuaError(ItemText(state, top, 1), ItemText(state, top, 2));
  // The runtime itself was at its end: no memory, no stack, or an error within the description.
  const char* text = lua_tostring(state, top);
  throw LuaError(text == nullptr ? "unknown script error" : text);
}

// The C++ result counts first, then each parameter that is not purely input: a bool result with
// two outputs makes 3.
int CountResults(const FunctionType& type) noexcept {
  int count = type.result == nullptr ? 0 : 1;
  if (!type.hasOutputs) return count;
  for (const Parameter& parameter : type.parameters) count += parameter.way != Parameter::Way::In;
  return count;
}

}  // namespace

LuaCore::LuaCore(LuaEnv& environment) : environment_(&environment) {
  main_ = state_ = luaL_newstate();
  if (main_ == nullptr) throw Error("no memory for a script environment");
  LuaCore* before = std::exchange(current_, this);
  const int status = lua_cpcall(
      main_, [](lua_State* state) { return Current().Open(state); }, nullptr);
  current_ = before;
  if (status != 0) {
    const std::string error = lua_tostring(main_, -1);
    lua_close(main_);
    throw LuaError("no script environment: " + error);
  }
  lua_rawgeti(main_, LUA_REGISTRYINDEX, handler_);
}

// Runs within lua_cpcall and may raise. CValues leaves its types on the stack; the steps after it
// may leave more, so the stack is cut back to types before OpenClasses, which expects them there.
int LuaCore::Open(lua_State* state) {
  collector_.Open(state);
  lua_pushcfunction(state, &DescribeError);
  handler_ = luaL_ref(state, LUA_REGISTRYINDEX);
  lua_pushcfunction(state, &RunTask);
  runner_ = luaL_ref(state, LUA_REGISTRYINDEX);
  nursery_ = lua_newthread(state);
  luaL_ref(state, LUA_REGISTRYINDEX);
  lua_newtable(state);
  references_ = luaL_ref(state, LUA_REGISTRYINDEX);
  lua_newtable(state);
  lua_createtable(state, 0, 1);
  lua_pushstring(state, "v");
  lua_setfield(state, -2, "__mode");
  lua_setmetatable(state, -2);
  objects_ = luaL_ref(state, LUA_REGISTRYINDEX);
  luaL_openlibs(state);
  cValues_.Open(state);
  const int types = lua_gettop(state);
  OpenProtobuf(state);
  CheckTableLayout(state);
  Hotfixes::Open(state);
  LuaEnv::OpenModules(state);
  GuardFinalizers(state);
  GuardStack(state);
  pace_.Open(state);
  lua_settop(state, types);
  classFunctions_ = OpenClasses(state);
  return 0;
}

int LuaCore::FindMetatable(const Class& type) const noexcept {
  const auto found = metatables_.find(&type);
  return found == metatables_.end() ? 0 : found->second;
}

void LuaCore::PushMetatable(lua_State* state, const Class& type) {
  if (const int known = FindMetatable(type)) return lua_rawgeti(state, LUA_REGISTRYINDEX, known);
  PushNewMetatable(state, type);
  lua_pushvalue(state, -1);
  const int reference = luaL_ref(state, LUA_REGISTRYINDEX);
  // Lua frames lie below this call, so a C++ exception must not pass through them: lack of memory
  // here ends the process.
  [&]() noexcept { metatables_.emplace(&type, reference); }();
}

// Without an environment, new entries fail in EnterAgain. alive_ keeps the core in being until
// Close has finished, even if that happens on a later leave. The main thread gives up the lock
// while it waits for guests, since they need it to get out.
void LuaCore::End() {
  lock_.lock();
  environment_ = nullptr;
  hasEnded_ = true;
  alive_ = shared_from_this();
  ++entries_;  // for good: nobody else is the first
  if (guests_ > 0 && IsOnMainThread()) {
    ++entries_;  // or the last of them would end what belongs to this thread
    {
      const ScriptLock::Pause pause;
      while (const int guests = guests_.load()) guests_.wait(guests);
    }
    --entries_;
  }
  Unlock();
}

void LuaCore::Close() {
  // Declared first, so the core can be destroyed only after its lock has been released at the end.
  // Hotfixes and lent memory are dealt with while the runtime still exists; finalizers run within
  // lua_close, so current_ is set around it, and released_ is emptied after it.
  const std::shared_ptr<LuaCore> alive = std::move(alive_);
  hotfixes_.Clear();
  LentMemory::TakeBack(main_);
  LuaCore* before = std::exchange(current_, this);
  lua_close(main_);
  current_ = before;
  released_.clear();
  lock_.unlock();
}

namespace {

// Takes a value and its reference, or nil, off the stack. Not-a-number is no key of a table: each
// time that it is held is one of its own.
void SetReference(lua_State* state, int references) {
  if (lua_rawequal(state, -2, -2) != 0)
    lua_rawset(state, references);
  else
    lua_pop(state, 2);
}

}  // namespace

// Equal values share one registry reference, and one LuaHeld while that lives. If the last LuaHeld
// is gone but its drop still waits for Tick, a new one is made on the same reference and holders
// becomes 2; Tick then lowers it to 1 and the value stays.
std::shared_ptr<LuaHeld> LuaCore::Hold(lua_State* state, int index) {
  lua_pushvalue(state, index);
  lua_rawgeti(state, LUA_REGISTRYINDEX, references_);
  lua_pushvalue(state, -2);
  lua_rawget(state, -2);
  auto reference = static_cast<int>(lua_tointeger(state, -1));
  lua_pop(state, 2);
  if (reference == 0) {
    scenix::Protect(state, 1, [&](lua_State* inner) {
      lua_rawgeti(inner, LUA_REGISTRYINDEX, references_);
      lua_pushvalue(inner, 1);
      lua_pushvalue(inner, 1);
      reference = luaL_ref(inner, LUA_REGISTRYINDEX);
      lua_pushinteger(inner, reference);
      SetReference(inner, 2);
      return 0;
    });
  } else {
    lua_pop(state, 1);
  }
  Held& held = held_[reference];
  std::shared_ptr<LuaHeld> value = held.value.lock();
  if (value == nullptr || value->IsRetired()) {
    value = MakeDense<LuaHeld>(shared_from_this(), reference);
    held.value = value;
    ++held.holders;
    if (lua_isfunction(state, index)) StaticUndo::NoteFunction(value);
  }
  return value;
}

// Called from ~LuaHeld on whatever thread lets go last, so it touches neither Lua nor held_ and
// needs only its own mutex.
void LuaCore::Drop(int reference) noexcept {
  std::lock_guard lock(droppedMutex_);
  dropped_.push_back(reference);
}

void LuaCore::Release(std::shared_ptr<void> object) noexcept {
  released_.push_back(std::move(object));
}

void LuaCore::Tick() {
  std::vector<std::shared_ptr<void>> released;  // end last, when scripts can be entered again
  const LuaEntry entry(*this);
  released.swap(released_);
  std::vector<int> dropped;
  {
    std::lock_guard lock(droppedMutex_);
    dropped.swap(dropped_);
  }
  for (int reference : dropped) {
    const auto held = held_.find(reference);
    if (--held->second.holders > 0) continue;
    held_.erase(held);
    scenix::Protect(entry.State(), 0, [&](lua_State* inner) {
      lua_rawgeti(inner, LUA_REGISTRYINDEX, references_);
      // The way from value to reference goes first, while the registry can still give the value.
      // After luaL_unref the number may be given to another value, and a stale entry would then
      // lead to that one.
      lua_rawgeti(inner, LUA_REGISTRYINDEX, reference);
      lua_pushnil(inner);
      SetReference(inner, 1);
      luaL_unref(inner, LUA_REGISTRYINDEX, reference);
      return 0;
    });
  }
  scenix::Protect(entry.State(), 0, [&](lua_State* inner) {
    LetCollect(inner);
    pace_.Step(inner);
    return 0;
  });
}

int LuaCore::RunTask(lua_State* state) {
  const Task task = *static_cast<const Task*>(lua_touserdata(state, -1));
  lua_settop(state, -2);
  return task.run(state, task.work);
}

// Puts the runner below the arguments and the task above them; RunTask takes the task off again,
// so run sees just its arguments. The task lies in this frame, which outlasts the call.
int LuaCore::Protect(lua_State* state, int arguments, int (*run)(lua_State*, void*), void* work) {
  lua_rawgeti(state, LUA_REGISTRYINDEX, runner_);
  lua_insert(state, -1 - arguments);
  Task task{run, work};
  lua_pushlightuserdata(state, &task);
  const Collector::Rest rest(collector_);
  return Call(state, arguments + 1, LUA_MULTRET);
}

// With 2 arguments and a top of 5 the function is at 3, where the handler is slipped in below it.
// When that is removed, the results start at 3 again, so a top of 4 means 4 - 3 + 1 = 2 results.
int LuaCore::Call(lua_State* state, int arguments, int results) {
  const int function = lua_gettop(state) - arguments;
  lua_rawgeti(state, LUA_REGISTRYINDEX, handler_);
  lua_insert(state, function);
  const int status = lua_pcall(state, arguments, results, function);
  lua_remove(state, function);
  if (status != 0) ThrowError(state);
  return lua_gettop(state) - function + 1;
}

// Expects the lock to be held and the entry to be counted, and undoes both before it throws. Just
// the outermost entry chooses a stack; nested ones go on with the same.
int LuaCore::EnterAgain() {
  try {
    if (environment_ == nullptr) throw ScriptEnded("the script environment has ended");
    RequireStackRoom("calls between scripts and the client");
    if (lock_.GetDepth() == 1) state_ = IsOnMainThread() ? main_ : BorrowStack();
  } catch (...) {
    --entries_;
    lock_.unlock();
    throw;
  }
  return lua_gettop(state_);
}

int LuaCore::EnterAsGuest() {
  // The main thread may hold this lock and be waiting for the one that this thread has.
  if (current_ != nullptr && current_ != this) {
    throw Error("only the main thread goes from one script environment into another");
  }
  lock_.lock();
  ++entries_;
  return EnterAgain();
}

lua_State* LuaCore::BorrowStack() {
  lua_State* stack = nullptr;
  if (spareStacks_.empty()) {
    const auto make = [](lua_State* nursery) {
      // The new thread is anchored in the registry before the caller hears of it, so the collector
      // cannot take it, and a null stack afterwards means that this failed.
      lua_State* made = lua_newthread(nursery);
      luaL_ref(nursery, LUA_REGISTRYINDEX);
      *static_cast<lua_State**>(lua_touserdata(nursery, 1)) = made;
      return 0;
    };
    const Collector::Rest rest(collector_);
    if (lua_cpcall(nursery_, make, &stack) != 0) lua_pop(nursery_, 1);
    if (stack == nullptr) throw Error("no memory for a thread's script stack");
  } else {
    stack = spareStacks_.back();
    spareStacks_.pop_back();
  }
  ++guests_;
  return stack;
}

void LuaCore::LeaveAgain() {
  if (!IsOnMainThread() && lock_.GetDepth() == 1) {
    spareStacks_.push_back(std::exchange(state_, main_));
    --guests_;
    guests_.notify_all();
  }
  Unlock();
}

void LuaCore::Unlock() {
  if (entries_ == 1 && environment_ == nullptr) return Close();
  lock_.unlock();
}

LuaHeld::~LuaHeld() {
  core_->Drop(reference_);
}

bool LuaHeld::HasEnded() const noexcept {
  return isRetired_ || core_->HasEnded();
}

double LuaHeld::CallWithNumber(double argument, int inputs, int results) const {
  LuaEntry entry(*core_);
  lua_State* state = entry.State();
  const int handler = entry.PushHandler();
  lua_rawgeti(state, LUA_REGISTRYINDEX, reference_);
  if (inputs != 0) lua_pushnumber(state, argument);
  if (lua_pcall(state, inputs, results, handler) != 0) [[unlikely]]
    ThrowError(state);
  if (results == 0) {
    entry.SetEmpty();
    return 0;
  }
  double result = lua_tonumber(state, -1);
  // lua_tonumber gives 0 for what is no number, so the type is looked at only then, and
  // ReadResults deals with the rest.
  if (result == 0 && lua_type(state, -1) != LUA_TNUMBER) [[unlikely]]
    ReadResults(state, -1, {&TypeOf<double>(), {}, 0, false}, nullptr, &result);
  return result;
}

// Tries the quick way first, pushing arguments without protection. If one of them is a text or
// PushAtOnce refuses one, the stack is cut back to the handler and all are pushed again within a
// protected call, where raising is allowed.
void LuaHeld::Call(const FunctionType& type, void* const* slots, void* result) const {
  const LuaEntry entry(*core_);
  lua_State* state = entry.State();
  const int handler = entry.PushHandler();
  const int results = CountResults(type);
  // Making a text may raise, so it is never pushed at once.
  bool isPushed = std::ranges::none_of(type.parameters, [](const Parameter& parameter) {
    return parameter.type->form >= TypeInfo::Form::Text &&
           parameter.type->form <= TypeInfo::Form::Bytes;
  });
  if (isPushed) lua_rawgeti(state, LUA_REGISTRYINDEX, reference_);
  for (size_t i = 0; i < type.parameters.size() && isPushed; ++i) {
    if (type.parameters[i].way != Parameter::Way::Out) {
      isPushed = PushAtOnce(state, *type.parameters[i].type, slots[i]);
    }
  }
  if (isPushed) {
    if (lua_pcall(state, static_cast<int>(type.inputs), results, handler) != 0) ThrowError(state);
  } else {
    auto pushAndCall = [&](lua_State* inner) {
      lua_rawgeti(inner, LUA_REGISTRYINDEX, reference_);
      for (size_t i = 0; i < type.parameters.size(); ++i) {
        if (type.parameters[i].way != Parameter::Way::Out) {
          PushValue(inner, *type.parameters[i].type, slots[i]);
        }
      }
      LuaCore::LetCollect(inner);
      lua_call(inner, static_cast<int>(type.inputs), results);
      return results;
    };
    LuaCore::Task task{[](lua_State* inner, void* work) {
                         return (*static_cast<decltype(pushAndCall)*>(work))(inner);
                       },
                       &pushAndCall};
    lua_settop(state, handler);
    lua_rawgeti(state, LUA_REGISTRYINDEX, core_->runner_);
    lua_pushlightuserdata(state, &task);
    const Collector::Rest rest(core_->collector_);
    if (lua_pcall(state, 1, results, handler) != 0) ThrowError(state);
  }
  if (results > 0) ReadResults(state, -results, type, slots, result);
}

}  // namespace scenix
