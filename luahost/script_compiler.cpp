/*
 * Turns queued packs of scripts into byte code on one worker thread and writes each as a pack
 * file. Queue appends a job and wakes Run, which takes the jobs in order and compiles them in a
 * single Lua state; the name and checksum of a written pack wait in finished_ until TakeFinished
 * empties it. lock_ guards both lists but isn't held while a pack is compiled, so callers don't
 * wait for that.
 */
#include "luahost/script_compiler.h"

#include <cstdint>
#include <exception>
#include <lua.hpp>

#include "core/crypto/crc32.h"
#include "core/util/lua_pack_util.h"
#include "engine/base/log.h"
#include "luahost/lua_vfs.h"

namespace Druv::Script {

namespace {

// lua_dump calls this for each piece in turn; 0 tells it to go on.
int Append(lua_State*, const void* block, size_t size, void* target) {
  const auto* bytes = static_cast<const uint8_t*>(block);
  auto& code = *static_cast<scenix::Bytes*>(target);
  code.insert(code.end(), bytes, bytes + size);
  return 0;
}

// Loads and dumps; no script runs in it. A 64-bit literal makes the parser open the library of C
// types, which only the table of loaded modules keeps from the collector; closing needs it.
lua_State* NewCompilingState() {
  lua_State* const state = luaL_newstate();
  lua_newtable(state);
  lua_setfield(state, LUA_REGISTRYINDEX, "_LOADED");
  return state;
}

// False when the chunk is no script.
bool CompileByteCode(lua_State* state, const scenix::Bytes& chunk, const std::string& name,
                     scenix::Bytes& byteCode) {
  const bool isScript = luaL_loadbuffer(state, reinterpret_cast<const char*>(chunk.data()),
                                        chunk.size(), name.c_str()) == 0 &&
                        lua_dump(state, &Append, &byteCode) == 0;
  // Removes the function or the error message, or the stack would grow with each chunk.
  lua_settop(state, 0);
  return isScript;
}

}  // namespace

void ScriptCompiler::Start() {
  thread_ = Base::WorkerThread([this](const std::stop_token& stop) { Run(stop); });
}

void ScriptCompiler::Queue(CompileInfo job) {
  std::lock_guard lock(lock_);
  jobs_.push_back(std::move(job));
  wake_.notify_one();
}

std::vector<ScriptCompiler::Finished> ScriptCompiler::TakeFinished() {
  std::lock_guard lock(lock_);
  return std::exchange(finished_, {});
}

void ScriptCompiler::Run(const std::stop_token& stop) {
  lua_State* const state = NewCompilingState();
  for (;;) {
    CompileInfo job;
    {
      std::unique_lock lock(lock_);
      // Ends on a job or a stop. The stop is looked at first, as the queue may be empty then and
      // front() needs an element.
      wake_.wait(lock, stop, [this] { return !jobs_.empty(); });
      if (stop.stop_requested()) break;
      job = std::move(jobs_.front());
      jobs_.pop_front();
    }
    try {
      const uint32_t checkSum = Compile(state, job);
      std::lock_guard lock(lock_);
      finished_.push_back({job.rawName, checkSum});
    } catch (const std::exception& error) {
      // An exception that left the thread would end the process. The failed pack doesn't show up
      // in TakeFinished.
      scenix::Log::Error("can't keep the compiled pack {0}: {1}", job.rawName, error.what());
    }
  }
  lua_close(state);
}

uint32_t ScriptCompiler::Compile(lua_State* state, const CompileInfo& job) {
  scenix::Log::Warning("Byte code: begin compile pack {0}, file Count {1}", job.rawName,
                       job.files.size());
  LuaVFS::LuaPackUtil::Files files;
  for (const auto& [name, content] : job.files) {
    scenix::Bytes byteCode;
    files.Set(name, CompileByteCode(state, content, name, byteCode) ? byteCode : content);
  }
  const std::string path = LuaVFS::LuaVFS::Root() + job.rawName + ".luapack";
  // Written raw, so that PackStore gives out the mapped bytes as they are.
  LuaVFS::LuaPackUtil::RunPack(files, path, false);
  return Common::Crc32OfFile(path);
}

}  // namespace Druv::Script
