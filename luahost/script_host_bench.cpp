/*
 * Measures the script host against plainer ways to do the same work, in two rows. The first calls
 * the update functions of 10,000 objects through ObjectManager and, against it, through lua_pcall;
 * the second requires 5,000 modules from a compiled pack and, against it, from source. Crowd and
 * Scripts set up the data before either side runs, and both sides of a row share one instance,
 * held by a shared pointer in their lambdas.
 */
#include <algorithm>
#include <chrono>
#include <cstdint>
#include <filesystem>
#include <lua.hpp>
#include <memory>
#include <optional>
#include <random>
#include <span>
#include <string>
#include <thread>
#include <unordered_map>
#include <utility>
#include <vector>

#include <fmt/core.h>

#include "benchmark/compare.h"
#include "engine/device/device.h"
#include "engine/lua/lua_env.h"
#include "luahost/base_object.h"
#include "luahost/lua_vfs.h"
#include "luahost/object_manager.h"
#include "luahost/pack_store.h"
#include "luahost/script_compiler.h"

namespace Druv::Script {
namespace {

namespace bench = scenix::bench;
namespace fs = std::filesystem;

constexpr int kObjects = 10'000;
constexpr int kScripts = 5'000;

// The heap of a game that has run for a while: blocks of all sizes, with holes between them.
class UsedHeap {
 public:
  // The seed is fixed, so each run asks for the same blocks. They have 16 to 415 bytes; after the
  // shuffle the last quarter, 250,000 of them, is freed, which leaves holes all over.
  UsedHeap() {
    std::mt19937 random(1);
    for (auto& block : blocks_) block.resize(16 + random() % 400);
    std::ranges::shuffle(blocks_, random);
    blocks_.resize(blocks_.size() * 3 / 4);
  }

 private:
  std::vector<scenix::Bytes> blocks_{1'000'000};
};

// Script objects with an update function each, and the same functions for plain calls.
struct Crowd {
  Crowd() {
    const scenix::LuaFunction make =
        env.Load("local n = 0; return function(delta) n = n + delta end");
    const scenix::LuaFunction makeObject = env.Load("return CS.Druv.Script.BaseObject()");
    std::vector<std::pair<scenix::SharedRef<BaseObject>, scenix::LuaFunction>> made;
    for (int i = 0; i < kObjects; ++i) {
      made.emplace_back(makeObject.Call<scenix::SharedRef<BaseObject>>(),
                        make.Call<scenix::LuaFunction>());
      // A detour through a global: the typed function is set by name, then fetched raw for a
      // registry reference.
      scenix::LuaTable globals = env.GetGlobals();
      globals.Set("update", made.back().second);
      lua_getglobal(env.GetState(), "update");
      references.push_back(luaL_ref(env.GetState(), LUA_REGISTRYINDEX));
    }
    // Objects come and go, so they aren't called in the order in which they lie. Both sides get the
    // same order.
    std::ranges::shuffle(made, std::mt19937(2));
    std::ranges::shuffle(references, std::mt19937(2));
    for (const auto& [object, update] : made) object->SetUpdateTimer(update.To<void(float)>());
    // luaL_ref pops traceback, and the last pop removes the table debug.
    lua_getglobal(env.GetState(), "debug");
    lua_getfield(env.GetState(), -1, "traceback");
    traceback = luaL_ref(env.GetState(), LUA_REGISTRYINDEX);
    lua_pop(env.GetState(), 1);
  }
  void CallAll() {
    lua_State* const state = env.GetState();
    for (const int reference : references) {
      lua_rawgeti(state, LUA_REGISTRYINDEX, traceback);
      lua_rawgeti(state, LUA_REGISTRYINDEX, reference);
      lua_pushnumber(state, 0.5);
      // The handler is at -3, below the function at -2 and the number at -1. It stays on the stack
      // after the call and is popped next.
      lua_pcall(state, 1, 0, -3);
      lua_pop(state, 1);
    }
  }

