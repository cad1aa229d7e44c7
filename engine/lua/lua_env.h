#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <memory>
#include <new>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>
#include <utility>
#include <vector>

#include "engine/base/bytes.h"
#include "engine/base/delegate.h"
#include "engine/base/error.h"
#include "engine/object/type_of.h"
#include "engine/object/value.h"

struct lua_State;

namespace scenix {

class LuaCore;
class LuaEnv;
class LuaFunction;
class LuaHeld;
class LuaReference;
class LuaTable;

namespace detail {

// What an argument is handed over as: text for literals.
template <class T>
using ScriptArgument =
    std::conditional_t<std::is_convertible_v<const T&, const char*>, std::string_view, T>;

// A T if `read` makes one.
template <class T, class F>
std::optional<T> Fitting(const F& read) {
  alignas(T) std::byte memory[sizeof(T)];
  if (!read(TypeOf<T>(), memory)) return std::nullopt;
  const Made<T> made{std::launder(reinterpret_cast<T*>(memory))};
  return std::move(*made.value);
}

// References cross as the values that they hold.
struct ReferenceCast {
  static void Push(lua_State* state, const LuaReference& value);
  // `kind` is a lua_type, or -1 for any. Throws Error for another one.
  static std::shared_ptr<LuaHeld> Read(lua_State* state, int index, int kind);
  static bool Fits(lua_State* state, int index, int kind);
  static Value ToValue(const LuaReference& value);
  static std::shared_ptr<LuaHeld> FromValue(const Value& value, int kind);
};
template <class T, int Kind>
struct ReferenceCastOf {
  static void Push(lua_State* state, const T& value) { ReferenceCast::Push(state, value); }
  static T Read(lua_State* state, int index) { return T(ReferenceCast::Read(state, index, Kind)); }
  static bool Fits(lua_State* state, int index) { return ReferenceCast::Fits(state, index, Kind); }
  static Value To(const T& value) { return ReferenceCast::ToValue(value); }
  static T From(const Value& value) { return T(ReferenceCast::FromValue(value, Kind)); }
};

}  // namespace detail

template <>
struct ScriptCast<LuaReference> : detail::ReferenceCastOf<LuaReference, -1> {};
template <>
struct ScriptCast<LuaTable> : detail::ReferenceCastOf<LuaTable, 5> {};
template <>
struct ScriptCast<LuaFunction> : detail::ReferenceCastOf<LuaFunction, 6> {};
template <>
struct ValueCast<LuaReference> : ScriptCast<LuaReference> {};
template <>
struct ValueCast<LuaTable> : ScriptCast<LuaTable> {};
template <>
struct ValueCast<LuaFunction> : ScriptCast<LuaFunction> {};

// Values on their way between C++ and scripts:
//
//   bool, numbers, text    themselves. As everywhere in scripts a number will do for text, and text
//                          that reads as a number for a number; only overloads tell them apart. A
//                          fraction given for a whole number is cut toward zero.
//   int64_t, uint64_t      a plain number when it holds the value exactly (up to 2^53), else
//                          LuaJIT's own int64_t or uint64_t; both are taken, and so is decimal
//                          text, exactly
//   Bytes                  a string
//   vectors, Color         values with fields x, y, z, w or r, g, b, a, made by
//                          CS.scenix.Vector3(1, 2, 3); a table {x = 1, y = 2, z = 3} or {1, 2, 3}
//                          will do
//   Ref<T>                 an object: the same one each time while scripts know it. After its end
//                          IsNull(object) tells so, and calls on it raise an error
//   std::shared_ptr<T>     an object: the same one each time while scripts know it. They keep it
//                          alive. For an interface that takes tables, a table; it comes back as
//                          itself
//   lists, maps, records   of a field: a view, see below. To and from a function they are copied:
//                          lists and maps as tables. A table of its fields will do for a record
//   Delegate               a function. The same script function makes equal delegates
//   const Class&           CS.<full name>
//   enumerations           numbers, named by CS.<full name>.<NAME>
//   Value                  by what it holds; lists and maps are shared. From scripts whole numbers
//                          up to 2^53 are Int64 and others Double. Tables, vectors and functions
//                          are held, and come back as they were given; see Value::ToData
//
// A table or function of another environment is used and called like one's own, but the table's
// type is "userdata". It is itself again when it comes home.
//
// A method whose last parameter is a list of Values also takes its items one by one: print(a, b,
// c). One table alone is the list when it is a plain one with the keys 1, 2, 3, and else the only
// item. A callback that returns nothing answers 0, false or none.
//
// nil is an absent object, an empty callback, text, list or map, and false. An absent object,
// an empty callback and an empty optional are nil.

// A view is the list, map or record in a field itself, to any depth, at a cost that doesn't grow
// with its size: style.scaleInfos[1].enable = false. It finds its field anew at each use, and
// raises an error once its owner has ended or its item is gone. That of a read-only field, or of a
// list or map that a property refers to, refuses writes. The view of an item stays with it when
// scripts move it; once they have replaced it or taken it out, its last value can still be put
// somewhere. Assigning to a field copies. Wherever a list, map or record is taken, a view is: a
// function that takes a shared one gets a copy, and what it changes in that is written back.
// Vectors and colours are values like numbers, and have no views.
//
// Views of lists and maps and shared ones are alike. They have [], #, pairs, ipairs, next, unpack,
// table.insert, table.remove, table.concat and table.sort, and
//
//   lists   Count, Add, Insert, Remove, RemoveAt, Contains, IndexOf (-1: none), Clear. Places are
//           from 1; nil in the last one takes it out
//   maps    Count, Add, Remove, ContainsKey, TryGetValue, Clear; an entry of that name comes first.
//           nil takes an entry out. Keys may be objects and classes
//   sets    as maps whose items are true, with Add(key) and Contains; a list of keys will do for
//   one

// A script error that reached C++: its text, and the script traceback as Trace().
class LuaError : public Error {
 public:
  using Error::Error;
};

// A call into an environment that has ended.
class ScriptEnded : public Error {
 public:
  using Error::Error;
};

// Any script value held from C++. Copies share it; it is given back to the environment at its next
// tick after the last copy is gone, whatever thread that was on. Using one after its environment's
// end throws ScriptEnded.
class LuaReference {
 public:
  LuaReference() noexcept = default;
  explicit LuaReference(std::shared_ptr<LuaHeld> held) noexcept : held_(std::move(held)) {}

