/*
 * Draws health as stacked layers with two positions: a target that jumps with each change, and a
 * current one that drains after it. ResetHud puts both at the same place, AnimateHp finds the new
 * target and the speed, and Update moves the current one. ResetHud must run before the first
 * AnimateHp, because it works out the layer size that health is divided by. Drawing either
 * position only requests a new sibling order, which Update makes once, at its end.
 */
#include "battle/presentation/hud/boss_hud.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "battle/playback/player/battle_event.h"
#include "engine/base/walk.h"
#include "engine/frame/time.h"
#include "engine/math/scalar.h"
#include "engine/object/register.h"
#include "engine/ui/graphics/image.h"
#include "engine/ui/text/text.h"

namespace Druv::Battle {

using namespace scenix;

namespace {

using Image = BattleHud::Image;

Image ImageOf(const std::vector<Image>& images, int32_t layer) {
  // Images repeat when there are more layers: with 3 images, layer 4 takes index 4 % 3 = 1.
  // Negative layers are caught first, since the cast would turn them into huge numbers.
  return layer < 0 || images.empty() ? nullptr : images[static_cast<size_t>(layer) % images.size()];
}

int32_t LayerBelow(int32_t layer) {
  // Subtracting from INT32_MIN would overflow.
  return layer == INT32_MIN ? layer : layer - 1;
}

// The layer below shows whole behind one that isn't full.
void ShowLayer(const std::vector<Image>& images, Image top, Image below, float percent) {
  if (percent == 1) below = nullptr;
  for (const Image& image : Walk(images)) {
    if (image) image->GetSceneObject()->SetActive(image == top || image == below);
  }
  // The lower layer goes first: with a single image both are the same one, and the top layer's
  // fill must be what remains.
  if (below) below->SetFillAmount(1);
  if (top) top->SetFillAmount(percent);
}

// `usual`, or faster when that would take longer than `longest` seconds.
float SpeedFor(float distance, float usual, float longest) {
  // For example, 3 layers at a usual speed of 1 and a limit of 2 seconds give max(1, 3 / 2) = 1.5.
  return std::max(usual, std::abs(distance) / longest);
}

}  // namespace

void BattleHudBoss::Init() {
  isBoss = true;
}

bool BattleHudBoss::ShowsDamage() const {
  return Data().bossHpData->IsBoss();
}

void BattleHudBoss::ResetHud() {
  ResetMp();
  ResetHp();
  ResetSp();
  UpdateLevel(Data().level);
  for (const Image& indicator : {hp_indicator, mp_indicator}) {
    if (indicator) indicator->GetSceneObject()->SetActive(false);
  }
  const auto badge = level ? level->GetSceneObject()->GetParent() : nullptr;
  // The badge is touched only if it is hidden now or was hidden by the last reset, so a bar that
  // never hid it leaves its state alone.
  const bool didHide = std::exchange(hidesLevel_, ShowsDamage());
  if (badge && (hidesLevel_ || didHide)) badge->SetActive(!hidesLevel_);
}

void BattleHudBoss::ResetMp() {
  mp = Data().mp;
  mp_size = mp / data->mp_max;
  SetMp(mp_size);
}

void BattleHudBoss::ResetHp() {
  // At least one layer, to keep the divisor above zero.
  hpPerLayer = Data().hp_max / std::max(data->layerCount, 1);
  if (ShowsDamage()) {
    hp = totalDamage = 0;
    GetBossLayerAndPercent(0, targetLayer, targetPercent);
  } else {
    hp = data->hp;
    GetLayerAndPercent(hp, targetLayer, targetPercent);
  }
  SetCurrentLayer(targetLayer, targetPercent);
  SetTargetLayer(targetLayer, targetPercent);
  hp_size = currentPercent;
}

void BattleHudBoss::ResetSp() {}
void BattleHudBoss::AnimateSp(int32_t) {}
void BattleHudBoss::SetScale(const Vector3&) {}

void BattleHudBoss::SetMp(float percent) {
  if (mp_bar) mp_bar->SetFillAmount(percent);
}

void BattleHudBoss::AnimateHp(int32_t deltaHp, uint32_t, uint32_t, int32_t) {
  const bool showsDamage = ShowsDamage();
  if (showsDamage) {
    // Here hp is net damage, counted up from zero, and hits are negative. A hit of -300 and a heal
    // of 100 leave hp at 200 but totalDamage at 400, which picks the band.
    hp = Clamp(hp - deltaHp, 0, data->hp_max);
    totalDamage += std::abs(static_cast<double>(deltaHp));
    GetBossLayerAndPercent(totalDamage, targetLayer, targetPercent);
  } else {
    hp = Clamp(hp + ToBarUnits(deltaHp), 0, data->hp_max);
    GetLayerAndPercent(hp, targetLayer, targetPercent);
  }
  // Healing and damage totals take the lagging bar straight to the target; only lost health leaves
  // it behind to drain.
  if (showsDamage || deltaHp >= 0) {
    SetCurrentLayer(targetLayer, targetPercent);
  } else {
    SetCurrentLayer(currentLayer, currentPercent);
    // Measured from where the lagging bar is now, so a new hit during a drain sets the speed for
    // the whole remaining way.
    hpSpeed = SpeedFor(GetDistance(currentLayer, currentPercent, targetLayer, targetPercent),
                       Style().bossHpAnimSpeed, Style().bossHpAnimMaxTime);
  }
  SetTargetLayer(targetLayer, targetPercent);
  if (showsDamage) RaiseGuarded(BattleEvent::OnBattleBossHpChange, deltaHp, hp, data->hp_max);
}

void BattleHudBoss::AnimateMp(int32_t deltaMp) {
  mp += static_cast<float>(deltaMp);
  mp_size = mp / Data().mp_max;
  if (!mp_bar) return;
  mpSpeed = SpeedFor(mp_size - mp_bar->GetFillAmount(), Style().bossMpAnimSpeed,
                     Style().bossMpAnimMaxTime);
}

void BattleHudBoss::Update() {
  Drain();
  if (mp_bar && mp_bar->GetFillAmount() != mp_size) {
    SetMp(MoveTowards(mp_bar->GetFillAmount(), mp_size, mpSpeed * Time::Delta()));
  }
  // After Drain, which may request a sort too; several requests in a frame cost one sort.
  if (needSort) Sort();
  needSort = false;
}

void BattleHudBoss::Drain() {
  const float step = hpSpeed * Time::Delta();
  if (currentLayer <= targetLayer) {
    // Returning here avoids SetCurrentLayer, which would request a sort in every frame.
    if (currentPercent == targetPercent) return;
    return SetCurrentLayer(currentLayer, MoveTowards(currentPercent, targetPercent, step));
  }
  const float left = MoveTowards(currentPercent, 0, step);
  // From layer 2 at 0.1 with a step of 0.3 the bar goes to layer 1, full; the unused 0.2 is not
  // carried over.
  if (left == 0)
    SetCurrentLayer(currentLayer - 1, 1);
  else
    SetCurrentLayer(currentLayer, left);
}

void BattleHudBoss::GetLayerAndPercent(double value, int32_t& layer, float& percent) const {
  // With 250 per layer, 600 gives layer 2 at 100 / 250 = 0.4.
  layer = FloorToInt(static_cast<float>(value / hpPerLayer));
  percent = static_cast<float>((value - hpPerLayer * layer) / hpPerLayer);
  // Rounding may leave a trace on either side of a layer's end.
  constexpr float kTrace = 1e-9f;
  // With 250 per layer, 500 comes out as layer 2 at 0 and becomes layer 1 at 1. Slightly negative
  // shares, from a quotient rounded up to a whole layer, are caught too. Layer 0 is exempt, so
  // zero health stays an empty bar.
  if (layer > 0 && percent < kTrace) {
    --layer;
    percent = 1;
  }
}

void BattleHudBoss::GetBossLayerAndPercent(double value, int32_t& layer, float& percent) const {
  const std::vector<BossHpData>& bands = Data().bossHpData->data;
  layer = 0;
  // This result stands when the loop finds no match; without bands it is layer 0, empty.
  percent = bands.empty() ? 0 : 1;
  for (; layer + 1 < std::ssize(bands); ++layer) {
    const auto [start, end] = bands[static_cast<size_t>(layer)];
    // Ends are exclusive: with bands 0 to 100 and 100 to 300 before the last, 100 is layer 1 at 0
    // and 150 is layer 1 at 50 / 200 = 0.25. A band with equal ends matches nothing, so it never
    // divides by zero.
    if (value < start || value >= end) continue;
    percent = static_cast<float>((value - start) / (end - start));
    return;
  }
}

float BattleHudBoss::GetDistance(int32_t startLayer, float startPercent, int32_t endLayer,
                                 float endPercent) const {
  // Negative on the way down: from layer 2 at 0.4 to layer 1 at 0.9 it is -1 + 0.9 - 0.4 = -0.5.
  return static_cast<float>(endLayer - startLayer) + endPercent - startPercent;
}

Image BattleHudBoss::GetHpBar(int32_t layer) const {
  return ImageOf(bar, layer);
}

Image BattleHudBoss::GetDiBar(int32_t layer) const {
  return ImageOf(bar_di, layer);
}

void BattleHudBoss::SetCurrentLayer(int32_t layer, float percent) {
  currentLayer = layer;
  currentPercent = percent;
  ShowLayer(bar_di, GetDiBar(layer), GetDiBar(LayerBelow(layer)), percent);
  needSort = true;
}

void BattleHudBoss::SetTargetLayer(int32_t layer, float percent) {
  targetLayer = layer;
  targetPercent = percent;
  ShowLayer(bar, GetHpBar(layer), GetHpBar(LayerBelow(layer)), percent);
  // Damage counts the bands already passed, health the layers left with this one: layer 2 reads x2
  // or x3. The addition is done in 64 bits, so INT32_MAX can't overflow.
  const int64_t count = ShowsDamage() ? layer : int64_t{layer} + 1;
  if (layerText) layerText->SetText(count == 0 ? "" : Format("x{0}", count));
  needSort = true;
}

// A layer's health lies above its lagging image, and both above the layer below.
void BattleHudBoss::Sort() {
  const auto target = static_cast<float>(targetLayer), current = static_cast<float>(currentLayer);
  // The halves prevent ties. With target 1 and current 2, the order from the back is health 0
  // (0.5), lagging 1 (1), health 1 (1.5), lagging 2 (2).
  std::array<std::pair<float, Image>, 4> images = {
      {{target + 0.5f, GetHpBar(targetLayer)},
       {target - 0.5f, GetHpBar(LayerBelow(targetLayer))},
       {current, GetDiBar(currentLayer)},
       {current - 1, GetDiBar(LayerBelow(currentLayer))}}};
  // Must precede the sort, while the first two entries are still the health images. Their tint
  // returns to white, but the alpha stays.
  for (const Image& health : {images[0].second, images[1].second}) {
    if (health) health->SetColor({1, 1, 1, health->GetColor().a});
  }
  std::ranges::sort(images, {}, &std::pair<float, Image>::first);
  for (const auto& [height, image] : images) {
    // Each call moves its image past the earlier ones, so an image used at two heights ends at the
    // higher one.
    if (image) image->GetTransform()->SetAsLastSibling();
  }
  if (layerText) layerText->GetTransform()->SetAsLastSibling();
}

void BattleHudBoss::UpdateIndicator(Rectangle rectTransform, const Curve& heightCurve,
                                    const Curve& posCurve, float percent) {
  // One percent drives height and position together; the x curve is shared, while the caller picks
  // the other two.
  SetHeight(rectTransform, heightCurve.Evaluate(percent));
  rectTransform->SetAnchoredPosition(
      {indicator_posx_curve.Evaluate(percent), posCurve.Evaluate(percent)});
}

namespace {
const auto kBoss = Register<BattleHudBoss, BattleHud>()
                       .Method<&BattleHudBoss::Update>()
                       .Method<&BattleHudBoss::ResetHud>()
                       .Method<&BattleHudBoss::AnimateHp>()
                       .Method<&BattleHudBoss::AnimateMp>()
                       .Method<&BattleHudBoss::AnimateSp>()
                       .Method<&BattleHudBoss::SetScale>()
                       .Method<&BattleHudBoss::ResetHp>()
                       .Method<&BattleHudBoss::ResetMp>()
                       .Method<&BattleHudBoss::ResetSp>()
                       .Method<&BattleHudBoss::SetMp>()
                       .Method<&BattleHudBoss::GetLayerAndPercent>()
                       .Method<&BattleHudBoss::GetBossLayerAndPercent>()
                       .Method<&BattleHudBoss::GetDistance>()
                       .Method<&BattleHudBoss::GetHpBar>()
                       .Method<&BattleHudBoss::GetDiBar>()
                       .Method<&BattleHudBoss::SetCurrentLayer>()
                       .Method<&BattleHudBoss::SetTargetLayer>()
                       .Method<&BattleHudBoss::Sort>()
                       .Method<&BattleHudBoss::UpdateIndicator>()
                       .Field<&BattleHudBoss::bar>()
                       .Field<&BattleHudBoss::bar_di>()
                       .Field<&BattleHudBoss::hp_indicator>()
                       .Field<&BattleHudBoss::mp_indicator>()
                       .Field<&BattleHudBoss::layerText>()
                       .Field<&BattleHudBoss::bossSkill>()
                       .Field<&BattleHudBoss::hp_indicator_height_curve>()
                       .Field<&BattleHudBoss::hp_indicator_posy_curve>()
                       .Field<&BattleHudBoss::mp_indicator_height_curve>()
                       .Field<&BattleHudBoss::mp_indicator_posy_curve>()
                       .Field<&BattleHudBoss::indicator_posx_curve>()
                       .Field<&BattleHudBoss::currentPercent>()
                       .Field<&BattleHudBoss::currentLayer>()
                       .Field<&BattleHudBoss::targetPercent>()
                       .Field<&BattleHudBoss::targetLayer>()
                       .Field<&BattleHudBoss::hpPerLayer>()
                       .Field<&BattleHudBoss::needSort>()
                       .Field<&BattleHudBoss::hpSpeed>()
                       .Field<&BattleHudBoss::mpSpeed>();
}  // namespace

}  // namespace Druv::Battle
