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
    if (!sheet || IndexSpriteInfo.Contains(sheet->Id)) continue;
    auto& byName = IndexSpriteInfo[sheet->Id];
    for (const auto& group : sheet->ListSpriteGroup) {
      if (group && !group->ListSpriteInfor.empty() && !byName.Contains(group->Tag)) {
        byName.Set(group->Tag, group);
      }
    }
  }
}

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

void InlineManager::UpdateTextInfo(const Ref<InlineText>& text, int id,
                                   const std::optional<Sprites>& tags, bool visible) {
  if (std::ranges::count(_renderIndexs, id) == 0) _renderIndexs.push_back(id);
  if (!tags) {
    auto* texts = _graphicMeshInfo.Find(id);
    if (texts == nullptr || !texts->Contains(text)) return;
    (*texts)[text]->Release();
    texts->Erase(text);
  } else if (const Ref<SpriteGraphic> graphic = FindGraphic(id)) {
    SharedRef<MeshInfo>& quads = _graphicMeshInfo[id][text];
    if (!quads) quads = Pool<MeshInfo>::Get();
    quads->Reset();
    quads->visable = visible;
    for (const auto& tag : Walk(*tags)) {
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

void InlineManager::Update() {
  for (const int id : Walk(_renderIndexs)) Rebuild(id);
  _renderIndexs.clear();
}

void InlineManager::Rebuild(int id) {
  const Ref<SpriteGraphic> graphic = FindGraphic(id);
  if (!graphic) return;
  SharedRef<MeshInfo> all = graphic->GetMeshInfo();
  if (!all) all = Pool<MeshInfo>::Get();
  all->Reset();
  for (const auto& [text, quads] : _graphicMeshInfo[id]) {
    if (!quads->visable) continue;
    all->Vertices->insert(all->Vertices->end(), quads->Vertices->begin(), quads->Vertices->end());
    all->UVs->insert(all->UVs->end(), quads->UVs->begin(), quads->UVs->end());
  }
  graphic->SetMeshInfo(all);
}

Vector3 Utility::TransformPoint2World(const Ref<Transform>& transform, const Vector3& point) {
  return transform->TransformPoint(point);
}

Vector3 Utility::TransformWorld2Point(const Ref<Transform>& transform, const Vector3& point) {
  return transform->InverseTransformPoint(point);
}

namespace {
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
