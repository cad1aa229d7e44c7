// How sprites get into the manager's pages and out again.
#include <algorithm>

#include "engine/base/log.h"
#include "engine/object/class.h"
#include "world/atlas/atlas_manager.h"

namespace Vendar::DynamicAtlas {

using scenix::Formats;
using scenix::GraphicsFormat;
using scenix::Log;
using scenix::Texture;
using Manager = DynamicAtlasManager;

namespace {
// Index of the drawn page in `_pageByBlock`. It equals what GetBlockSize gives for a format
// without blocks, so FindCopyPage can compare the two to turn such a picture away.
constexpr int kDrawPage = 1;
}

int Manager::GetBlockSize(GraphicsFormat format) {
  switch (format) {
    using enum GraphicsFormat;
    case RGBA_DXT5_SRGB:
    case RGBA_DXT5_UNorm:
      return 4;
    case RGBA_ASTC6X6_SRGB:
    case RGBA_ASTC6X6_UNorm:
      return 6;
    case RGBA_ASTC8X8_SRGB:
    case RGBA_ASTC8X8_UNorm:
      return 8;
    default:
      return 1;
  }
}

// Rounds down: a side of 4096 with blocks of 6 becomes 682 * 6 = 4092. A block below 2 returns
// early, which also keeps zero out of the division.
int Manager::AlignToBlock(int v, int block) {
  return block < 2 ? v : v / block * block;
}

// A miss leaves `proxy` null. On a hit the reference is counted before the sprite is made, because
// MakeSprite measures the entry's list of sprites against its count.
bool Manager::TryAcquireById(int assetId, Sprite& proxy) {
  proxy = nullptr;
  const auto live = _cache.find(assetId);
  if (live == _cache.end()) return false;
  const auto [page, slot] = live->second;
  _pageByBlock[page]->Acquire(slot);
  proxy = _pageByBlock[page]->MakeSprite(slot);
  return true;
}

bool Manager::TryAcquireByName(const std::string& assetName, Sprite& proxy) {
  return TryAcquireById(GetEnsureAssetId(assetName, ""), proxy);
}

// An id without an entry is ignored. At zero references the entry stays in `_cache` and in its
// page, so TryAcquireById can revive it without another copy until TryEvictBurst takes it.
void Manager::ReleaseById(int assetId) {
  const auto live = _cache.find(assetId);
  if (live != _cache.end()) _pageByBlock[live->second.page]->Release(live->second.slot);
}

void Manager::ReleaseSprite(int assetId, Sprite proxy) {
  const auto live = _cache.find(assetId);
  if (live != _cache.end()) _pageByBlock[live->second.page]->EndSprite(live->second.slot, proxy);
  ReleaseById(assetId);
}

bool Manager::AcquireFromSprite(Sprite source, int assetId, Sprite& proxy,
                                const std::string& debugAssetName) {
  // An id that already has an entry wins: `source` is not looked at, and the caller gets one more
  // reference to the old pixels.
  if (TryAcquireById(assetId, proxy)) return true;
  if (!OpenDynamicAtlas || Instance.Get() != this || !source || !source->texture) return false;
  const Texture& picture = *source->texture;
  // Counts the whole texture, not the sprite's part of it, since the page takes in the whole
  // texture. 900 x 900 is 810,000 and stays out; 900 x 899 is 809,100 and may go in.
  if (picture.GetWidth() * picture.GetHeight() > kMostSourcePixels) return false;
  if (!Formats::IsSupported(picture.graphicsFormat, scenix::FormatUsage::Sample)) {
    Log::Warning("[DynamicAtlas] Format {0} not supported for sampling on this device.",
                 Formats::GetName(picture.graphicsFormat));
    return false;
  }
  // A picture that FindCopyPage refuses does not fall back to the drawn page; it fails here. Each
  // page is made when a picture first needs it.
  AtlasPage* page = !forceBlitMode && _supportsCopyTexture ? FindCopyPage(picture) : &GetDrawPage();
  const std::optional<int> slot = page == nullptr ? std::nullopt : Insert(*page, *source, assetId);
  if (!slot) return false;
  // `blockPad` is the page's index in `_pageByBlock`, so the handle leads back to this page.
  _cache[assetId] = {page->blockPad, *slot};
  if (_enableDebugInfo && !debugAssetName.empty()) _assetIdToName[assetId] = debugAssetName;
  proxy = page->MakeSprite(*slot);
  return true;
}

template <class T>
scenix::Ref<T> Manager::MakePageTexture(int block, GraphicsFormat format) const {
  // The lower bound of one block keeps the side above zero after rounding down: 64 with blocks of
  // 6 gives 60.
  const int side =
      AlignToBlock(std::clamp(std::min(minSize, maxSize), block, Texture::kLargestSide), block);
  T* texture = scenix::Create<T>(side, side);
  texture->graphicsFormat = format;
  texture->filter = pageFilter;
  texture->wrap = pageWrap;
  return texture;
}

// Compressed pixels are copied as they are, so a page takes one format and only whole blocks.
AtlasPage* Manager::FindCopyPage(const Texture& source) {
  const GraphicsFormat format = source.graphicsFormat;
  const int block = GetBlockSize(format);
  if (block == kDrawPage) return nullptr;
  // The sRGB and UNorm variants of one block size share this place, so whichever comes first
  // decides the format for both.
  std::unique_ptr<AtlasPage>& page = _pageByBlock[block];
  if (!page) {
    page = std::make_unique<AtlasPage>(MakePageTexture<Texture>(block, format), 0);
    page->blockPad = block;
    page->graphicsFormat = format;
  }
  const std::string_view own = Formats::GetName(page->graphicsFormat),
                         given = Formats::GetName(format);
  if (page->graphicsFormat != format) {
    Log::Warning("[DynamicAtlas] Block {0} already locked to format {1}, reject {2}.", block, own,
                 given);
    return nullptr;
  }
  if (source.GetWidth() % block != 0 || source.GetHeight() % block != 0) {
    Log::Warning(
        "[DynamicAtlas] Compressed page requires src size multiple of {0}. Got {1}x{2}. page "
        "format {3}, tex format {4}",
        block, source.GetWidth(), source.GetHeight(), own, given);
    return nullptr;
  }
  return page.get();
}

AtlasPage& Manager::GetDrawPage() {
  std::unique_ptr<AtlasPage>& page = _pageByBlock[kDrawPage];
  if (page) return *page;
  constexpr GraphicsFormat kLinear = GraphicsFormat::R8G8B8A8_UNorm;
  page = std::make_unique<AtlasPage>(MakePageTexture<scenix::RenderTarget>(kDrawPage, kLinear),
                                     MakePageTexture<Texture>(kDrawPage, kLinear), 0);
  page->blockPad = kDrawPage;
  return *page;
}

std::optional<int> Manager::Insert(AtlasPage& page, const scenix::Sprite& source, int assetId) {
  // With 3,328 of a 64 x 64 page's 4,096 pixels taken, 768 / 4096 = 0.1875 is free. That is under
  // the default 0.2, so one entry goes before the insert is tried.
  const float free =
      static_cast<float>(page.packer.FreeArea()) / static_cast<float>(page.W() * page.H());
  if (enablePreEvictOnLowFree && free <= lowFreeThreshold)
    TryEvictBurst(page, preEvictCountPerInsert);
  if (const std::optional<int> slot = page.Insert(source, assetId)) return slot;
  if (!enableBurstEvictOnFail || !TryEvictBurst(page, burstEvictOnFailCount)) return std::nullopt;
  return page.Insert(source, assetId);
}

bool Manager::TryEvictBurst(AtlasPage& page, int count) {
  int evicted = 0;
  for (; evicted < count; ++evicted) {
    const std::optional<int> assetId = page.EvictOne();
    if (!assetId) break;
    // The page has already emptied the slot, so the handle must go too, or the next TryAcquireById
    // would hand out an empty entry.
    _cache.erase(*assetId);
    _assetIdToName.erase(*assetId);
  }
  return evicted > 0;
}

}  // namespace Vendar::DynamicAtlas
