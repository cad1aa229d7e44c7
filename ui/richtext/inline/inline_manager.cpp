/*
 * Keeps the sprite quads that texts want drawn, by the id of the sprite sheet, and joins them into
 * one mesh per sheet. Texts report through UpdateTextInfo, which marks the id as changed. HasNews
 * tells whether there is such a mark or a visible text has moved, and Collect lets the moved ones
 * report anew, clears the mark and joins the quads. Quads are stored in the space of the graphic,
 * so a move of the text or of the graphic makes them stale.
 */
#include "ui/richtext/inline/inline_manager.h"

#include <algorithm>

#include "engine/base/walk.h"
#include "engine/object/register.h"
#include "ui/richtext/inline/inline_text.h"

namespace EmojiText::Lurnip {

using namespace scenix;

void InlineManager::OnEnable() {
  Initialize();
}

void InlineManager::Initialize() {
  for (const Ref<SpriteGraphic>& graphic : _spriteGraphics) {
    const Ref<SpriteAsset> sheet = graphic ? graphic->m_spriteAsset : nullptr;
    // The first sheet with an id wins. A repeated call adds only new ids and doesn't look again at
    // sheets it knows.
    if (!sheet || IndexSpriteInfo.Contains(sheet->Id)) continue;
    auto& byName = IndexSpriteInfo[sheet->Id];
    for (const auto& group : sheet->ListSpriteGroup) {
      // Empty groups are left out, and the first group with a tag wins over later ones.
      if (group && !group->ListSpriteInfor.empty() && !byName.Contains(group->Tag)) {
        byName.Set(group->Tag, group);
      }
    }
  }
}

// A group that is found has at least one sprite, so callers can take its first without asking.
SharedRef<SpriteInforGroup> InlineManager::FindSprite(int id, std::string_view tag) const {
  const auto* byName = IndexSpriteInfo.Find(id);
  const auto* group = byName == nullptr ? nullptr : byName->Find(tag);
  return group == nullptr || !*group || (*group)->ListSpriteInfor.empty() ? nullptr : *group;
}

Ref<SpriteGraphic> InlineManager::FindGraphic(int id) const {
  for (const Ref<SpriteGraphic>& graphic : _spriteGraphics) {
    if (graphic && graphic->m_spriteAsset && graphic->m_spriteAsset->Id == id) return graphic;
  }
  return nullptr;
}

// Replaces the quads of a text for one sheet, or withdraws them when there are no tags. Tags for
// an id without a graphic are ignored, and earlier quads then stay.
void InlineManager::UpdateTextInfo(const Ref<InlineText>& text, int id,
                                   const std::optional<Sprites>& tags, bool visible) {
  // Each id is marked once at most, and even when there turns out to be nothing to withdraw.
  if (std::ranges::count(_renderIndexs, id) == 0) _renderIndexs.push_back(id);
  if (!tags) {
    // Find adds no entry for an id that has none, as the brackets would.
    auto* texts = _graphicMeshInfo.Find(id);
    if (texts == nullptr || !texts->Contains(text)) return;
    (*texts)[text].quads->Release();
    texts->Erase(text);
  } else if (const Ref<SpriteGraphic> graphic = FindGraphic(id)) {
    graphic->manager = this;
    TextSprites& sprites = _graphicMeshInfo[id][text];
    // The places that the vertices below are computed for; FindMoved compares against them.
    sprites.madeAt = PlacesOf(*text, id);
    SharedRef<MeshInfo>& quads = sprites.quads;
    if (!quads) quads = Pool<MeshInfo>::Get();
    // The mesh may hold the quads of the last report, which would otherwise be kept beside the new
    // ones.
    quads->Reset();
    quads->visable = visible;
    for (const auto& tag : Walk(*tags)) {
      // A tag with fewer than four corners or UVs is left out whole, so that both lists stay
      // equally long and in groups of four.
      if (tag->Pos.size() < 4 || tag->UVs.size() < 4) continue;
      for (size_t i = 0; i < 4; ++i) {
        quads->Vertices->push_back(
            Utility::TransformWorld2Point(graphic->GetTransform(), tag->Pos[i]));
        quads->UVs->push_back(tag->UVs[i]);
      }
    }
  }
}

void InlineManager::ReleaseAll() {}

InlineManager::Places InlineManager::PlacesOf(const InlineText& text, int id) const {
  // Without a graphic the identity stands in, so that places can still be compared.
  const Ref<SpriteGraphic> graphic = FindGraphic(id);
  return {text.GetTransform()->GetLocalToWorld(),
          graphic ? graphic->GetTransform()->GetLocalToWorld() : Matrix4(1)};
}

// Gives a list of its own, so that a caller can let the texts report, which changes the map, while
// going through it. Hidden quads never count as moved.
std::vector<Ref<InlineText>> InlineManager::FindMoved(int id) const {
  std::vector<Ref<InlineText>> moved;
  const SpritesByText* texts = _graphicMeshInfo.Find(id);
  if (texts == nullptr) return moved;
  for (const auto& [text, sprites] : *texts) {
    if (text && sprites.quads->visable && sprites.madeAt != PlacesOf(*text, id)) {
      moved.push_back(text);
    }
  }
  return moved;
}

bool InlineManager::HasNews(int id) const {
  // The mark is asked first, as looking for moved texts compares matrices for each visible one.
  return std::ranges::count(_renderIndexs, id) > 0 || !FindMoved(id).empty();
}

void InlineManager::Collect(int id, MeshInfo& sprites) {
  // Has to come before the mark is cleared, since each report through UpdateTextInfo sets it again
  // and HasNews would keep answering yes.
  for (const Ref<InlineText>& text : FindMoved(id)) text->UpdateDrawSprite(true);
  std::erase(_renderIndexs, id);
  sprites.Reset();
  for (auto& [text, own] : _graphicMeshInfo[id]) {
    // Taken for all texts, so that one that hasn't reported anew doesn't count as moved at every
    // check.
    if (text) own.madeAt = PlacesOf(*text, id);  // those that a script reports stay where they are
    const MeshInfo& quads = *own.quads;
    if (!quads.visable) continue;
    // Vertices and UVs are appended in the same order, so that equal indices still belong
    // together.
    sprites.Vertices->insert(sprites.Vertices->end(), quads.Vertices->begin(),
                             quads.Vertices->end());
    sprites.UVs->insert(sprites.UVs->end(), quads.UVs->begin(), quads.UVs->end());
  }
}

Vector3 Utility::TransformPoint2World(const Ref<Transform>& transform, const Vector3& point) {
  return transform->TransformPoint(point);
}

Vector3 Utility::TransformWorld2Point(const Ref<Transform>& transform, const Vector3& point) {
  return transform->InverseTransformPoint(point);
}

namespace {
// The index isn't stored, as Initialize builds it from the graphics when the component is enabled.
const auto kInlineManager = Register<InlineManager, Component>()
                                .Field<&InlineManager::IndexSpriteInfo>()
                                .NotStored()
                                .Field<&InlineManager::_spriteGraphics>()
                                .Method<&InlineManager::Initialize>()
                                .Method<&InlineManager::UpdateTextInfo>()
                                .Method<&InlineManager::ReleaseAll>();
const auto kUtility = Register<Utility>()
                          .Method<&Utility::TransformPoint2World>()
                          .Method<&Utility::TransformWorld2Point>();
}  // namespace

}  // namespace EmojiText::Lurnip
