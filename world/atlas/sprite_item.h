#pragma once

#include <string>
#include <vector>

#include "engine/draw/sprite_renderer.h"

namespace Druv::UI {
class SpriteSwitcher;
}

namespace Vendar::DynamicAtlas {

class DynamicAtlasVisibilityManager;
struct SpriteAcquireResult;

// Shows a sprite of the atlas on the renderer of its object, and holds at most one reference. With
// a visibility manager it asks for the sprite when it comes into view, and lets go when it leaves.
// Enabled while the atlas is closed, it does nothing. Main thread.
class DynamicAtlasSpriteItem : public scenix::Component {
 public:
  void Awake() override;
  void OnEnable() override;
  void OnDisable() override;

  const std::string& GetAssetName() const noexcept { return _assetName; }
  // The former sprite is shown until the new one is there. An empty name is ignored.
  void SetAssetName(const std::string& newAssetName);
  void Switch(int index);  // to that entry of the list, if there is one

  void RequestLoadIfNeeded();
  void ReleaseIfConfigured();
  void NotifyPositionChanged();

  int AssetId() const noexcept { return _assetId; }  // 0 while the atlas is closed
  scenix::Ref<scenix::SpriteRenderer> SpriteRenderer() const noexcept { return _sr; }
  bool IsLoaded() const noexcept;  // no longer when its sprite has ended with the atlas
  bool IsUsingAtlas() const noexcept { return _isUsingAtlas; }

  std::vector<std::string> SpriteSwitcherNameList;  // for the artists
  std::vector<std::string> SpriteSwitcherUrlList;   // with any, it has no name until Switch
  bool releaseWhenInvisible = true;
  int visibilityIndex = -1;  // set by the manager that watches it

 private:
  void LoadFromCacheAndRegister();
  void Register();
  void Unregister();
  bool Take(int assetId, const SpriteAcquireResult& result);
  void Apply(const SpriteAcquireResult& result);
  bool HoldsReference() const;
  void ReleaseReference();
  void ShowStandIn();
  void ClearSprite();

  std::string _assetName;
  int _assetId = 0;
  int _pendingLoadAssetId = 0;
  scenix::Ref<scenix::SpriteRenderer> _sr;
  scenix::Ref<Druv::UI::SpriteSwitcher> _spriteSwitcher;
  scenix::Vector2 _originalSize{1};
  bool _loaded = false;
  bool _isUsingAtlas = false;
  bool _initialized = false;
  scenix::Ref<scenix::Sprite> proxy_;    // the atlas's sprite that it shows
  scenix::Ref<scenix::Sprite> standIn_;  // its own likeness of the last one, until the next comes
  scenix::Ref<DynamicAtlasVisibilityManager> watcher_;
};

}  // namespace Vendar::DynamicAtlas
