// What a BattleHud shows at full energy and at low health.
#include "battle/playback/player/battle_event.h"
#include "battle/presentation/effects/pooled_effect.h"
#include "battle/presentation/hud/battle_hud.h"
#include "engine/base/walk.h"
#include "engine/draw/material.h"
#include "engine/math/rotation.h"
#include "engine/object/register.h"
#include "engine/ui/graphics/graphic.h"
#include "pools/game_object_pool.h"

namespace Druv::Battle {

using namespace scenix;
using Base::GameObjectPool;
using Base::PoolType;

namespace {

constexpr float kEffectScale = 100;  // effects are made in units of the world
constexpr const char* kBlinkProperty = "_UseUIBlink";

// None when the pool yields no object; the caller's field then stays empty, and the next refresh
// tries again.
BattleHud::Pooled Show(Ref<SceneObject> prefab, PoolType type, Ref<Transform> parent,
                       const Vector3& offset) {
  const auto copy = TakeAsNew(prefab, type, parent);
  if (!copy || !copy->gameObject) return nullptr;
  Transform& place = *copy->gameObject->GetTransform();
  place.SetLocalPosition(offset);
  place.SetLocalScale(Vector3(kEffectScale));
  place.SetLocalRotation(kNoRotation);
  return copy;
}

// The field is empty by the time the release runs. Refreshes also come here while nothing is
// shown, and then pass a null on.
void Hide(BattleHud::Pooled& shown, PoolType type) {
  GameObjectPool::ReleasePrefabPoolGameObject(type, std::exchange(shown, nullptr));
}

bool CanBlink(const UIGraphic& graphic) {
  return graphic.GetMaterial() && graphic.GetMaterial()->HasProperty(kBlinkProperty);
}

}  // namespace

// The callback is raised just as the effect appears, not for each refresh at full energy. Dropping
// below the maximum hides the effect, so the next filling raises it again.
void BattleHud::RefreshMpEffect() {
  if (mp < Data().mp_max) return Hide(effect, PoolType::MpEffect);
  if (effect) return;
  effect = Show(Style().mpEffect, PoolType::MpEffect, root, Style().mpEffectOffset);
  if (effect) RaiseGuarded(BattleEvent::OnBattleMpMaxCallback, this);
}

void BattleHud::RefreshHpEffect() {
  // IsHpLow divides by the maximum.
  if (!data || data->hp_max <= 0) return;
  RefreshHPWarningEffect();
  RefreshHPWarningBlink();
}

// The limit itself isn't low yet: at 0.3, 299 of 1000 is low and 300 isn't. Health of 0 counts as
// low with any limit above 0.
bool BattleHud::IsHpLow() const {
  return static_cast<float>(hp / Data().hp_max) < Style().hpWarningMinLimit;
}

void BattleHud::RefreshHPWarningEffect() {
  const BattleHudStyle& style = Style();
  if (!style.hpWarningEffect) return;
  if (!IsHpLow()) return Hide(hpWarningEffect, PoolType::HudEffect);
  if (hpWarningEffect) return;
  hpWarningEffect =
      Show(style.hpWarningEffect, PoolType::HudEffect, root, style.hpWarningEffectOffset);
}

void BattleHud::RefreshHPWarningBlink() {
  if (!Style().enableHpWarningBlink) return;
  if (!IsHpLow()) return EndBlink();
  // The switch happens once; further refreshes at low health leave the materials alone.
  if (std::exchange(isHpBlinking, true)) return;
  for (const GraphicShowType& entry : hpBlinkGraphics) {
    if (entry.graphic) BeginBlink(entry);
  }
}

void BattleHud::BeginBlink(const GraphicShowType& entry) {
  UIGraphic& graphic = *entry.graphic;
  // This comes before the material check, so a graphic that can't blink still appears, and
  // EndBlink hides it again.
  if (entry.showModel == ShowModel::Trigger) graphic.GetSceneObject()->SetActive(true);
  if (!CanBlink(graphic)) return;

  const auto current = graphic.GetMaterial();
  // The first blink records the material in place as the default. Later ones reuse the record, so
  // that a blink material isn't taken for the default.
  Blink* blink = hpBlinkDefSetting.Find(entry.graphic);
  if (blink == nullptr)
    blink = &hpBlinkDefSetting.Set(entry.graphic, {current, entry.material});
  else if (current != blink->defMaterial && current != blink->material)
    Destroy(current);  // left over by somebody else
  // Without an authored material a copy of the default blinks, since the keyword set below would
  // otherwise reach everything that shares the default. The copy is kept for later blinks, and
  // `isCopy` has ClearEffects destroy it.
  if (!blink->material) {
    blink->material = blink->defMaterial->Clone();
    blink->isCopy = true;
  }
  graphic.SetMaterial(blink->material);
  blink->material->SetFloat(kBlinkProperty, 1);
  blink->material->SetKeyword("UI_BLINK", true);
}

// The records stay for the next blink. A graphic that was given a material without the blink
// property in the meantime keeps it.
void BattleHud::EndBlink() {
  if (!std::exchange(isHpBlinking, false)) return;
  for (const GraphicShowType& entry : Walk(hpBlinkGraphics)) {
    if (!entry.graphic) continue;
    if (entry.showModel == ShowModel::Trigger) entry.graphic->GetSceneObject()->SetActive(false);
    const Blink* blink = hpBlinkDefSetting.Find(entry.graphic);
    if (blink != nullptr && CanBlink(*entry.graphic))
      entry.graphic->SetMaterial(blink->defMaterial);
  }
}

void BattleHud::ClearEffects() {
  // Has to come first, as it needs the records that the loop below takes away.
  EndBlink();
  for (const auto& [graphic, blink] : std::exchange(hpBlinkDefSetting, {})) {
    if (blink.isCopy) Destroy(blink.material);  // an authored one is shared
    if (graphic) graphic->SetMaterial(blink.defMaterial);
  }
  Hide(effect, PoolType::MpEffect);
  Hide(hpWarningEffect, PoolType::HudEffect);
}

namespace {
using enum BattleHud::ShowModel;
const bool kModels = RegisterEnum<BattleHud::ShowModel, Unknown, Always, Trigger>();
const auto kBlinking = Register<BattleHud::GraphicShowType>()
                           .Field<&BattleHud::GraphicShowType::showModel>()
                           .Field<&BattleHud::GraphicShowType::graphic>()
                           .Field<&BattleHud::GraphicShowType::defMaterial>()
                           .Field<&BattleHud::GraphicShowType::material>();
const auto kEffects = Extend<BattleHud>()
                          .Method<&BattleHud::RefreshMpEffect>()
                          .Method<&BattleHud::RefreshHpEffect>()
                          .Method<&BattleHud::RefreshHPWarningEffect>()
                          .Method<&BattleHud::RefreshHPWarningBlink>()
                          .Field<&BattleHud::hpBlinkGraphics>()
                          .Field<&BattleHud::effect>()
                          .Field<&BattleHud::hpWarningEffect>();
}  // namespace

}  // namespace Druv::Battle
