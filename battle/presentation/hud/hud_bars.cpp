// The health, energy and shield bars of a BattleHud.
#include <cmath>

#include "battle/playback/player/raised.h"
#include "battle/presentation/hud/battle_hud.h"
#include "engine/base/log.h"
#include "engine/frame/time.h"
#include "engine/math/scalar.h"
#include "engine/object/enum_name.h"
#include "engine/object/register.h"
#include "engine/ui/graphics/image.h"

namespace Druv::Battle {

using namespace scenix;

namespace {

// Scales points down for data with `isLargeHp`: 2500 points are 2.5 on the bar.
constexpr double kThousandth = 0.001;
constexpr float kLeastLivingShare = 0.01f;  // the bar of a living actor is never empty
constexpr float kLagStepSeconds = 0.02f;

float SizeOf(const BattleHud::Image& image, Axis axis) {
  return image->GetRectangle()->GetSize()[static_cast<int>(axis)];
}

// A full value of zero or less gives an empty bar instead of a division by zero. The result isn't
// capped: 150 of 100 is 1.5.
float ShareOf(double value, double full) {
  return full > 0 ? static_cast<float>(value / full) : 0;
}

}  // namespace

// The bar's own override wins unless it is Default. If the style says Default too, ResetHud and
// MoveBars leave the bar images alone.
BattleHud::Direction BattleHud::GetDirection() const {
  return directionOverride == Direction::Default ? Style().direction : directionOverride;
}

// ---- Showing the data ----

void BattleHud::ResetHud() {
  // One of these copies hp and mp from the data, which has to happen before the two effect
  // refreshes below, as they compare those copies with the maximum.
  const Direction direction = GetDirection();
  if (direction == Direction::Horizontal) ResetHudHorizontal();
  if (direction == Direction::Vertical) ResetHudVertical();
  if (direction == Direction::Fill) ResetHudFill();
  UpdateLevel(Data().level);
  UpdateFaction(Data().faction);
  RefreshMpEffect();
  RefreshHpEffect();
}

void BattleHud::ResetHudHorizontal() {
  ResetSizes(Axis::Horizontal);
}

void BattleHud::ResetHudVertical() {
  ResetSizes(Axis::Vertical);
}

// The bars jump to their share at once, and `hp_di` goes along with the health, so MoveBars finds
// nothing left to animate. With a background 200 long, 50 of 100 gives 100.
void BattleHud::ResetSizes(Axis axis) {
  const auto show = [axis](const Image& bar, const Image& background, float share) {
    const float size = SizeOf(background, axis) * share;
    bar->GetRectangle()->SetSize(axis, size);
    return size;
  };
  mp = Data().mp;
  mp_size = show(mp_bar, mp_bg, ShareOf(mp, data->mp_max));
  hp = data->hp;
  hp_size = show(hp_bar, hp_bg, ShareOf(hp, data->hp_max));
  hp_di->GetRectangle()->SetSize(axis, hp_size);
  if (!sp_bar) return;
  sp = data->sp;
  sp_size = show(sp_bar, sp_bg, ShareOf(sp, data->sp_max));
}

void BattleHud::ResetHudFill() {
  mp = Data().mp;
  mp_bar->SetFillAmount(ShareOf(mp, data->mp_max));
  // Read back from the image, so that the exact comparison in MoveBars starts out equal.
  mp_size = mp_bar->GetFillAmount();
  hp = data->hp;
  hp_bar->SetFillAmount(ShareOf(hp, data->hp_max));
  hp_size = hp_bar->GetFillAmount();
  hp_di->SetFillAmount(hp_size);
  isRefresh = true;
  ResetSp();
}

void BattleHud::ResetSp() {
  if (!sp_bar) return;
  sp_size = sp_bar->GetFillAmount();
  sp = Data().sp;
  FollowShares();
  UpdateSpActive();
}

// Puts the shield behind the end of the health: 0.7 health and 0.2 shield aim at 0.9. It has to
// run after a change of either size, or the shield keeps to the old end of the health.
void BattleHud::FollowShares() {
  spFillHelp.horizontalChangeOriginLimit = hp_size;
  spFillHelp.fillTarget = hp_size + sp_size;
}

// ---- Changes ----

double BattleHud::ToBarUnits(double points) const {
  // `isDeltaInBarUnits_` marks a number that was scaled before, so that it isn't divided by a
  // thousand twice.
  return Data().isLargeHp && !isDeltaInBarUnits_ ? points * kThousandth : points;
}

// Fill takes the share itself, the other directions a length in the background's units. Rounding
// up keeps a small share visible: 0.01 of 150 is 1.5 and becomes 2.
float BattleHud::SizeFor(float share, Image background) const {
  if (GetDirection() == Direction::Fill) return share;
  const bool isUpright = GetDirection() == Direction::Vertical;
  return std::ceil(share * SizeOf(background, isUpright ? Axis::Vertical : Axis::Horizontal));
}

// `hp` and `hp_bar` change at once; only `hp_di` trails behind, in MoveBars. A delta of 0 redraws
// the bar from the present `hp`. `data->hp` isn't written here, so ModifyHp sets it before the
// call.
void BattleHud::AnimateHp(int32_t deltaHp, uint32_t, uint32_t, int32_t) {
  hp = Clamp(hp + ToBarUnits(deltaHp), 0, Data().hp_max);
  // 1 of 1000 would be 0.001 and is raised to 0.01, while 0 stays 0.
  const float share = hp > 0 ? std::max(ShareOf(hp, data->hp_max), kLeastLivingShare) : 0;
  const Direction direction = GetDirection();
  if (direction != Direction::Default) hp_size = SizeFor(share, hp_bg);
  if (direction == Direction::Horizontal) SetWidth(hp_bar->GetRectangle(), hp_size);
  if (direction == Direction::Vertical) SetHeight(hp_bar->GetRectangle(), hp_size);
  if (direction == Direction::Fill) {
    hp_bar->SetFillAmount(hp_size);
    FollowShares();
  }
  RefreshHpEffect();
}

void BattleHud::ModifyHp(uint32_t caster, double newHp) {
  const double value = Clamp(ToBarUnits(newHp), 0, Data().hp_max);
  if (value == hp) return;
  hp = data->hp = value;
  AnimateHp(0, 0, caster, 0);
}

// A higher maximum raises the health by the same amount, a lower one just cuts it: 80 of 100
// becomes 130 of 150, and 130 of 150 becomes 100 of 100. The maximum is at least 1, so a share can
// be taken of it.
void BattleHud::ModifyMaxHp(uint32_t caster, double newMaxHp) {
  const double value = std::max(1.0, ToBarUnits(newMaxHp));
  const double before = std::exchange(Data().hp_max, value);
  if (value == before) return;
  // AnimateHp would clamp `hp` as well, but not `data->hp`.
  if (hp > value) hp = data->hp = value;
  // The difference of the two maxima is in bar units by now; without this, a gain of 50 would
  // shrink to 0.05 on large health.
  const Raised inBarUnits(isDeltaInBarUnits_);
  AnimateHp(TruncateToInt(std::max(value - before, 0.0)), 0, caster, 0);
}

// Sets only the target; MoveBars brings the image there. `mp` may exceed the maximum, as just the
// share is capped: 120 of 100 shows a full bar and still counts 120.
void BattleHud::AnimateMp(int32_t deltaMp) {
  const float full = Data().mp_max;
  mp += static_cast<float>(deltaMp);
  // The exchange logs the negative value and leaves 0 in its place.
  if (mp < 0) Log::Error("异常扣除能量，能量为负:{0}", std::exchange(mp, 0.0f));
  if (GetDirection() != Direction::Default) mp_size = SizeFor(Clamp01(ShareOf(mp, full)), mp_bg);
  RefreshMpEffect();
}

void BattleHud::AnimateSp(int32_t deltaSp) {
  const float full = Data().sp_max;
  if (full == 0) return Log::Error("Invalid sp max value");
  sp = scenix::Clamp(sp + static_cast<float>(deltaSp), 0.0f, full);
  // The amount is kept up to date even without a shield image.
  if (!sp_bar) return;
  if (GetDirection() != Direction::Default) sp_size = SizeFor(sp / full, sp_bg);
  if (GetDirection() == Direction::Fill) FollowShares();
  UpdateSpActive();
}

// The shield and its background take turns: the background shows just while there is no shield.
void BattleHud::UpdateSpActive() {
  if (!sp_bar) return;
  sp_bar->GetSceneObject()->SetActive(sp > 0);
  if (sp_bg) sp_bg->GetSceneObject()->SetActive(sp <= 0);
}

// ---- Each frame ----

void BattleHud::MoveBars() {
  const Direction direction = GetDirection();
  if (direction == Direction::Fill) {
    // The flag is spent only when there is a difference, and stays down until the routine ends, so
    // that one routine at a time moves the image.
    if (hp_di->GetFillAmount() != hp_size && std::exchange(isRefresh, false)) UpdateBgFill(hp_di);
    if (mp_bar->GetFillAmount() != mp_size) AnimateFill(mp_bar, mp_size);
    UpdateSpFill();
  } else if (direction != Direction::Default) {
    // `hp_bar` isn't moved here, because AnimateHp has set it already.
    MoveBar(hp_di, hp_bg, hp_size);
    MoveBar(mp_bar, mp_bg, mp_size);
    if (sp_bar) MoveBar(sp_bar, sp_bg, sp_size);
  }
}

void BattleHud::MoveBar(Image bar, Image background, float target) {
  const Axis axis = GetDirection() == Direction::Vertical ? Axis::Vertical : Axis::Horizontal;
  if (SizeOf(bar, axis) == target) return;
  if (axis == Axis::Horizontal)
    AnimateWidth(bar->GetRectangle(), SizeOf(background, axis), target);
  else
    AnimateHeight(bar->GetRectangle(), SizeOf(background, axis), target);
}

// The step is a part of the full width, so long and short bars take equal time: at speed 0.5,
// width 200 and 0.02 seconds it is 2.
void BattleHud::AnimateWidth(Rectangle bar, float fullWidth, float target) {
  const float step = Style().animatSpeed * fullWidth * Time::Delta();
  SetWidth(bar, MoveTowards(bar->GetSize().x, target, step));
}

void BattleHud::AnimateHeight(Rectangle bar, float fullHeight, float target) {
  const float step = Style().animatSpeed * fullHeight * Time::Delta();
  SetHeight(bar, MoveTowards(bar->GetSize().y, target, step));
}

void BattleHud::AnimateFill(Image image, float target) {
  const float step = Style().animatSpeed * Time::Delta();
  image->SetFillAmount(MoveTowards(image->GetFillAmount(), target, step));
}

void BattleHud::SetWidth(Rectangle bar, float target) {
  bar->SetSize(Axis::Horizontal, target);
}

void BattleHud::SetHeight(Rectangle bar, float target) {
  bar->SetSize(Axis::Vertical, target);
}

void BattleHud::UpdateBgFill(Image img) {
  StartRoutine(DelaySetImageFill(img));
}

// It reads `hp_size` anew for each step, and so follows later hits as well.
Routine BattleHud::DelaySetImageFill(Image img) {
  co_await Seconds(waitHpShowTime);
  // The loop ends only on an exact match, so the steps have to land on the target itself.
  while (img->GetFillAmount() != hp_size) {
    co_await Seconds(kLagStepSeconds);
    AnimateFill(img, hp_size);
  }
  isRefresh = true;
}

void BattleHud::UpdateSpFill() {
  if (sp_bar) spFillHelp.UpdateFill();
}

// Up to 1, the shield fills from the start and lies behind the health, so only the part past the
// health shows. Beyond 1 there is no room left, so it lies on top and fills from the other end:
// with health at 0.9 and a target of 1.2, it ends at a fill of 0.3.
void BattleHud::ImageFillHelp::UpdateFill() {
  if (curFillAmount == fillTarget) return;
  curFillAmount = scenix::MoveTowards(curFillAmount, fillTarget, animateSpeed * Time::Delta());
  if (image->GetFillMethod() != FillMethod::Horizontal) {
    return Log::Error("sp do not supported fill method:{0}", EnumName(image->GetFillMethod()));
  }
  const bool coversHealth = curFillAmount > 1;
  image->SetFillOrigin(coversHealth ? 1 : 0);
  if (coversHealth) {
    image->GetTransform()->SetAsLastSibling();
    fillAmount =
        curFillAmount > animateMaxLimit ? 1 : Clamp01(curFillAmount - horizontalChangeOriginLimit);
  } else {
    image->GetTransform()->SetAsFirstSibling();
    fillAmount = curFillAmount;
  }
  image->SetFillAmount(fillAmount);
}

double BattleHud::Clamp(double value, double min, double max) {
  return scenix::Clamp(value, min, max);
}

float BattleHud::MoveTowards(float current, float target, float delta) const {
  return scenix::MoveTowards(current, target, delta);
}

namespace {
const auto kShieldFill =
    Register<BattleHud::ImageFillHelp>().Step<&BattleHud::ImageFillHelp::UpdateFill>();
const auto kBars = Extend<BattleHud>()
                       .Property<&BattleHud::GetDirection>("direction")
                       .Method<&BattleHud::ResetHud>()
                       .Method<&BattleHud::ResetHudHorizontal>()
                       .Method<&BattleHud::ResetHudVertical>()
                       .Method<&BattleHud::ResetHudFill>()
                       .Method<&BattleHud::ResetSp>()
                       .Method<&BattleHud::AnimateHp>()
                       .Method<&BattleHud::AnimateMp>()
                       .Method<&BattleHud::AnimateSp>()
                       .Method<&BattleHud::ModifyHp>()
                       .Method<&BattleHud::ModifyMaxHp>()
                       .Method<&BattleHud::UpdateSpActive>()
                       .Method<&BattleHud::Clamp>()
                       .Method<&BattleHud::MoveTowards>()
                       .Method<&BattleHud::AnimateWidth>()
                       .Method<&BattleHud::AnimateHeight>()
                       .Method<&BattleHud::AnimateFill>()
                       .Method<&BattleHud::SetWidth>()
                       .Method<&BattleHud::SetHeight>()
                       .Step<&BattleHud::UpdateSpFill>()
                       .Step<&BattleHud::UpdateBgFill>()
                       .Step<&BattleHud::DelaySetImageFill>()
                       .Field<&BattleHud::directionOverride>()
                       .Field<&BattleHud::hp_bg>()
                       .Field<&BattleHud::hp_di>()
                       .Field<&BattleHud::hp_bar>()
                       .Field<&BattleHud::mp_bg>()
                       .Field<&BattleHud::mp_bar>()
                       .Field<&BattleHud::sp_bg>()
                       .Field<&BattleHud::sp_bar>()
                       .Field<&BattleHud::waitHpShowTime>()
                       .Field<&BattleHud::hp>()
                       .Field<&BattleHud::mp>()
                       .Field<&BattleHud::sp>()
                       .Field<&BattleHud::hp_size>()
                       .Field<&BattleHud::mp_size>()
                       .Field<&BattleHud::sp_size>();
}  // namespace

}  // namespace Druv::Battle
