/*
 * Shows changes of points and buffs on the bar of an actor. The player or a parent step calls
 * Play, which looks the bar up through FindHud at that moment and passes the values on. For buffs,
 * EpisodeBuffIcon::Play picks adding or removing by `operation`, and the derived class decides
 * which set of icons is meant. Removals also go out to the scripts as an event.
 */
#include "battle/playback/episodes/bar_episodes.h"

#include "battle/playback/actors/role.h"
#include "battle/playback/player/battle_player.h"
#include "battle/presentation/hud/battle_hud.h"
#include "engine/object/register.h"

namespace Druv::Battle {

using namespace scenix;

// The three changes are independent and a zero is skipped: -30, 10 and 0 for HP, MP and SP animate
// HP and MP. `from` and `dmg` go along with an HP change alone.
void EpisodeHud::Play(bool) {
  const auto hud = FindHud(caster);
  if (!hud) return;
  if (deltaHP != 0) hud->AnimateHp(deltaHP, from, caster, dmg);
  if (deltaMP != 0) hud->AnimateMp(deltaMP);
  if (deltaSP != 0) hud->AnimateSp(deltaSP);
}

// Passes a value, not a difference, so zero goes through too. Nothing is kept for a bar that
// appears later.
void EpisodeHp::Play(bool) {
  if (const auto hud = FindHud(caster)) hud->ModifyHp(caster, hp);
}

void EpisodeMaxHp::Play(bool) {
  if (const auto hud = FindHud(caster)) hud->ModifyMaxHp(caster, maxhp);
}

// Default falls through both tests, so such a step neither touches the bar nor reports.
void EpisodeBuffIcon::Play(bool) {
  if (operation == BuffOperation::Add)
    AddBuff();
  else if (operation == BuffOperation::Remove)
    RemoveBuff();
}

// Caster 3 and buff 1001 give "removeBuff#3#1001"; the order and the '#' are what the scripts
// read.
void EpisodeBuffIcon::ReportRemoval() const {
  RaiseGuarded(BattleEvent::OnBattleLuaCallBack, Format("removeBuff#{0}#{1}", caster, buffId),
               nullptr);
}

void EpisodeBuffHud::AddBuff() {
  if (const auto hud = FindHud(caster)) hud->AddBuff(FindRole(caster), buffId, icon);
}

// The report stands outside the test for the bar, and comes after the icon is taken away.
void EpisodeBuffHud::RemoveBuff() {
  if (const auto hud = FindHud(caster)) hud->RemoveBuff(caster, buffId);
  ReportRemoval();
}

void EpisodeBuffArrayHud::AddBuff() {
  if (const auto hud = FindHud(caster)) hud->AddBuffArray(FindRole(caster), buffId, icon);
}

// The icon name is part of the key here, so it must equal the one given to AddBuff.
void EpisodeBuffArrayHud::RemoveBuff() {
  if (const auto hud = FindHud(caster)) hud->RemoveBuffArray(caster, buffId, icon);
  ReportRemoval();
}

namespace {
const auto kHud = Register<EpisodeHud, Episode>()
                      .Method<&EpisodeHud::Play>()
                      .Field<&EpisodeHud::from>()
                      .Field<&EpisodeHud::caster>()
                      .Field<&EpisodeHud::deltaHP>()
                      .Field<&EpisodeHud::deltaMP>()
                      .Field<&EpisodeHud::deltaSP>()
                      .Field<&EpisodeHud::dmg>();
const auto kHp = Register<EpisodeHp, Episode>()
                     .Method<&EpisodeHp::Play>()
                     .Field<&EpisodeHp::caster>()
                     .Field<&EpisodeHp::hp>();
const auto kMaxHp = Register<EpisodeMaxHp, Episode>()
                        .Method<&EpisodeMaxHp::Play>()
                        .Field<&EpisodeMaxHp::caster>()
                        .Field<&EpisodeMaxHp::maxhp>();
// Constants of one source file are initialized from top to bottom, so this base is registered
// before the two classes that name it.
const auto kIcon = Register<EpisodeBuffIcon, Episode>()
                       .Method<&EpisodeBuffIcon::Play>()
                       .Field<&EpisodeBuffIcon::caster>()
                       .Field<&EpisodeBuffIcon::buffId>()
                       .Field<&EpisodeBuffIcon::icon>()
                       .Field<&EpisodeBuffIcon::operation>();
const auto kBuff = Register<EpisodeBuffHud, EpisodeBuffIcon>()
                       .Method<&EpisodeBuffHud::AddBuff>()
                       .Method<&EpisodeBuffHud::RemoveBuff>();
const auto kBuffArray = Register<EpisodeBuffArrayHud, EpisodeBuffIcon>()
                            .Method<&EpisodeBuffArrayHud::AddBuff>()
                            .Method<&EpisodeBuffArrayHud::RemoveBuff>()
                            .Field<&EpisodeBuffArrayHud::buffLevel>();
}  // namespace

}  // namespace Druv::Battle
