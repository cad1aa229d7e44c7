/*
 * Holds curves set up as data and makes them reachable for scripts. One component finds a curve in
 * a list by its name; the other has a fixed field for each curve and publishes itself through a
 * static reference when it awakes. Neither evaluates a curve here: callers get the curve and
 * sample it themselves.
 */
#include "world/effects/ui_curves.h"

#include <algorithm>

#include "engine/object/register.h"

namespace Druv::Script {

// Searches the list from the front for an exact match, so with entries "a", "b", "a" a search for
// "a" gives the first. An unknown name, or an empty list, gives an empty optional rather than a
// default curve, which the caller has to check for. The result holds a copy, so changing it leaves
// the stored curve as it is.
std::optional<scenix::Curve> UIAnimationCurve::GetAnimationCurveByName(const std::string& name) {
  const auto found = std::ranges::find(curves, name, &UICurve::name);
  return found == curves.end() ? std::nullopt : std::optional(found->curve);
}

// The last component to awake replaces any earlier one. Before the first Awake the reference is
// unset, so code that reads it must run later.
void UIZoomCurve::Awake() {
  Instance = this;
}

namespace {

// UICurve is a plain struct and no component, so it is registered without a base; the list
// registered next consists of these.
const auto kCurve = scenix::Register<UICurve>().Field<&UICurve::name>().Field<&UICurve::curve>();

const auto kNamed = scenix::Register<UIAnimationCurve, scenix::Component>()
                        .Field<&UIAnimationCurve::curves>()
                        .Method<&UIAnimationCurve::GetAnimationCurveByName>();

// Every curve of the class is listed by hand. Renaming a field without changing its entry stops
// the build, but a new field that is not added here compiles without notice and stays
// unregistered. Instance is static and is listed along with the ordinary fields.
const auto kZoom = scenix::Register<UIZoomCurve, scenix::Component>()
                       .Field<&UIZoomCurve::Instance>()
                       .Field<&UIZoomCurve::AllUIScaleCurve>()
                       .Field<&UIZoomCurve::AllUIScaleCurve3D>()
                       .Field<&UIZoomCurve::TroopCurve>()
                       .Field<&UIZoomCurve::TroopRadiusCure>()
                       .Field<&UIZoomCurve::TroopFightRadiusCure>()
                       .Field<&UIZoomCurve::TroopFightLineCurve>()
                       .Field<&UIZoomCurve::TroopDefeatCurve>()
                       .Field<&UIZoomCurve::NpcTroopCurve>()
                       .Field<&UIZoomCurve::ScoutCurve>()
                       .Field<&UIZoomCurve::CastleTitleOffsetCurve>()
                       .Field<&UIZoomCurve::CastleTitleOffsetCurve2>()
                       .Field<&UIZoomCurve::CastleTitleOffsetCurve3>()
                       .Field<&UIZoomCurve::CastleTitleOffsetCurve4>()
                       .Field<&UIZoomCurve::CastleFightStartOffsetCurve>()
                       .Field<&UIZoomCurve::CastleFightEndOffsetCurve>()
                       .Field<&UIZoomCurve::PassTitleCurve>()
                       .Field<&UIZoomCurve::PassFightStartOffsetCurve>()
                       .Field<&UIZoomCurve::PassFightEndOffsetCurve>()
                       .Field<&UIZoomCurve::FortressTitleCurve>()
                       .Field<&UIZoomCurve::FortressFightStartOffsetCurve>()
                       .Field<&UIZoomCurve::FortressFightEndOffsetCurve>()
                       .Field<&UIZoomCurve::AsBuildingNameCurve>()
                       .Field<&UIZoomCurve::AsBuildingFightStartOffsetCurve>()
                       .Field<&UIZoomCurve::AsBuildingFightEndOffsetCurve>()
                       .Field<&UIZoomCurve::AsBuildingHpCurve>()
                       .Field<&UIZoomCurve::AsFlagNameCurve>()
                       .Field<&UIZoomCurve::AsFlagFightStartOffsetCurve>()
                       .Field<&UIZoomCurve::AsFlagFightEndOffsetCurve>()
                       .Field<&UIZoomCurve::AsFlagHpCurve>()
                       .Field<&UIZoomCurve::GuildMarkerOffsetCurve>()
                       .Field<&UIZoomCurve::RssTitleCurve>()
                       .Field<&UIZoomCurve::RssStatusCurve>()
                       .Field<&UIZoomCurve::VillageCurve>()
                       .Field<&UIZoomCurve::CaveCurve>()
                       .Field<&UIZoomCurve::NpcCastleCurve>()
                       .Field<&UIZoomCurve::VeinCure>();

}  // namespace

}  // namespace Druv::Script
