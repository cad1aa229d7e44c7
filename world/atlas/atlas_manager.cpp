// The manager's life and its switches.
#include "world/atlas/atlas_manager.h"

#include <utility>

#include "engine/base/log.h"
#include "engine/device/device.h"
#include "engine/draw/material.h"
#include "engine/object/register.h"
#include "engine/scene/scene_object.h"
#include "world/atlas/debug/atlas_debugger.h"
#include "world/atlas/visibility_manager.h"

namespace Vendar::DynamicAtlas {

using scenix::Formats;
using scenix::Log;
using scenix::Ref;
using scenix::TextureCopy;
using Manager = DynamicAtlasManager;

namespace {
constexpr size_t kFirstEntries = 1024;
constexpr const char* kBlitShaders[] = {"Hidden/Copy", "Unlit/Transparent", "Sprites/Default"};
}  // namespace

// The stored flag is cleared first and set again through SetOpen, in the editor only. Elsewhere
// the atlas stays closed until someone calls Open.
void Manager::OnEnable() {
  if (Instance && Instance.Get() != this) return scenix::Destroy(GetSceneObject());
  Instance = this;
  if (std::exchange(OpenDynamicAtlas, false) && scenix::Device::Profile().isEditor)
    SetOpen(enableVisibilityManager);
}

// A second manager that is being destroyed also comes through here; the first check keeps it from
// closing the pages of the one in `Instance`. `_checkedCopyTextureSupport` is kept, so a later
// opening uses the answer already found.
void Manager::OnDisable() {
  if (Instance.Get() != this) return;
  RemoveVisibilityManager();
  Instance = nullptr;
  for (size_t block = 0; block < _pageByBlock.size(); ++block) {
    if (const auto page = std::exchange(_pageByBlock[block], nullptr)) page->Dispose();
  }
  _cache.clear();
  _assetIdToName.clear();
  scenix::DestroyImmediate(_blitMaterial);
  // Comes last, when `Instance` is empty and the pages are gone: a receiver that calls IsOpen from
  // its callback gets false and can't reach a disposed page.
  AnswerAllWaiting();
}

bool Manager::IsOpen() {
  return Instance && Instance->OpenDynamicAtlas;
}

// Does nothing when the atlas is already open, so the argument is then ignored. Use
// EnableVisibilityManager or DisableVisibilityManager to change that later.
void Manager::Open(bool enableVisibilityManager) {
  if (Instance && !IsOpen()) Instance->SetOpen(enableVisibilityManager);
}

// Can be called again on an open atlas: the support check and the material are made once and then
// kept. Passing false clears the switch but does not remove a visibility manager that is already
// running.
void Manager::SetOpen(bool watchesVisibility) {
  OpenDynamicAtlas = true;
  enableVisibilityManager = watchesVisibility;
  _cache.reserve(kFirstEntries);
  CheckCopyTextureSupport();
  if (!_blitMaterial) MakeBlitMaterial();
  if (enableVisibilityManager) EnsureVisibilityManager();
}

// The device is asked once per manager. Until then `_supportsCopyTexture` is false, which would
// send pictures to the drawn page, so SetOpen calls this before any picture can get in.
void Manager::CheckCopyTextureSupport() {
  if (std::exchange(_checkedCopyTextureSupport, true)) return;
  _supportsCopyTexture = Formats::CanCopy(TextureCopy::Basic);
  if (!_enableDebugInfo) return;
  Log::Info("[DynamicAtlas] CopyTexture Support: {0}, Basic={1}, DiffFormat={2}, Using={3} mode",
            scenix::Device::Profile().textureCopy, _supportsCopyTexture,
            Formats::CanCopy(TextureCopy::DifferentTypes),
            _supportsCopyTexture ? "CopyTexture" : "Blit");
}

// Tries the names in order and takes the first shader that is found. With none, it logs an error,
// `_blitMaterial` stays empty and the opening goes on; the next SetOpen tries again.
void Manager::MakeBlitMaterial() {
  for (const char* path : kBlitShaders) {
    if (const auto shader = scenix::Shader::Find(path)) {
      _blitMaterial = scenix::Create<scenix::Material>(shader);
      return;
    }
  }
  Log::Error("[DynamicAtlas] Failed to find any shader for Blit mode!");
}

void Manager::EnableVisibilityManager() {
  if (!Instance) return;
  Instance->enableVisibilityManager = true;
  Instance->EnsureVisibilityManager();
}

void Manager::DisableVisibilityManager() {
  if (!Instance) return;
  Instance->enableVisibilityManager = false;
  Instance->RemoveVisibilityManager();
}

// The switch alone is not enough: after OnDisable it may still be true although the component has
// been removed, so the component is checked as well.
bool Manager::IsVisibilityManagerEnabled() {
  return Instance && Instance->enableVisibilityManager && DynamicAtlasVisibilityManager::Instance;
}

// Three cases: one is running and nothing is done; one sits disabled on this object and is woken;
// or there is none and one is added.
void Manager::EnsureVisibilityManager() {
  if (DynamicAtlasVisibilityManager::Instance) return;
  if (const auto disabled = GetSceneObject()->GetComponent<DynamicAtlasVisibilityManager>())
    disabled->SetEnabled(true);
  else
    GetSceneObject()->AddComponent<DynamicAtlasVisibilityManager>();
}

// At once, so that a new one can follow in the same frame.
void Manager::RemoveVisibilityManager() {
  // First the running one, then one on this object that `Instance` doesn't name, such as a
  // disabled one that EnsureVisibilityManager would otherwise wake.
  scenix::DestroyImmediate(DynamicAtlasVisibilityManager::Instance);
  scenix::DestroyImmediate(GetSceneObject()->GetComponent<DynamicAtlasVisibilityManager>());
}

// Passing false for `enableInfoMapping` is not neutral: it turns the names off and drops those
// gathered so far. The debugger is enabled even without a manager.
Ref<DynamicAtlasDebugger> Manager::EnableDebugMode(bool enableInfoMapping) {
  if (Instance) Instance->SetDebugInfoEnabled(enableInfoMapping);
  return DynamicAtlasDebugger::EnableDebugger();
}

void Manager::DisableDebugMode(bool clearDebugInfo) {
  DynamicAtlasDebugger::DisableDebugger();
  if (Instance && clearDebugInfo) Instance->SetDebugInfoEnabled(false);
}

// Turning it on does not fill in names for entries already in a page, since AcquireFromSprite
// notes a name only when it puts a new entry in.
void Manager::SetDebugInfoEnabled(bool isEnabled) {
  _enableDebugInfo = isEnabled;
  if (!isEnabled) _assetIdToName.clear();
}

std::optional<std::string> Manager::GetAssetNameById(int assetId) const {
  const auto name = _assetIdToName.find(assetId);
  if (name == _assetIdToName.end()) return std::nullopt;
  return name->second;
}

// Can only find a conflict for an id whose name was noted. An id without a name, or with the same
// name, counts as no conflict.
bool Manager::CheckAssetIdConflict(int assetId, const std::string& assetName) const {
  const std::optional<std::string> existing = GetAssetNameById(assetId);
  if (!existing || existing == assetName) return false;
  Log::Error("[DynamicAtlas] AssetId CONFLICT! id={0}\n  Existing: {1}\n  New: {2}", assetId,
             *existing, assetName);
  return true;
}

namespace {
const auto kResult = scenix::Register<SpriteAcquireResult>()
                         .Field<&SpriteAcquireResult::sprite>()
                         .Field<&SpriteAcquireResult::usedAtlas>();
// The debug switch is registered as a property, not a field, so that setting it goes through
// SetDebugInfoEnabled and clears the names when it is turned off.
const auto kDynamicAtlasManager =
    scenix::Register<Manager, scenix::Component>()
        .NoHotfix()
        .Field<&Manager::Instance>()
        .Field<&Manager::OpenDynamicAtlas>()
        .Field<&Manager::minSize>()
        .Field<&Manager::maxSize>()
        .Field<&Manager::pageFilter>()
        .Field<&Manager::pageWrap>()
        .Field<&Manager::enableBurstEvictOnFail>()
        .Field<&Manager::burstEvictOnFailCount>()
        .Field<&Manager::enablePreEvictOnLowFree>()
        .Field<&Manager::lowFreeThreshold>()
        .Field<&Manager::preEvictCountPerInsert>()
        .Field<&Manager::forceBlitMode>()
        .Field<&Manager::enableVisibilityManager>()
        .Property<&Manager::IsDebugInfoEnabled, &Manager::SetDebugInfoEnabled>("enableDebugInfo")
        .Stored()
        .Alias("_enableDebugInfo")
        .Method<&Manager::GetSprite>()
        .Method<&Manager::GetSpriteCS>()
        .Method<&Manager::GetSpriteCsWithResult>()
        .Method<&Manager::GetEnsureAssetId>("")
        .Method<&Manager::SwitchSprite>()
        .Method<&Manager::IsOpen>()
        .Method<&Manager::Open>()
        .Method<&Manager::SetOpen>()
        .Method<&Manager::EnableVisibilityManager>()
        .Method<&Manager::DisableVisibilityManager>()
        .Method<&Manager::IsVisibilityManagerEnabled>()
        .Method<&Manager::EnableDebugMode>()
        .Method<&Manager::DisableDebugMode>()
        .Method<&Manager::TryAcquireById>()
        .Method<&Manager::TryAcquireByName>()
        .Method<&Manager::AcquireFromSprite>("")
        .Method<&Manager::ReleaseById>()
        .Method<&Manager::GetBlockSize>()
        .Method<&Manager::AlignToBlock>()
        .Method<&Manager::GetAssetNameById>()
        .Method<&Manager::CheckAssetIdConflict>();
}  // namespace

}  // namespace Vendar::DynamicAtlas
