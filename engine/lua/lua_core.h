#pragma once

#include <atomic>
#include <cstdint>
#include <lua.hpp>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <unordered_map>
#include <utility>
#include <vector>

#include "engine/lua/c_value.h"
#include "engine/lua/collector.h"
#include "engine/lua/hotfix.h"
#include "engine/lua/lua_class.h"
#include "engine/lua/runtime_pace.h"
#include "engine/lua/script_lock.h"
#include "engine/object/script_value.h"
#include "engine/object/type_info.h"
#include "engine/object/value.h"

namespace scenix {

class LuaEnv;
class LuaCore;

// Lua raises errors by jumping out of the functions that it called, past the end of their C++
// objects. So this folder keeps to a rule: whatever may raise, which is every call of the C
// interface that makes a value, runs inside Protect or in a lua_CFunction, and the functions
// between there and the call own nothing. Reading values, and pushing numbers, never raises.
//
// The same calls may collect garbage, which runs scripts. Inside of Protect they don't, up to a
// call of LetCollect. That belongs before a script is called there, which may run for long.

// A script value that C++ holds, one for each value. Calls it when it is a function.
class LuaHeld final : public ScriptValue {
 public:
  LuaHeld(std::shared_ptr<LuaCore> core, int reference) noexcept
      : core_(std::move(core)), reference_(reference) {}
  ~LuaHeld() override;

  // The one that a Value holds; null when it holds none.
  static std::shared_ptr<LuaHeld> In(const Value& value) noexcept;

  bool HasEnded() const noexcept override;
  std::optional<Value> Open() const override;
  std::optional<std::string> GetText() const override;
  void Call(const FunctionType& type, void* const* slots, void* result) const override;
  double CallWithNumber(double argument, int inputs, int results) const override;
  int CountParameters() const override;

  // Makes it an ended one for those who keep it as a listener. It can still be called, and what the
  // script gives from now on is another one.
  void Retire() noexcept { isRetired_ = true; }
  bool IsRetired() const noexcept { return isRetired_; }

  LuaCore& Core() const noexcept { return *core_; }
  int Reference() const noexcept { return reference_; }

 private:
  std::shared_ptr<LuaCore> core_;
  int reference_;
  std::atomic<bool> isRetired_ = false;
};

// What an environment shares with the values that C++ holds from it. It outlives the environment.
//
// The main stack is that of the thread that made it. Every other thread borrows a stack for as long
// as it is inside, so that calls which give up the lock half way (ScriptLock::Pause) may end in any
// order.
class LuaCore : public std::enable_shared_from_this<LuaCore> {
 public:
  explicit LuaCore(LuaEnv& environment);
  // At the environment's end. When a script of its own ends it, the runtime goes on until that
  // script has returned. Scripts that other threads are in the middle of are waited for.
  void End();

  // The core of the script that is calling, for functions that scripts call.
  static LuaCore& Current() noexcept { return *current_; }
  static LuaCore* CurrentOrNull() noexcept { return current_; }

  LuaEnv* GetEnvironment() const noexcept { return environment_; }
  bool HasEnded() const noexcept { return hasEnded_.load(std::memory_order_acquire); }
  bool IsOnMainThread() const noexcept { return mainThread_ == ScriptLock::ThisThread(); }
  // Where calls go on: the coroutine that is calling C++, else this thread's stack.
  lua_State* GetState() const noexcept { return state_; }

  // The value at `index`; the same one as long as somebody holds it.
  std::shared_ptr<LuaHeld> Hold(lua_State* state, int index);
  // Any thread.
  void Drop(int reference) noexcept;
  // Of an object that the scripts no longer refer to; it ends at the next tick.
  void Release(std::shared_ptr<void> object) noexcept;
  void Tick();

  // Calls `run` with the `arguments` topmost values, which it takes off the stack, and leaves its
  // results there. Throws LuaError when it raises.
  int Protect(lua_State* state, int arguments, int (*run)(lua_State* state, void* work),
              void* work);
  // The function of C behind that, whose last argument is what to run.
  static int RunTask(lua_State* state);
  // Calls the function below the `arguments` topmost values. Throws LuaError.
  int Call(lua_State* state, int arguments, int results);

  // In Protect: the collector works again from here on. May raise.
  static void LetCollect(lua_State* state) { current_->collector_.Resume(state); }
  // When the C++ objects of a script's call are gone: collects what is due. May raise.
  static void CatchUp(lua_State* state) { current_->collector_.CatchUp(state); }

  const CValues& GetCValues() const noexcept { return cValues_; }
  Hotfixes& GetHotfixes() noexcept { return hotfixes_; }

  // References to what scripts know of C++: the weak table of engine objects by instance id, and
  // the metatable of a class's objects (see PushNewMetatable), 0 before its first use.
  int GetObjects() const noexcept { return objects_; }
  int FindMetatable(const Class& type) const noexcept;
  void PushMetatable(lua_State* state, const Class& type);  // may raise
  const ClassFunctions& GetClassFunctions() const noexcept { return classFunctions_; }

