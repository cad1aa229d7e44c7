#pragma once

#include <string>
#include <vector>

#include "engine/base/ordered_map.h"
#include "engine/draw/material.h"

namespace Druv::Battle {

// A catalogue of materials. Loading reports missing entries and later ones of a name; they stay in
// the list.
class MaterialAsset : public scenix::DataAsset {
 public:
  using Material = scenix::Ref<scenix::Material>;

  void OnLoaded() override;

  // They are found by name only after the next OnLoaded.
  void AddMatetialList(const std::vector<Material>& materials);
  int32_t GetMatetialCount() const;
  Material GetMatetialByIndex(int32_t index) const;           // throws Error outside of the list
  Material GetMatetialByName(const std::string& name) const;  // absent when there is none

  std::vector<Material> m_MaterialList;
  scenix::OrderedMap<std::string, Material> m_MaterialMaps;
};

}  // namespace Druv::Battle
