// The description of a battle: its stage and who fights in it.
#include "battle/playback/actors/role.h"
#include "battle/playback/loading/background_loader.h"
#include "battle/playback/loading/layout_loader.h"
#include "battle/playback/player/battle_player.h"
#include "battle/playback/player/battle_random.h"
#include "battle/playback/player/factory.h"
#include "core/logging/trace_log.h"
#include "engine/object/register.h"
#include "engine/scene/scene_object.h"

namespace Druv::Battle {

using namespace scenix;

namespace {

// Fills the layout id for the overloads that are given none.
constexpr int32_t kNoBossLayout = -1;

// Gives null for an unknown id. The result is a reference of its own, not a pointer into the
// table, so it stays valid when the table changes.
SharedRef<Role> Find(const BattlePlayer::Roles& roles, uint32_t id) {
  const auto* found = roles.Find(id);
  return found == nullptr ? nullptr : *found;
}

// Called before a role is created, so a repeated id leaves the first role as it was. Each table is
// checked by itself: id 7 can be in both roles and weapons, and GetRole then gives the weapon.
void RefuseSecond(const BattlePlayer::Roles& roles, uint32_t id) {
  if (roles.Contains(id)) throw Error(Format("the battle has a role with the id {0} already", id));
}

}  // namespace

// The background path is cleared so that the one from an earlier battle doesn't stay.
// SetBackground therefore has to come after BattleBegin.
void BattlePlayer::BattleBegin(Text mapres) {
  SetLayout(mapres, kNoBossLayout);
  backgroundLoader->path.clear();
}

// BattleBegin(3) sets the layout id to -1 and battleStageType to 3.
void BattlePlayer::BattleBegin(int32_t stageType) {
  BattleBegin(kNoBossLayout, stageType);
}

// The layout gets kAuto in place of a path, with the id beside it. The overload that takes a path
// doesn't touch battleStageType, which then keeps its earlier value.
void BattlePlayer::BattleBegin(int32_t id, int32_t stageType) {
  SetLayout(BattleLayoutLoader::kAuto, id);
  backgroundLoader->path.clear();
  battleStageType = stageType;
}

void BattlePlayer::SetLayout(Text path, int32_t id) {
  layoutLoader->path = path;
  layoutLoader->layoutID = id;
}

// The offset outlasts BattleBegin, which clears only the path.
void BattlePlayer::SetBackground(Text path, float Yoffset) {
  backgroundLoader->path = path;
  backgroundLoader->Yoffset = Yoffset;
}

// RegisterActor already does this for the position of its actor.
void BattlePlayer::SetLayoutOccupiedPosition(int32_t pos) {
  layoutLoader->OccupiedPosition(pos);
}

// Replaces the whole generator instead of reseeding it. SetUpAfterLoad saves the state of the one
// that is set when loading ends.
void BattlePlayer::InitializeRandom(int32_t seed) {
  random = std::make_shared<BattleRandom>(seed);
}

// The flag reaches a role when RegisterActor creates it, so this call by itself changes nothing
// for actors that are registered already.
void BattlePlayer::EnableSimpleShadow(bool enable) {
  Log::Error("EnableSimpleShadow:{0}", enable);
  isSimpleShadow = enable;
}

void BattlePlayer::SetUseMeshSimplify(bool v) {
  useMeshSimplify = v;
}

bool BattlePlayer::GetUseMeshSimplify() const {
  return useMeshSimplify;
}

// The request holds for one loading: LoadWhole resets the flag when it completes and runs
// ExecuteBattleDuration.
void BattlePlayer::SetNeedSaveTimeDataDic(bool value) {
  needSaveTimeDataDic = value;
}

void BattlePlayer::SetBubbleFontSize(int32_t size) {
  fontSize = size;
}

void BattlePlayer::SetSpeedUp(bool flag) {
  Log::Error("设置速度{0}", flag);
  isMaxSpeed = flag;
}

// Without a mask the call has no effect.
void BattlePlayer::SetMaskEnable(bool enable) {
  if (mask) mask->SetActive(enable);
}

bool BattlePlayer::GetEnableInterruptSkillBySelf() const {
  return bInterruptSkillBySelf;
}

void BattlePlayer::SetEnableInterruptSkillBySelf(bool enable) {
  bInterruptSkillBySelf = enable;
}

// The role enters the table and takes its position only after Init. If Init throws, neither the
// table nor the layout knows of a half-made actor.
void BattlePlayer::RegisterActor(uint32_t id, int32_t pos, Text res) {
  RefuseSecond(roles, id);
  const auto role = factory->CreateRole(this);
  role->EnableSimpleShadow(isSimpleShadow);
  role->Init(id, res, pos);
  roles.Set(id, role);
  layoutLoader->OccupiedPosition(pos);
}

// A weapon is a Role as well, but it lives in its own table and is set up with an id alone,
// without resource or position.
void BattlePlayer::RegisterWeapon(uint32_t id) {
  RefuseSecond(weapons, id);
  const auto role = factory->CreateRole(this);
  role->Init(id);
  weapons.Set(id, role);
}

// The master may be an actor, a weapon or another summoned role, as GetRole searches both tables.
// If there is none, GetRole logs it and nothing is registered. Summoned roles share the table of
// the weapons, so their ids must differ from those too.
void BattlePlayer::RegisterSummoned(uint32_t id, uint32_t master, Text res) {
  const auto summoner = GetRole(master, true);
  if (!summoner) return;
  RefuseSecond(weapons, id);
  const auto role = factory->CreateRole(this);
  role->Init(id, res, summoner);
  weapons.Set(id, role);
}

void BattlePlayer::SetActorHudData(uint32_t id, int32_t hp, int32_t mp, int32_t maxhp,
                                   int32_t maxmp, int32_t level, Text faction, bool isLargeHp,
                                   int32_t hpLayer, bool isBoss) {
  // Only actors are searched, here and in the two methods below. An unknown id, or that of a
  // weapon, is passed over silently.
  if (const auto role = Find(roles, id)) {
    role->SetHud(id, hp, mp, maxhp, maxmp, level, faction, isLargeHp, hpLayer, isBoss);
  }
}

void BattlePlayer::SetActorBossHpData(uint32_t id, double hpStart, double hpEnd) {
  if (const auto role = Find(roles, id)) role->SetBossData(hpStart, hpEnd);
}

void BattlePlayer::SetActorBubbleData(uint32_t id, Text heroName, int32_t starLv, Text info1,
                                      Text info2, int32_t campID, Text words) {
  if (const auto role = Find(roles, id)) {
    role->SetBubbleData(heroName, starLv, info1, info2, campID, words);
  }
}

// Weapons and summoned roles go before actors when an id is in both tables. Pass false for warn
// where a missing role is expected, so that it isn't logged.
SharedRef<Role> BattlePlayer::GetRole(uint32_t id, bool warn) const {
  if (auto weapon = Find(weapons, id)) return weapon;
  auto role = Find(roles, id);
  if (!role && warn) Base::TraceLog::PrintError(Format("No pal in battle which id == {0}", id));
  return role;
}

// Doesn't fall back on the actors, unlike GetRole.
SharedRef<Role> BattlePlayer::GetWeapon(uint32_t id, bool warn) const {
  auto weapon = Find(weapons, id);
  if (!weapon && warn) {
    Base::TraceLog::PrintError(Format("No weaponPal in battle which id == {0}", id));
  }
  return weapon;
}

// Searches weapons as well as summoned roles, since they share a table, and returns the first
// match in the table's order.
SharedRef<Role> BattlePlayer::GetSummonByPos(int32_t pos) const {
  for (const auto& [id, role] : weapons) {
    if (role->position == pos) return role;
  }
  return nullptr;
}

// Actors come first, then weapons and summoned roles. The list holds references of its own, so a
// caller can walk it while the tables change.
std::vector<SharedRef<Role>> BattlePlayer::GetCast() const {
  std::vector<SharedRef<Role>> cast;
  for (const Roles* team : {&roles, &weapons}) {
    for (const auto& [id, role] : *team) {
      if (role) cast.push_back(role);
    }
  }
  return cast;
}

// Needs a generator, so InitializeRandom has to be called first.
int32_t BattlePlayer::RandomRange(int32_t min, int32_t max) {
  return random->Range(min, max);
}

namespace {
using P = BattlePlayer;
// Overload picks one BattleBegin for each entry, as the bare name would be ambiguous as a template
// argument. The getter and setter of EnableInterruptSkillBySelf are entered as one property.
const auto kCast =
    Extend<BattlePlayer>()
        .Method<Overload<void(P::Text)>(&P::BattleBegin)>()
        .Method<Overload<void(int32_t)>(&P::BattleBegin)>()
        .Method<Overload<void(int32_t, int32_t)>(&P::BattleBegin)>()
        .Method<&P::SetLayout>()
        .Method<&P::SetBackground>()
        .Method<&P::SetLayoutOccupiedPosition>()
        .Method<&P::InitializeRandom>()
        .Method<&P::EnableSimpleShadow>()
        .Method<&P::SetUseMeshSimplify>()
        .Method<&P::GetUseMeshSimplify>()
        .Method<&P::SetNeedSaveTimeDataDic>()
        .Method<&P::SetBubbleFontSize>()
        .Method<&P::SetSpeedUp>()
        .Method<&P::SetMaskEnable>()
        .Property<&P::GetEnableInterruptSkillBySelf, &P::SetEnableInterruptSkillBySelf>(
            "EnableInterruptSkillBySelf")
        .Method<&P::RegisterActor>()
        .Method<&P::RegisterWeapon>()
        .Method<&P::RegisterSummoned>()
        .Method<&P::SetActorHudData>()
        .Method<&P::SetActorBossHpData>()
        .Method<&P::SetActorBubbleData>()
        .Method<&P::GetRole>(true)
        .Method<&P::GetWeapon>(true)
        .Method<&P::GetSummonByPos>()
        .Method<&P::RandomRange>();
}  // namespace

}  // namespace Druv::Battle
