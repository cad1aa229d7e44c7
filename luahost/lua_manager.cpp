/*
 * Brings the game's scripts up and connects them with the frame. StartUp waits for the asset
 * loader, loads the script texts, prepares the shared Lua environment, runs the module "init" and
 * finally fetches the global functions that init has defined. While modules are being required,
 * the environment calls back into ScriptLoader, which hands out the loaded texts. The environment
 * outlives the manager, so what is tied to one manager is either looked up through Instance at the
 * time of the call or dropped in OnDestroy.
 */
#include "luahost/lua_manager.h"

#include <algorithm>
#include <exception>
#include <filesystem>
#include <optional>
#include <utility>

#include <unistd.h>

#include "assets/bundles/asset_bundle_manager.h"
#include "assets/bundles/asset_loader.h"
#include "assets/bundles/track_events.h"
#include "assets/versions/running_version.h"
#include "core/config/season_manager.h"
#include "core/logging/string_ex.h"
#include "core/logging/trace_log.h"
#include "engine/asset/asset.h"
#include "engine/base/log.h"
#include "engine/device/preferences.h"
#include "engine/draw/render_pipeline.h"
#include "engine/frame/time.h"
#include "engine/lua/static_undo.h"
#include "engine/object/register.h"
#include "engine/scene/scene_object.h"
#include "engine/ui/text/text.h"
#include "luahost/lua_environment.h"
#include "luahost/lua_vfs.h"
#include "luahost/script_names.h"
#include "luahost/script_overrides.h"

