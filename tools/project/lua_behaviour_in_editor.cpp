/*
 * Enabling the component closes its old Lua environment, opens a new one with a sandbox table,
 * runs the script there and keeps its start, update and ondestroy for later. ExeScript goes the
 * same way and then runs a snippet in the same sandbox. A script can call back through `self` and
 * so replace or drop the environment it runs in, which is why code that enters Lua holds its own
 * copy of what it uses.
 */
#include "tools/project/lua_behaviour_in_editor.h"

#include <regex>

#include "engine/base/log.h"
#include "engine/device/device.h"
#include "engine/frame/time.h"
#include "engine/object/register.h"
#include "tools/project/text_files.h"

namespace global {

using namespace scenix;

namespace {

// Two folders above the project: with data in "/w/a/game/Assets" this is "/w/Src/Proto/Message".
std::string ProtocolFolder() {
  return Device::DataPath() + "/../../../Src/Proto/Message";
}

// The dots of a module's name are not folders: "a.b" is the file "a.b.txt" at any depth. Earlier
// folders win, and missing ones are passed over.
std::optional<Bytes> FindModule(const std::vector<std::string>& folders,
                                const std::string& module) {
  for (const std::string& folder : folders) {
    if (!std::filesystem::is_directory(folder)) continue;
    for (const auto& file : tools::FilesUnder(folder)) {
      if (file.filename() != module + ".txt") continue;
      const std::string text = tools::ReadText(file);
      return Bytes(text.begin(), text.end());
    }
  }
  return std::nullopt;
}

// By value: the function may have its component start anew.
void CallIfAny(LuaFunction function) {
  if (function) function.Call();
}

}  // namespace

std::vector<std::string> LuaBehaviourInEditor::GET_PROTO_PATH() {
  std::vector<std::string> paths;
  for (const auto& file : tools::FilesUnder(ProtocolFolder())) {
    if (file.extension() == ".proto") paths.push_back(file);
  }
  return paths;
}

std::vector<std::string> LuaBehaviourInEditor::GET_MicroServiceType() {
  // The name ends before an "=", with or without a space: "MicroService_Mail=2;" gives
  // "MicroService_Mail". A line without "=" gives nothing.
  const std::regex service(R"((MicroService_\S+).*=)");
  std::vector<std::string> names;
  for (const std::string& line : tools::ReadLines(ProtocolFolder() + "/lua.proto")) {
    if (std::smatch match; std::regex_search(line, match, service)) names.push_back(match[1]);
  }
  names.push_back("None");
  return names;
}

void LuaBehaviourInEditor::Exe() {
  ExeScript(Script);
}

// `Script` is a copy, so it outlasts a change to the member, or the end of the component, while
// OnEnable runs.
ValueList LuaBehaviourInEditor::ExeScript(std::string Script) {
  Log::Info(Script);
  OnEnable();
  if (!own_) return {};  // the script ended its component
  // The extra pointer keeps the environment open until the snippet returns, even if the snippet
  // calls `self:Exe()`.
  return std::shared_ptr(own_)->Run(Script, chunk, &scriptEnv);
}

void LuaBehaviourInEditor::OnEnable() {
  MakeSandbox();
  // Running the script may replace both members, so the lookups below use these copies.
  const LuaTable sandbox = scriptEnv;
  const SharedRef<LuaEnv> running = own_;
  running->Run(luaScript->GetText(), chunk, &sandbox);
  const auto find = [&](std::string_view name) {
    return sandbox.Get<LuaFunction>(name).value_or(LuaFunction());
  };
  luaStart = find("start");
  luaUpdate = find("update");
  luaOnDestroy = find("ondestroy");
  // This comes last because awake may start the component anew, and nothing after it may overwrite
  // what that run stored.
  CallIfAny(find("awake"));
}

void LuaBehaviourInEditor::Start() {
  CallIfAny(luaStart);
  // Exe makes a new sandbox, so awake runs again there, but its start is not called.
  if (startWhenPlay) Exe();
}

void LuaBehaviourInEditor::Update() {
  CallIfAny(luaUpdate);
  // The time and the latest environment are shared by all components, so together they tick about
  // once a second: after a tick at 10.0, nothing happens at 10.9, but 11.1 ticks.
  if (Time::Now() - lastGCTime <= GCInterval) return;
  if (const auto latest = luaEnv.lock()) latest->Tick();
  lastGCTime = Time::Now();
}

void LuaBehaviourInEditor::OnDestroy() {
  // The function lives in the environment, so it has to run before the sandbox is dropped.
  CallIfAny(luaOnDestroy);
  DropSandbox();
  injections.clear();
}

void LuaBehaviourInEditor::MakeSandbox() {
  DropSandbox();
  luaEnv = own_ = std::make_shared<LuaEnv>();
  chunk = luaScript ? luaScript->GetName() : "LuaBehaviour";
  scriptEnv = own_->NewTable();
  const LuaTable meta = own_->NewTable();
  // Names the sandbox lacks are read from the globals, while assignments stay in the sandbox.
  meta.Set("__index", own_->GetGlobals());
  scriptEnv.SetMetatable(meta);
  scriptEnv.Set("self", Ref(this));
  if (useType == UseType::NETGENERATOR) {
    scriptEnv.Set("clientPath", Device::DataPath() + "/../");
    scriptEnv.Set("rootPath", rootPath);
    scriptEnv.Set("microServiceType", microServiceType);
  }
  // Set last, so an injection replaces a name from above that it shares.
  for (const auto& [name, value] : injections) scriptEnv.Set(name, value);
  // The loader has its own copy of `loaders`; later changes count from the next sandbox on.
  own_->AddLoader([folders = loaders](std::string& module) { return FindModule(folders, module); });
}

void LuaBehaviourInEditor::DropSandbox() {
  // The functions and the table refer to the environment, so they are let go before it.
  luaStart = luaUpdate = luaOnDestroy = {};
  scriptEnv = {};
  own_.reset();
}

const bool kUseTypes = RegisterEnum<UseType, UseType::NETGENERATOR, UseType::OTHER>();
namespace {
const auto kInjection = Register<Injection>().Field<&Injection::name>().Field<&Injection::value>();
const auto kLuaBehaviourInEditor = Register<LuaBehaviourInEditor, Component>()
                                       .Field<&LuaBehaviourInEditor::useType>()
                                       .Field<&LuaBehaviourInEditor::rootPath>()
                                       .Field<&LuaBehaviourInEditor::microServiceType>()
                                       .Field<&LuaBehaviourInEditor::startWhenPlay>()
                                       .Field<&LuaBehaviourInEditor::luaScript>()
                                       .Field<&LuaBehaviourInEditor::Script>()
                                       .Field<&LuaBehaviourInEditor::injections>()
                                       .Field<&LuaBehaviourInEditor::loaders>()
                                       .Method<&LuaBehaviourInEditor::GET_PROTO_PATH>()
                                       .Method<&LuaBehaviourInEditor::GET_MicroServiceType>()
                                       .Method<&LuaBehaviourInEditor::Exe>()
                                       .Method<&LuaBehaviourInEditor::ExeScript>();
}  // namespace

}  // namespace global