  explicit operator bool() const noexcept { return held_ != nullptr; }
  // The same script value gives equal references.
  friend bool operator==(const LuaReference& a, const LuaReference& b) noexcept {
    return a.held_ == b.held_;
  }
  // The value as a T; empty when it is something else.
  template <class T>
  std::optional<T> As() const {
    return detail::Fitting<T>(
        [&](const TypeInfo& type, void* memory) { return Read(type, memory); });
  }

  // Null after the environment's end.
  LuaEnv* GetEnvironment() const noexcept;
  const std::shared_ptr<LuaHeld>& GetHeld() const noexcept { return held_; }

 protected:
  // Makes the value in `memory` when it fits the type.
  bool Read(const TypeInfo& type, void* memory) const;
  void Call(const FunctionType& type, void* const* slots, void* result) const;

  std::shared_ptr<LuaHeld> held_;
};

class LuaFunction : public LuaReference {
 public:
  using LuaReference::LuaReference;

  // Calls with arguments and a result of any registered type: f.Call<int>(1, "a"). Throws LuaError
  // for what the script raises, Error when the result doesn't fit.
  template <class R = void, class... A>
  R Call(const A&... arguments) const {
    return CallWith<R>(static_cast<const detail::ScriptArgument<A>&>(arguments)...);
  }
  // The same with values known only at run time. Gives all results.
  ValueList CallAll(std::span<const Value> arguments) const;

  // As a typed callback. The same script function gives an equal Delegate each time.
  template <class Signature>
  Delegate<Signature> To() const {
    if (!*this) return {};
    return detail::CallbackFor<Delegate<Signature>>::FromScript(AsScriptFunction());
  }

 private:
  template <class R, class... A>
  R CallWith(const A&... arguments) const {
    void* slots[] = {detail::Slot(arguments)..., nullptr};
    const FunctionType& type = detail::FunctionTypeFor<R(const A&...)>::value;
    if constexpr (std::is_void_v<R>) {
      LuaReference::Call(type, slots, nullptr);
    } else {
      static_assert(!std::is_reference_v<R> && !std::is_same_v<R, std::string_view>,
                    "the result must outlive the call");
      alignas(R) std::byte memory[sizeof(R)];
      LuaReference::Call(type, slots, memory);
      const detail::Made<R> made{std::launder(reinterpret_cast<R*>(memory))};
      return std::move(*made.value);
    }
  }
  std::shared_ptr<ScriptFunction> AsScriptFunction() const;
};

class LuaTable : public LuaReference {
 public:
  using LuaReference::LuaReference;