namespace Druv::Script {

using Base::Analytics;
using Base::AssetBundleManager;
using Base::AssetLoader;
using scenix::Log;
using scenix::Preferences;
using scenix::Routine;
using scenix::Time;

namespace {

// Gives a function that puts global names, the modules and what finds these back as they are now.
constexpr char kNoteNames[] = R"(
  local restores = {}
  for _, names in ipairs {_G, package.loaded, package.preload, package.loaders} do
    local was, meta = {}, getmetatable(names)
    for name, value in pairs(names) do was[name] = value end
    restores[#restores + 1] = function()
      for name in pairs(names) do names[name] = was[name] end
      for name, value in pairs(was) do rawset(names, name, value) end
      pcall(setmetatable, names, meta)  -- scripts may refuse unknown globals, and protect that
    end
  end
  return function()
    for _, restore in ipairs(restores) do restore() end
  end)";

// Called with 1 before the texts are loaded and with 0 afterwards, so the two events enclose the
// loading.
void TrackLoading(int32_t begin) {
  Analytics::TrackEvent("luascript_load",
                        std::make_shared<scenix::ValueMap>(scenix::ValueMap{{"log_begin", begin}}),
                        1);
}

// The manager would keep it until memory runs low, though its texts have been taken.
void ReleaseScriptBundle() {
  const std::string bundle = LuaManager::LuaScriptAssetBundleNameWithSeason();
  AssetLoader::UnloadAssetBundle(bundle, false);
  AssetBundleManager::UnloadMainBundle(AssetBundleManager::GetLoadState(bundle));
}

// Gives null both when no object has the path and when the object has no rectangle, so callers
// need a single check.
scenix::Ref<scenix::UIRectangle> FindRectangle(const char* path) {
  const auto object = scenix::SceneObject::Find(path);
  return object ? object->GetComponent<scenix::UIRectangle>() : nullptr;
}

}  // namespace

// Nothing is put between the season path and the name here or in the three methods below, so a
// separator has to come with the path.
std::string LuaManager::LuaScriptAssetBundleNameWithSeason() {
  return Base::SeasonManager::GetSeasonPath() + "luascript";
}
std::string LuaManager::LuaScriptVFSAssetBundleNameWithSeason() {
  return Base::SeasonManager::GetSeasonPath() + "luascript_vfs";
}
std::string LuaManager::PBAssetBundleNameWithSeason() {
  return Base::SeasonManager::GetSeasonPath() + "exec_pb_0.asset";
}
std::string LuaManager::PBAssetVFSBundleNameWithSeason() {
  return Base::SeasonManager::GetSeasonPath() + "exec_pb_0_vfs.asset";
}

bool LuaManager::IsSystem32() {
  // Tells the width of the running process, not of the device: a 32-bit process on a 64-bit device
  // has pointers of 4 bytes.
  return sizeof(void*) == 4;
}

int32_t LuaManager::GetLuaMemory() {
  // Uses GetIfMade because LuaEnv would create an environment, or throw after the component's end,
  // just to report a number.
  scenix::LuaEnv* environment = LuaEnvironment::GetIfMade();
  return environment == nullptr ? 0 : environment->GetMemoryKilobytes();
}

void LuaManager::Awake() {
  // The newest manager takes over Instance without a check, which is why OnDestroy compares before
  // it clears it.
  Instance = this;
  GetSceneObject()->KeepAcrossScenes();
  compiler_ = std::make_shared<ScriptCompiler>();
}

void LuaManager::Start() {
  // Run as a routine, because it waits for the asset loader and the downloads over several frames.
  // Update is already being called meanwhile.
  StartRoutine(StartUp());
}

Routine LuaManager::StartUp() {
  mainThreadId = static_cast<int32_t>(gettid());
  Log::Info("check main thread id {0}", mainThreadId);
  while (!AssetLoader::IsReady()) co_await scenix::NextFrame();

  TrackLoading(1);
  Log::Warning("cost time, 开始加载文本:{0}", Time::SinceStartup());
  // Finished before any script is required, since the loader asks LuaUpdateTest for each module
  // first.
  co_await LuaUpdateTest::Download();
  decryptorStartTime = Time::SinceStartup();
  decryptorPercent = 0;
  InitProgressUI();
  ReadSwitches();
  co_await LoadScripts();
  TrackLoading(0);
  Log::Warning("cost time, 文本加载完成{0}", Time::SinceStartup());
  // Has to follow LoadScripts, which needs the bundle; from here on the texts are held in the
  // manager's own maps.
  ReleaseScriptBundle();

  compiler_->Start();
  SetUpEnvironment();
  SetLuaGlobals();
  // Scripts that stand in for a step may have started the game over: "init" is the next one's.
  if (!GetSceneObject()->IsActiveInHierarchy()) co_return;
  // When this is false the game is starting over, so nothing of this run may be hooked up: no
  // tracebacks, no frame functions and no call to Started.
  if (!RunInit()) co_return;
  Log::Warning("cost time, lua环境初始化完成:{0}", Time::SinceStartup());
  InstallTracebacks();
  // Must come after RunInit, because the functions are globals that the scripts define while they
  // run.
  FetchFrameFunctions();
  Started();
}

void LuaManager::ReadSwitches() {
  // Both conditions are needed: in a 64-bit process the stored switch has no effect.
  useBytesFile = IsSystem32() && Preferences::GetInt("sw_lua_to_binary") == 1;
  if (useBytesFile) Log::Info("检测到32位系统, 切换32位字节码");
  Log::Info("check dll luau macro false");
  isPBNew = true;
  isVFSLoader = Preferences::GetInt("sw_vfs_loader") == 1;
  std::error_code ignored;  // whoever writes there tells the reason
  std::filesystem::create_directories(::LuaVFS::LuaVFS::Root(), ignored);
  // The stored switch can turn the loader on but not off: after SetIsByteCodeLoader(true) the flag
  // stays true even with a stored 0.
  bIsByteCodeLoader = bIsByteCodeLoader || Preferences::GetInt("sw_bytecode_loader") == 1;
  ApplyServerMarks();
}

// The environment outlives this component and keeps its loaders, so one serves all managers.
void LuaManager::AddLoaderOnce(scenix::LuaEnv& environment) {
  // The loader's capture holds the token, so the token lives exactly as long as the environment
  // keeps the loader. A second manager on the same environment finds it alive and adds nothing;
  // after a reset it has expired, and the new environment gets a loader of its own.
  static std::weak_ptr<void> added;  // ends with the environment
  if (!added.expired()) return;
  const auto token = std::make_shared<char>();
  added = token;
  environment.AddLoader([token](std::string& module) -> std::optional<scenix::Bytes> {
    // A developer's version of a module goes before the loaded one. Instance is read at each call,
    // so the loader serves whichever manager is current, and without one it finds nothing and
    // leaves the module to the environment's other sources.
    if (auto fromDeveloper = LuaUpdateTest::LoadHotFixTest(module)) return fromDeveloper;
    return Instance ? Instance->ScriptLoader(module) : std::nullopt;
  });
}

void LuaManager::SetUpEnvironment() {
  luaEnv = LuaEnvironment::LuaEnv();
  AddLoaderOnce(*luaEnv);

  const scenix::LuaTable protocols = luaEnv->NewTable();
  // The scripts find the protocol data in one global table, keyed by name. It is set before init
  // runs, so init can read it.
  for (const auto& [name, bytes] : binaryPBData) protocols.Set(name, bytes);
  luaEnv->GetGlobals().Set(EssentialPBTableName, protocols);
  // Logged before the map is cleared, as the count would be 0 afterwards.
  Log::Warning("pre load pb set to lua {0}", binaryPBData.size());
  binaryPBData.clear();
}

// A script is handed out once: it is compiled by then, and its text is no longer needed.
std::optional<scenix::Bytes> LuaManager::ScriptLoader(const std::string& module) {
  for (Scripts* scripts : {&m_ScriptTextBytes, &m_backupScriptTextBytes}) {
    // extract takes the entry out of the map, so the bytes can be moved instead of copied and the
    // map shrinks with each module.
    auto found = scripts->extract(module);
    if (!found.empty()) return std::move(found.mapped());
    // The backup texts are for 32-bit processes only. Elsewhere the search ends after the first
    // map, even when the module is not in it.
    if (!IsSystem32()) break;
  }
  return std::nullopt;
}

void LuaManager::SetLuaGlobals() {
  const scenix::LuaTable globals = luaEnv->GetGlobals();
  // Left unset rather than set to false when the pipeline is inactive; Lua treats the missing
  // global as false.
  if (scenix::RenderPipeline::isActive) globals.Set("__ENABLE_URP", true);
  globals.Set("__SCENIX_2022_3_OR_NEWER", true);
  globals.Set("__ORIGINAL_BIT64", true);
  globals.Set("__PerfTest", scenix::Delegate<void(const std::string&)>(
                                [](const std::string&) { Time::SteadyMilliseconds(); }));
}

// False when the game starts over, with another version.
bool LuaManager::RunInit() {
  // Taken before init runs, so the names noted are those without its effects. Restoring removes a
  // global that init added, resets one that it changed and brings back one that it deleted. It
  // goes in two passes, since Lua allows existing fields to be changed or cleared during a
  // traversal but not new ones to be added.
  const auto restoreNames =
      scenix::FromValue<scenix::Delegate<void()>>(luaEnv->Run(kNoteNames, "chunk").at(0));
  const scenix::StaticUndo undo;  // the restart that gives the version up takes it back
  try {
    luaEnv->Run("require \"init\"", "chunk");
    return true;
  } catch (const std::exception& error) {
    // If there is no version to give up, the original exception goes on to the caller. Otherwise
    // it is logged, the Lua names are put back and false tells StartUp to stop.
    if (!Base::RunningVersion::GiveUp("its scripts don't start")) throw;
    Log::Exception(error, this);
    restoreNames();  // the next version has the same, or none of them
    return false;
  }
}

// Gives both loggers the same function. It looks the environment up at each call instead of
// keeping a pointer, so a log entry written after a reset gets an empty traceback and does not
// touch an environment that is gone.
void LuaManager::InstallTracebacks() {
  const auto traceback = []() -> std::string {
    scenix::LuaEnv* environment = LuaEnvironment::GetIfMade();
    if (environment == nullptr) return {};
    std::string text;
    for (const scenix::Value& part : environment->Run("return debug.traceback()", "chunk")) {
      text += scenix::ToText(part);
    }
    return text;
  };
  Base::StringEx::GetluaStack = traceback;
  Base::TraceLog::PrintTraceBack = traceback;
}

void LuaManager::FetchFrameFunctions() {
  const scenix::LuaTable globals = luaEnv->GetGlobals();
  // The signature is deduced from the delegate, which fixes how the Lua function is called. A
  // global that is missing or no function leaves its delegate unset.
  const auto find = [&globals]<class Signature>(const char* name, scenix::Delegate<Signature>& to) {
    if (const auto function = globals.Get<scenix::LuaFunction>(name))
      to = function->To<Signature>();
  };
  // Each function is fetched once. A script that assigns another function to the global Update
  // later does not change what the manager calls.
  find("ClickBackBtn", ClickBackBtn);
  find("FixedUpdate", FixedUpdateFunc);
  find("Update", UpdateFunc);
  find("LateUpdate", LateUpdateFunc);
  find("OnEndOfFrame", OnEndOfFrameFunc);
  find("UpdateOnDemand", UpdateOnDemandFunc);
}

// Marks the packs that are complete, so that the next start uses them.
void LuaManager::Update() {
  // Update already runs while StartUp is waiting. luaEnv is set only after the compiler has been
  // started, so nothing is collected before that.
  if (luaEnv == nullptr) return;
  const auto finished = compiler_->TakeFinished();
  for (const auto& [name, checkSum] : finished) {
    // The checksum is stored along with the mark, and a single Save covers all packs of this
    // frame. A frame in which nothing finished writes nothing.
    Preferences::SetText(CheckSumKey(name), scenix::ToText(checkSum));
    Preferences::SetInt(name, 1);
  }
  if (!finished.empty()) Preferences::Save();
}

void LuaManager::OnDestroy() {
  // The delegates refer to functions in the Lua environment, which outlives the manager, so they
  // are let go here.
  ClickBackBtn = nullptr;
  FixedUpdateFunc = UpdateFunc = UpdateOnDemandFunc = nullptr;
  LateUpdateFunc = OnEndOfFrameFunc = nullptr;
  m_ScriptTextBytes.clear();
  m_backupScriptTextBytes.clear();
  binaryPBData.clear();
  // A newer manager may have taken Instance over in its Awake, and the end of an old one must not
  // clear that.
  if (Instance == scenix::Ref<LuaManager>(this)) Instance = nullptr;
  ::LuaVFS::LuaVFS::Shutdown();
  compiler_ = nullptr;
}

// Sizes the bar by the canvas: at a width of 1440 the background becomes 1408 wide and the fill
// 1370. If one of the three is missing nothing is changed, and the background is shown only after
// both sizes are set.
void LuaManager::InitProgressUI() {
  const auto canvas = FindRectangle("StartupCanvas");
  const auto background = FindRectangle("StartupCanvas/Tips/content/progressBg");
  const auto fill = FindRectangle("StartupCanvas/Tips/content/progressBg/progressFill");
  if (!canvas || !background || !fill) return;
  const float width = canvas->GetSize().x;
  background->SetSize(scenix::Axis::Horizontal, width * 0.9777778f);
  fill->SetSize(scenix::Axis::Horizontal, width * 0.9513889f);
  background->GetSceneObject()->SetActive(true);
}

void LuaManager::SetDecryptorPercent(float percent) {
  const auto fill = FindRectangle("StartupCanvas/Tips/content/progressBg/progressFill");
  const auto object = scenix::SceneObject::Find("StartupCanvas/Tips/content/percent");
  const auto text = object ? object->GetComponent<scenix::UIText>() : nullptr;
  if (!fill || !text) return;
  // Values outside 0 to 1 are clamped, so 1.7 shows a full bar of 458 and "100%". 0.5 gives a
  // width of 229 and "50%", and since the cast cuts off the fraction, 0.999 still reads "99%".
  const float shown = std::clamp(percent, 0.0f, 1.0f);
  fill->SetSizeDelta({458 * shown, 19});
  text->SetText(scenix::ToText(static_cast<int32_t>(shown * 100)) + "%");
}

void LuaManager::SetIsByteCodeLoader(bool flag) {
  bIsByteCodeLoader = flag;
}

bool LuaManager::IsCoreScriptLoadFromVFS() const {
  return bIsCoreScriptLoadFromVFS;
}

void LuaManager::RegisterDestroy(const scenix::Delegate<void()>&) {}

float LuaManager::GetDecryptorPercent() const {
  return decryptorPercent;
}

namespace {
const bool kTables = scenix::RegisterEnum<SEL_TABLE, SEL_TABLE::en_ulvex, SEL_TABLE::cn>();
// Registers the members by which the manager can be reached through its class description. Root
// belongs to LuaVFS and so gets a name of its own here, VFSRoot.
const auto kLuaManager = scenix::Register<LuaManager, scenix::Component>()
                             .Field<&LuaManager::Instance>()
                             .Method<&LuaManager::SetIsByteCodeLoader>()
                             .Method<&LuaManager::IsCoreScriptLoadFromVFS>()
                             .Method<&LuaManager::AddRKLoader>()
                             .Method<&LuaManager::LoadVFSAsync>()
                             .Method<&LuaManager::LoadByteCodeAsync>()
                             .Method<&LuaManager::GetCacheRawName>()
                             .Method<&LuaManager::HasByteCodeCache>()
                             .Method<&LuaManager::UsePersistentFiles>()
                             .Method<&LuaManager::RemoveHastAssetByABName>()
                             .Property<&LuaManager::LuaScriptAssetBundleNameWithSeason>()
                             .Property<&LuaManager::LuaScriptVFSAssetBundleNameWithSeason>()
                             .Property<&LuaManager::PBAssetBundleNameWithSeason>()
                             .Property<&LuaManager::PBAssetVFSBundleNameWithSeason>()
                             .MethodNamed<&::LuaVFS::LuaVFS::Root>("VFSRoot")
                             .Method<&LuaManager::IsSystem32>()
                             .Method<&LuaManager::GetLuaMemory>()
                             .Method<&LuaManager::RegisterDestroy>()
                             .Method<&LuaManager::GetDecryptorPercent>()
                             .Field<&LuaManager::TabelMarkCn>()
                             .Field<&LuaManager::bNonLua>()
                             .Field<&LuaManager::bDeleteLua>()
                             .Field<&LuaManager::bCachingLua>()
                             .Field<&LuaManager::isPBNew>()
                             .Field<&LuaManager::isVFSLoader>()
                             .Field<&LuaManager::useBytesFile>()
                             .Field<&LuaManager::EssentialPBTableName>()
                             .Field<&LuaManager::bSimulatAbAndLocalLua>()
                             .Field<&LuaManager::LUA_SCRIPT_ASSET_ENABLE>()
                             .Field<&LuaManager::LUA_PRECOMPILE_ENABLE>()
                             .Field<&LuaManager::mainThreadId>();
}  // namespace

// These are the steps that scripts may stand in for, so their signatures matter beyond the C++
// callers. The last three are free functions, registered with the manager's own steps.
const bool LuaManager::kSteps = scenix::Extend<LuaManager>()
                                    .Step<&LuaManager::ScriptLoader>()
                                    .Step<&LuaManager::SetLuaGlobals>()
                                    .Step<&LuaManager::InitProgressUI>()
                                    .Step<&LuaManager::SetDecryptorPercent>()
                                    .Step<&LuaManager::LoadVFSCoro>()
                                    .Step<&LuaManager::LoadByteCodeCoro>()
                                    .Step<&LuaManager::OnWaitUntilDecrytorComplete>()
                                    .Step<&IsBytesFile>()
                                    .Step<&RemoveLuaBytesShortPostfix>()
                                    .Step<&RemoveBinaryPBPostFix>();

}  // namespace Druv::Script
