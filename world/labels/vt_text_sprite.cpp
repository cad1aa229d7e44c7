/*
 * Shows a text by stretching one shared white sprite to the text's size and letting the material
 * pick the text's rectangle out of the atlas. Update calls Rebuild when the text differs from the
 * one last shown or the dirty flag is set. Rebuild acquires the place through `held_`, which keeps
 * the text held until the component is disabled or destroyed. What differs between sprites goes
 * into the renderer's property block, so that they can share a material.
 */
#include "world/labels/vt_text_sprite.h"

#include <algorithm>
#include <utility>

#include "engine/base/log.h"
#include "engine/object/register.h"
#include "engine/scene/scene_object.h"
#include "world/labels/vt_text_atlas_shelf.h"

namespace Vendar {

using scenix::Material;
using scenix::Ref;

namespace {
constexpr std::string_view kShaderName = "Sprites/VTAtlas-Unlit";
constexpr float kThinnestOutline = 0.0001f;
}  // namespace

Ref<scenix::Sprite> VTTextSprite::EnsureUnitSprite() {
  static Ref<scenix::Sprite> sprite;
  if (sprite) return sprite;
  auto* texture = scenix::Create<scenix::Texture>(2, 2);
  texture->filter = scenix::TextureFilter::Point;
  std::ranges::fill(texture->GetPixels(), scenix::ToPixel(scenix::kWhite));
  // Two pixels at 2 pixels a unit make one unit, so a scale equals a size in units.
  sprite = scenix::Sprite::Create(texture, {0, 0, 2, 2}, {0.5f, 0.5f}, 2);
  sprite->SetName("VT_UnitSprite");
  return sprite;
}

void VTTextSprite::OnEnable() {
  renderer_ = GetSceneObject()->GetComponent<scenix::SpriteRenderer>();
  // OnDisable let go of the text, so its place may have been given away, and it must be acquired
  // again even if unchanged.
  MarkDirty();
}

void VTTextSprite::Update() {
  if (!isDirty_ && text == shownText_) return;
  // Both are set before Rebuild, so a missing atlas is warned of once and not in each frame.
  isDirty_ = false;
  shownText_ = text;
  Rebuild();
}

void VTTextSprite::OnDisable() {
  held_.Release();
}

void VTTextSprite::OnDestroy() {
  held_.Release();
  // Only the material made here; one found on the renderer may serve others.
  Destroy(madeMaterial_);
}

void VTTextSprite::MarkDirty() {
  isDirty_ = true;
}

void VTTextSprite::Rebuild() {
  const Ref<VTTextAtlasShelf> atlas = VTTextAtlasShelf::GetInstance();
  if (!atlas) return scenix::Log::Warning("VTTextSprite: VTTextAtlasShelf.Instance not found.");
  if (!font) font = scenix::Font::GetDefault();

  const SpriteUVNative place = atlas->Acquire(
      text, {font, pixelHeight, scenix::ToPixel(faceColor), {}, 0, richText, padding}, held_);

  renderer_->sprite = EnsureUnitSprite();
  Material& material = *EnsureMaterial();
  material.SetTexture("_AtlasTex", atlas->GetAtlasRT());
  const bool isOutlined = enableShaderOutline && outlineWidth > kThinnestOutline;
  // Set in both cases, since the material keeps the keyword from an earlier Rebuild.
  material.SetKeyword("OUTLINE_ON", isOutlined);
  if (isOutlined) {
    material.SetColor("_OutlineColor", scenix::ToColor(outlineColor));
    material.SetFloat("_OutlineThickness", outlineWidth);
  }
  renderer_->EditPropertyBlock().SetVector("_AtlasRect", place.atlasRect01);
  renderer_->EditPropertyBlock().SetColor(Material::kMainColor, faceColor);
  // A text that got no place has a size of zero, and the sprite shrinks to nothing.
  GetTransform()->SetLocalScale({place.worldSize, 1});
}

Ref<Material> VTTextSprite::EnsureMaterial() {
  const Ref<Material> present = renderer_->GetSharedMaterial();
  // Compared by name, so a material with this shader that is already on the renderer stays shared.
  if (present && present->GetShader() && present->GetShader()->GetName() == kShaderName) {
    return present;
  }
  // Made once and used again if another material has since been put on the renderer.
  if (!madeMaterial_) {
    madeMaterial_ = scenix::Create<Material>();
    madeMaterial_->SetName("VT_Sprite_Material");
  }
  // Without a shader it is drawn as any sprite.
  if (const auto shader = scenix::Shader::Find(kShaderName)) madeMaterial_->SetShader(shader);
  renderer_->SetSharedMaterial(madeMaterial_);
  return madeMaterial_;
}

namespace {
const auto kSprite = scenix::Register<VTTextSprite, scenix::Component>()
                         .Field<&VTTextSprite::text>()
                         .Field<&VTTextSprite::faceColor>()
                         .Field<&VTTextSprite::font>()
                         .Field<&VTTextSprite::pixelHeight>()
                         .Field<&VTTextSprite::richText>()
                         .Field<&VTTextSprite::padding>()
                         .Field<&VTTextSprite::enableShaderOutline>()
                         .Field<&VTTextSprite::outlineColor>()
                         .Field<&VTTextSprite::outlineWidth>()
                         .Field<&VTTextSprite::pixelsPerUnit>()
                         .Method<&VTTextSprite::MarkDirty>()
                         .Method<&VTTextSprite::Rebuild>()
                         .Method<&VTTextSprite::EnsureUnitSprite>();
}

}  // namespace Vendar
