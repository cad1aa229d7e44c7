/*
 * Keeps sprites in a list, for access by index, and in a map, for access by name, along with a
 * small table of string pairs. OnLoaded removes null entries and repeated names from the list and
 * builds the map from what is left, so after it both hold the same sprites. Sprites added later
 * are in the list alone until it runs again.
 */
#include "ui/sprites/sprite_assets.h"

#include <algorithm>

#include "engine/base/log.h"
#include "engine/object/register.h"
#include "ui/util/item_at.h"

namespace Druv::UI {

using namespace scenix;

// Searches in order, passes over null entries and gives the first sprite of that name, or null. It
// needs no map, so it works on any list, at the cost of a walk through it.
SpriteRef FindSprite(const std::vector<SpriteRef>& sprites, const std::string& name) {
  const auto found = std::ranges::find_if(
      sprites, [&](const SpriteRef& sprite) { return sprite && sprite->GetName() == name; });
  return found == sprites.end() ? nullptr : *found;
}

SpriteRef SpriteAssets::GetSpriteByName(const std::string& name) const {
  const SpriteRef* found = m_SpriteMaps.Find(name);
  return found == nullptr ? nullptr : *found;
}

SpriteRef SpriteAssets::GetSpriteByIndex(int index) const {
  return ItemAt(m_SpriteList, index, *this);
}

// Counts list entries, so null and repeated ones added since the last load are included.
int SpriteAssets::GetSpriteCount() const {
  return static_cast<int>(m_SpriteList.size());
}

void SpriteAssets::AddSpriteList(const std::vector<SpriteRef>& spriteList) {
  m_SpriteList.insert(m_SpriteList.end(), spriteList.begin(), spriteList.end());
}

// An absent key gives no value, which differs from a key whose value is an empty string.
std::optional<std::string> SpriteAssets::GetSubSpriteAssetsValue(const std::string& key) const {
  const auto found = std::ranges::find(subSpriteAssets, key, &StringKeyValuePair::key);
  return found == subSpriteAssets.end() ? std::nullopt : std::optional(found->value);
}

void SpriteAssets::AddSubSpriteAssets(const std::string& key, const std::string& value) {
  // A key keeps its first value; a second one is dropped with a warning. This keeps the keys that
  // are added here unique.
  if (GetSubSpriteAssetsValue(key)) return Log::Warning("Key '" + key + "' already exists!");
  subSpriteAssets.push_back({key, value});
}

void SpriteAssets::ClearSubSpriteAssets() {
  subSpriteAssets.clear();
}

std::optional<std::vector<SpriteRef>> SpriteAssets::GetEditorSpriteList() const {
  return std::nullopt;
}

// Indices can shift here: in A, null, A, B the last sprite moves from index 3 to 1. Running it
// again on the result changes nothing.
void SpriteAssets::OnLoaded() {
  m_SpriteMaps.Clear();
  // Reads the size while the list is still full; the next line empties it.
  m_SpriteMaps.Reserve(m_SpriteList.size());
  // The old entries are moved out and walked from a temporary that lives as long as the loop, so
  // the list can be refilled meanwhile without upsetting the walk.
  for (const SpriteRef& sprite : std::exchange(m_SpriteList, {})) {
    if (!sprite || m_SpriteMaps.Contains(sprite->GetName())) continue;
    m_SpriteMaps.Set(sprite->GetName(), sprite);
    m_SpriteList.push_back(sprite);
  }
}

namespace {
// Stands before SpriteAssets, which has a field made of these pairs, and is initialised before it.
const auto kPair = Register<StringKeyValuePair>()
                       .Field<&StringKeyValuePair::key>()
                       .Field<&StringKeyValuePair::value>();
// Only the map is marked NotStored, because OnLoaded derives it from the list.
const auto kSpriteAssets = Register<SpriteAssets, DataAsset>()
                               .Field<&SpriteAssets::m_SpriteMaps>()
                               .NotStored()
                               .Field<&SpriteAssets::isMainSpriteAsset>()
                               .Field<&SpriteAssets::subSpriteAssets>()
                               .Field<&SpriteAssets::m_SpriteList>()
                               .Field<&SpriteAssets::m_editorSpriteList>()
                               .Method<&SpriteAssets::GetSpriteByName>()
                               .Method<&SpriteAssets::GetSpriteByIndex>()
                               .Method<&SpriteAssets::GetSpriteCount>()
                               .Method<&SpriteAssets::AddSpriteList>()
                               .Method<&SpriteAssets::GetSubSpriteAssetsValue>()
                               .Method<&SpriteAssets::AddSubSpriteAssets>()
                               .Method<&SpriteAssets::ClearSubSpriteAssets>()
                               .Method<&SpriteAssets::GetEditorSpriteList>()
                               .MethodNamed<&SpriteAssets::OnLoaded>("OnEnable");
}  // namespace

}  // namespace Druv::UI
