/*
 * Keeps the state and effects of touchable things, and passes a touch on to the handler of
 * whatever was touched. Waking finds the sprite's renderer and its normal size, on which the
 * pulsing and blinking of a GameItem then work. Each effect is a routine that reads its settings
 * from the item's fields at every step, and starting it again stops the one before. The
 * registrations at the end make the fields and methods known by name.
 */
#include "minigames/games/maze/touch_items.h"

#include <algorithm>
#include <utility>

#include "engine/draw/sprite_renderer.h"
#include "engine/math/scalar.h"
#include "engine/object/register.h"
#include "pools/game_object_pool.h"

namespace Druv::Game {

using namespace scenix;

void MarkedItem::SetColor(const Color& c) {
  if (m_Renderer) m_Renderer->color = c;
}

void MarkedItem::Awake() {
  // m_Selected is a registered field, so it may arrive with a value. Clearing it keeps OnDisable
  // from releasing a marker that this item wasn't given since it woke.
  m_Selected = nullptr;
  if (!m_ScaleTransform) return;
  m_Renderer = m_ScaleTransform->GetSceneObject()->GetComponent<SpriteRenderer>();
  // The pulse multiplies this size and returns to it, so it has to be taken before any effect
  // changes the scale.
  m_LocalScale = m_ScaleTransform->GetLocalScale();
}

void MarkedItem::OnDisable() {
  // The field is emptied before the release, so disabling the item again can't give the same
  // marker back twice.
  if (const auto marker = std::exchange(m_Selected, nullptr)) Base::GameObjectPool::Release(marker);
}

void MapGrid::Awake() {
  // A cell scales itself. This has to come first, because the base's Awake reads m_ScaleTransform
  // and stops if it is empty.
  m_ScaleTransform = GetTransform();
  MarkedItem::Awake();
}

void MapGrid::OnTouched() {
  if (onTouchItem) onTouchItem(GetTransform(), eventSid);
}

bool MapGrid::HasAutomaticEvent() const {
  // The list starts with ten zeros, so its size says nothing; only a sid other than 0 counts as an
  // event.
  return std::ranges::any_of(autoEventSid, [](int32_t sid) { return sid != 0; });
}

void GameItem::OnTouched() {
  if (onTouchItem) onTouchItem(mType);
}

void GameItem::StartScaleEffect(float factor, float max, float delay) {
  if (!m_ScaleTransform) return;
  m_ScaleFactor = factor, m_ScaleMax = max, m_ScaleDelay = delay;
  // Two pulses would both write the scale, so the running one is stopped. The new one starts from
  // m_LocalScale, whatever size the old one had reached.
  m_ScaleCoroutine.Stop();
  m_ScaleCoroutine = StartRoutine(Pulse());
}

// With a factor of 0.25 and a maximum of 1.5 the steps are 1.25, 1.5, 1.5 again as 1.75 is cut
// back, 1.25 and 1; then 0.75 is below 1 and ends the loop. The factor must be above 0, or the
// scale never reaches either end.
Routine GameItem::Pulse() {
  float scale = 1;
  for (bool isGrowing = true;;) {
    scale += isGrowing ? m_ScaleFactor : -m_ScaleFactor;
    if (!isGrowing && scale < 1) break;
    if (isGrowing && scale > m_ScaleMax) {
      scale = m_ScaleMax;
      isGrowing = false;
    }
    m_ScaleTransform->SetLocalScale(m_LocalScale * scale);
    co_await Seconds(m_ScaleDelay);
  }
  // Steps added in floating point may not land exactly on 1, so the normal size is set outright.
  m_ScaleTransform->SetLocalScale(m_LocalScale);
}

void GameItem::SetSelected(bool sel, float factor, float min, float delay) {
  if (!m_Renderer) return;
  m_ColorFactor = factor, m_ColorMin = min, m_ColorDelay = delay;
  // Stopped in both cases: a blink still running would paint over the white, and a second one
  // would fade the same color.
  m_BlinkCoroutine.Stop();
  if (sel)
    m_BlinkCoroutine = StartRoutine(Blink());
  else
    SetColor(kWhite);
}

// The level goes into the upper four bits of the alpha; the sprite's shader has its own use for the
// lower four.
Routine GameItem::Blink() {
  float level = 1;
  for (bool isFading = true;;) {
    level += isFading ? -m_ColorFactor : m_ColorFactor;
    // The level is cut to the end that it passed and turns there. With a factor of 0.25 and a
    // minimum of 0.5 it goes 0.75, 0.5, 0.5, 0.75, 1, 1 and so on, until SetSelected stops it.
    if (isFading ? level < m_ColorMin : level > 1) {
      level = isFading ? m_ColorMin : 1;
      isFading = !isFading;
    }
    Pixel color = ToPixel(m_Renderer->color);
    // A level of 0.75 gives 11.25, cut to 11 or 0xB, so an alpha of 0xFF becomes 0xBF. The color
    // is read back at each step, which keeps its other parts and the lower four bits.
    color.a = static_cast<uint8_t>((FloorToInt(level * 15) & 0xF) << 4 | (color.a & 0xF));
    SetColor(ToColor(color));
    co_await Seconds(m_ColorDelay);
  }
}

void HookLevel::OnTouched() {
  if (onTouchLevel) onTouchLevel(mLevel);
}

void SceneClickItem::OnTouched() {
  if (onTouchItem) onTouchItem(mType);
}

namespace {

using enum ItemType;
// MAX is 18 and MatchPlaceReward 19, so MAX is no upper bound for the values.
const bool kTypes =
    RegisterEnum<ItemType, MainBattle, TowerBattle, BravePractice, XianzhiTree, CallFazheng,
                 CreateFazheng, DimondFazheng, SkillZhenfa, ActivityCopy, TimeLimitActivity,
                 RewardPool, MarketHouse, DrinkHouse, MatchPlace, SuspendedIsland, Dungeon,
                 Decompose, MAX, MatchPlaceReward>();

const auto kMarked = Register<MarkedItem, Component>()
                         .Field<&MarkedItem::m_ScaleTransform>()
                         .Field<&MarkedItem::m_Renderer>()
                         .Field<&MarkedItem::m_LocalScale>()
                         .Field<&MarkedItem::m_Selected>()
                         .Method<&MarkedItem::SetColor>();

// The second names, such as ESid, lead to the same members. They are marked as not stored, so that
// each value is saved under one name.
const auto kGrid = Register<MapGrid, MarkedItem>()
                       .Field<&MapGrid::eventSid>()
                       .Field<&MapGrid::eventSid>("ESid")
                       .NotStored()
                       .Field<&MapGrid::autoEventSid>()
                       .Field<&MapGrid::autoEventSid>("AutoSid")
                       .NotStored()
                       .Field<&MapGrid::eventID>()
                       .Field<&MapGrid::eventID>("eID")
                       .NotStored()
                       .Field<&MapGrid::isWall>()
                       .Field<&MapGrid::isWall>("IsWall")
                       .NotStored()
                       .Field<&MapGrid::onTouchItem>()
                       .Method<&MapGrid::OnTouched>();

const auto kItem = Register<GameItem, MarkedItem>()
                       .Field<&GameItem::mType>()
                       .Field<&GameItem::mType>("iType")
                       .NotStored()
                       .Field<&GameItem::onTouchItem>()
                       .Field<&GameItem::m_ScaleFactor>()
                       .Field<&GameItem::m_ScaleMax>()
                       .Field<&GameItem::m_ScaleDelay>()
                       .Field<&GameItem::m_ColorFactor>()
                       .Field<&GameItem::m_ColorMin>()
                       .Field<&GameItem::m_ColorDelay>()
                       .Method<&GameItem::OnTouched>()
                       .Method<&GameItem::StartScaleEffect>()
                       .Method<&GameItem::SetSelected>();

const auto kLevel = Register<HookLevel, MarkedItem>()
                        .Field<&HookLevel::mLevel>()
                        .Field<&HookLevel::mLevel>("level")
                        .NotStored()
                        .Field<&HookLevel::onTouchLevel>()
                        .Method<&HookLevel::OnTouched>();

const auto kClick = Register<SceneClickItem, Component>()
                        .Field<&SceneClickItem::mType>()
                        .Field<&SceneClickItem::mType>("iType")
                        .NotStored()
                        .Field<&SceneClickItem::onTouchItem>()
                        .Method<&SceneClickItem::OnTouched>();

}  // namespace

}  // namespace Druv::Game
