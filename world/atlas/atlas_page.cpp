/*
 * Keeps one large texture and the entries packed into it. Insert finds room, paints the whole
 * source texture there and returns a slot, by which the other calls then name the entry. `pin`
 * counts an entry's references, `pinned` mirrors whether there are any, and the two must change
 * together because eviction goes by `pinned`. Sprites made for an entry are listed in it and end
 * when its last reference does. A slot stays an index into `entries` for the page's whole life, so
 * evicted entries are emptied and not erased.
 */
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
constexpr int kMostReleasedSprites = 8;  // of an entry, about

// The list is moved out first, so the entry is already empty while its sprites are being
// destroyed.
void EndSprites(AtlasEntry& entry) {
  for (const Ref<Sprite>& sprite : std::exchange(entry.sprites, {}))
    scenix::DestroyImmediate(sprite);
}

// Looks through them only when they have doubled.
bool HasTooManySprites(AtlasEntry& entry) {
  // With one reference the limit is 9, and the list is looked through at 18. If fewer than 9 are
  // still alive, making goes on as before; with 9 or more, the next sprite becomes the shared one.
  const int64_t most = int64_t{entry.pin} + kMostReleasedSprites;
  if (std::ssize(entry.sprites) < 2 * most) return false;
  std::erase_if(entry.sprites,
                [](const Ref<Sprite>& sprite) { return !sprite || sprite->IsMarkedDestroyed(); });
  return std::ssize(entry.sprites) >= most;
}

}  // namespace

AtlasPage::AtlasPage(Ref<Texture> texture, int pad)
    : atlasTex(texture), pinned(kFirstCapacity), lru(kFirstCapacity) {
  packer.Initialize(W(), H(), pad);
  entries.reserve(kFirstCapacity);
}

// `atlasTex` is the mirror, so sprites show the same kind of texture on both kinds of page and the
// target is only painted on.
AtlasPage::AtlasPage(Ref<RenderTarget> target, Ref<Texture> mirror, int pad)
    : AtlasPage(mirror, pad) {
  atlasRT = target;
  useBlitMode = true;
}

void AtlasPage::Dispose() {
  // Sprites go before the texture they show.
  for (AtlasEntry& entry : std::exchange(entries, {})) EndSprites(entry);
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
  // At least doubles, so 129 entries make room for 256 and growing stays rare.
  if (std::ssize(pinned) < count) pinned.resize(std::max<size_t>(2 * pinned.size(), count));
}

std::optional<int> AtlasPage::Insert(const Sprite& source, int assetId) {
  const Texture& picture = *source.texture;
  NativeIntRect place;
  // Leaves before anything has changed, so the manager can evict and simply call again.
  if (!packer.TryInsert(picture.GetWidth(), picture.GetHeight(), place)) return std::nullopt;
  Paint(picture, place);

  using scenix::TruncateToInt;
  const scenix::Rect& part = source.rect;
  const auto slot = static_cast<int>(entries.size());
  EnsureCapacity(slot + 1);
  // `rect` is the part the sprite shows and `outer` the whole place, which eviction has to give
  // back. The count starts at 1 for the caller, who therefore must not call Acquire as well.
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
                     .sprites = {},
                     .common = {}});
  pinned[slot] = true;
  lru.OnNew(slot);
  ++recentInsertTick;
  return slot;
}

// On a drawn page the picture goes to the target and is then read back into `atlasTex`. ReadPixels
// reads from the active target, so that is switched for the moment and restored afterwards.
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

// Each release demotes the entry, even while others still hold it; `pinned` then keeps it from
// being evicted.
void AtlasPage::Release(int slot) {
  AtlasEntry& entry = entries.at(slot);
  entry.pin = std::max(entry.pin - 1, 0);
  pinned[slot] = entry.pin > 0;
  lru.OnDemoteToProbation(slot);
  if (entry.pin == 0) EndSprites(entry);
}

Ref<Sprite> AtlasPage::MakeSprite(int slot) {
  AtlasEntry& entry = entries.at(slot);
  // Once there is a shared sprite, it is handed out for as long as it lives.
  if (entry.common && !entry.common->IsMarkedDestroyed()) return entry.common;
  const bool isLast = HasTooManySprites(entry);
  const scenix::Vector2 corner(entry.rect.x, entry.rect.y), size(entry.rect.w, entry.rect.h);
  const Ref<Sprite> sprite = Sprite::Create(atlasTex, scenix::Rect::Between(corner, corner + size),
                                            entry.pivotN, entry.ppu, entry.border);
  entry.sprites.push_back(sprite);
  if (isLast) entry.common = sprite;
  return sprite;
}

void AtlasPage::EndSprite(int slot, Ref<Sprite> sprite) {
  // The shared sprite may be in other hands, so it stays until the last reference goes.
  if (sprite != entries.at(slot).common) scenix::DestroyImmediate(sprite);
}

// Id and place are read before the entry is emptied. The caller must forget the returned id, as
// its slot no longer holds anything.
std::optional<int> AtlasPage::EvictOne() {
  int slot = -1;
  if (!lru.TryEvict(pinned, slot)) return std::nullopt;
  AtlasEntry& entry = entries[slot];
  const int assetId = entry.assetId;
  packer.Remove(entry.outer);
  entry = {};
  return assetId;
}

}  // namespace Vendar::DynamicAtlas
