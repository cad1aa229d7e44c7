/*
 * Layers a material over its shader. Values are copied in: setting a shader adds those of its
 * defaults that the block lacks, so reads need only the block. Tags and the render queue are
 * instead looked up at each call, first in the material, then in the shader. The main colour,
 * texture and tiling are ordinary properties under fixed names.
 */
#include "engine/draw/material.h"

#include <algorithm>

#include "engine/object/register.h"

namespace scenix {

Material::Material(Ref<Shader> shader) {
  SetName(shader->GetName());
  // Goes through the setter so that the shader's defaults are filled in.
  SetShader(shader);
}

Ref<Material> Material::Clone() const {
  auto* copy = Create<Material>();
  // The cast limits this assignment to the values; the rest is copied one by one below.
  static_cast<PropertyBlock&>(*copy) = *this;
  copy->SetName(GetName());
  copy->keywords = keywords;
  copy->tags = tags;
  copy->instancing = instancing;
  // Set directly, for the defaults came along with the values.
  copy->shader_ = shader_;
  copy->renderQueue_ = renderQueue_;
  return copy;
}

void Material::SetShader(Ref<Shader> shader) {
  shader_ = shader;
  // A value that is already there stays, even one left by the shader before: with a red _Color, a
  // new shader whose default is white leaves it red.
  if (shader) AddMissing(shader->defaults);
}

bool Material::HasProperty(ShaderProperty property) const noexcept {
  // With a shader only its defaults count, so a value set under a name it lacks gives false.
  return shader_ ? shader_->defaults.Has(property) : Has(property);
}

Color Material::GetMainColor() const noexcept {
  return Has(kMainColor) ? GetColor(kMainColor) : kWhite;
}
void Material::SetMainColor(const Color& color) {
  SetColor(kMainColor, color);
}

Ref<Texture> Material::GetMainTexture() const noexcept {
  return GetTexture(kMainTexture);
}
void Material::SetMainTexture(Ref<Texture> texture) {
  SetTexture(kMainTexture, texture);
}

Vector4 Material::GetMainTiling() const noexcept {
  return Has(kMainTiling) ? GetVector(kMainTiling) : Vector4(1, 1, 0, 0);
}
Vector2 Material::GetMainTextureOffset() const noexcept {
  const Vector4 tiling = GetMainTiling();
  return {tiling.z, tiling.w};
}
void Material::SetMainTextureOffset(const Vector2& offset) {
  // Scale and offset are one property, so the scale is read and written back: offset (0.5, 0) on a
  // tiling of (2, 2, 0, 0) gives (2, 2, 0.5, 0).
  SetVector(kMainTiling, {Vector2(GetMainTiling()), offset});
}

void Material::SetKeyword(std::string_view keyword, bool on) {
  if (!on)
    std::erase(keywords, keyword);
  else if (!IsKeywordOn(keyword))
    keywords.emplace_back(keyword);
}

bool Material::IsKeywordOn(std::string_view keyword) const noexcept {
  return std::ranges::find(keywords, keyword) != keywords.end();
}

std::string Material::GetTag(const std::string& tag, const std::string& otherwise) const {
  const std::string* value = tags.Find(tag);
  // A tag found with an empty text still counts; only a missing one falls through to the shader.
  if (value == nullptr && shader_) value = shader_->tags.Find(tag);
  return value == nullptr ? otherwise : *value;
}

int Material::GetRenderQueue() const noexcept {
  if (renderQueue_ >= 0) return renderQueue_;
  return shader_ ? shader_->renderQueue : Shader::kOpaqueQueue;
}

void Material::OnLoaded() {
  properties.WriteTo(*this);
}

namespace {
const auto kMaterial =
    Register<Material, DataAsset>()
        .Constructor<Ref<Shader>>()
        .Property<&Material::GetShader, &Material::SetShader>("shader")
        .Stored()
        .Property<&Material::GetRenderQueue, &Material::SetRenderQueue>("renderQueue")
        .Stored()
        .Property<&Material::GetMainColor, &Material::SetMainColor>("color")
        .Property<&Material::GetMainTexture, &Material::SetMainTexture>("mainTexture")
        .Property<&Material::GetMainTextureOffset, &Material::SetMainTextureOffset>(
            "mainTextureOffset")
        .Field<&Material::properties>()
        .Field<&Material::keywords>()
        .Field<&Material::tags>()
        .Field<&Material::instancing>()
        .Method<&Material::Clone>()
        .Method<&Material::HasProperty>()
        .Method<&Material::SetKeyword>()
        .Method<&Material::IsKeywordOn>()
        .Method<&Material::GetTag>("")
        .Method<&Material::SetFloat>()
        .Method<&Material::SetInt>()
        .Method<&Material::SetVector>()
        .Method<&Material::SetColor>()
        .Method<&Material::SetTexture>()
        .Method<&Material::GetFloat>()
        .Method<&Material::GetInt>()
        .Method<&Material::GetVector>()
        .Method<&Material::GetColor>()
        .Method<&Material::GetTexture>();
}

}  // namespace scenix
