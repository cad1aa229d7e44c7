/*
 * Runs a mini-game's scripts in an environment that is either made here and owned through own_, or
 * handed in and only borrowed. luaEnv is the handle for both kinds; InitLuaEnv, SetCustomLuaEnv
 * and DisposeLuaEnv keep it in step with own_. Create and CreateAsync set the environment up and,
 * unless one is handed in, load the common script. Modules are looked up by file name among the
 * .txt files below CasualGame. Loading and running go through RunGuarded, which logs script
 * errors, and Update ticks the environment.
 */
#include "minigames/lua/lua_vm_manager.h"

#include <algorithm>
#include <system_error>
#include <utility>

#include "engine/base/file.h"
#include "engine/base/log.h"
#include "engine/device/device.h"
#include "engine/object/register.h"
#include "luahost/lua_environment.h"

namespace zerk::MiniGameBase {

using namespace scenix;
using Druv::Script::LuaEnvHandle;
namespace fs = std::filesystem;

namespace {

constexpr std::string_view kScriptExtension = ".txt";

// Sorted, so that the same one of two files of a name is found on every phone.
std::vector<fs::path> ListScripts(const fs::path& folder) {
  std::vector<fs::path> files;
  std::error_code error;
  // Errors come back as codes and end the walk, so a folder that can't be read gives a shorter or
  // empty list and no exception.
  for (fs::recursive_directory_iterator entry(folder, error), end; entry != end;
       entry.increment(error)) {
    if (entry->path().extension() == kScriptExtension && !entry->is_directory(error)) {
      files.push_back(entry->path());
    }
  }
  std::sort(files.begin(), files.end());
  return files;
}

}  // namespace

std::optional<Bytes> LuaVmManager::SafeReadAllBytes(const std::string& inFile) {
  std::error_code ignored;
  // A script that wasn't found arrives as an empty path and gives nothing, without a log line.
  // Only a file that is there and can't be read is logged.
  if (!fs::is_regular_file(inFile, ignored)) return std::nullopt;
  try {
    return ReadFile(inFile);
  } catch (const Error& error) {
    Log::Error("SafeReadAllBytes failed! path = {0} with err = {1}", inFile, error.what());
    return std::nullopt;
  }
}

void LuaVmManager::Create(Handle environment) {
  // An environment from outside is taken as it is: it gets no loader, and the common script isn't
  // loaded into it.
  if (environment != nullptr) return SetCustomLuaEnv(std::move(environment));
  InitLuaEnv();
  LoadCommonLua();
}

// With an environment given, cb runs before this returns. Without one it runs at the end of the
// routine, after the common script.
void LuaVmManager::CreateAsync(Handle environment, Delegate<void()> cb) {
  if (environment == nullptr) {
    StartRoutine(WaitLoadAllLua(std::move(cb)));
    return;
  }
  SetCustomLuaEnv(std::move(environment));
  if (cb) cb();
}

Routine LuaVmManager::WaitLoadAllLua(Delegate<void()> cb) {
  // Awake sets isDone. Once it has, the routine goes straight on and no frame passes.
  while (!isDone) {
    Log::Info("WaitLoadAllLua !!!!");
    co_await EndOfFrame();
  }
  InitLuaEnv();
  LoadCommonLua();
  if (cb) cb();
}

void LuaVmManager::SetCustomLuaEnv(Handle environment) {
  // When the manager's own environment is handed back to it, disposing would destroy it and leave
  // a handle to nothing. Null isn't caught here: it ends the own environment and leaves none.
  if (own_ != nullptr && LuaEnvHandle::Of(environment) == own_.get()) return;
  DisposeLuaEnv();
  luaEnv = std::move(environment);
}

LuaVmManager::Handle LuaVmManager::GetLuaEnv() const {
  return LuaEnvHandle::Of(luaEnv) == nullptr ? nullptr : luaEnv;
}

void LuaVmManager::Restart() {
  InitLuaEnv();
}

void LuaVmManager::InitLuaEnv() {
  // A borrowed environment that is still alive stays in use. One of the manager's own is replaced
  // by a fresh one, which is what Restart relies on.
  if (own_ == nullptr && GetLuaEnv() != nullptr) return;
  Log::Info("the mini-game gets a script environment of its own");
  DisposeLuaEnv();
  try {
    own_ = Druv::Script::LuaEnvironment::Make();
  } catch (const Error&) {
    // The old environment is gone by now, so after a failure there's none, and later loads and
    // runs do nothing.
    return Log::Error("InitLuaEnv null!!!");
  }
  luaEnv = std::make_shared<LuaEnvHandle>(*own_);
  // The loader holds this, so the environment must not outlive the manager. OnDispose and
  // OnDestroy both end it.
  own_->AddLoader([this](const std::string& module) { return CustomLoader(module); });
}

void LuaVmManager::DisposeLuaEnv() {
  // A borrowed environment isn't ended, and its handle stays in luaEnv.
  if (own_ == nullptr) return;
  // Cleared first, so that whatever asks for the environment while it's being torn down already
  // gets null.
  luaEnv = nullptr;
  own_.reset();
}

void LuaVmManager::LoadCommonLua() {
  LoadScript(commonMainScriptName);
}

// Without a live environment the work is skipped silently. An Error is logged with its trace and
// goes no further, so callers must tell success by other means.
template <class Work>
void LuaVmManager::RunGuarded(const Work& work) try {
  if (LuaEnv* environment = LuaEnvHandle::Of(luaEnv)) work(*environment);
} catch (const Error& error) {
  Log::Error("luaVm exception : {0}\n {1}", error.what(), error.Trace());
}

void LuaVmManager::LoadScript(const std::string& scriptName) {
  RunGuarded([&](LuaEnv& environment) { environment.Require(scriptName); });
}

void LuaVmManager::ReloadScript(const std::string& scriptName) {
  RunGuarded([&](LuaEnv& environment) {
    // Require keeps what it has loaded in package.loaded and doesn't run it again. With the entry
    // removed, LoadScript reads and runs the file anew.
    const auto loaded = environment.GetGlobals().GetByPath<LuaTable>("package.loaded");
    if (loaded) loaded->Set(scriptName, Value());
  });
  LoadScript(scriptName);
}

std::optional<ValueList> LuaVmManager::SafeDoString(const std::string& scriptContent) {
  // Stays empty both without an environment and after a script error, so a caller can't tell the
  // two apart.
  std::optional<ValueList> results;
  RunGuarded([&](LuaEnv& environment) { results = environment.Run(scriptContent); });
  return results;
}

std::optional<Bytes> LuaVmManager::CustomLoader(const std::string& filepath) {
  Log::Info("___filepath=" + filepath);
  return SafeReadAllBytes(GetAllFilesAndDertorys(Device::DataPath() + "/CasualGame/", filepath));
}

std::string LuaVmManager::GetAllFilesAndDertorys(const std::string& path,
                                                 const std::string& filename) {
  std::error_code ignored;
  if (!fs::is_directory(path, ignored)) return {};
  // Listed once, at the first lookup that finds the folder. Files added later aren't found, and a
  // later call with another path still searches this list.
  if (!allFiles) allFiles = ListScripts(path);
  const std::string wanted = filename + std::string(kScriptExtension);
  for (const fs::path& file : *allFiles) {
    // Folders don't count: "a.b" finds a.b.txt at any depth, and of several the first in path
    // order, so x/deep/a.b.txt comes before y/a.b.txt.
    if (file.filename().native() != wanted) continue;
    Log::Info("the script {0} is {1}", wanted, file.native());
    return file;
  }
  return {};
}

void LuaVmManager::OnDispose() {
  DisposeLuaEnv();
}

void LuaVmManager::Awake() {
  isDone = true;
}

void LuaVmManager::Update() {
  // Goes through the handle each time, so a borrowed environment that has ended is passed over.
  if (LuaEnv* environment = LuaEnvHandle::Of(luaEnv)) environment->Tick();
}

// Does nothing more if OnDispose came first, since own_ is then null already.
void LuaVmManager::OnDestroy() {
  DisposeLuaEnv();
}

namespace {
const auto kManager = Register<LuaVmManager, Component>()
                          .Property<&LuaVmManager::Instance>()
                          .Property<&LuaVmManager::IsApplicationQuit>()
                          .Method<&LuaVmManager::Dispose>()
                          .Method<&LuaVmManager::StartUp>()
                          .Field<&LuaVmManager::commonMainScriptName>()
                          .Method<&LuaVmManager::Create>()
                          .Method<&LuaVmManager::CreateAsync>()
                          .Method<&LuaVmManager::SetCustomLuaEnv>()
                          .Method<&LuaVmManager::GetLuaEnv>()
                          .Method<&LuaVmManager::Restart>()
                          .Method<&LuaVmManager::LoadScript>()
                          .Method<&LuaVmManager::ReloadScript>()
                          .Method<&LuaVmManager::SafeDoString>()
                          .Method<&LuaVmManager::CustomLoader>()
                          .Method<&LuaVmManager::GetAllFilesAndDertorys>()
                          .Step<&LuaVmManager::InitLuaEnv>()
                          .Step<&LuaVmManager::DisposeLuaEnv>()
                          .Step<&LuaVmManager::LoadCommonLua>()
                          .Step<&LuaVmManager::SafeReadAllBytes>()
                          .Step<&LuaVmManager::WaitLoadAllLua>()
                          .Step<&LuaVmManager::OnSingletonInit>()
                          .Step<&LuaVmManager::OnDispose>();
}

}  // namespace zerk::MiniGameBase
