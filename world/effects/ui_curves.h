#pragma once

#include <optional>
#include <string>
#include <vector>

#include "engine/math/curve.h"
#include "engine/scene/component.h"

namespace Druv::Script {

struct UICurve {
  std::string name;
  scenix::Curve curve;
};

// Authored curves by name.
class UIAnimationCurve : public scenix::Component {
 public:
  std::vector<UICurve> curves;

  std::optional<scenix::Curve> GetAnimationCurveByName(const std::string& name);  // the first
};

// The curves over the zoom by which scripts size and place the labels of the map's objects.
class UIZoomCurve : public scenix::Component {
 public:
  static inline scenix::Ref<UIZoomCurve> Instance;  // the one made last

  void Awake() override;

  scenix::Curve AllUIScaleCurve, AllUIScaleCurve3D;
  scenix::Curve TroopCurve, TroopRadiusCure, TroopFightRadiusCure, TroopFightLineCurve,
      TroopDefeatCurve, NpcTroopCurve, ScoutCurve;
  scenix::Curve CastleTitleOffsetCurve, CastleTitleOffsetCurve2, CastleTitleOffsetCurve3,
      CastleTitleOffsetCurve4, CastleFightStartOffsetCurve, CastleFightEndOffsetCurve;
  scenix::Curve PassTitleCurve, PassFightStartOffsetCurve, PassFightEndOffsetCurve;
  scenix::Curve FortressTitleCurve, FortressFightStartOffsetCurve, FortressFightEndOffsetCurve;
  scenix::Curve AsBuildingNameCurve, AsBuildingFightStartOffsetCurve, AsBuildingFightEndOffsetCurve,
      AsBuildingHpCurve;
  scenix::Curve AsFlagNameCurve, AsFlagFightStartOffsetCurve, AsFlagFightEndOffsetCurve,
      AsFlagHpCurve;
  scenix::Curve GuildMarkerOffsetCurve, RssTitleCurve, RssStatusCurve, VillageCurve, CaveCurve,
      NpcCastleCurve, VeinCure;
};

}  // namespace Druv::Script
