#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/bytes.h"
#include "engine/base/delegate.h"
#include "engine/base/error.h"
#include "engine/object/value.h"

struct lua_State;

namespace scenix {

// A script error that reached C++: its text, and the script traceback as Trace().
class LuaError : public Error {
 public:
  using Error::Error;
};

class LuaEnv;

// A script value held from C++. Copies share it; it is given back to the environment at its next
// tick after the last copy is gone, whatever thread that was on. Using one after its environment's
// end throws Error.
class LuaReference {
 public:
  explicit operator bool() const noexcept { return held_ != nullptr; }
  // The same script value gives equal references.
  friend bool operator==(const LuaReference& a, const LuaReference& b) noexcept {
    return a.held_ == b.held_;
  }
  void Push(lua_State* state) const;
  LuaEnv* GetEnvironment() const noexcept;

 protected:
  friend class LuaEnv;
  std::shared_ptr<struct LuaHeld> held_;
};

class LuaFunction : public LuaReference {
 public:
  // Calls with arguments and results of any registered type: f.Call<int>(1, "a"). Throws LuaError.
  template <class R = void, class... A>
  R Call(const A&... arguments) const;
  // As a typed callback. The same script function gives an equal Delegate each time.
  template <class Signature>
  Delegate<Signature> To() const;
};

class LuaTable : public LuaReference {
 public:
  // An absent field, or one of another type, is an empty optional.
  template <class T>
  std::optional<T> Get(std::string_view key) const;
  template <class T>
  std::optional<T> Get(int64_t index) const;
  template <class T>
  void Set(std::string_view key, const T& value) const;
  template <class T>
  void Set(int64_t index, const T& value) const;
  size_t Length() const;
};

// One script environment. Several can exist, each with one re-entrant lock (script_lock.h) that every
// entry takes; a worker that calls in waits for it. Registered classes are reached from scripts as
// CS.<full name>: CS.Druv.Base.Config.GetConfig("key").
class LuaEnv {
 public:
  using Loader = std::function<std::optional<Bytes>(std::string& module)>;

  LuaEnv();
  ~LuaEnv();
  LuaEnv(const LuaEnv&) = delete;
  LuaEnv& operator=(const LuaEnv&) = delete;

  // Runs source or byte code and gives what it returns. Throws LuaError.
  std::vector<Value> Run(std::string_view chunk, const std::string& chunkName = "chunk",
                         const LuaTable* environment = nullptr);

  LuaTable GetGlobals();
  LuaTable NewTable();

  // Asked for a module by require, in the order of adding, before the environment's own places.
  void AddLoader(Loader loader);

  // Gives back what C++ dropped. Once a frame, on the main thread.
  void Tick();
  int GetMemoryKilobytes();

  lua_State* GetState() noexcept { return state_; }

 private:
  lua_State* state_ = nullptr;
};

}  // namespace scenix
