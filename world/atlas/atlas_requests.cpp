// The road of a request, from a name to the callbacks.
#include <utility>

#include "assets/bundles/asset_loader.h"
#include "core/runtime/static_cleanup.h"
#include "engine/base/guard.h"
#include "engine/base/text.h"
#include "engine/object/class.h"
#include "engine/scene/scene_object.h"
#include "world/atlas/atlas_manager.h"
#include "world/atlas/sprite_item.h"

namespace Vendar::DynamicAtlas {

using scenix::Log;
using Manager = DynamicAtlasManager;

namespace {

// The UTF-16 units go in turn into two lanes, even places into the first and odd ones into the
// second. For "a", unit 97, the first lane becomes 5381 * 33 ^ 97 = 177604, while the second keeps
// 5381. A zero unit ends the text early.
uint32_t HashOf(std::string_view text) {
  uint32_t lanes[] = {5381, 5381};
  const std::u16string units = scenix::ToUtf16(text);
  for (size_t i = 0; i < units.size() && units[i] != 0; ++i)
    lanes[i % 2] = (lanes[i % 2] * 33) ^ units[i];
  // The lanes are unsigned, so that overflow wraps modulo 2^32; signed ones would make it
  // undefined.
  return lanes[0] + lanes[1] * 1566083941;
}

// Those who share a load don't know of each other.
void Answer(const Manager::ResultCallback& callback, const SpriteAcquireResult& result) {
  if (callback) scenix::Guard([&] { callback(result); });
}

// The sprite counts as the atlas's just when usedAtlas is true; without a manager it stays false.
SpriteAcquireResult AcquireLive(int id) {
  SpriteAcquireResult result;
  result.usedAtlas = Manager::Instance && Manager::Instance->TryAcquireById(id, result.sprite);
  return result;
}

}  // namespace

// A restart ends the loads that are under way. Without a manager, whose end answers those who wait,
// later requests for their ids would queue up behind them for good.
class Manager::Restart final : public Druv::Base::IStaticCleanup {
 public:
  void CleanupStaticVariables() override { AnswerAllWaiting(); }
  int GetCleanupPriority() override { return 100; }
  std::string GetCleanupTargetName() override { return "DynamicAtlasManager"; }
};

int Manager::GetEnsureAssetId(const std::string& assetName, const std::string& bundleName) {
  // An empty bundle name gives the same id as "sprites". The cast can make ids negative, so a sign
  // says nothing about validity.
  return static_cast<int>(HashOf(assetName) ^
                          (HashOf(bundleName.empty() ? "sprites" : bundleName) * 397));
}

// The unnamed string plays no part: the id finds a live entry, and the asset name alone drives a
// load.
void Manager::GetSprite(int assetId, const std::string&, const std::string& assetName,
                        const SpriteCallback& callback) {
  GetSpriteCS(assetId, assetName, callback);
}

void Manager::GetSpriteCS(int id, const std::string& assetName, const SpriteCallback& callback) {
  // The callback is captured by copy because the load may outlast the caller's. It is tested here
  // too, since Answer sees just this wrapper, which is not empty.
  GetSpriteCsWithResult(id, assetName, [callback](const SpriteAcquireResult& result) {
    if (callback) callback(result.sprite);
  });
}

void Manager::GetSpriteCsWithResult(int id, const std::string& assetName,
                                    const ResultCallback& callback) {
  if (assetName.empty()) {
    Log::Error("[DynamicAtlas] GetSpriteCS: assetName is null or empty");
    return Answer(callback, {});
  }
  if (const SpriteAcquireResult live = AcquireLive(id); live.usedAtlas)
    return Answer(callback, live);
  std::vector<ResultCallback>& waiting = _pendingLoads[id];
  // The callback must be queued before the load starts, or a load that ends at once would find
  // nobody to answer.
  waiting.push_back(callback);
  // Of three requests for one id, the first makes the size 1 and loads; the second and third stop
  // here and share its outcome.
  if (waiting.size() > 1) return;
  static const auto restart = std::make_shared<Restart>();
  Druv::Base::StaticVariableCleanupManager::RegisterCleanupTarget(restart);
  // A missing asset, or one that is no sprite, arrives as null and so takes the failure path.
  const auto take = [id, assetName](const scenix::Value& asset) {
    const auto* object = asset.As<scenix::Ref<scenix::Object>>();
    OnAssetLoadCompleted(
        id, assetName, object == nullptr ? nullptr : dynamic_cast<scenix::Sprite*>(object->Get()));
  };
  Druv::Base::AssetLoader::LoadAssetAsyncByType(assetName, "", &scenix::ClassOf<scenix::Sprite>(),
                                                take);
}

void Manager::OnAssetLoadCompleted(int id, const std::string& assetName, Sprite loaded) {
  // The list leaves the map before callbacks run, so one that asks for the same id again starts a
  // new queue instead of changing the list being walked.
  const auto pending = _pendingLoads.extract(id);
  if (!pending) {
    return Log::Warning("[DynamicAtlas] OnAssetLoadCompleted: no pending callbacks for id={0}", id);
  }
  const std::vector<ResultCallback>& waiting = pending.mapped();
  Sprite proxy;
  if (loaded && Instance && Instance->AcquireFromSprite(loaded, id, proxy, assetName)) {
    loaded->texture->Unload();  // the page has the pixels now
    // The acquisition above serves the first in the queue; the others each acquire for themselves,
    // so that everyone can release once.
    Answer(waiting.front(), {proxy, true});
    for (size_t i = 1; i < waiting.size(); ++i) Answer(waiting[i], AcquireLive(id));
    return;
  }
  // The texture stays loaded here, as those who wait get the original sprite, which shows it.
  if (loaded) {
    Log::Warning(
        "[DynamicAtlas] Rejected '{0}' (assetId={1}). Using original sprite for all callbacks.",
        assetName, id);
  } else {
    Log::Error("[DynamicAtlas] LoadAsset failed: assetName={0}, id={1}", assetName, id);
  }
  for (const ResultCallback& callback : waiting) Answer(callback, {loaded, false});
}

void Manager::AnswerAllWaiting() {
  // The map is emptied first, so requests made by these callbacks don't disturb the loop.
  for (const auto& [id, waiting] : std::exchange(_pendingLoads, {})) {
    for (const ResultCallback& callback : waiting) Answer(callback, {});
  }
}

void Manager::SwitchSprite(scenix::Ref<scenix::Component> renderer, int iconIndex) {
  if (!renderer) return Log::Error("DynamicAtlasSpriteIte tf null");
  if (const auto item = renderer->GetSceneObject()->GetComponent<DynamicAtlasSpriteItem>())
    item->Switch(iconIndex);
}

}  // namespace Vendar::DynamicAtlas
