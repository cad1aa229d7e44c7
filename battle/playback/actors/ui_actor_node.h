#pragma once

#include <numbers>

#include "battle/playback/actors/actor_node_base.h"
#include "engine/asset/asset.h"

namespace scenix {
class Director;
}

namespace Druv::Battle {

// A place on a screen where the scripts show a hero, who sways a little, and perhaps his summon.
class UIActorNode : public ActorNodeBase {
 public:
  void Update() override;

  void AttackTrigger(const std::string& animStr, bool loop, const std::string& loopStr) override;
  void AttachActor(Model actor, bool needLoadEffect, bool useMeshSimplify) override;
  virtual void AttachSummonActor(Model actor, bool needLoadEffect);
  void InitAnimatior() override;
  void DettachActor() override;
  void DettachSummon();
  void Reset() override;

  // While the effect's timeline plays the card has no stand effect, unless the effect says so.
  void PlayShowUIEffect(scenix::Ref<scenix::SceneObject> effectObjdect) override;
  scenix::Routine PlayTimeline(scenix::Ref<scenix::Director> director);

  float GetAngleYRotate() const;
  void SetAngleYRotate(float degrees);
  void SetBackgroudActive(bool enable);     // whether it turns at all
  void SetBackgroundActive(int32_t index);  // shows that one too; negative: hides all

  // Withdrawn: the first three log an error, and none does anything.
  void SetMaskScale(const scenix::Vector2& scale);
  void SetMaskEnable(bool enable);
  void SetEffectEnable(bool enable);
  void RealesTexure();

  float maxAngleX = 0, maxAngleY = 0, maxAngleZ = 0;  // of the sway, in degrees
  float speed = std::numbers::pi_v<float> / 2;        // radians a second
  float angleY_offset = 180;
  bool allowRotate = true;
  std::vector<scenix::Ref<scenix::SceneObject>> Backgrounds;
  float AngleY_Rotate = 0;
  bool isRotaDirty = true;
  scenix::Ref<Card> summonCard;
  float showEndOffset = 0.1f;  // seconds before the timeline's end: the stand effect is back
};

// How the scripts light and shade a hero on a screen.
class UIActorNodeConfig : public scenix::DataAsset {
 public:
  float m_size = 0;
  float m_defaultAngle = 0;
  scenix::Color m_mainLightColor;
  scenix::Color m_subLightColor;
  scenix::Quaternion m_mainLightRota{1, 0, 0, 0};
  scenix::Quaternion m_subLightRota{1, 0, 0, 0};
  float m_shadowAlpha = 0;
  float m_shadowLength = 0;
  float m_shadowAngle = 0;
  scenix::Color m_ambientColor;
  scenix::Ref<scenix::DataAsset> uiobject;
  scenix::Ref<scenix::DataAsset> defaultobject;
};

}  // namespace Druv::Battle
