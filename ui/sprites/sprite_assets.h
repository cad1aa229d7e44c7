#pragma once

#include <optional>
#include <string>
#include <vector>

#include "engine/base/ordered_map.h"
#include "engine/draw/sprite.h"

namespace Druv::UI {

using SpriteRef = scenix::Ref<scenix::Sprite>;

// The first sprite of that name; absent when there is none.
SpriteRef FindSprite(const std::vector<SpriteRef>& sprites, const std::string& name);

struct StringKeyValuePair {
  std::string key;
  std::string value;
};

// A catalogue of sprites, which belong to their bundle. Loading drops missing entries and later
// ones of a name from the list.
class SpriteAssets : public scenix::DataAsset {
 public:
  SpriteRef GetSpriteByName(const std::string& name) const;  // absent when there is none
  SpriteRef GetSpriteByIndex(int index) const;               // throws Error outside of the list
  int GetSpriteCount() const;
  // They are found by name only after the next OnLoaded.
  void AddSpriteList(const std::vector<SpriteRef>& spriteList);

  std::optional<std::string> GetSubSpriteAssetsValue(const std::string& key) const;
  void AddSubSpriteAssets(const std::string& key, const std::string& value);
  void ClearSubSpriteAssets();
  // Only the editor's tools have one.
  std::optional<std::vector<SpriteRef>> GetEditorSpriteList() const;

  void OnLoaded() override;

  scenix::OrderedMap<std::string, SpriteRef> m_SpriteMaps;
  bool isMainSpriteAsset = false;
  std::vector<StringKeyValuePair> subSpriteAssets;  // related catalogues, for the scripts
  std::vector<SpriteRef> m_SpriteList;
  std::vector<SpriteRef> m_editorSpriteList;
};

}  // namespace Druv::UI
