/*
 * Turns the list of named pictures into a lookup table once the asset has loaded, so that
 * GetAssetByName answers by key; entries put into the list afterwards stay unknown until OnLoaded
 * runs again.
 */
#include "battle/presentation/bubbles/identify_collection.h"

#include "engine/object/register.h"

namespace Druv::Battle {

using Identified = BattleAssetIdentifyCollection;

void Identified::OnLoaded() {
  // Emptied first, so that a repeated load keeps no names that the list has since lost.
  identifyingMap = {};
  for (const auto& info : identifyingSet) {
    if (info) identifyingMap.Set(info->name, info);
  }
}

scenix::SharedRef<Identified::IdentifyingInfo> Identified::GetAssetByName(
    const std::string& name) const {
  // OnLoaded skips empty entries, so after it a null result means that the name is unknown.
  const auto* info = identifyingMap.Find(name);
  return info == nullptr ? nullptr : *info;
}

namespace {
using Info = Identified::IdentifyingInfo;
const auto kInfo =
    scenix::Register<Info>().Field<&Info::name>().Field<&Info::sprite>().Field<&Info::bgsprite>();
const auto kBattleAssetIdentifyCollection = scenix::Register<Identified, scenix::DataAsset>()
                                                .Field<&Identified::identifyingSet>()
                                                .Stored()
                                                .Field<&Identified::identifyingMap>()
                                                .Method<&Identified::OnLoaded>()
                                                .Method<&Identified::GetAssetByName>();
}  // namespace

}  // namespace Druv::Battle