  // The order counts: the heap gets its holes before the environment allocates, and the manager is
  // destroyed before the environment whose functions it calls.
  UsedHeap heap;
  scenix::LuaEnv env;
  ObjectManager manager;
  std::vector<int> references;
  int traceback = 0;
};

const bench::Row kFrame{
    "a frame of 10,000 script objects", "protected calls of their functions", 1.3, [] {
      auto crowd = std::make_shared<Crowd>();
      return bench::Pair{[crowd] { crowd->manager.Update(0.5f); }, [crowd] { crowd->CallAll(); }};
    }};

// The number becomes the limit in the condition, so no two modules have the same text. For number
// 7, Step2 tests for a power above 7 and multiplies by 2.
std::string SourceOf(int number) {
  std::string text = "local M = {}\n";
  for (int i = 0; i < 20; ++i) {
    text += fmt::format(
        "function M.Step{0}(unit, target)\n"
        "  if unit.power > {1} and target ~= nil then\n"
        "    target.health = math.max(0, target.health - unit.power * {0})\n"
        "    return target.health == 0, unit.name .. ' hits ' .. target.name\n"
        "  end\n"
        "end\n",
        i, number);
  }
  return text + "return M\n";
}

// The scripts of a game, in memory as source and as the pack that an earlier start compiled.
struct Scripts {
  Scripts() {
    scenix::Device::SetFolders(folder, folder / "package");
    fs::create_directories(::LuaVFS::LuaVFS::Root());
    CompileInfo job{"bench", {}};
    for (int i = 0; i < kScripts; ++i) {
      const std::string text = SourceOf(i);
      job.files.emplace_back("m" + std::to_string(i), scenix::Bytes(text.begin(), text.end()));
      // Copied, since the job is moved to the compiler below.
      sources[job.files.back().first] = job.files.back().second;
    }
    ScriptCompiler compiler;
    compiler.Start();
    compiler.Queue(std::move(job));
    while (compiler.TakeFinished().empty()) {
      std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
  }
  ~Scripts() {
    std::error_code ignored;
    fs::remove_all(folder, ignored);
  }
  // Of bytes that stay.
  static std::optional<scenix::LuaEnv::Chunk> ChunkOf(std::span<const uint8_t> bytes) {
    // No owner goes along, so the caller must keep the bytes until the environment has read them.
    return {{{reinterpret_cast<const char*>(bytes.data()), bytes.size()}, nullptr}};
  }
  static void RequireAll(const scenix::LuaEnv::Source& source) {
    // A new environment each time, or require would find the modules loaded already.
    scenix::LuaEnv env;
    env.AddSource(source);
    for (int i = 0; i < kScripts; ++i) env.Require("m" + std::to_string(i));
  }

  const fs::path folder = fs::temp_directory_path() / fmt::format("script-bench-{}", getpid());
  std::unordered_map<std::string, scenix::Bytes> sources;
};

const bench::Row kStart{
    "a start with 5,000 scripts from the byte-code cache", "the same from source", 0.7, [] {
      auto scripts = std::make_shared<Scripts>();
      return bench::Pair{
          [scripts] {
            using ::LuaVFS::LuaVFS;
            using ::LuaVFS::PackStore;
            PackStore::Map(LuaVFS::Root() + "bench.luapack", 1);
            Scripts::RequireAll([](const std::string& module) {
              // The compiler writes packs raw, so the bytes lie in the mapping, which the store
              // holds until Unmap although this result goes at once.
              return Scripts::ChunkOf(PackStore::Load(LuaVFS::Fnv1a64(module))->bytes);
            });
            PackStore::Unmap(1);
          },
          [scripts] {
            Scripts::RequireAll([&](const std::string& module) {
              return Scripts::ChunkOf(scripts->sources.at(module));
            });
          }};
    }};

}  // namespace
}  // namespace Druv::Script
