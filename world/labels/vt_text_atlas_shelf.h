#pragma once

#include <cstdint>
#include <list>
#include <optional>
#include <string>
#include <unordered_map>

#include "engine/draw/camera.h"
#include "engine/draw/render_target.h"
#include "engine/ui/text/text_mesh.h"
#include "world/labels/held_text.h"
#include "world/labels/native_shelf_pack.h"
#include "world/labels/text_bake_params.h"

namespace Vendar {

// Where a baked text lies. All zero for none.
struct SpriteUVNative {
  scenix::Vector4 atlasRect01{0};  // x, y, width and height as fractions of the atlas
  scenix::Vector2 pixelSize{0};
  scenix::Vector2 worldSize{0};
};

// One large texture into which each text is drawn once for each style, so that a label is a single
// quad. Holders of a text are counted by its key. One that nobody holds stays until room runs
// short; the one that was let go first goes first.
class VTTextAtlasShelf : public scenix::Component {
 public:
  static scenix::Ref<VTTextAtlasShelf> GetInstance();  // `Instance`: the one that is initialised

  // Never 0, the same within one run, and a plain number for scripts, which may keep tables by it.
  // `shelfHeightStep` doesn't count.
  static int64_t MakeKey(const std::string& text, const TextBakeParamsNative& p,
                         int shelfHeightStep = 0);

  int atlasSize = 4096;
  int padding = 4;  // pixels on each side of a text
  int shelfHeightStep = 8;
  scenix::TextureFilter atlasFilter = scenix::TextureFilter::Bilinear;
  bool autoRun = false;  // initialises itself at its creation
  scenix::Ref<scenix::Shader> spriteShader;
  scenix::Ref<scenix::Camera> bakeCam;  // these two are made when absent, and end with the atlas
  scenix::Ref<scenix::TextMesh> bakeText;
  float freeWatermark = 0.2f;  // with no more of it free, each new text pushes an old one out

  void Awake() override;
  void OnDestroy() override;

  void Initialize();  // where there is another atlas, this one's object is destroyed

  // Each success of these four makes the caller a holder, until it calls Release. A text that finds
  // no room is logged.
  // This one puts it in the place of the text that `held` was, of whatever atlas.
  SpriteUVNative Acquire(const std::string& text, const TextBakeParamsNative& p, HeldText& held);
  SpriteUVNative GetOrBake(const std::string& text, const TextBakeParamsNative& p);
  bool TryGetUV(int64_t key, SpriteUVNative& uv);
  bool AddRef(int64_t key);
  void Release(int64_t key);  // does nothing for a text that nobody holds

  scenix::Ref<scenix::RenderTarget> GetAtlasRT();

 private:
  static const bool kSteps;

  struct CacheEntry {
    std::string identity;  // style and text, of which the key is a hash
    SpriteUVNative uv;
    NativeShelfPack::Placed room;
    int refCount = 1;
    std::list<int64_t>::iterator place;  // in `held_` or `unheld_`
  };

  static scenix::Ref<scenix::RenderTarget> CreateAtlas(int size, scenix::TextureFilter filter);
  void EnsureBakePipeline();
  SpriteUVNative SetUpText(const std::string& text, const TextBakeParamsNative& p);
  void MeasureSize(const std::string& text, const TextBakeParamsNative& p, int& width, int& height,
                   scenix::Vector2& worldSize);
  std::optional<NativeShelfPack::Placed> FindRoom(const scenix::Vector2& size);
  scenix::Ref<scenix::RenderTarget> BakeToTempRT(const std::string& text,
                                                 const TextBakeParamsNative& p, int W, int H);
  void CopyIntoAtlas(scenix::Ref<scenix::RenderTarget> src, const NativeIntRect& dst);
  void MaybePreEvict();
  void EvictSome(int maxCount);

  scenix::Ref<scenix::RenderTarget> atlas_;
  NativeShelfPack shelves_;
  int64_t bookedArea_ = 0;
  std::unordered_map<int64_t, CacheEntry> entries_;
  // Keys move between the two without an allocation. The second is in the order of letting go.
  std::list<int64_t> held_, unheld_;
};

}  // namespace Vendar
