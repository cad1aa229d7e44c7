/*
 * Runs small Lua chunks in a LuaEnv and checks from C++ what comes back: values, error texts and
 * lifetimes. Handles such as LuaTable, LuaFunction and Delegate are taken out of an environment
 * and used; some of them are kept past a garbage collection or past the environment itself.
 * Failures are mostly checked by turning the thrown Error into text with ErrorOf and looking for a
 * fragment of it. Two tests bring in other threads, one to drop a handle and one to call a
 * function concurrently.
 */
#include "engine/lua/lua_env.h"

#include <functional>
#include <lua.hpp>
#include <memory>
#include <thread>

#include <gmock/gmock.h>

#include "engine/object/register.h"

namespace scenix {
namespace {

using testing::HasSubstr;

Bytes Source(std::string_view text) {
  return Bytes(text.begin(), text.end());
}

// Catches Error and what derives from it; other exceptions go on and fail the test. When nothing
// is thrown, "no error" contains none of the fragments looked for below, so a missing error shows
// as a failed match.
std::string ErrorOf(const std::function<void()>& work) {
  try {
    work();
  } catch (const Error& error) {
    return error.what();
  }
  return "no error";
}

TEST(LuaEnv, RunsChunksInAnEnvironmentTable) {
  LuaEnv env;
  // The nil in fourth place must not cut the list short: `true` is still expected behind it.
  EXPECT_EQ(env.Run("return 1 + 1, 'two', 0.5, nil, true"),
            (ValueList{int64_t{2}, "two", 0.5, nullptr, true}));
  const LuaTable own = env.NewTable();
  // With `own` as the chunk's environment the global assignment lands in that table, so 7 is found
  // there and the globals still have no `value`.
  env.Run("value = 7", "chunk", &own);
  EXPECT_EQ(own.Get<int>("value"), 7);
  EXPECT_EQ(env.GetGlobals().Get<int>("value"), std::nullopt);
  const LuaTable module = env.Load("return {New = function() return 3 end}").Call<LuaTable>();
  EXPECT_EQ(module.Get<LuaFunction>("New")->Call<int>(), 3);
  EXPECT_GT(env.GetMemoryKilobytes(), 0);
}

TEST(LuaEnv, ErrorsCarryTextAndTraceback) {
  LuaEnv env;
  // Without a leading @ Lua shows the chunk name as [string "game.txt"]; "@game" below is shown as
  // plain game.
  EXPECT_THAT(ErrorOf([&] { env.Run("x = = 1", "game.txt"); }),
              HasSubstr("[string \"game.txt\"]:1:"));
  try {
    env.Run("function Deep() error 'too deep' end\nDeep()", "@game");
    FAIL();
  } catch (const LuaError& error) {
    EXPECT_STREQ(error.what(), "game:1: too deep");
    EXPECT_THAT(error.Trace(), HasSubstr("in function 'Deep'"));
  }
  EXPECT_THAT(ErrorOf([&] { env.Run("error {}"); }), HasSubstr("table"));
  // The + 1 keeps this from being a tail call, which would reuse its stack frame and loop forever
  // instead of overflowing.
  EXPECT_THAT(ErrorOf([&] { env.Run("local function f() return f() + 1 end f()"); }),
              HasSubstr("stack overflow"));
}

TEST(LuaEnv, ModulesComeFromLoadersThenFromSources) {
  LuaEnv env;
  std::vector<std::string> asked;
  env.AddLoader([&](std::string& module) -> std::optional<Bytes> {
    asked.push_back(module);
    if (module == "broken") return Source("x = =");
    if (module == "first") return Source("return {name = ...}");
    if (module == "fail") throw Error("no disk");
    return std::nullopt;
  });
  env.AddLoader([](std::string& module) -> std::optional<Bytes> {
    if (module == "first" || module == "second") {
      // The trace goes through a local so that the call isn't a tail call, which could take the
      // chunk's own line out of it.
      return Source("local trace = debug.traceback() return trace");
    }
    return std::nullopt;
  });
  env.AddSource([](const std::string& module) -> std::optional<LuaEnv::Chunk> {
    if (module != "packed" && module != "first") return std::nullopt;
    return LuaEnv::Chunk{"return 5", nullptr};
  });
  // `...` in a module is the name it was required by. The second loader and the source know
  // "first" too, so this also shows that the first loader wins.
  EXPECT_EQ(env.Run("return require('first').name")[0], Value("first"));
  EXPECT_THAT(ToText(env.Run("return require 'second'")[0]), HasSubstr("second:1:"));
  EXPECT_EQ(asked, (std::vector<std::string>{"first", "second"}));
  // Both loaders decline "packed", so the source answers.
  EXPECT_EQ(env.Run("return require 'packed'")[0], Value(int64_t{5}));
  EXPECT_EQ(env.Run("return require 'CS' == CS, require('socket').gettime() > 0"),
            (ValueList{true, true}));
  EXPECT_THAT(ErrorOf([&] { env.Require("broken"); }),
              HasSubstr("error loading module broken from CustomLoader, broken:1:"));
  EXPECT_THAT(ErrorOf([&] { env.Require("fail"); }), HasSubstr("no disk"));
  EXPECT_THAT(ErrorOf([&] { env.Require("lost"); }),
              HasSubstr("\n\tno such file 'lost' in CustomLoaders!"));
}

TEST(LuaEnv, TheSameFunctionMakesEqualDelegates) {
  LuaEnv env;
  env.Run("function Twice(n) return n * 2 end");
  const auto twice = [&] { return env.GetGlobals().Get<LuaFunction>("Twice").value(); };
  // `twice` fetches the function anew on each call, so the comparisons below are between handles
  // that were made separately.
  const Delegate<int(int)> first = twice().To<int(int)>();
  // Neither a collection nor a Tick may cost `first` its function or its equality with a later
  // handle.
  env.Run("collectgarbage()");
  env.Tick();
  EXPECT_EQ(first, twice().To<int(int)>());
  EXPECT_EQ(first(4), 8);
  EXPECT_EQ(twice(), twice());
  EXPECT_FALSE(first == env.Load("return 1").To<int(int)>());
  // Making the delegate succeeds although the function returns text. The mismatch shows when a
  // result has to be read as int.
  const auto wrong = env.Load("return 'text'").To<int(int)>();
  EXPECT_THAT(ErrorOf([&] { wrong(1); }), HasSubstr("expected number, got string"));
}

TEST(LuaEnv, AFunctionTellsItsParameters) {
  LuaEnv env;
  const auto count = [&](const std::string& function) {
    const auto callback = env.Load("return " + function).Call<Delegate<void()>>();
    return static_cast<const ScriptFunction*>(callback.Script())->CountParameters();
  };
  EXPECT_EQ(count("function() end"), 0);
  EXPECT_EQ(count("function(a, b) end"), 2);
  // -1 means that there is no fixed number: a function with `...` gives it even after a named
  // parameter, and so does the C function print.
  EXPECT_EQ(count("function(a, ...) end"), -1);
  EXPECT_EQ(count("print"), -1);
}

TEST(LuaEnv, GivesBackWhatIsDropped) {
  LuaEnv env;
  // Keys of `weak` don't keep their objects alive, so the entry lasts as long as something else
  // refers to the function: first the global f, then `held`.
  env.Run("weak = setmetatable({}, {__mode = 'k'}) f = function() end weak[f] = true");
  auto held = std::make_unique<LuaFunction>(env.GetGlobals().Get<LuaFunction>("f").value());
  const auto isAlive = [&] {
    // Clears the global before collecting, so from the first call on the C++ handle alone can keep
    // the function.
    return env.Run("f = nil collectgarbage() return next(weak) ~= nil")[0] == Value(true);
  };
  EXPECT_TRUE(isAlive());
  // The handle is dropped on another thread, and the function is expected to be gone after the
  // Tick that follows.
  std::thread([&] { held = nullptr; }).join();
  env.Tick();
  EXPECT_FALSE(isAlive());
}

TEST(LuaEnv, TablesAreReadByKeyAndPath) {
  LuaEnv env;
  env.Run("ui = {main = {Open = function(n) return n + 1 end, size = 3}, 'first'}");
  const LuaTable globals = env.GetGlobals();
  EXPECT_EQ(globals.GetByPath<LuaFunction>("ui.main.Open")->Call<int>(1), 2);
  // `size` is a number and `other` is missing; a path that can't go on reads as nullopt, not as an
  // error.
  EXPECT_EQ(globals.GetByPath<int>("ui.main.size.x"), std::nullopt);
  EXPECT_EQ(globals.GetByPath<int>("ui.other.size"), std::nullopt);
  const LuaTable ui = globals.Get<LuaTable>("ui").value();
  EXPECT_EQ(ui.Get<std::string>(1), "first");
  EXPECT_EQ(ui.Get<int>(1), std::nullopt);
  ui.Set(2, "second");
  EXPECT_EQ(ui.Length(), 2u);
  // An empty Value is written as nil, which removes the entry.
  ui.Set("main", Value());
  EXPECT_FALSE(ui.Get<LuaTable>("main").has_value());
}

TEST(LuaEnv, WhatIsHeldFailsAfterItsEnvironment) {
  LuaEnv one;
  std::optional<LuaEnv> other(std::in_place);
  const LuaTable foreign = other->NewTable();
  EXPECT_THAT(ErrorOf([&] { one.NewTable().SetMetatable(foreign); }),
              HasSubstr("another script environment"));
  EXPECT_THAT(ErrorOf([&] { one.Run("x = 1", "chunk", &foreign); }),
              HasSubstr("no table of this script environment"));
  const LuaFunction function = other->Load("return 1");
  // Handles may outlive their environment. From here on `function` answers null for it, and
  // calling or storing the function throws.
  other.reset();
  EXPECT_EQ(function.GetEnvironment(), nullptr);
  EXPECT_THAT(ErrorOf([&] { function.Call(); }), HasSubstr("has ended"));
  EXPECT_THAT(ErrorOf([&] { one.GetGlobals().Set("x", function); }), HasSubstr("has ended"));
}

TEST(LuaEnv, AScriptMayEndItsOwnEnvironment) {
  auto env = std::make_unique<LuaEnv>();
  // Destroys the LuaEnv while its script is still running. The rest of the chunk goes on to fill a
  // table of 100 entries, so the Lua state has to last until the call returns.
  env->GetGlobals().Set("Finish", Delegate<void()>([&] { env = nullptr; }));
  const LuaFunction script =
      env->Load("Finish() local t = {} for i = 1, 100 do t[i] = {} end return #t");
  EXPECT_EQ(script.Call<int>(), 100);
  EXPECT_EQ(env, nullptr);
}

TEST(LuaEnv, AScriptMayDropAllThatRefersToItsEnvironment) {
  auto env = std::make_unique<LuaEnv>();
  Delegate<void(double)> script;
  // Here the delegate that is being called is cleared as well, so the running call itself must
  // keep alive what it needs.
  env->GetGlobals().Set("Finish", Delegate<void()>([&] {
                          script = nullptr;
                          env = nullptr;
                        }));
  script = env->Load("Finish() collectgarbage()").To<void(double)>();
  script(1);
  EXPECT_EQ(env, nullptr);
}

TEST(LuaEnv, WorkersWaitForTheirTurn) {
  LuaEnv env;
  // The empty loop between reading and writing `count` leaves room for another thread to come in.
  // If calls could overlap, increments would be lost and the sum would fall short of 4 * 200 =
  // 800.
  env.Run("count = 0 function Add() local n = count for i = 1, 50 do end count = n + 1 end");
  const auto add = env.GetGlobals().Get<LuaFunction>("Add")->To<void()>();
  std::vector<std::thread> workers;
  for (int i = 0; i < 3; ++i) {
    workers.emplace_back([&] {
      for (int j = 0; j < 200; ++j) add();
    });
  }
  for (int j = 0; j < 200; ++j) add();
  for (std::thread& worker : workers) worker.join();
  EXPECT_EQ(env.GetGlobals().Get<int>("count"), 800);
}

TEST(LuaEnv, CoroutinesCallBackIntoThemselves) {
  LuaEnv env;
  env.GetGlobals().Set(
      "Apply", Delegate<int(Delegate<int(int)>)>([](Delegate<int(int)> f) { return f(5); }));
  // Apply calls back from C++ while the coroutine that called it is still running. The first co()
  // yields 5 + 1 = 6, the second returns 5 + 2 = 7.
  EXPECT_EQ(env.Run(R"(
    local co = coroutine.wrap(function()
      local n = Apply(function(n) coroutine.running() return n + 1 end)
      coroutine.yield(n)
      return Apply(function(n) return n + 2 end)
    end)
    return co(), co())"),
            (ValueList{int64_t{6}, int64_t{7}}));
}

}  // namespace
}  // namespace scenix
