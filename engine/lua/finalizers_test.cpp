/*
 * Runs scripts that leave garbage with finalizers, and checks that what these raise ends up in the
 * log and that finalizers otherwise do as the scripts set them. The givers differ in how they tie
 * a finalizer to garbage, so several tests run the same script once for each. Where a test records
 * the log, the recorder is made before the LuaEnv, so it outlives the environment and still
 * catches what is logged as that ends.
 */
#include <string>
#include <vector>

#include <gmock/gmock.h>

#include "engine/base/log_recorder.h"
#include "engine/lua/test_scripts.h"

namespace scenix {
namespace {

using testing::AllOf;
using testing::Each;
using testing::Ge;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::SizeIs;

// Scripts with a function Give(finalizer), which makes garbage that has it.
constexpr std::pair<const char*, const char*> kGivers[] = {
    {"a proxy", "function Give(f) getmetatable(newproxy(true)).__gc = f end"},
    {"proxies that share a metatable", R"(
      local first = newproxy(true)
      function Give(f)
        newproxy(first)
        getmetatable(first).__gc = f
      end)"},
    {"debug.setmetatable", "function Give(f) debug.setmetatable(newproxy(), {__gc = f}) end"},
    {"debug.setmetatable where scripts have other globals", R"(
      function Give(f) debug.setmetatable(newproxy(), {__gc = f}) end
      setfenv(0, setmetatable({}, {__index = _G})))"},
    {"ffi.gc", R"(
      local ffi = require "ffi"
      function Give(f) ffi.gc(ffi.new "int[1]", f) end)"},
    {"ffi.metatype", R"(
      local ffi, types = require "ffi", {}
      function Give(f)
        types[f] = types[f] or ffi.metatype("struct {int a;}", {__gc = f})
        types[f]()
      end)"},
};

TEST(Finalizers, ErrorsAreLoggedWhateverCodeRuns) {
  for (const auto& [name, giver] : kGivers) {
    SCOPED_TRACE(name);
    LogRecorder log;
    LuaEnv env;
    ExpectScript(env, giver);
    // Twenty rounds of 100 make 2000 finalizers. The 30000 tables of each round drive the
    // collector on, so that errors come up in the midst of running code, not just in the full
    // collections at the end.
    ExpectScript(env, R"(
      local calls = 0
      local function Raise() calls = calls + 1 error("broken", 0) end
      for round = 1, 20 do
        for i = 1, 100 do Give(Raise) end
        for i = 1, 30000 do garbage = {i} end
      end
      collectgarbage()
      collectgarbage()
      assert(calls >= 1999, calls)  -- one proxy is left
    )");
    // Level 0 keeps error from adding a position, so each entry is exactly this text.
    EXPECT_THAT(log.Take(), AllOf(SizeIs(Ge(1999u)), Each("Exception: broken")));
  }
}

TEST(Finalizers, EveryKindOfFailureIsLoggedAlsoWhenTheEnvironmentEnds) {
  // Each pair is a finalizer as script source and a piece of the text that the log must have. The
  // third one's error fails again when asked for its text, and the last can't be called at all.
  constexpr std::pair<const char*, const char*> kFailures[] = {
      {"function() error() end", "an error that is a nil"},
      {"function() error {} end", "an error that is a table"},
      {"function() error(setmetatable({}, {__tostring = error})) end", ""},
      {"function() coroutine.yield() end", "attempt to yield"},
      {"function() local function Endless() return 1 + Endless() end Endless() end", "overflow"},
      {"error", ""},
      {"7", "attempt to call"},
  };
  for (const auto& [name, giver] : kGivers) {
    for (const auto& [finalizer, text] : kFailures) {
      SCOPED_TRACE(std::string(name) + ": " + finalizer);
      LogRecorder log;
      {
        LuaEnv env;
        ExpectScript(env, giver);
        ExpectScript(env, std::string("Give(") + finalizer + ") collectgarbage()");
        // With the collector stopped, this second value is left for the end of the environment.
        // That comes with the end of the block, so both failures are in the log before it is
        // taken.
        env.Run(std::string("f = ") + finalizer + " Give(f) collectgarbage('stop')");
      }
      EXPECT_THAT(log.Take(), AllOf(SizeIs(Ge(2u)), Each(HasSubstr(text))));
    }
  }
}

TEST(Finalizers, AreWhatScriptsMadeThem) {
  LogRecorder log;
  LuaEnv env;
  // Only the finalizer in place when a value dies may run. The first proxy's is replaced by f, the
  // third ends without a metatable, and ffi.gc with nil takes back the one on value. The proxies
  // are held by locals until the block ends; then the younger goes first, hence "second first".
  ExpectScript(env, R"(
    local ffi = require "ffi"
    ffi.cdef "void* malloc(size_t size); void free(void* memory);"
    local calls = {}
    local function Note(name) return function() calls[#calls + 1] = name end end
    do
      -- The metatable is the scripts' own, at any time.
      local first, second, third = newproxy(true), newproxy(true), newproxy(true)
      local meta, f = getmetatable(first), Note "first"
      meta.__gc = Note "never"
      getmetatable(third).__gc = Note "never"
      getmetatable(second).__gc = Note "second"
      collectgarbage()
      meta.__gc = f
      getmetatable(third).__gc = nil
      collectgarbage()
      assert(meta.__gc == f and getmetatable(first) == meta)
      debug.setmetatable(third, {})
      debug.setmetatable(third, meta)
      collectgarbage()
      assert(debug.getmetatable(third) == meta)
      debug.setmetatable(third, nil)

      local value = ffi.new "int[1]"
      assert(ffi.gc(value, Note "never") == value and ffi.gc(value, nil) == value)
      ffi.gc(ffi.C.malloc(8), ffi.C.free)
    end
    collectgarbage()
    collectgarbage()
    assert(table.concat(calls, " ") == "second first", table.concat(calls, " "))
  )");
  EXPECT_THAT(log.Take(), IsEmpty());
}

// Where functions of C are called no more.
TEST(Finalizers, RunWhereTheStackEnds) {
  for (const auto& [name, giver] : kGivers) {
    SCOPED_TRACE(name);
    LuaEnv env;
    ExpectScript(env, giver);
    // Endless calls itself through gsub, so each level adds a call of C until there is no more
    // room, and makes garbage there to have finalizers run at that depth. At most a tenth may
    // still wait for the collector at the end.
    ExpectScript(env, R"(
      local given, calls = 0, 0
      local function Count() calls = calls + 1 end
      local function MakeGarbage() for i = 1, 1000 do garbage = {i} end end
      for i = 1, 200 do MakeGarbage() end
      local function Endless(text)
        MakeGarbage()
        given = given + 1
        Give(Count)
        return (text:gsub("a", Endless))
      end
      for i = 1, 3 do Fails("overflow", Endless, "a") end
      assert(calls > 0.9 * given, calls)
    )");
  }
}

// Functions whose frames lie differently over what the calls that made the garbage left behind.
TEST(Finalizers, ErrorsAreLoggedWhereverTheGarbageWasMade) {
  LogRecorder log;
  LuaEnv env;
  // Raise and calls are globals because chunks from loadstring don't see the locals here. Three
  // ways to make garbage, each with 1 to 12 locals, give 36 chunks: with locals at 2, names is "_,
  // _, _". The collector then runs in MakeGarbage, above a frame of that size.
  ExpectScript(env, R"(
    jit.off()  -- or the process ends
    calls = 0
    function Raise() calls = calls + 1 error("broken", 0) end
    function MakeGarbage() for i = 1, 30000 do garbage = {i} end end
    for _, make in ipairs {
      [[getmetatable(newproxy(true)).__gc = Raise]],
      [[debug.setmetatable(newproxy(), {__gc = Raise})]],
      [[debug.setmetatable(newproxy(true), {__gc = Raise})]],
    } do
      for locals = 0, 11 do
        local names = ("_, "):rep(locals) .. "_"
        assert(loadstring(make .. " local " .. names .. [[ = 1 type(1, MakeGarbage())]]))()
      end
    end
    collectgarbage()
    assert(calls == 36, calls)
  )");
  EXPECT_THAT(log.Take(), AllOf(SizeIs(36), Each("Exception: broken")));
}

TEST(Finalizers, CostLittleMemoryForAClassOfManyMethods) {
  LuaEnv env;
  // The collector is stopped so that before counts all 10000 proxies. They share one metatable of
  // some 200 entries; a copy for each would come to two million and go far over the limit.
  ExpectScript(env, R"(
    local first, most = newproxy(true), 0
    local meta = getmetatable(first)
    for i = 1, 200 do meta["Method" .. i] = print end
    meta.__gc = function() most = math.max(most, collectgarbage "count") end
    collectgarbage "stop"
    for i = 1, 10000 do newproxy(first) end
    local before = collectgarbage "count"
    collectgarbage()
    assert(most > 0 and most < 4 * before, most)
  )");
}

TEST(Finalizers, ACLibraryMayGetAnotherMetatable) {
  LuaEnv env;
  // sin was looked up before the collection, cos is new after it, so both the library and what it
  // had found must still be there. The 10000 tables would overwrite memory that was let go too
  // early.
  ExpectScript(env, R"(
    local ffi = require "ffi"
    ffi.cdef "double sin(double); double cos(double);"
    local library = ffi.load "libm.so.6"
    assert(library.sin(0) == 0)
    debug.setmetatable(library, debug.getmetatable(library))
    collectgarbage()
    local others = {}
    for i = 1, 10000 do others[i] = {i, [i + 0.5] = i} end
    assert(library.sin(0) == 0 and library.cos(0) == 1)
  )");
}

// One without a finalizer, that is.
TEST(Finalizers, WhatAnotherOneKeepsStaysAsItWas) {
  LuaEnv env;
  // Only the finalizer of other still leads to plain, and it stores it in kept. An __index set
  // afterwards must work, and newproxy accepts only a proxy whose metatable it knows.
  ExpectScript(env, R"(
    local kept, meta
    do
      local plain, other = newproxy(true), newproxy(true)
      meta = getmetatable(plain)
      getmetatable(other).__gc = function() kept = plain end
    end
    collectgarbage()
    meta.__index = {name = "kept"}
    assert(kept.name == "kept" and newproxy(kept).name == "kept")
  )");
}

// The younger one's finalizer lets scripts have the older one again, whose turn is still to come.
TEST(Finalizers, WhatAnotherOneBringsBackIsUsable) {
  LuaEnv env;
  // Tiny collector steps let the script look at back between the finalizers of a pair. Each older
  // proxy adds i / i, which is 1 and needs its name still in place, so the loop ends when all 20
  // have had their turn.
  ExpectScript(env, R"(
    local back, ended = {}, 0
    for i = 1, 20 do
      local older, younger = newproxy(true), newproxy(true)
      local meta = getmetatable(older)
      meta.__index, meta.__gc = {name = i}, function(self) ended = ended + self.name / self.name end
      getmetatable(younger).__gc = function() back[older] = meta end
    end
    collectgarbage("setstepmul", 1)
    while ended < 20 do
      collectgarbage("step", 0)
      for proxy, meta in pairs(back) do assert(proxy.name and getmetatable(proxy) == meta) end
    end
  )");
}

}  // namespace
}  // namespace scenix
