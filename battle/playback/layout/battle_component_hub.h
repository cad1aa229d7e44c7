#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "engine/scene/component.h"

namespace scenix {
class Camera;
class UICanvasScaler;
enum class ScreenMatch;
}  // namespace scenix

namespace Druv::Battle {

class BattleActorManager;
class BattleComponent;
class BattleFloatTextManager;
class BattleFxManager;
class BattleHudManager;
class BattleInput;
class BattleJumpoutManager;
class BattleOutsideSkillManager;
class BattleOutsideSkillManagerNew;
class BattlePlayer;
class BattleTalkingBubbleManager;
class BattleWeaponManager;
class Role;

// The root of a battle layout. It names the layout's managers, passes the battle's notifications on
// to them, fits canvases and camera to the screen, and hosts the routines of episodes.
class BattleComponentHub : public scenix::Component {
 public:
  void Start() override;
  void IniatilaizeBattlePlayer();  // hands `player` to the named managers
  void UpdateScaler();

  // Each reaches the components in the order of their making. One that fails is logged, and the
  // others are told all the same.
  void LayoutLoaded();
  void IniatilaizeAfterLoad();
  void NotifyBattleBegin();
  void NotifyDead(uint32_t id);
  void NotifyRevive(const scenix::SharedRef<Role>& role);
  void NotifyBattleEnd();
  void Reset();
  void Clear();  // also stops the routines that run here

  // Authored; each may be absent.
  scenix::Ref<scenix::Camera> battleCamera;
  scenix::Ref<scenix::Transform> BackGroundRoot;
  scenix::Ref<BattleInput> input;
  scenix::Ref<BattleActorManager> actorManager;
  scenix::Ref<BattleFloatTextManager> textManager;
  scenix::Ref<BattleHudManager> hudManager;
  scenix::Ref<BattleTalkingBubbleManager> bubbleManager;
  scenix::Ref<BattleJumpoutManager> jumpoutManager;
  scenix::Ref<BattleFxManager> fxManager;
  scenix::Ref<BattleWeaponManager> weaponManager;
  scenix::Ref<BattleOutsideSkillManager> outsideManager;
  scenix::Ref<BattleOutsideSkillManagerNew> outsideManagerNew;
  std::vector<float> layerScale = {1, 1, 1.3f, 1.3f};  // of the models, by row band

  scenix::Ref<BattlePlayer> player;
  std::vector<scenix::Ref<BattleComponent>> components;
  std::vector<scenix::Ref<scenix::UICanvasScaler>> scalers;
  scenix::ScreenMatch screenMatchMode{};  // as last applied
};

}  // namespace Druv::Battle
