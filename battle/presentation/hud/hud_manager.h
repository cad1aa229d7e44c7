#pragma once

#include <vector>

#include "battle/playback/layout/battle_component.h"
#include "battle/presentation/hud/hud_style.h"
#include "engine/base/ordered_map.h"

namespace Druv::Battle {

class BattleHud;

enum class AreaType { Area_Up = 0, Area_Down = 1 };

// All bars of a layout, on their canvas. Beside that, the children of "CanvasBuff" whose names end
// in "_" and a position are the rows for that position's buff icons.
class BattleHudManager : public BattleComponent {
 public:
  void Awake() override;
  void InitializeAfterLoad() override;
  void Reset() override;  // shows the bars that have data, and hides the others
  void Clear() override;
  void NotifyDead(uint32_t id) override;
  void NotifyRevive(const scenix::SharedRef<Role>& role) override;

  void RegisterHud(scenix::Ref<BattleHud> hud);
  scenix::Ref<scenix::Transform> GetBuffRow(int32_t position) const;

  // Moves the bars that are registered by now away from the middle, each time by half of what the
  // canvas is higher than its reference, and answers that half.
  float MatchingScreen();
  AreaType GetAreaType(scenix::Ref<scenix::Transform> transform) const;

  void SetBarColor(const scenix::Color& color);
  void SetAlpha(float value);
  void FadeInBar();  // in white, from `alpha` up to 1
  scenix::Routine FadeInBarWork();

  scenix::Ref<BattleHudStyle> style;
  float headOffset = 1;  // from an actor's anchor up to its bar, in the world
  float alpha = 0;
  std::vector<scenix::Ref<BattleHud>> huds;
  scenix::OrderedMap<uint32_t, scenix::Ref<scenix::Transform>> buffListDict;

 private:
  void FindBuffRows();
  std::vector<scenix::Ref<BattleHud>> GetPresentHuds() const;
};

}  // namespace Druv::Battle
