/*
 * Fits the canvases and the camera of a battle layout to the screen and spreads each battle
 * notification to the components that joined in their Awake. TellAll is the common path for these
 * calls. The named managers are a separate set, used to hand over the player and for a few direct
 * calls. `player` must be set before IniatilaizeBattlePlayer, which copies the reference as it
 * stands at that moment.
 */
#include "battle/playback/layout/battle_component_hub.h"

#include "battle/playback/actors/role.h"
#include "battle/playback/layout/battle_actor_manager.h"
#include "battle/playback/layout/battle_input.h"
#include "battle/playback/layout/battle_jumpout_manager.h"
#include "battle/playback/layout/battle_weapon_manager.h"
#include "battle/playback/player/battle_player.h"
#include "battle/presentation/bubbles/talking_bubble_manager.h"
#include "battle/presentation/buffs/battle_fx_manager.h"
#include "battle/presentation/cinematic/outside_skill_manager.h"
#include "battle/presentation/hud/hud_manager.h"
#include "battle/presentation/texts/float_text_manager.h"
#include "engine/base/walk.h"
#include "engine/device/screen.h"
#include "engine/draw/camera.h"
#include "engine/object/register.h"
#include "engine/ui/canvas.h"
#include "engine/ui/events/raycaster.h"

namespace Druv::Battle {

using namespace scenix;

namespace {

// Layouts are made for a screen of 9 by 16. A narrower one sees more of their height.
constexpr float kLayoutAspect = 0.5625f;
// The orthographic size for a screen of 9 by 16 or wider.
constexpr float kLayoutCameraSize = 6.4f;

// Width over height, so 1080 by 1920 gives 0.5625.
float ScreenAspect() {
  const Vector2 size = Screen::GetSize();
  return size.x / size.y;
}

// The list comes by value, so a component may join the hub during a call without disturbing the
// loop; it is told from the next notification on. A call through a member pointer is still
// virtual, so &BattleComponent::Reset reaches the override of each manager.
template <class Step, class... A>
void TellAll(std::vector<Ref<BattleComponent>> components, Step step, const A&... arguments) {
  for (const Ref<BattleComponent>& component : Walk(components)) {
    if (component) Guard([&] { ((*component).*step)(arguments...); }, component.Get());
  }
}

}  // namespace

void BattleComponentHub::Start() {
  if (const auto buffs = GetTransform()->Find("CanvasBuff")) {
    const auto scaler = buffs->GetSceneObject()->GetComponent<UICanvasScaler>();
    if (scaler) scalers.push_back(scaler);
  }
  // Comes after the buff canvas has been listed, so that its scaler gets the mode too.
  UpdateScaler();
  if (const auto bubbles = GetTransform()->Find("CanvasTalkingBubble")) {
    bubbles->GetSceneObject()->AddComponent<UIGraphicRaycaster>();
  }
  if (hudManager)
    hudManager->MatchingScreen();
  else
    Log::WriteLine(LogLevel::Error, "请正确设置 BattleHudManager", {}, this);
}

void BattleComponentHub::UpdateScaler() {
  // A screen of 3 by 4 has an aspect of 0.75 and gets Expand; one of 9 by 20 has 0.45 and gets
  // WidthOrHeight, as does 9 by 16 itself. A scaler listed later keeps its own mode until the next
  // call.
  screenMatchMode =
      ScreenAspect() > kLayoutAspect ? ScreenMatch::Expand : ScreenMatch::WidthOrHeight;
  for (const auto& scaler : scalers) {
    if (scaler) scaler->screenMatch = screenMatchMode;
  }
}

void BattleComponentHub::IniatilaizeBattlePlayer() {
  // `input` is not among them: it is no BattleComponent and has no `player`.
  const Ref<BattleComponent> managers[] = {hudManager,    actorManager,   textManager,
                                           bubbleManager, jumpoutManager, fxManager,
                                           weaponManager, outsideManager, outsideManagerNew};
  for (const auto& manager : managers) {
    if (manager) manager->player = player;
  }
}

void BattleComponentHub::LayoutLoaded() {
  // HideAllNodes also refills a weapon map that NotifyBattleEnd has emptied, so it runs before the
  // components are told.
  if (weaponManager) weaponManager->HideAllNodes();
  TellAll(components, &BattleComponent::LayoutLoaded);
}

void BattleComponentHub::IniatilaizeAfterLoad() {
  TellAll(components, &BattleComponent::InitializeAfterLoad);
  if (!battleCamera) return;
  const float aspect = ScreenAspect();
  // On a narrow screen the size grows as the aspect shrinks, which keeps the visible width. At 9
  // by 20 the size is 0.5625 / 0.45 * 6.4 = 8, and 8 * 0.45 equals 6.4 * 0.5625, both 3.6.
  battleCamera->orthographicSize =
      aspect > kLayoutAspect ? kLayoutCameraSize : kLayoutAspect / aspect * kLayoutCameraSize;
}

void BattleComponentHub::NotifyBattleBegin() {
  TellAll(components, &BattleComponent::NotifyBattleBegin);
}

void BattleComponentHub::NotifyDead(uint32_t id) {
  TellAll(components, &BattleComponent::NotifyDead, id);
}

void BattleComponentHub::NotifyRevive(const SharedRef<Role>& role) {
  TellAll(components, &BattleComponent::NotifyRevive, role);
}

void BattleComponentHub::NotifyBattleEnd() {
  TellAll(components, &BattleComponent::NotifyBattleEnd);
}

void BattleComponentHub::Reset() {
  TellAll(components, &BattleComponent::Reset);
}

void BattleComponentHub::Clear() {
  // The routines stop first, so that none of them goes on working with components that are already
  // cleared.
  StopAllRoutines();
  TellAll(components, &BattleComponent::Clear);
}

namespace {
using Hub = BattleComponentHub;
const auto kBattleComponentHub = Register<BattleComponentHub, Component>()
                                     .Method<&Hub::Start>()
                                     .Method<&Hub::IniatilaizeBattlePlayer>()
                                     .Method<&Hub::IniatilaizeAfterLoad>()
                                     .Method<&Hub::Clear>()
                                     .Method<&Hub::UpdateScaler>()
                                     .Method<&Hub::Reset>()
                                     .Method<&Hub::LayoutLoaded>()
                                     .Method<&Hub::NotifyDead>()
                                     .Method<&Hub::NotifyRevive>()
                                     .Method<&Hub::NotifyBattleBegin>()
                                     .Method<&Hub::NotifyBattleEnd>()
                                     .Field<&Hub::battleCamera>()
                                     .Field<&Hub::BackGroundRoot>()
                                     .Field<&Hub::input>()
                                     .Field<&Hub::actorManager>()
                                     .Field<&Hub::textManager>()
                                     .Field<&Hub::hudManager>()
                                     .Field<&Hub::bubbleManager>()
                                     .Field<&Hub::jumpoutManager>()
                                     .Field<&Hub::fxManager>()
                                     .Field<&Hub::weaponManager>()
                                     .Field<&Hub::outsideManager>()
                                     .Field<&Hub::outsideManagerNew>()
                                     .Field<&Hub::layerScale>()
                                     .Field<&Hub::player>()
                                     .Field<&Hub::components>()
                                     .NotStored()
                                     .Field<&Hub::scalers>()
                                     .Field<&Hub::screenMatchMode>();
}  // namespace

}  // namespace Druv::Battle
