#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "engine/base/delegate.h"
#include "engine/math/math.h"
#include "engine/scene/scene_object.h"

namespace scenix {
class SpriteRenderer;
}

// What the player can touch in the scenes. Scripts find out what was touched and call its
// OnTouched, which calls its handler, if it has one.
namespace Druv::Game {

// One that is shown by a sprite and can be marked as selected.
class MarkedItem : public scenix::Component {
 public:
  scenix::Ref<scenix::Transform> m_ScaleTransform;  // of the sprite
  // Taken from that when it wakes.
  scenix::Ref<scenix::SpriteRenderer> m_Renderer;
  scenix::Vector3 m_LocalScale{0};
  // Out of the GameObjectPool, to which it goes back when this is disabled.
  scenix::Ref<scenix::SceneObject> m_Selected;

  void SetColor(const scenix::Color& c);

  void Awake() override;
  void OnDisable() override;
};

// A cell of the maze.
class MapGrid : public MarkedItem {
 public:
  using Events = std::vector<int32_t>;

  int32_t eventSid = 0;              // 0: none
  Events autoEventSid = Events(10);  // those that happen on entering the cell
  int32_t eventID = 0;
  int32_t isWall = 0;
  scenix::Delegate<void(scenix::Ref<scenix::Transform>, int32_t eventSid)> onTouchItem;

  void OnTouched();
  bool HasAutomaticEvent() const;

  void Awake() override;
};

enum class ItemType {
  MainBattle = 1,
  TowerBattle,
  BravePractice,
  XianzhiTree,
  CallFazheng,
  CreateFazheng,
  DimondFazheng,
  SkillZhenfa,
  ActivityCopy,
  TimeLimitActivity,
  RewardPool,
  MarketHouse,
  DrinkHouse,
  MatchPlace,
  SuspendedIsland,
  Dungeon,
  Decompose,
  MAX,
  MatchPlaceReward
};

// Its two effects take a step of `factor` after each `delay`.
class GameItem : public MarkedItem {
 public:
  ItemType mType{};
  scenix::Delegate<void(ItemType)> onTouchItem;
  float m_ScaleFactor = 0, m_ScaleMax = 0, m_ScaleDelay = 0;
  float m_ColorFactor = 0, m_ColorMin = 0, m_ColorDelay = 0;

  void OnTouched();
  // Grows to `max` times its size and shrinks back, once.
  void StartScaleEffect(float factor, float max, float delay);
  // Fades down to `min` and up again until it is unselected, which makes it plain white.
  void SetSelected(bool sel, float factor, float min, float delay);

 private:
  scenix::Routine Pulse();
  scenix::Routine Blink();

  scenix::RoutineHandle m_ScaleCoroutine, m_BlinkCoroutine;
};

class HookLevel : public MarkedItem {
 public:
  int32_t mLevel = 0;
  scenix::Delegate<void(int32_t)> onTouchLevel;

  void OnTouched();
};

class SceneClickItem : public scenix::Component {
 public:
  int32_t mType = 0;
  scenix::Delegate<void(int32_t)> onTouchItem;

  void OnTouched();
};

}  // namespace Druv::Game
