#pragma once

#include <vector>

#include "battle/playback/actors/card.h"
#include "battle/playback/actors/ui_actor_node.h"
#include "battle/presentation/effects/skill_effect_config.h"
#include "battle/presentation/stage/light_controller.h"
#include "engine/draw/renderer.h"

namespace global {

// For tuning how a hero looks on a screen, and writing that into his display settings.
class UIHeroHelper : public scenix::Component {
 public:
  void PlayAnimator();  // puts the effect and the card on the node
  void ChangeShadow();  // gives the shadow materials what has changed since the last call
  void SaveData();      // the lights and the shadow, into `config`
  void ChangeMat();     // to `targetMat`
  void ResumeOriginMaterial();

  void Start() override;

  scenix::Ref<Druv::Battle::LightController> controller;
  int lightGroupIndex = 2;
  scenix::Ref<Druv::Battle::Card> uiActorObj;
  scenix::Ref<Druv::Battle::UIActorNode> node;
  scenix::Ref<Druv::Battle::UIActorNodeConfig> config;
  scenix::Ref<Druv::Battle::SkillEffectConfig> bodyEffect;
  float ShadowAngle = 0;   // 0 to 360
  float ShadowLength = 0;  // these two 0 to 1
  float ShadowAlpha = 0.6f;
  scenix::Ref<scenix::Material> targetMat;

 private:
  void TakeCard();
  // The materials that are due for `value`: none when it is the one last written.
  std::vector<scenix::Ref<scenix::Material>> ShadowsFor(float value, float& written);

  scenix::Ref<scenix::SceneObject> obj;
  scenix::Ref<Druv::Battle::Card> objCard;
  float tempValue_angle = -1, tempValue_length = -1, tempValue_alpha = -1;
  scenix::Ref<scenix::SkinnedMeshRenderer> meshRender;
};

}  // namespace global
