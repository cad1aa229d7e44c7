/*
 * Brings a background object into the battle's layout and tints it on request. The directory
 * supplies a random name when the loader has no path; Load then requests the object, and Take
 * places it under the hub's root and keeps its components for SetGray and SetColor. The player's
 * hub must be set before Take runs, so the layout has to arrive first.
 */
#include "battle/playback/loading/background_loader.h"

#include "battle/playback/layout/battle_component_hub.h"
#include "battle/playback/player/battle_player.h"
#include "engine/draw/sprite_renderer.h"
#include "engine/math/chance.h"
#include "engine/object/register.h"
#include "engine/scene/scene_object.h"
#include "ui/images/image_gray.h"

namespace Druv::Battle {

using namespace scenix;

std::string BattleBackgroundDirectory::SelectBackround() const {
  if (names.empty()) return {};
  // The drawn number is used as an index, so the upper bound has to be exclusive.
  return names[static_cast<size_t>(Chance::Integer(0, static_cast<int32_t>(names.size())))];
}

void BattleBackgroundLoader::CollectLoadingTask(InOut<LoadingTasks> taskList) {
  // This also keeps Load from reaching for a missing directory when the path is empty.
  if (player->backgroundDirectory) taskList.value.push_back(shared_from_this());
}

void BattleBackgroundLoader::Load() {
  // The choice is kept in path, so a later Load asks for the same background until the path is
  // changed.
  if (path.empty()) path = player->backgroundDirectory->SelectBackround();
  Request();
}

void BattleBackgroundLoader::Take(Object object) {
  const auto place = object->GetTransform();
  place->SetParent(player->hub->BackGroundRoot, false);
  background = object;
  object->SetActive(true);
  // Added to the position that the object has under the root, so the parenting must come first.
  place->SetPosition(place->GetPosition() + Vector3(0, Yoffset, 0));
  // Either component may be missing, which is why the two setters check before use.
  gray = object->GetComponent<UI::ImageGray>();
  renderer = object->GetComponent<SpriteRenderer>();
}

void BattleBackgroundLoader::Unload() {
  GiveBack(background);
}

void BattleBackgroundLoader::SetGray(bool flag) {
  if (!gray) return Log::Warning("没有找到置灰组件");
  gray->SetSpriteRendererGrayEnable(flag);
}

void BattleBackgroundLoader::SetColor(const Color& color) {
  if (!renderer) return Log::Warning("没有找到SpriteRenderer组件");
  renderer->color = color;
}

namespace {
using L = BattleBackgroundLoader;
const auto kBattleBackgroundDirectory = Register<BattleBackgroundDirectory, DataAsset>()
                                            .Method<&BattleBackgroundDirectory::SelectBackround>()
                                            .Field<&BattleBackgroundDirectory::names>();
const auto kBattleBackgroundLoader = Register<BattleBackgroundLoader, StageLoader>()
                                         .Method<&L::Load>()
                                         .Method<&L::Unload>()
                                         .Method<&L::CollectLoadingTask>()
                                         .Method<&L::SetGray>()
                                         .Method<&L::SetColor>()
                                         .Field<&L::Yoffset>()
                                         .Field<&L::background>()
                                         .Field<&L::gray>()
                                         .Field<&L::renderer>();
}  // namespace

}  // namespace Druv::Battle
