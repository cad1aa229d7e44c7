/*
 * Shows a banner with the name of a skill over the battle and greys the other cards while it runs.
 * SetSkillInfoData caches what a banner needs, ShowSkillInfo places a pooled object for it and
 * starts it, and the banner's end comes back through RemoveSkillInfoData, which returns the object
 * and ends the highlight. The older manager finds data by caster, the newer one by resource and
 * caster. Both caches are static, so they are shared by the instances of a class and need Clear or
 * the static cleanup to be emptied.
 */
#include "battle/presentation/cinematic/outside_skill_manager.h"

#include <utility>

#include "battle/playback/actors/battle_actor_node.h"
#include "battle/playback/actors/card.h"
#include "battle/playback/actors/role.h"
#include "battle/playback/loading/background_loader.h"
#include "battle/playback/player/battle_player.h"
#include "battle/presentation/effects/pooled_effect.h"
#include "battle/presentation/hud/battle_hud.h"
#include "core/runtime/static_cleanup.h"
#include "engine/base/log.h"
#include "engine/base/walk.h"
#include "engine/math/color.h"
#include "engine/object/register.h"
#include "pools/game_object_pool.h"
#include "ui/sprites/prefab_assets.h"
#include "ui/sprites/sprite_assets.h"

namespace Druv::Battle {

using Base::GameObjectPool;
using Base::PoolType;
using scenix::Ref;
using Older = BattleOutsideSkillManager;
using Newer = BattleOutsideSkillManagerNew;

namespace {

constexpr float kDimmedBackground = 0.5f;

// Empties the caches of both managers, whichever of them registered it.
class BannerData final : public Base::IStaticCleanup {
 public:
  void CleanupStaticVariables() override {
    Older::skillInfoCache = {};
    Newer::skillInfoCache = {};
  }
  int GetCleanupPriority() override { return 100; }
  std::string GetCleanupTargetName() override { return "BattleOutsideSkillManager"; }
};

std::string KeyOf(uint32_t casterID, const std::string& res) {
  // Caster 7 with "slash" gives "slash_7". The id has no underscore, so the last one parts the two
  // and different pairs can't share a key.
  return res + "_" + std::to_string(casterID);
}

// A missing key and a null entry both come back as null, so callers need one check.
template <class Cache, class Key>
scenix::SharedRef<SkillNameInfo> Find(const Cache& cache, const Key& key) {
  const auto* info = cache.Find(key);
  return info == nullptr ? nullptr : *info;
}

}  // namespace

OutsideSkillManagerBase::Info OutsideSkillManagerBase::MakeInfo(uint32_t casterID, Text name,
                                                                Colors keyColor, Text imageName) {
  static const auto cleanup = std::make_shared<BannerData>();
  // One target is created once and handed over at each call. This runs before the data enters a
  // cache, so the cleanup is registered by the time there is something to clean.
  Base::StaticVariableCleanupManager::RegisterCleanupTarget(cleanup);
  const auto info = std::make_shared<SkillNameInfo>();
  info->casterID = casterID;
  info->name = name;
  // Left unset for an empty name, and PlaceBanner then shows no background.
  if (!imageName.empty()) info->imageStr = imageName;
  info->SetColor(keyColor);
  return info;
}

// Returns the caster's role if the banner stands and can run, otherwise null; callers start the
// banner and the highlight only with a role. Prefab and role are looked up before the old banner
// is removed, so an unknown name leaves that one in place.
scenix::SharedRef<Role> OutsideSkillManagerBase::PlaceBanner(SkillNameInfo& info,
                                                             Text objectName) const {
  const std::string name = objectName.empty() ? kSmallBanner : objectName;
  const auto prefab = skillNamePrefabs ? skillNamePrefabs->GetPrefabByName(name) : nullptr;
  const auto role = prefab && player ? player->GetRole(info.casterID, true) : nullptr;
  if (!role) return nullptr;
  // Just the small banner hangs on the caster's Hud, and only if there is one. Others stand under
  // the manager itself.
  const bool followsBar = name == kSmallBanner && role->node && role->node->Hud;
  const auto parent = followsBar ? role->node->Hud->GetTransform() : GetTransform();

  // The data holds one banner at a time; without this the object shown before would lose its only
  // record here and not return to the pool.
  RemoveBanner(info);
  info.objectInfo = TakeAsNew(prefab, PoolType::IntroductionBubble, parent);
  const auto object = info.objectInfo ? info.objectInfo->gameObject : nullptr;
  info.ui = object ? object->GetComponent<BattleSkillName>() : nullptr;
  // One that can't run would never end the highlight.
  if (!info.ui || !object->IsActiveInHierarchy()) {
    // A banner under an inactive parent is dropped without a message; a prefab that lacks the
    // component is reported.
    if (!info.ui) scenix::Log::Error("the banner {0} has no BattleSkillName", name);
    RemoveBanner(info);
    return nullptr;
  }
  object->GetTransform()->SetLocalScale(scenix::Vector3(1));
  info.background =
      info.imageStr && backgrounds ? backgrounds->GetSpriteByName(*info.imageStr) : nullptr;
  return role;
}

// `objectInfo` alone tells whether a banner stands, since `ui` is left as it is. The banner is
// reset before its object returns to the pool, where another show can take it.
void OutsideSkillManagerBase::RemoveBanner(SkillNameInfo& info) {
  if (!info.objectInfo) return;
  if (info.ui) info.ui->Reset();
  GameObjectPool::ReleasePrefabPoolGameObject(PoolType::IntroductionBubble,
                                              std::exchange(info.objectInfo, nullptr));
}

// The target role is skipped both when the highlight starts and when it ends, so its greyness
// isn't touched. With a null target every card is set. Ending it makes the background fully
// bright, whatever colour it had before.
void OutsideSkillManagerBase::SetHighLight(const scenix::SharedRef<Role>& targetRole,
                                           bool isActive) const {
  if (!player) return;
  for (const auto& [id, role] : scenix::Walk(player->roles)) {
    const auto card = role && role != targetRole ? role->GetCard() : nullptr;
    if (card) card->SetGrayness(isActive ? 1 : 0);
  }
  const float brightness = isActive ? kDimmedBackground : 1;
  player->backgroundLoader->SetColor({brightness, brightness, brightness, 1});
}

void OutsideSkillManagerBase::EndHighLight(uint32_t casterID) const {
  SetHighLight(player ? player->GetRole(casterID, true) : nullptr, false);
}

// Takes down the banners that still stand and the cinematic, but leaves the cached data alone. The
// highlight has to be ended here because a banner that is cut short doesn't reach
// RemoveSkillInfoData. While skills are tried in the editor no highlight was started, so none is
// ended.
template <class Cache>
void OutsideSkillManagerBase::EndShows(const Cache& cache) {
  for (const auto& [key, info] : scenix::Walk(cache)) {
    if (!info || !info->objectInfo) continue;
    RemoveBanner(*info);
    if (skillEditorCaster == kNoEditor) SetHighLight(nullptr, false);
  }
  if (director) StopPlay();
}

void Older::SetSkillInfoData(uint32_t casterID, Text name, Colors keyColor, Text imageName) {
  // The first data for a caster stays until it is erased or cleared; later calls change nothing.
  if (Find(skillInfoCache, casterID)) return;
  skillInfoCache.Set(casterID, MakeInfo(casterID, name, keyColor, imageName));
}

void Older::ShowSkillInfo(uint32_t casterID, Text objectName) {
  const bool isBattle = skillEditorCaster == kNoEditor;
  Info info = Find(skillInfoCache, casterID);
  if (!info && isBattle) {
    return scenix::Log::Error(
        "[SkillNameInfo] Can't find id={0} cache SkillInfo, skill name showen failed!", casterID);
  }
  if (!info) {
    // Made up under the editor's caster, not the one asked for: asked for 7 with an editor caster
    // of 2, the banner is shown for 2.
    SetSkillInfoData(skillEditorCaster, "测试技能名",
                     {scenix::kBlack, scenix::kWhite, {0, 0, 1, 1}},
                     objectName == kSmallBanner ? "renlei" : "");
    info = Find(skillInfoCache, skillEditorCaster);
  }
  const auto caster = PlaceBanner(*info, objectName);
  if (!caster) return;
  info->ui->Init(info, scenix::Bind<&Older::RemoveSkillInfoData>(Ref(this)), nullptr);
  // Comes last, since the highlight is ended by the banner and must not start without one.
  if (isBattle) SetHighLight(caster, true);
}

void Older::RemoveSkillInfoData(uint32_t casterID) {
  const Info info = Find(skillInfoCache, casterID);
  if (!info) return;
  RemoveBanner(*info);
  // In battle the data stays, so the same skill can be shown again. In the editor it is erased,
  // and `info` keeps it alive until this returns.
  if (skillEditorCaster == kNoEditor)
    EndHighLight(casterID);
  else
    skillInfoCache.Erase(skillEditorCaster);
}

void Older::Reset() {
  // The data outlives a reset, so the battle can show its banners again without inserting them
  // anew.
  EndShows(skillInfoCache);
}

void Older::Clear() {
  // The cache is emptied first and its old content walked as a temporary, which lives until
  // EndShows is done. The base then releases the texture.
  EndShows(std::exchange(skillInfoCache, {}));
  CinematicPlayer::Clear();
}

void Newer::SetSkillInfoData(uint32_t casterID, Text res, Text name, Colors keyColor,
                             Text imageName) {
  const std::string key = KeyOf(casterID, res);
  if (!Find(skillInfoCache, key))
    skillInfoCache.Set(key, MakeInfo(casterID, name, keyColor, imageName));
}

void Newer::ShowSkillInfo(uint32_t casterID, Text res, Text objectName) {
  // Unlike in the older manager, missing data is passed over without a message.
  const Info info = Find(skillInfoCache, KeyOf(casterID, res));
  const auto caster = info ? PlaceBanner(*info, objectName) : nullptr;
  if (!caster) return;
  const auto banner = info->ui->GetSceneObject();
  // The object comes from a pool and may carry the component from an earlier show, so one is added
  // only if there is none; `res` is set anew either way.
  const auto tag = banner->GetComponent<SkillOutsideRes>();
  (tag ? tag : banner->AddComponent<SkillOutsideRes>())->res = res;
  // The third argument takes the callback here, the second in the older manager: this one needs
  // the resource besides the caster to find its entry.
  info->ui->Init(info, nullptr, scenix::Bind<&Newer::RemoveSkillInfoData>(Ref(this)));
  SetHighLight(caster, true);
}

void Newer::RemoveSkillInfoData(uint32_t casterID, Text res) {
  const Info info = Find(skillInfoCache, KeyOf(casterID, res));
  if (!info) return;
  RemoveBanner(*info);
  EndHighLight(casterID);
}

void Newer::Reset() {
  EndShows(skillInfoCache);
}

void Newer::Clear() {
  EndShows(std::exchange(skillInfoCache, {}));
  CinematicPlayer::Clear();
}

namespace {

// Both managers have members of the same names, so one template registers them; the types in their
// signatures follow from `Manager`.
template <class Manager>
auto RegisterManager() {
  return scenix::Register<Manager, OutsideSkillManagerBase>()
      .template Field<&Manager::skillInfoCache>()
      .template Method<&Manager::SetSkillInfoData>()
      .template Method<&Manager::ShowSkillInfo>()
      .template Method<&Manager::RemoveSkillInfoData>()
      .template Method<&Manager::Reset>()
      .template Method<&Manager::Clear>();
}

const auto kBase = scenix::Register<OutsideSkillManagerBase, CinematicPlayer>()
                       .Field<&OutsideSkillManagerBase::skillEditorCaster>()
                       .Field<&OutsideSkillManagerBase::backgrounds>()
                       .Field<&OutsideSkillManagerBase::skillNamePrefabs>()
                       .Method<&OutsideSkillManagerBase::SetHighLight>();
const auto kOlder = RegisterManager<Older>();
const auto kNewer = RegisterManager<Newer>();

}  // namespace

}  // namespace Druv::Battle
