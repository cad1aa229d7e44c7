#pragma once

#include "battle/presentation/hud/battle_hud.h"
#include "engine/math/curve.h"

namespace Druv::Battle {

// A wide bar at a fixed place whose health is a stack of coloured layers, with a counter.
//
// It shows what is left in `data->layerCount` equal layers; or, for data that has a boss's bands,
// the damage dealt so far against those, and then reports each change by OnBattleBossHpChange. A
// position on it is a layer, from 0 up, and how full that is.
class BattleHudBoss : public BattleHud {
 public:
  void Init() override;
  void Update() override;
  void ResetHud() override;
  void AnimateHp(int32_t deltaHp, uint32_t from, uint32_t caster, int32_t dmg) override;
  void AnimateMp(int32_t deltaMp) override;
  void AnimateSp(int32_t deltaSp) override;              // it has no shield
  void SetScale(const scenix::Vector3& scale) override;  // it keeps its own

  void ResetHp();
  void ResetMp();
  void ResetSp();
  void SetMp(float percent);

  // A layer that is exactly used up shows as the full one below it.
  void GetLayerAndPercent(double value, int32_t& layer, float& percent) const;
  // What lies in none of the earlier bands shows as the last one, full.
  void GetBossLayerAndPercent(double value, int32_t& layer, float& percent) const;
  float GetDistance(int32_t startLayer, float startPercent, int32_t endLayer,
                    float endPercent) const;
  Image GetHpBar(int32_t layer) const;  // absent below layer 0
  Image GetDiBar(int32_t layer) const;
  void SetCurrentLayer(int32_t layer, float percent);  // of the lagging bar
  void SetTargetLayer(int32_t layer, float percent);   // of the health bar
  void Sort();                                         // the order of drawing
  // For the scripts.
  void UpdateIndicator(Rectangle rectTransform, const scenix::Curve& heightCurve,
                       const scenix::Curve& posCurve, float percent);

  // Authored. The layers take the images in turn.
  std::vector<Image> bar;
  std::vector<Image> bar_di;
  Image hp_indicator, mp_indicator;
  scenix::Ref<scenix::UIText> layerText;
  scenix::Ref<scenix::Transform> bossSkill;  // only kept
  scenix::Curve hp_indicator_height_curve, hp_indicator_posy_curve;
  scenix::Curve mp_indicator_height_curve, mp_indicator_posy_curve;
  scenix::Curve indicator_posx_curve;

  float currentPercent = 0;
  int32_t currentLayer = 0;
  float targetPercent = 0;
  int32_t targetLayer = 0;
  double hpPerLayer = 0;
  bool needSort = false;
  float hpSpeed = 1;  // layers a second
  float mpSpeed = 1;

 private:
  bool ShowsDamage() const;
  void Drain();

  double totalDamage = 0;    // healing counts too
  bool hidesLevel_ = false;  // another right team's boss may want the level on this bar
};

}  // namespace Druv::Battle
