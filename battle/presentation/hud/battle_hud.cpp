/*
 * Ties one bar to its manager, camera and actor, and holds the setters that leave the bar values
 * alone. Start must find the manager before anything asks for the style. From then on each Update
 * moves the bars and pins the whole to the actor's head. SetData merely stores the data; drawing
 * it is left to ResetHud.
 */
#include "battle/presentation/hud/battle_hud.h"

#include <algorithm>
#include <array>

#include "battle/playback/actors/battle_actor_node.h"
#include "battle/playback/actors/card.h"
#include "battle/playback/layout/battle_component_hub.h"
#include "battle/presentation/hud/canvas_point.h"
#include "battle/presentation/hud/hud_manager.h"
#include "engine/draw/camera.h"
#include "engine/object/register.h"
#include "engine/ui/graphics/image.h"
#include "engine/ui/text/text.h"
#include "ui/sprites/sprite_switcher.h"

namespace Druv::Battle {

using namespace scenix;

namespace {

// In the order of their icons; the icon after them is for all others.
constexpr std::array<std::string_view, 6> kFactions = {"duoluo", "chaoren", "jixie",
                                                       "ziran",  "lvzhe",   "shenming"};

}  // namespace

void BattleHud::Start() {
  const auto hub = GetSceneObject()->GetComponentInParent<BattleComponentHub>();
  // A manager that was set beforehand wins; otherwise a hub among the parents is required.
  if (!manager) manager = hub->hudManager;
  manager->RegisterHud(this);
  spFillHelp.image = sp_bar;
  spFillHelp.animateSpeed = Style().animatSpeed;
  spFillHelp.animateMaxLimit = Style().spAnimateMaxLimit;
  rect = UIRectangle::Of(this);
  // Subclasses hook in here: manager, style values and rectangle are ready, but the hub's camera
  // is not yet taken over.
  Init();
  if (!BattleCamera && hub) BattleCamera = hub->battleCamera;
}

void BattleHud::Init() {}

void BattleHud::Update() {
  MoveBars();
  UpdateHudPosition();
}

// The routine has ended with the object's activity, and must start again after a revival.
void BattleHud::OnDisable() {
  StopAllRoutines();
  isRefresh = true;
}

const BattleHudStyle& BattleHud::Style() const {
  return *manager->style;
}

BattleHudData& BattleHud::Data() const {
  return *data;
}

void BattleHud::SetData(const SharedRef<BattleHudData>& hudData) {
  data = hudData;
}

bool BattleHud::HasData() const {
  return data != nullptr;
}

void BattleHud::SetIsSkipResetHud(bool value) {
  isSkipResetHud = value;
}

bool BattleHud::GetIsSkipResetHud() const {
  return isSkipResetHud;
}

void BattleHud::NotifyDead() {
  // Effects and the skip flag stay as they are, unlike in Clear.
  ClearAllBuff();
  ClearAllBuffArray();
}

void BattleHud::Clear() {
  ClearAllBuff();
  ClearAllBuffArray();
  ClearEffects();
  // Back to the default, so that a later use of this bar is not left out of the manager's reset.
  isSkipResetHud = false;
}

void BattleHud::SetScale(const Vector3& scale) {
  GetTransform()->SetLocalScale(scale);
}

void BattleHud::SetBarColor(const Color& color) {
  // Reaches the graphics found at this moment, not just the bars; one that is added later keeps
  // its own colour.
  for (const auto& graphic : GetSceneObject()->GetComponentsInChildren<UIGraphic>()) {
    graphic->SetColor(color);
  }
}

void BattleHud::SetAlpha(float alpha) {
  for (const auto& graphic : GetSceneObject()->GetComponentsInChildren<UIGraphic>()) {
    graphic->SetAlpha(alpha);
  }
}

void BattleHud::UpdateLevel(int32_t text) {
  if (level) level->SetText(ToText(text));
}

void BattleHud::UpdateFaction(Text faction) {
  // The position in the list is the icon's index: "jixie" gives 2. An unknown name makes find
  // return the end, which gives 6, the icon for all others.
  if (Race)
    Race->Switch(static_cast<int>(std::ranges::find(kFactions, faction) - kFactions.begin()));
}

void BattleHud::UpdateHudPosition() {
  // Without an actor or its card the bar stays at its last place.
  if (isBoss || !manager || !actorNode || !actorNode->card) return;
  // The offset is added in world space, before the projection, so its size on screen depends on
  // the camera.
  const Vector3 head = actorNode->card->GetAnchorPoint() + Vector3(0, manager->headOffset, 0);
  PinToWorld(rect, head, BattleCamera);
}

void BattleHud::SetActorTrans() {}

namespace {
const auto kHud = Register<BattleHud, Component>()
                      .Method<&BattleHud::Start>()
                      .Method<&BattleHud::Update>()
                      .Step<&BattleHud::Init>()
                      .Method<&BattleHud::SetData>()
                      .Method<&BattleHud::HasData>()
                      .Method<&BattleHud::SetIsSkipResetHud>()
                      .Method<&BattleHud::GetIsSkipResetHud>()
                      .Method<&BattleHud::NotifyDead>()
                      .Method<&BattleHud::Clear>()
                      .Method<&BattleHud::SetScale>()
                      .Method<&BattleHud::SetBarColor>()
                      .Method<&BattleHud::SetAlpha>()
                      .Method<&BattleHud::UpdateLevel>()
                      .Method<&BattleHud::UpdateFaction>()
                      .Method<&BattleHud::UpdateHudPosition>()
                      .Method<&BattleHud::SetActorTrans>()
                      .Field<&BattleHud::BattleHudVersion>()
                      .Field<&BattleHud::root>()
                      .Field<&BattleHud::level>()
                      .Field<&BattleHud::Race>()
                      .Field<&BattleHud::manager>()
                      .Field<&BattleHud::BattleCamera>()
                      .Field<&BattleHud::data>()
                      .Field<&BattleHud::actorNode>()
                      .Field<&BattleHud::isSkipResetHud>();
}  // namespace

}  // namespace Druv::Battle
