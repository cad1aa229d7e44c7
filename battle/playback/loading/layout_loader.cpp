/*
 * Loads the layout prefab, links its hub with the player and places the nodes for the occupied
 * positions. Positions are marked before Load, which may choose the path from them. Take connects
 * the arrived object, and Unload cuts the link and frees the positions again.
 */
#include "battle/playback/loading/layout_loader.h"

#include "battle/playback/layout/battle_actor_manager.h"
#include "battle/playback/layout/battle_component_hub.h"
#include "battle/playback/layout/battle_weapon_manager.h"
#include "battle/playback/loading/layout_directory.h"
#include "battle/playback/player/battle_player.h"
#include "engine/object/register.h"
#include "engine/scene/scene_object.h"

namespace Druv::Battle {

using namespace scenix;

void BattleLayoutLoader::CollectLoadingTask(InOut<LoadingTasks> taskList) {
  // "auto" counts as a path here, since Load is what replaces it.
  if (!path.empty()) taskList.value.push_back(shared_from_this());
}

void BattleLayoutLoader::Load() {
  if (path == kAuto) ChoosePath();
  if (IsLoaded()) RemapNodes();
  Request();
}

void BattleLayoutLoader::ChoosePath() {
  const auto directory = player->layoutDirectory;
  if (!directory || !player->random) {
    throw Error("choosing a battle's layout needs a layout directory and InitializeRandom");
  }
  // Ids below 1 mean an ordinary layout. The result overwrites kAuto, so positions marked later
  // move nodes but don't change the choice.
  path = layoutID < 1 ? directory->SelectBattleLayout(layout, player->random)
                      : directory->SelectBattleBossLayout(layout, layoutID, player->random);
}

void BattleLayoutLoader::Take(Object object) {
  const auto hub = object->GetComponent<BattleComponentHub>();
  // Checked before the player is touched, so a prefab without a hub leaves the player's hub as it
  // was.
  if (!hub) throw Error("the battle layout " + path + " has no BattleComponentHub");
  object->SetActive(true);
  // Both links are set before the hub's initialization, and RemapNodes reads the hub from the
  // player.
  player->hub = hub;
  hub->player = player;
  hub->IniatilaizeBattlePlayer();
  RemapNodes();
  battle = object;
  battle->GetTransform()->SetParent(player->GetTransform(), false);
  battle->GetTransform()->SetLocalPosition(Vector3(0));
}

void BattleLayoutLoader::RemapNodes() {
  const auto hub = player->hub;
  // A layout may lack either manager.
  if (hub->actorManager) hub->actorManager->RemapNodePosition(layout);
  if (hub->weaponManager) hub->weaponManager->RemapNodePosition(layout);
}

void BattleLayoutLoader::Unload() {
  // Read before battle is handed to GiveBack, so the check below doesn't depend on what is left in
  // it. A loader that took no layout leaves the player's hub alone.
  const bool hadLayout = static_cast<bool>(battle);
  GiveBack(battle);
  if (hadLayout && player) player->hub = nullptr;
  layout.assign(kPositions, false);
}

void BattleLayoutLoader::OccupiedPosition(int32_t pos) {
  // An invalid position is warned about and otherwise ignored.
  if (pos < 0 || pos >= kPositions) return Log::Warning("Position is out of range");
  layout.at(static_cast<size_t>(pos)) = true;
}

void BattleLayoutLoader::VacateUpperSide() {
  // Cutting to 6 drops the upper flags, and growing to 12 adds them back as free; the lower side
  // keeps its own.
  layout.resize(kSidePositions);
  layout.resize(kPositions, false);
}

namespace {
using LayoutLoader = BattleLayoutLoader;
const auto kBattleLayoutLoader = Register<BattleLayoutLoader, StageLoader>()
                                     .Method<&LayoutLoader::Load>()
                                     .Method<&LayoutLoader::Unload>()
                                     .Method<&LayoutLoader::CollectLoadingTask>()
                                     .Method<&LayoutLoader::OccupiedPosition>()
                                     .Field<&LayoutLoader::RESOLVE_FMT>()
                                     .Field<&LayoutLoader::layoutID>()
                                     .Field<&LayoutLoader::battle>()
                                     .Field<&LayoutLoader::layout>();
}  // namespace

}  // namespace Druv::Battle
