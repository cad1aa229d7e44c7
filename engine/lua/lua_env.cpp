/*
 * Loads and runs script text in one environment, gives C++ references to its values, and answers
 * require from the registered loaders and sources. A LuaEntry takes the lock, and Hold must make
 * its reference before that entry ends, since the entry then clears the stack. Require calls the
 * scripts' own global function, which reaches FindModule through the slot that OpenModules fills.
 */
#include "engine/lua/lua_env.h"

#include <lua.hpp>

#include <fmt/core.h>

#include "engine/lua/lua_core.h"
#include "engine/lua/lua_function.h"
#include "engine/lua/socket_modules.h"

namespace scenix {

namespace {

// Leaves the chunk on the stack as a function. Throws LuaError with the reason.
void LoadChunk(lua_State* state, std::string_view chunk, const std::string& chunkName) {
  Protect(state, 0, [&](lua_State* inner) {
    if (luaL_loadbuffer(inner, chunk.data(), chunk.size(), chunkName.c_str()) != 0) {
      lua_error(inner);
    }
    return 1;
  });
}

}  // namespace

// core_ is declared first, so loaders_ and sources_ don't exist yet while LuaCore's constructor
// runs; no module may be looked up from there.
LuaEnv::LuaEnv() : core_(std::make_shared<LuaCore>(*this)) {}

// Members go only after this body, so loaders_ and sources_ are still there while End waits for
// scripts on other threads.
LuaEnv::~LuaEnv() {
  core_->End();
}

ValueList LuaEnv::Run(std::string_view chunk, const std::string& chunkName,
                      const LuaTable* environment) {
  return Load(chunk, chunkName, environment).CallAll({});
}

LuaFunction LuaEnv::Load(std::string_view chunk, const std::string& chunkName,
                         const LuaTable* environment) {
  const LuaEntry entry(*core_);
  lua_State* state = entry.State();
  LoadChunk(state, chunk, chunkName);
  if (environment != nullptr) {
    // Inside, the chunk is at 1 and the table at 2. lua_setfenv takes the table off, which leaves
    // the chunk as the one result.
    Protect(state, 1, [&](lua_State* inner) {
      PushHeld(inner, environment->GetHeld().get());
      if (!lua_istable(inner, 2)) luaL_error(inner, "no table of this script environment");
      lua_setfenv(inner, 1);
      return 1;
    });
  }
  return LuaFunction(core_->Hold(state, lua_gettop(state)));
}

void LuaEnv::Require(std::string_view module) {
  GetGlobals().Get<LuaFunction>("require").value().Call(module);
}

LuaTable LuaEnv::GetGlobals() {
  const LuaEntry entry(*core_);
  // Needs no Protect: it copies a value that exists already, while lua_newtable below may run out
  // of memory.
  lua_pushvalue(entry.State(), LUA_GLOBALSINDEX);
  return LuaTable(core_->Hold(entry.State(), lua_gettop(entry.State())));
}

LuaTable LuaEnv::NewTable() {
  const LuaEntry entry(*core_);
  Protect(entry.State(), 0, [](lua_State* inner) { return lua_newtable(inner), 1; });
  return LuaTable(core_->Hold(entry.State(), lua_gettop(entry.State())));
}

void LuaEnv::AddLoader(Loader loader) {
  // Holds the lock, as FindModule may be copying the list for a script on another thread.
  const LuaEntry entry(*core_);
  loaders_.push_back(std::move(loader));
}

void LuaEnv::AddSource(Source source) {
  const LuaEntry entry(*core_);
  sources_.push_back(std::move(source));
}

void LuaEnv::Tick() {
  core_->Tick();
}

int LuaEnv::GetMemoryKilobytes() {
  const LuaEntry entry(*core_);
  // Whole kilobytes, rounded down: 10,000 bytes give 9.
  return lua_gc(entry.State(), LUA_GCCOUNT, 0);
}

lua_State* LuaEnv::GetState() const noexcept {
  return core_->GetState();
}

// Modules come from package.preload, then from the loaders and sources. The runtime's own search of
// the working folder would run whatever lies there.
void LuaEnv::OpenModules(lua_State* state) {
  lua_getglobal(state, "package");
  lua_getfield(state, -1, "loaders");
  const int loaders = lua_gettop(state);
  // With the usual four entries this clears 4, 3 and 2. Entry 1, which looks in package.preload,
  // stays.
  for (int i = static_cast<int>(lua_objlen(state, loaders)); i > 1; --i) {
    lua_pushnil(state);
    lua_rawseti(state, loaders, i);
  }
  lua_pushcfunction(state, &Enter<&FindModule>);
  lua_rawseti(state, loaders, 2);
  lua_getfield(state, -2, "preload");
  // Reads the global at the time of the require, so CS may be set after this.
  lua_pushcfunction(state, [](lua_State* inner) {
    lua_getglobal(inner, "CS");
    return 1;
  });
  lua_setfield(state, -2, "CS");
  AddSocketModules(state);
}

// The step of require that asks the loaders and sources.
int LuaEnv::FindModule(lua_State* state) {
  const std::string module = lua_tostring(state, 1);
  LuaEnv* environment = LuaCore::Current().GetEnvironment();
  if (environment == nullptr) throw ScriptEnded("the script environment has ended");
  // Copies: a loader may add others, or end the environment.
  const std::vector<Loader> loaders = environment->loaders_;
  const std::vector<Source> sources = environment->sources_;
  const auto load = [&](std::string_view chunk, const std::string& name) {
    // A chunk that doesn't compile ends the search with an error; later loaders aren't asked.
    try {
      LoadChunk(state, chunk, "@" + name);
      return 1;
    } catch (const LuaError& error) {
      throw Error(
          fmt::format("error loading module {} from CustomLoader, {}", module, error.what()));
    }
  };
  for (const Loader& loader : loaders) {
    // A fresh copy for each loader, so a name changed by one that found nothing doesn't reach the
    // next.
    std::string name = module;
    const std::optional<Bytes> chunk = loader(name);
    if (chunk) return load({reinterpret_cast<const char*>(chunk->data()), chunk->size()}, name);
  }
  for (const Source& source : sources) {
    const std::optional<Chunk> chunk = source(module);
    if (chunk) return load(chunk->content, module);
  }
  const std::string missing = fmt::format("\n\tno such file '{}' in CustomLoaders!", module);
  // A string instead of a function tells require that nothing was found, and it adds the text to
  // its error.
  return Protect(state, 0, [&](lua_State* inner) {
    lua_pushlstring(inner, missing.data(), missing.size());
    return 1;
  });
}

}  // namespace scenix
