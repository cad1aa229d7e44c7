/*
 * Keeps templates in a list, for access by index, and in a map built from it, for access by name.
 * OnLoaded rebuilds the map; adding to the list leaves the map as it was, so the two can differ
 * until the next load.
 */
#include "ui/sprites/prefab_assets.h"

#include "engine/base/log.h"
#include "engine/base/walk.h"
#include "engine/object/register.h"
#include "ui/util/item_at.h"

namespace Druv::UI {

using namespace scenix;

PrefabAssets::Prefab PrefabAssets::GetPrefabByName(const std::string& name) const {
  const Prefab* found = m_PrefabMaps.Find(name);
  return found == nullptr ? nullptr : *found;
}

PrefabAssets::Prefab PrefabAssets::GetPrefabByIndex(int index) const {
  return ItemAt(m_PrefabList, index, *this);
}

int PrefabAssets::GetPrefabCount() const {
  return static_cast<int>(m_PrefabList.size());
}

// Appends as given, with null entries and repeated names; these are reported at loading.
void PrefabAssets::AddPrefabList(const std::vector<Prefab>& prefabList) {
  m_PrefabList.insert(m_PrefabList.end(), prefabList.begin(), prefabList.end());
}

// The first entry of a name wins. A list of A, null and another A logs two errors and leaves one
// name in the map, while GetPrefabCount still gives 3.
void PrefabAssets::OnLoaded() {
  m_PrefabMaps.Clear();
  m_PrefabMaps.Reserve(m_PrefabList.size());
  for (const Prefab& prefab : Walk(m_PrefabList)) {
    // Null has to be ruled out first, since the next test reads the entry's name.
    if (!prefab)
      Log::Error("[{0}]PrefabAssets中有Prefab为空！", GetName());
    else if (m_PrefabMaps.Contains(prefab->GetName()))
      Log::Error("[{0}]PrefabAssets中已存在名叫[{1}]的Prefab！", GetName(), prefab->GetName());
    else
      m_PrefabMaps.Set(prefab->GetName(), prefab);
  }
}

namespace {
// NotStored belongs to the field before it: the map is not stored, as OnLoaded makes it again from
// the list.
const auto kPrefabAssets = Register<PrefabAssets, DataAsset>()
                               .Field<&PrefabAssets::m_PrefabMaps>()
                               .NotStored()
                               .Field<&PrefabAssets::m_PrefabList>()
                               .Method<&PrefabAssets::GetPrefabByName>()
                               .Method<&PrefabAssets::GetPrefabByIndex>()
                               .Method<&PrefabAssets::GetPrefabCount>()
                               .Method<&PrefabAssets::AddPrefabList>()
                               .MethodNamed<&PrefabAssets::OnLoaded>("OnEnable");
}  // namespace

}  // namespace Druv::UI