  // An absent field, or one of another type, is an empty optional.
  template <class T>
  std::optional<T> Get(std::string_view key) const {
    return GetAt<T>(Value(key));
  }
  template <class T>
  std::optional<T> Get(int64_t index) const {
    return GetAt<T>(Value(index));
  }
  // Through tables inside of tables: "ui.main.Open".
  template <class T>
  std::optional<T> GetByPath(std::string_view path) const {
    return detail::Fitting<T>(
        [&](const TypeInfo& type, void* memory) { return ReadPath(path, type, memory); });
  }

  // Value() takes a field out.
  template <class T>
  void Set(std::string_view key, const T& value) const {
    SetAt(Value(key), value);
  }
  template <class T>
  void Set(int64_t index, const T& value) const {
    SetAt(Value(index), value);
  }
  void SetMetatable(const LuaTable& metatable) const;
  size_t Length() const;

 private:
  template <class T>
  std::optional<T> GetAt(const Value& key) const {
    return detail::Fitting<T>(
        [&](const TypeInfo& type, void* memory) { return ReadField(key, type, memory); });
  }
  template <class T>
  void SetAt(const Value& key, const T& value) const {
    const detail::ScriptArgument<T>& argument = value;
    WriteField(key, TypeOf<detail::ScriptArgument<T>>(), &argument);
  }
  bool ReadField(const Value& key, const TypeInfo& type, void* memory) const;
  bool ReadPath(std::string_view path, const TypeInfo& type, void* memory) const;
  void WriteField(const Value& key, const TypeInfo& type, const void* value) const;
};

// One script environment. Several can exist, each with one re-entrant lock (script_lock.h) that
// every entry takes; a worker that calls in waits for it, and has a Lua stack of its own. The main
// thread, which makes the environment, enters at next to no cost. On the others a script may
// compute and use what is registered with AnyThread; all else of the client is an error there.
//
// Registered classes are reached from scripts as CS.<full name>:
//
//   local value = CS.Druv.Base.Config.GetConfig("key")
//   local pool = CS.Druv.Base.Pool(8)              -- constructors
//   pool.size = 9                                  -- fields and properties
//   local found, count = pool:TryCount("a")        -- out parameters are further results
//   pool.OnEmpty:Add(listener)                     -- events: Add and Remove
//   pool.OnEmpty = listener                        -- the only one now; nil: none
//   list["name"], entity == other, button:IsNull() -- indexers, equalities and extensions
//   object:GetComponent(CS.Druv.Base.Pool)         -- classes as values
class LuaEnv {
 public:
  // Asked for a module that scripts require: gives its source or byte code, or nothing. May change
  // the name, which error texts show.
  using Loader = std::function<std::optional<Bytes>(std::string& module)>;
  // A module's source or byte code where it lies; `owner` keeps it there.
  struct Chunk {
    std::string_view content;
    std::shared_ptr<const void> owner;
  };
  using Source = std::function<std::optional<Chunk>(const std::string& module)>;

  LuaEnv();
  // A script may end the environment that it runs in; it then runs to its end, but calls from C++
  // into its functions fail.
  ~LuaEnv();
  LuaEnv(const LuaEnv&) = delete;
  LuaEnv& operator=(const LuaEnv&) = delete;

  // Runs source or byte code and gives what it returns. Throws LuaError.
  ValueList Run(std::string_view chunk, const std::string& chunkName = "chunk",
                const LuaTable* environment = nullptr);
  // The chunk as a function, to call it for a typed result or several times.
  LuaFunction Load(std::string_view chunk, const std::string& chunkName = "chunk",
                   const LuaTable* environment = nullptr);
  // require(module), without making the name program text.
  void Require(std::string_view module);

  LuaTable GetGlobals();
  LuaTable NewTable();

  // Loaders are asked in the order of adding, then the sources in theirs.
  void AddLoader(Loader loader);
  void AddSource(Source source);

  // Gives back what C++ and scripts hold of each other no longer. Once a frame, on the main thread.
  void Tick();
  int GetMemoryKilobytes();

  // For functions of the C interface. The calling coroutine's when a script is calling.
  lua_State* GetState() const noexcept;

 private:
  friend class LuaCore;
  static void OpenModules(lua_State* state);
  static int FindModule(lua_State* state);

  std::shared_ptr<LuaCore> core_;
  std::vector<Loader> loaders_;
  std::vector<Source> sources_;
};

}  // namespace scenix
