#pragma once

#include <array>
#include <memory>
#include <optional>
#include <string>
#include <unordered_map>
#include <vector>

#include "engine/base/delegate.h"
#include "engine/scene/component.h"
#include "world/atlas/atlas_page.h"

namespace scenix {
class Material;
}

namespace Vendar::DynamicAtlas {

class DynamicAtlasDebugger;

struct SpriteAcquireResult {
  scenix::Ref<scenix::Sprite> sprite;
  bool usedAtlas = false;  // the sprite lies in a page, and the receiver has a reference to it
};

// Lets the map show many small sprites out of a few large textures. A sprite is loaded when it is
// first asked for and copied into a page; it stays there while it has references, and after that
// until its room is needed. One that can't go into a page is handed out as it is.
//
//   DynamicAtlasManager.Open(true)
//   DynamicAtlasManager.GetSprite(id, "", "art/icons/ore", function(sprite) ... end)
//   DynamicAtlasManager.Instance:ReleaseById(id)
//
// Each acquisition makes a sprite of its own, which its receiver may destroy; else it ends with the
// last reference to its entry (see AtlasEntry for one that always has some). The loaded picture
// leaves memory once it is in a page. Failures are logged, and each request is answered exactly
// once. Main thread.
class DynamicAtlasManager : public scenix::Component {
 public:
  using Sprite = scenix::Ref<scenix::Sprite>;
  using SpriteCallback = scenix::Delegate<void(Sprite sprite)>;
  using ResultCallback = scenix::Delegate<void(const SpriteAcquireResult& result)>;
  // By the side of their format's blocks: 4, 6 and 8; 1 is the page that is drawn into.
  using Pages = std::array<std::unique_ptr<AtlasPage>, 16>;

  static constexpr int kMostSourcePixels = 809'999;

  void OnEnable() override;   // a second manager destroys its object
  void OnDisable() override;  // closes the atlas; who waits gets no sprite

  // ---- Requests (atlas_requests.cpp) ----
  // `assetName` is the sprite's bundle. A sprite that is in a page comes inside the call.
  static void GetSprite(int assetId, const std::string& atlasName, const std::string& assetName,
                        const SpriteCallback& callback);
  static void GetSpriteCS(int id, const std::string& assetName, const SpriteCallback& callback);
  static void GetSpriteCsWithResult(int id, const std::string& assetName,
                                    const ResultCallback& callback);
  static int GetEnsureAssetId(const std::string& assetName, const std::string& bundleName);
  static void SwitchSprite(scenix::Ref<scenix::Component> renderer, int iconIndex);

  // ---- Switches; without a manager they do nothing ----
  static bool IsOpen();
  static void Open(bool enableVisibilityManager);
  void SetOpen(bool enableVisibilityManager);
  static void EnableVisibilityManager();
  static void DisableVisibilityManager();
  static bool IsVisibilityManagerEnabled();
  static scenix::Ref<DynamicAtlasDebugger> EnableDebugMode(bool enableInfoMapping);
  static void DisableDebugMode(bool clearDebugInfo);

  // ---- Entries (atlas_entries.cpp); each success adds a reference ----
  bool TryAcquireById(int assetId, Sprite& proxy);
  bool TryAcquireByName(const std::string& assetName, Sprite& proxy);
  bool AcquireFromSprite(Sprite source, int assetId, Sprite& proxy,
                         const std::string& debugAssetName);
  void ReleaseById(int assetId);
  void ReleaseSprite(int assetId, Sprite proxy);  // the same, by one who is done with this sprite
  static int GetBlockSize(scenix::GraphicsFormat format);  // 1 for one that has no page
  static int AlignToBlock(int v, int block);
  const Pages& GetPages() const noexcept { return _pageByBlock; }

  // ---- Names of entries, kept while debug info is on ----
  bool IsDebugInfoEnabled() const noexcept { return _enableDebugInfo; }
  void SetDebugInfoEnabled(bool isEnabled);
  std::optional<std::string> GetAssetNameById(int assetId) const;
  bool CheckAssetIdConflict(int assetId, const std::string& assetName) const;  // and logs it

  static inline scenix::Ref<DynamicAtlasManager> Instance;

  bool OpenDynamicAtlas = false;  // stored as true, it opens by itself in the editor only
  int minSize = 4096;             // a page's side is the smaller of the two
  int maxSize = 4096;
  scenix::TextureFilter pageFilter = scenix::TextureFilter::Bilinear;
  scenix::TextureWrap pageWrap = scenix::TextureWrap::Clamp;
  bool enableBurstEvictOnFail = true;  // so many go when there is no room, for a second try
  int burstEvictOnFailCount = 6;
  bool enablePreEvictOnLowFree = true;  // so many go beforehand when so little is free
  float lowFreeThreshold = 0.2f;
  int preEvictCountPerInsert = 1;
  bool forceBlitMode = false;
  bool enableVisibilityManager = false;

 private:
  class Restart;
  struct Handle {
    int page;
    int slot;
  };

  static void OnAssetLoadCompleted(int id, const std::string& assetName, Sprite loaded);
  static void AnswerAllWaiting();
  void CheckCopyTextureSupport();
  void MakeBlitMaterial();
  void EnsureVisibilityManager();
  void RemoveVisibilityManager();
  AtlasPage* FindCopyPage(const scenix::Texture& source);
  AtlasPage& GetDrawPage();
  template <class T>
  scenix::Ref<T> MakePageTexture(int block, scenix::GraphicsFormat format) const;
  std::optional<int> Insert(AtlasPage& page, const scenix::Sprite& source, int assetId);
  bool TryEvictBurst(AtlasPage& page, int count);

  static inline std::unordered_map<int, std::vector<ResultCallback>> _pendingLoads;

  Pages _pageByBlock;
  std::unordered_map<int, Handle> _cache;  // the entries that are in a page
  std::unordered_map<int, std::string> _assetIdToName;
  bool _enableDebugInfo = false;
  bool _supportsCopyTexture = false;
  bool _checkedCopyTextureSupport = false;
  scenix::Ref<scenix::Material> _blitMaterial;
};

}  // namespace Vendar::DynamicAtlas
