/*
 * Copies named objects into a script's table and registers the asset and the component that hold
 * them.
 */
#include "minigames/casualgame/root/tulm_refers.h"

namespace CasualGame::lib_Pelvar::TulmG {

// Set replaces a field of the same name, so a key must not clash with one the script uses itself.
void TulmReferCollection::Bind(const scenix::LuaTable& luaInstance) {
  for (const auto& [key, object] : GetAll()) luaInstance.Set(key, object);
}

namespace {

const auto kAsset = scenix::Register<TulmReferSo, scenix::DataAsset>();
const auto kComponent =
    scenix::Register<TulmReferCollection, scenix::Component>().Method<&TulmReferCollection::Bind>();
// The entry type is only an alias of a template, so its full name and that of its comparer are
// spelled out. The array exists to run these calls at initialisation.
const bool kShared[] = {TulmReferSo::RegisterFor<TulmReferSo>(),
                        TulmReferCollection::RegisterFor<TulmReferCollection>(),
                        TulmReferCollectionData::RegisterAs(
                            "CasualGame.lib_Pelvar.TulmG.TulmReferCollectionData",
                            "CasualGame.lib_Pelvar.TulmG.TulmReferCollectionDataComparer")};

}  // namespace

}  // namespace CasualGame::lib_Pelvar::TulmG
