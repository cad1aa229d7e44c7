#pragma once

#include <string>
#include <vector>

#include "engine/asset/asset.h"
#include "engine/scene/scene_object.h"

namespace Druv::UI {

// A catalogue of templates, which belong to their bundle. Loading reports missing entries and later
// ones of a name; they stay in the list.
class PrefabAssets : public scenix::DataAsset {
 public:
  using Prefab = scenix::Ref<scenix::SceneObject>;

  Prefab GetPrefabByName(const std::string& name) const;  // absent when there is none
  Prefab GetPrefabByIndex(int index) const;               // throws Error outside of the list
  int GetPrefabCount() const;
  // They are found by name only after the next OnLoaded.
  void AddPrefabList(const std::vector<Prefab>& prefabList);

  void OnLoaded() override;

  scenix::OrderedMap<std::string, Prefab> m_PrefabMaps;
  std::vector<Prefab> m_PrefabList;
};

}  // namespace Druv::UI
