#include "world/atlas/atlas_page.h"

#include <algorithm>
#include <utility>

#include "engine/frame/time.h"
#include "engine/math/scalar.h"

namespace Vendar::DynamicAtlas {

using scenix::Ref;
using scenix::RenderTarget;
using scenix::Sprite;
using scenix::Texture;

namespace {

constexpr int kFirstCapacity = 128;
constexpr float kDefaultPixelsPerUnit = 100;

void Erase(AtlasEntry& entry) {
  for (const Ref<Sprite>& sprite : std::exchange(entry, {}).sprites)
    scenix::DestroyImmediate(sprite);
}

}  // namespace

AtlasPage::AtlasPage(Ref<Texture> texture, int pad)
    : atlasTex(texture), pinned(kFirstCapacity), lru(kFirstCapacity) {
  packer.Initialize(W(), H(), pad);
  entries.reserve(kFirstCapacity);
}

AtlasPage::AtlasPage(Ref<RenderTarget> target, Ref<Texture> mirror, int pad)
    : AtlasPage(mirror, pad) {
  atlasRT = target;
  useBlitMode = true;
}

void AtlasPage::Dispose() {
  for (AtlasEntry& entry : std::exchange(entries, {})) Erase(entry);
  packer.Dispose();
  pinned.clear();
  lru.Dispose();
  scenix::DestroyImmediate(atlasTex);
  scenix::DestroyImmediate(atlasRT);
}

int AtlasPage::W() const {
  return atlasTex->GetWidth();
}

int AtlasPage::H() const {
  return atlasTex->GetHeight();
}

float AtlasPage::Utilization() const {
  return 1 - static_cast<float>(packer.FreeArea()) / static_cast<float>(W() * H());
}

void AtlasPage::EnsureCapacity(int count) {
  if (std::ssize(pinned) < count) pinned.resize(std::max<size_t>(2 * pinned.size(), count));
}

std::optional<int> AtlasPage::Insert(const Sprite& source, int assetId) {
  const Texture& picture = *source.texture;
  NativeIntRect place;
  if (!packer.TryInsert(picture.GetWidth(), picture.GetHeight(), place)) return std::nullopt;
  Paint(picture, place);

  using scenix::TruncateToInt;
  const scenix::Rect& part = source.rect;
  const auto slot = static_cast<int>(entries.size());
  EnsureCapacity(slot + 1);
  entries.push_back({.rect = {place.x + TruncateToInt(part.x), place.y + TruncateToInt(part.y),
                              TruncateToInt(part.width), TruncateToInt(part.height)},
                     .outer = place,
                     .pin = 1,
                     .lastUseFrame = static_cast<uint32_t>(scenix::Time::FrameCount()),
                     .srcId = picture.GetInstanceId(),
                     .assetId = assetId,
                     .pivotN = source.pivot,
                     .ppu = source.pixelsPerUnit > 0 ? source.pixelsPerUnit : kDefaultPixelsPerUnit,
                     .border = source.border,
                     .sprites = {}});
  pinned[slot] = true;
  lru.OnNew(slot);
  ++recentInsertTick;
  return slot;
}

void AtlasPage::Paint(const Texture& picture, const NativeIntRect& place) {
  if (!useBlitMode) return atlasTex->CopyFrom(picture, place.x, place.y);
  atlasRT->CopyFrom(picture, place.x, place.y);
  const Ref<RenderTarget> before = RenderTarget::GetActive();
  RenderTarget::SetActive(atlasRT);
  atlasTex->ReadPixels(place.x, place.y, place.w, place.h, place.x, place.y);
  RenderTarget::SetActive(before);
}

void AtlasPage::Acquire(int slot) {
  AtlasEntry& entry = entries.at(slot);
  ++entry.pin;
  entry.lastUseFrame = static_cast<uint32_t>(scenix::Time::FrameCount());
  pinned[slot] = true;
  lru.OnHit(slot);
}

void AtlasPage::Release(int slot) {
  AtlasEntry& entry = entries.at(slot);
  entry.pin = std::max(entry.pin - 1, 0);
  pinned[slot] = entry.pin > 0;
  lru.OnDemoteToProbation(slot);
  std::erase(entry.sprites, nullptr);
}

Ref<Sprite> AtlasPage::MakeSprite(int slot) {
  AtlasEntry& entry = entries.at(slot);
  const scenix::Vector2 corner(entry.rect.x, entry.rect.y), size(entry.rect.w, entry.rect.h);
  return entry.sprites.emplace_back(Sprite::Create(atlasTex,
                                                   scenix::Rect::Between(corner, corner + size),
                                                   entry.pivotN, entry.ppu, entry.border));
}

std::optional<int> AtlasPage::EvictOne() {
  int slot = -1;
  if (!lru.TryEvict(pinned, slot)) return std::nullopt;
  AtlasEntry& entry = entries[slot];
  const int assetId = entry.assetId;
  packer.Remove(entry.outer);
  Erase(entry);
  return assetId;
}

}  // namespace Vendar::DynamicAtlas
