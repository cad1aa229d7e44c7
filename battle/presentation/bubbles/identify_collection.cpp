#include "battle/presentation/bubbles/identify_collection.h"

#include "engine/object/register.h"

namespace Druv::Battle {

using Collection = BattleAssetIdentifyCollection;

void Collection::OnLoaded() {
  identifyingMap = {};
  for (const auto& info : identifyingSet) {
    if (info) identifyingMap.Set(info->name, info);
  }
}

std::shared_ptr<Collection::IdentifyingInfo> Collection::GetAssetByName(
    const std::string& name) const {
  const auto* info = identifyingMap.Find(name);
  return info == nullptr ? nullptr : *info;
}

namespace {
using Info = Collection::IdentifyingInfo;
const auto kInfo =
    scenix::Register<Info>().Field<&Info::name>().Field<&Info::sprite>().Field<&Info::bgsprite>();
const auto kCollection = scenix::Register<Collection, scenix::DataAsset>()
                             .Field<&Collection::identifyingSet>()
                             .Stored()
                             .Field<&Collection::identifyingMap>()
                             .Method<&Collection::OnLoaded>()
                             .Method<&Collection::GetAssetByName>();
}  // namespace

}  // namespace Druv::Battle
