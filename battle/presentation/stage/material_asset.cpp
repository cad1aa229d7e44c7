/*
 * Keeps a list of materials that can be extended and read by position, and a map from name to
 * material derived from it. OnLoaded fills the map, while AddMatetialList touches the list alone.
 * A lookup by name therefore answers from the last load, whereas count and index follow the list
 * at once.
 */
#include "battle/presentation/stage/material_asset.h"

#include "engine/base/log.h"
#include "engine/base/walk.h"
#include "engine/object/register.h"
#include "ui/util/item_at.h"

namespace Druv::Battle {

void MaterialAsset::OnLoaded() {
  // Emptied first, so that a repeated load does not report its own earlier entries as duplicates.
  m_MaterialMaps = {};
  for (const Material& material : scenix::Walk(m_MaterialList)) {
    if (!material)
      scenix::Log::Error("[{0}]MaterialAsset中有Material为空！", GetName());
    else if (m_MaterialMaps.Contains(material->GetName()))
      scenix::Log::Error("[{0}]MaterialAsset中已存在名叫[{1}]的Material！", GetName(),
                         material->GetName());
    else
      m_MaterialMaps.Set(material->GetName(), material);
  }
}

void MaterialAsset::AddMatetialList(const std::vector<Material>& materials) {
  m_MaterialList.insert(m_MaterialList.end(), materials.begin(), materials.end());
}

int32_t MaterialAsset::GetMatetialCount() const {
  // Null and duplicate entries count too, which keeps the count in step with the indices.
  return static_cast<int32_t>(m_MaterialList.size());
}

MaterialAsset::Material MaterialAsset::GetMatetialByIndex(int32_t index) const {
  return UI::ItemAt(m_MaterialList, index, *this);
}

MaterialAsset::Material MaterialAsset::GetMatetialByName(const std::string& name) const {
  const Material* material = m_MaterialMaps.Find(name);
  return material == nullptr ? nullptr : *material;
}

// The map is NotStored because OnLoaded derives it from the list.
static const auto kAsset = scenix::Register<MaterialAsset, scenix::DataAsset>()
                               .Field<&MaterialAsset::m_MaterialList>()
                               .Field<&MaterialAsset::m_MaterialMaps>()
                               .NotStored()
                               .Method<&MaterialAsset::OnLoaded>()
                               .Method<&MaterialAsset::AddMatetialList>()
                               .Method<&MaterialAsset::GetMatetialCount>()
                               .Method<&MaterialAsset::GetMatetialByIndex>()
                               .Method<&MaterialAsset::GetMatetialByName>();

}  // namespace Druv::Battle
