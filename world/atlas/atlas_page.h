#pragma once

#include <optional>
#include <vector>

#include "engine/draw/render_target.h"
#include "engine/draw/sprite.h"
#include "world/atlas/native_lru.h"
#include "world/atlas/packing/bsp_pack.h"

namespace Vendar::DynamicAtlas {

struct AtlasEntry {
  NativeIntRect rect;   // what its sprites show
  NativeIntRect outer;  // the whole source texture
  int pin = 0;          // its references
  uint32_t lastUseFrame = 0;
  int srcId = 0;
  int assetId = 0;  // 0: the entry was evicted
  scenix::Vector2 pivotN{0};
  float ppu = 0;
  scenix::Vector4 border{0};
  // Those that were handed out. They end with the last reference, as their pixels may then become
  // another's.
  std::vector<scenix::Ref<scenix::Sprite>> sprites;
  // A release doesn't tell whose sprite is done with. While other references keep the entry, too
  // many such sprites make it hand out this one to all.
  scenix::Ref<scenix::Sprite> common;
};

// One texture of the atlas with what lies in it. Entries keep their slot, which is never used
// again. It owns its textures until Dispose. Main thread.
class AtlasPage {
 public:
  // Sources are copied in as they are, or drawn into a target and read back into its mirror.
  AtlasPage(scenix::Ref<scenix::Texture> texture, int pad);
  AtlasPage(scenix::Ref<scenix::RenderTarget> target, scenix::Ref<scenix::Texture> mirror, int pad);
  void Dispose();

  int W() const;
  int H() const;
  float Utilization() const;
  void EnsureCapacity(int count);  // of `pinned`

  // Puts the sprite's whole texture in, and answers the slot of its entry, which has one reference.
  // None when there is no room.
  std::optional<int> Insert(const scenix::Sprite& source, int assetId);
  void Acquire(int slot);
  void Release(int slot);
  scenix::Ref<scenix::Sprite> MakeSprite(int slot);
  void EndSprite(int slot, scenix::Ref<scenix::Sprite> sprite);  // unless others have it too
  // Frees the place of an entry without references, and answers its asset. Its pixels stay.
  std::optional<int> EvictOne();

  scenix::Ref<scenix::Texture> atlasTex;  // what sprites show
  scenix::Ref<scenix::RenderTarget> atlasRT;
  bool useBlitMode = false;
  NativeBspGuillotinePack packer;
  std::vector<AtlasEntry> entries;
  std::vector<bool> pinned;  // by slot
  NativeLru lru;
  int blockPad = 0;  // its place among the manager's pages
  int recentInsertTick = 0;
  scenix::GraphicsFormat graphicsFormat = scenix::GraphicsFormat::None;  // the only one it takes

 private:
  void Paint(const scenix::Texture& picture, const NativeIntRect& place);
};

}  // namespace Vendar::DynamicAtlas
