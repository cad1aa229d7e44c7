/*
 * Draws the sprites of one sheet from corner and uv lists that the InlineManager fills. Texts
 * report to the manager, which tells this graphic that there is news; filling the mesh then
 * collects the lists and turns each four entries into a quad. The lists belong to a pooled
 * MeshInfo, which borrows them at its first Reset and gives them back with itself in Release. The
 * material is made from the sheet at first need and destroyed with the graphic.
 */
#include "ui/richtext/inline/sprite_graphic.h"

#include "engine/draw/material.h"
#include "engine/object/register.h"
#include "ui/richtext/inline/inline_manager.h"

namespace EmojiText::Lurnip {

using namespace scenix;

namespace {

Ref<Material> MakeMaterial(const SpriteAsset& sheet) {
  auto* material = Create<Material>();
  if (const Ref<Shader> shader = Shader::Find("Hidden/UI/Emoji")) material->SetShader(shader);
  material->SetKeyword("EMOJI_ANIMATION", !sheet.IsStatic);
  if (sheet.IsStatic) return material;
  if (sheet.TexSource && sheet.Column > 0) {
    const auto width = static_cast<float>(sheet.TexSource->GetWidth());
    // A cell is a share of the whole texture's width: 100 wide with a left margin of 20 and 4
    // columns gives 80 / 4 / 100 = 0.2. The check above keeps a Column of 0 from dividing.
    material->SetFloat("_CellSize", (width - sheet.PLeft - sheet.PRight) / sheet.Column / width);
  }
  material->SetFloat("_CellAmount", sheet.frameNum);
  material->SetFloat("_Speed", sheet.Speed);
  return material;
}

}  // namespace

void MeshInfo::Reset() {
  if (!std::exchange(listsInitalized, true)) {
    Vertices = ListPool<Vector3>::Get();
    UVs = ListPool<Vector2>::Get();
    Colors = ListPool<Color>::Get();
    Triangles = ListPool<int>::Get();
  }
  Vertices->clear();
  UVs->clear();
  Colors->clear();
  Triangles->clear();
}

// A second call returns at once, so nothing enters a pool twice. The object gives itself back too
// and must not be used afterwards; shared_from_this needs it to be held by a SharedRef.
void MeshInfo::Release() {
  if (!std::exchange(listsInitalized, false)) return;
  ListPool<Vector3>::Release(std::exchange(Vertices, nullptr));
  ListPool<Vector2>::Release(std::exchange(UVs, nullptr));
  ListPool<Color>::Release(std::exchange(Colors, nullptr));
  ListPool<int>::Release(std::exchange(Triangles, nullptr));
  Pool<MeshInfo>::Release(shared_from_this());
}

SharedRef<MeshInfo> SpriteGraphic::GetMeshInfo() const {
  return _meshInfo;
}

void SpriteGraphic::SetMeshInfo(const SharedRef<MeshInfo>& meshInfo) {
  if (meshInfo)
    _meshInfo = meshInfo;
  else if (_meshInfo)
    _meshInfo->Reset();
  SetAllDirty();
}

void SpriteGraphic::ReleaseAll() {
  SetAllDirty();
}

Ref<Material> SpriteGraphic::GetMaterial() const {
  if (!_defaultMater && m_spriteAsset) _defaultMater = MakeMaterial(*m_spriteAsset);
  return _defaultMater;
}

Ref<Texture> SpriteGraphic::GetMainTexture() const {
  return m_spriteAsset ? m_spriteAsset->TexSource : nullptr;
}

bool SpriteGraphic::IsMeshStale() const {
  return manager && m_spriteAsset && manager->HasNews(m_spriteAsset->Id);
}

void SpriteGraphic::OnPopulateMesh(const SharedMesh& vh) {
  vh->Clear();
  // Without news the last lists are drawn again, for example after a change of colour.
  if (IsMeshStale()) {
    if (!_meshInfo) _meshInfo = Pool<MeshInfo>::Get();
    manager->Collect(m_spriteAsset->Id, *_meshInfo);
  }
  if (!_meshInfo || !_meshInfo->Vertices || !_meshInfo->UVs) return;
  const std::vector<Vector3>& corners = *_meshInfo->Vertices;
  const std::vector<Vector2>& uvs = *_meshInfo->UVs;
  UIQuad quad;
  // A quad goes out only with its fourth corner, so 10 entries give 2 quads and the rest is
  // dropped.
  for (size_t i = 0; i < corners.size() && i < uvs.size(); ++i) {
    quad[i % 4] = {corners[i], ToPixel(GetColor()), uvs[i]};
    if (i % 4 == 3) vh->AddQuad(quad);
  }
}

void SpriteGraphic::OnEnd() {
  UIGraphic::OnEnd();
  DestroyImmediate(_defaultMater);
}

namespace {
const auto kMeshInfo = Register<MeshInfo>()
                           .Field<&MeshInfo::Vertices>()
                           .Field<&MeshInfo::UVs>()
                           .Field<&MeshInfo::Colors>()
                           .Field<&MeshInfo::Triangles>()
                           .Field<&MeshInfo::visable>()
                           .Field<&MeshInfo::listsInitalized>()
                           .Method<&MeshInfo::Reset>()
                           .Method<&MeshInfo::Release>();
const auto kSpriteGraphic =
    Register<SpriteGraphic, UIGraphic>()
        .Field<&SpriteGraphic::m_spriteAsset>()
        .Property<&SpriteGraphic::GetMeshInfo, &SpriteGraphic::SetMeshInfo>("MeshInfo")
        .Method<&SpriteGraphic::ReleaseAll>()
        .Method<&SpriteGraphic::OnPopulateMesh>();
}  // namespace

}  // namespace EmojiText::Lurnip
