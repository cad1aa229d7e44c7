/*
 * Hosts one mini-game, from finding its entry class to giving the player back to the main game.
 * Awake leaves InitGame as the preloader's callback; InitGame takes the game from the entry
 * class's static Instance, opens it with a loader and a messager bound to this host, and waits for
 * PLAYING. On "Finish" OnMessage closes the game and destroys the object; OnDisable switches the
 * startup canvas on again and OnDestroy calls loadGameFinish. Instance and the preloader's
 * callback are shared by all hosts.
 */
#include "minigames/host/mini_game_manager.h"

#include <algorithm>
#include <utility>

#include "core/logging/obj_ex.h"
#include "engine/asset/asset_bundle.h"
#include "engine/base/guard.h"
#include "engine/code/code_loader.h"
#include "engine/draw/camera.h"
#include "engine/object/register.h"
#include "engine/scene/scene_object.h"
#include "engine/ui/events/raycaster.h"
#include "minigames/host/catalogue.h"
#include "minigames/host/load_mgr.h"
#include "minigames/host/preloader.h"
#include "minigames/lua/texts/language_mgr.h"

namespace MiniGame::Preload {

using namespace scenix;
using zerk::IFGame;
using Preloader = MiniGameAssetBundleManager;

namespace {

const Class* FindAmong(const std::vector<const Class*>& classes, std::string_view name) {
  const auto found = std::ranges::find_if(classes, [&](const Class* type) {
    return type->GetShortName() == name || type->GetFullName() == name;
  });
  return found == classes.end() ? nullptr : *found;
}

// The first one; others are refused.
Ref<MiniGameManager> FindHostOf(const SceneObject& object) {
  for (const Ref<Component>& host : object.GetComponents(ClassOf<MiniGameManager>())) {
    if (!host->IsMarkedDestroyed()) return static_cast<MiniGameManager*>(host.Get());
  }
  return nullptr;
}

template <class T>
void Enable(std::string_view path, bool enabled) {
  const Ref<SceneObject> object = SceneObject::Find(path);
  if (const Ref<T> component = object ? object->GetComponent<T>() : nullptr) {
    component->SetEnabled(enabled);
  }
}

}  // namespace

const std::string& MiniGameManager::GetEntryName() {
  if (MiniGameEnterCSharp.empty()) MiniGameEnterCSharp = "SorvelPreloadEnter";
  return MiniGameEnterCSharp;
}

void MiniGameManager::Awake() {
  if (FindHostOf(*GetSceneObject()) != Ref<MiniGameManager>(this)) {
    Log::Error("{0} has a mini-game's host already", GetName());
    // The host refused here has set neither Instance nor the callback, so the first one keeps
    // both.
    return DestroyImmediate(this);
  }
  // Called for its effect: it fills in the default name, which MiniGameEnterCSharpType reads from
  // the field.
  GetEntryName();
  levelId = 1;
  Instance = this;
  // Set before a preloader is added, so that it is in place however soon the manifest is there.
  Preloader::loadManifestFinishCb = Bind<&MiniGameManager::InitGame>(Ref<MiniGameManager>(this));
  // One on the same object may be about to wake.
  if (!Preloader::FindLasting() && !GetSceneObject()->GetComponent<Preloader>()) {
    GetSceneObject()->AddComponent<Preloader>();
  }
}

// Searches the loaded assemblies first and then all classes, so a class from an assembly wins over
// one of the same name elsewhere. The result is kept in the member; only a failed search is
// repeated.
const Class* MiniGameManager::MiniGameEnterCSharpType() {
  const Class*& type = miniGameEnterCSharpType;
  for (const auto& assembly : CodeLoader::GetAssemblies()) {
    if (type == nullptr) type = FindAmong(assembly->classes, MiniGameEnterCSharp);
  }
  if (type == nullptr) type = FindAmong(Class::All(), MiniGameEnterCSharp);
  return type;
}

// Goes from the class up through its bases and looks at the static field that each declares
// itself. A field that holds no game does not end the search, and a null type gives null at once.
SharedRef<IFGame> MiniGameManager::GetProperty(const Class* type, std::string_view propertyName) {
  for (; type != nullptr; type = type->GetBase()) {
    const FieldInfo* field = type->FindField(propertyName);
    if (field == nullptr || field->owner != type || !field->isStatic) continue;
    if (auto game = IFGame::From(field->Get(nullptr))) return game;
  }
  return nullptr;
}

void MiniGameManager::InitGame() {
  // The loader comes first, so that the entry class can ask for assets as soon as its code runs.
  InitLoadMgr();
  const Class* entry = MiniGameEnterCSharpType();
  miniGameCtr = GetProperty(entry, "Instance");
  if (miniGameCtr == nullptr) {
    Log::Error("Not Find MiniGameEnterCSharpType Class:{0}",
               entry == nullptr ? "" : entry->GetShortName());
    return Destroy(this);
  }
  // Instance has been read by now, so the entry must have its game there before InitEvent.
  CallEntry("InitEvent");
  const Ref<MiniGameManager> self = this;
  // This copy of the pointer holds the game until Open returns, even if miniGameCtr changes during
  // the call.
  std::shared_ptr(miniGameCtr)
      ->Open(levelId, Bind<&MiniGameManager::Load>(self), Bind<&MiniGameManager::OnMessage>(self));
  // Awake sets 1, so further calls of InitGame open 2, 3 and so on; at INT32_MAX the level stays,
  // as one more would overflow.
  if (levelId < INT32_MAX) ++levelId;
  StartRoutine(WaitHideLoadCanvas());
}

void MiniGameManager::CallEntry(std::string_view method) {
  if (miniGameEnterCSharpType == nullptr) return;
  for (const MethodInfo* found : miniGameEnterCSharpType->FindMethods(method)) {
    // Overloads with inputs are passed over, and an entry without a fitting method is no error.
    if (!found->isStatic || found->type->inputs != 0) continue;
    found->Call(nullptr, {});
    return;
  }
}

void MiniGameManager::InitLoadMgr() {
  zerk::MiniGameBase::LoadMgr::Instance()->Create(
      Bind<&MiniGameManager::Load>(Ref<MiniGameManager>(this)));
}

void MiniGameManager::Load(const std::string& assetBundleName, IFGame::Loaded cb) {
  Preloader::Instance->LoadAsync(assetBundleName, [cb](Ref<AssetBundle> bundle) {
    // For a bundle that is absent or empty the callback gets null, so the game hears of the
    // failure. Of several assets only the first is handed over.
    const bool hasAsset = bundle && !bundle->GetAssetNames().empty();
    if (cb) cb(hasAsset ? bundle->LoadAsset(bundle->GetAssetNames().front()) : nullptr);
  });
}

// Whatever goes wrong in the game's closing, the player must get back to the main game.
void MiniGameManager::OnMessage(const std::string& eventname, const ValueList&) {
  // The flag changes only for "Finish" and is set before Close, so a game that sends "Finish"
  // again while closing is not closed twice.
  if (eventname != "Finish" || std::exchange(isFinished_, true)) return;
  if (const auto game = miniGameCtr) Guard([&] { game->Close(); }, this);
  Destroy(GetSceneObject());
}

Routine MiniGameManager::WaitHideLoadCanvas() {
  while (!isFinished_ && miniGameCtr && miniGameCtr->State() != zerk::GAME_STATE::PLAYING) {
    co_await NextFrame();
  }
  SetUpdateCanvasActive(false);
}

void MiniGameManager::SetUpdateCanvasActive(bool active) {
  Enable<UIRaycaster>("/StartupCanvas", active);
  Enable<Camera>("/StartupCanvas/Camera", active);
}

void MiniGameManager::OnDisable() {
  // Guarded, so that an exception from CloseEvent cannot keep the startup canvas from coming back.
  if (miniGameCtr) Guard([this] { CallEntry("CloseEvent"); }, this);
  SetUpdateCanvasActive(true);
}

void MiniGameManager::OnDestroy() {
  // First, as the callback may open the next mini-game.
  if (Instance == Ref<MiniGameManager>(this)) {
    Instance = nullptr;
    zerk::Lang::LanguageMgr::Instance()->ExpectNewGame();
  }
  if (Preloader::loadManifestFinishCb ==
      Bind<&MiniGameManager::InitGame>(Ref<MiniGameManager>(this))) {
    // Cleared only when it is this host's own; another host may have put its callback here since.
    Preloader::loadManifestFinishCb = nullptr;
  }
  // The field is emptied before the call, so the callback can set a new one without its being
  // lost.
  if (const auto finish = std::exchange(loadGameFinish, nullptr)) finish();
}

void MiniGameManager::Print(const ValueList& args) {
  global::ObjEx::Print("", args);
}

void MiniGameManager::OnMiniGameEnterCSharpChange() {
  MiniGameEnterCSharp.resize(zerk::MiniGameBase::WithoutExtension(MiniGameEnterCSharp).size());
}

void MiniGameManager::OnMiniGameEnterLuaChange() {
  // Logged before the cut, so the log has the name with its extension.
  Log::Info(MiniGameEnterLua);
  MiniGameEnterLua.resize(zerk::MiniGameBase::WithoutExtension(MiniGameEnterLua).size());
}

namespace {
const auto kHost = Register<MiniGameManager, Component>()
                       .Field<&MiniGameManager::Instance>()
                       .Field<&MiniGameManager::MiniGameEnterCSharp>()
                       .Field<&MiniGameManager::MiniGameEnterLua>()
                       .Field<&MiniGameManager::miniGameCtr>()
                       .Field<&MiniGameManager::loadGameFinish>()
                       .Field<&MiniGameManager::levelId>()
                       .Property<&MiniGameManager::MiniGameEnterCSharpType>()
                       .Method<&MiniGameManager::GetProperty>()
                       .Method<&MiniGameManager::InitGame>()
                       .Method<&MiniGameManager::InitLoadMgr>()
                       .Method<&MiniGameManager::Load>()
                       .Method<&MiniGameManager::OnMessage>()
                       .Method<&MiniGameManager::SetUpdateCanvasActive>()
                       .Method<&MiniGameManager::WaitHideLoadCanvas>()
                       .Method<&MiniGameManager::Print>()
                       .Method<&MiniGameManager::OnMiniGameEnterCSharpChange>()
                       .Method<&MiniGameManager::OnMiniGameEnterLuaChange>();
}

}  // namespace MiniGame::Preload
