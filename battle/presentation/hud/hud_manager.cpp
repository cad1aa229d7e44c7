/*
 * Passes the events of a battle on to the bars in `huds`, leaving out references that have become
 * null. Awake collects the rows of buff icons, which the bars later ask for by position. Reset
 * redraws the bars from their data, so the data has to be there before it. Death and revival go
 * through the bar that the role holds instead of the list. Fitting to the screen, colour and
 * opacity reach just the bars registered by then.
 */
#include "battle/presentation/hud/hud_manager.h"

#include "battle/playback/actors/role.h"
#include "battle/playback/player/battle_player.h"
#include "battle/presentation/hud/battle_hud.h"
#include "core/config/utility_tool.h"
#include "engine/base/text.h"
#include "engine/frame/time.h"
#include "engine/object/register.h"
#include "engine/ui/canvas.h"

namespace Druv::Battle {

using namespace scenix;

namespace {

constexpr float kNotchHeight = 50;

// The icons go in every case. A bar that skips the reset keeps its visibility and opacity, and
// refreshes just shield and effects if it has data. The others are shown or hidden by whether they
// have data.
void ResetBar(BattleHud& hud) {
  hud.ClearAllBuff();
  hud.ClearAllBuffArray();
  if (hud.GetIsSkipResetHud() && hud.HasData()) {
    hud.ResetSp();
    hud.RefreshMpEffect();
    hud.RefreshHpEffect();
  } else if (!hud.GetIsSkipResetHud()) {
    hud.GetSceneObject()->SetActive(hud.HasData());
    hud.SetAlpha(1);
    if (hud.HasData()) hud.ResetHud();
  }
}

}  // namespace

void BattleHudManager::Awake() {
  BattleComponent::Awake();
  JoinScalers();
  FindBuffRows();
}

// "CanvasBuff" is looked for under this object's parent. A child named "Row_3" becomes the row of
// position 3; names without "_" or without a number at the end are passed over.
void BattleHudManager::FindBuffRows() {
  const auto parent = GetTransform()->GetParent();
  const auto rows = parent ? parent->Find("CanvasBuff") : nullptr;
  for (size_t i = 0; rows && i < rows->GetChildCount(); ++i) {
    const auto row = rows->GetChild(i);
    const auto words = Split(row->GetName(), '_');
    const auto number = words.size() > 1 ? ParseInt32(words.back()) : std::nullopt;
    if (!number) continue;
    // The row found first stays.
    if (buffListDict.Contains(static_cast<uint32_t>(*number)))
      Log::Error("{0} is a second row of buff icons for its position", row->GetName());
    else
      buffListDict.Set(static_cast<uint32_t>(*number), row);
  }
}

Ref<Transform> BattleHudManager::GetBuffRow(int32_t position) const {
  // Checked before the cast, which would turn -1 into 4294967295. On a null answer the bar puts
  // the icon in its own `buffList`.
  const auto* row = position < 0 ? nullptr : buffListDict.Find(static_cast<uint32_t>(position));
  return row == nullptr ? nullptr : *row;
}

void BattleHudManager::RegisterHud(Ref<BattleHud> hud) {
  huds.push_back(hud);
}

// The answer is a copy, so a bar that registers during a loop doesn't upset it.
std::vector<Ref<BattleHud>> BattleHudManager::GetPresentHuds() const {
  auto present = huds;
  std::erase(present, nullptr);
  return present;
}

void BattleHudManager::InitializeAfterLoad() {
  Reset();
}

void BattleHudManager::Reset() {
  for (const auto& hud : GetPresentHuds()) Guard([&] { ResetBar(*hud); }, hud.Get());
}

void BattleHudManager::Clear() {
  for (const auto& hud : GetPresentHuds()) hud->Clear();
}

void BattleHudManager::NotifyDead(uint32_t id) {
  const auto role = player ? player->GetRole(id, true) : nullptr;
  const auto hud = role ? role->GetHud() : nullptr;
  if (!hud) return;
  hud->GetSceneObject()->SetActive(false);
  hud->NotifyDead();
}

void BattleHudManager::NotifyRevive(const SharedRef<Role>& role) {
  const auto hud = role ? role->GetHud() : nullptr;
  if (!hud) return;
  hud->GetSceneObject()->SetActive(true);
  // A delta of 0 leaves the health as it is and redraws the bar.
  hud->AnimateHp(0, 0, role->id, 0);
}

float BattleHudManager::MatchingScreen() {
  const auto scaler = GetSceneObject()->GetComponent<UICanvasScaler>();
  const auto area = UIRectangle::Of(this);
  if (!scaler || !area) {
    Log::Error("BattleHudManager must carry a {0} component",
               scaler ? "UIRectangle" : "UICanvasScaler");
    return 0;
  }
  // The function may be unset, so it is tested before the call.
  const auto& hasNotch = Base::UtilityTool::HasNotchScreen;
  const float notch = hasNotch && hasNotch() ? kNotchHeight : 0;
  // With a canvas 1400 high and a reference of 1280 this is 60: lower bars go down by 60, upper
  // ones up by 60, or by 10 with a notch.
  const float extra = (area->GetSize().y - scaler->referenceResolution.y) / 2;
  for (const auto& hud : GetPresentHuds()) {
    const auto place = hud->GetTransform();
    // The side is read before the move; a bar at exactly 0 counts as lower.
    const float up = GetAreaType(place) == AreaType::Area_Up ? extra - notch : -extra;
    place->SetLocalPosition(place->GetLocalPosition() + Vector3(0, up, 0));
  }
  return extra;
}

AreaType BattleHudManager::GetAreaType(Ref<Transform> transform) const {
  return transform->GetLocalPosition().y > 0 ? AreaType::Area_Up : AreaType::Area_Down;
}

void BattleHudManager::SetBarColor(const Color& color) {
  for (const auto& hud : GetPresentHuds()) hud->SetBarColor(color);
}

// `alpha` stays as it is, so a later fade still starts from there.
void BattleHudManager::SetAlpha(float value) {
  for (const auto& hud : GetPresentHuds()) hud->SetAlpha(value);
}

void BattleHudManager::FadeInBar() {
  StartRoutine(FadeInBarWork());
}

// `alpha` isn't set back here, so a fade after a finished one ends at once unless somebody lowers
// it. The cap at 1 ends the loop, which needs a speed above 0; from 0 at a speed of 2 it takes
// half a second.
Routine BattleHudManager::FadeInBarWork() {
  while (alpha < 1) {
    alpha = std::min(alpha + style->fadeSpeed * Time::Delta(), 1.0f);
    SetBarColor({1, 1, 1, alpha});
    co_await NextFrame();
  }
}

namespace {
const bool kAreas = RegisterEnum<AreaType, AreaType::Area_Up, AreaType::Area_Down>();
const auto kManager = Register<BattleHudManager, BattleComponent>()
                          .Method<&BattleHudManager::Awake>()
                          .Method<&BattleHudManager::InitializeAfterLoad>()
                          .Method<&BattleHudManager::Reset>()
                          .Method<&BattleHudManager::Clear>()
                          .Method<&BattleHudManager::NotifyDead>()
                          .Method<&BattleHudManager::NotifyRevive>()
                          .Method<&BattleHudManager::RegisterHud>()
                          .Method<&BattleHudManager::MatchingScreen>()
                          .Method<&BattleHudManager::GetAreaType>()
                          .Method<&BattleHudManager::SetBarColor>()
                          .Method<&BattleHudManager::SetAlpha>()
                          .Method<&BattleHudManager::FadeInBar>()
                          .Method<&BattleHudManager::FadeInBarWork>()
                          .Field<&BattleHudManager::style>()
                          .Field<&BattleHudManager::headOffset>()
                          .Field<&BattleHudManager::alpha>()
                          .Field<&BattleHudManager::huds>()
                          .NotStored()
                          .Field<&BattleHudManager::buffListDict>()
                          .NotStored();
}  // namespace

}  // namespace Druv::Battle