 private:
  friend class LuaHeld;
  friend class LuaEntry;
  friend class LuaCalling;

  struct Held {
    std::weak_ptr<LuaHeld> value;
    int holders = 0;  // made so far and not yet given back
  };
  struct Task {
    int (*run)(lua_State*, void*);
    void* work;
  };

  int Open(lua_State* state);  // may raise
  // The ways in and out of scripts when others are open, on other threads, or when the environment
  // has ended: then the ways in throw. They give the stack's top.
  int EnterAgain();
  int EnterAsGuest();  // takes the lock too
  void LeaveAgain();
  lua_State* BorrowStack();
  void Unlock();  // closes after the last script of an environment that has ended
  void Close();   // and unlock

  static thread_local LuaCore* current_;

  static constexpr int kBottom = 1;  // the main stack always holds the error handler

  const void* const mainThread_ = ScriptLock::ThisThread();
  lua_State* state_ = nullptr;  // of the thread that has the lock
  int entries_ = 0;             // ways into the scripts that are open, on all threads
  ScriptLock lock_{&state_};
  std::shared_ptr<LuaCore> alive_;  // while its last scripts run, which may drop all else
  Collector collector_;
  CValues cValues_;
  Hotfixes hotfixes_;
  RuntimePace pace_;
  ClassFunctions classFunctions_;
  LuaEnv* environment_;
  std::atomic<bool> hasEnded_ = false;
  lua_State* main_ = nullptr;
  lua_State* nursery_ = nullptr;  // where stacks are made, for the main one may be in use
  std::vector<lua_State*> spareStacks_;
  std::atomic<int> guests_ = 0;  // threads that have borrowed one

  int runner_ = 0;      // RunTask
  int handler_ = 0;     // the function that turns an error into its text and trace
  int references_ = 0;  // table: value to reference
  int objects_ = 0;     // weak table: instance id to engine object

  std::unordered_map<int, Held> held_;
  std::unordered_map<const Class*, int> metatables_;
  std::mutex droppedMutex_;
  std::vector<int> dropped_;
  std::vector<std::shared_ptr<void>> released_;
};

// Every way from C++ into an environment's scripts goes through one of these. Throws ScriptEnded
// when the environment has ended.
class LuaEntry {
 public:
  explicit LuaEntry(LuaCore& core) : core_(core) {
    if (core.IsOnMainThread()) [[likely]] {
      core.lock_.lock();
      isFirst_ = core.entries_++ == 0;
      if (!isFirst_) [[unlikely]]
        top_ = core.EnterAgain();
    } else {
      top_ = core.EnterAsGuest();
    }
    before_ = std::exchange(LuaCore::current_, &core);
  }
  [[gnu::always_inline]] ~LuaEntry() {
    if (!isEmpty_) lua_settop(core_.state_, top_);
    LuaCore::current_ = before_;
    if (--core_.entries_ == 0 && isFirst_) [[likely]]
      core_.lock_.unlock();
    else
      core_.LeaveAgain();
  }
  LuaEntry(const LuaEntry&) = delete;
  LuaEntry& operator=(const LuaEntry&) = delete;

  lua_State* State() const noexcept { return core_.state_; }
  // Where the error handler lies on the stack, for lua_pcall. Pushes it unless it is there for
  // good.
  int PushHandler() const noexcept {
    if (isFirst_) [[likely]]
      return LuaCore::kBottom;
    lua_rawgeti(core_.state_, LUA_REGISTRYINDEX, core_.handler_);
    return lua_gettop(core_.state_);
  }
  // Everything above is taken off at the end.
  int Top() const noexcept { return top_; }
  // Says that nothing but the handler is above.
  void SetEmpty() noexcept { isEmpty_ = isFirst_; }

 private:
  LuaCore& core_;
  LuaCore* before_;
  int top_ = LuaCore::kBottom;
  bool isFirst_ = false;  // on the main stack, which is empty
  bool isEmpty_ = false;
};

// For a function of ours that a script called: while it lives, calls back go to that script's
// coroutine.
class LuaCalling {
 public:
  explicit LuaCalling(lua_State* state) noexcept
      : core_(LuaCore::Current()), before_(std::exchange(core_.state_, state)) {}
  ~LuaCalling() { core_.state_ = before_; }
  LuaCalling(const LuaCalling&) = delete;
  LuaCalling& operator=(const LuaCalling&) = delete;

  LuaCore& Core() const noexcept { return core_; }

 private:
  LuaCore& core_;
  lua_State* before_;
};

// Protect with any function object: Protect(state, 1, [&](lua_State* state) { ...; return 1; }).
template <class F>
int Protect(lua_State* state, int arguments, const F& work) {
  return LuaCore::Current().Protect(
      state, arguments,
      [](lua_State* inner, void* object) { return (*static_cast<const F*>(object))(inner); },
      const_cast<void*>(static_cast<const void*>(&work)));
}

}  // namespace scenix
