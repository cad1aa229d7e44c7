#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/draw/shader.h"

namespace scenix {

// A shader with its values; those that it doesn't set are the shader's defaults. Main thread.
class Material final : public DataAsset, public PropertyBlock {
 public:
  Material() = default;
  explicit Material(Ref<Shader> shader);  // throws NullReference when it is absent
  Ref<Material> Clone() const;            // the caller destroys it

  Ref<Shader> GetShader() const noexcept { return shader_; }
  void SetShader(Ref<Shader> shader);

  // Whether the shader declares it; without a shader, whether it has a value.
  bool HasProperty(ShaderProperty property) const noexcept;

  // "_Color", "_MainTex", and "_MainTex_ST" with the texture's scale and offset.
  Color GetMainColor() const noexcept;  // white without one
  void SetMainColor(const Color& color);
  Ref<Texture> GetMainTexture() const noexcept;
  void SetMainTexture(Ref<Texture> texture);
  Vector4 GetMainTiling() const noexcept;
  Vector2 GetMainTextureOffset() const noexcept;
  void SetMainTextureOffset(const Vector2& offset);

  void SetKeyword(std::string_view keyword, bool on);
  bool IsKeywordOn(std::string_view keyword) const noexcept;

  std::string GetTag(const std::string& tag, const std::string& otherwise = {}) const;
  int GetRenderQueue() const noexcept;
  void SetRenderQueue(int queue) noexcept { renderQueue_ = queue; }  // below 0: the shader's

  void OnLoaded() override;

  static inline const ShaderProperty kMainColor{"_Color"};
  static inline const ShaderProperty kMainTexture{"_MainTex"};
  static inline const ShaderProperty kMainTiling{"_MainTex_ST"};

  StoredProperties properties;  // taken over when it is loaded
  std::vector<std::string> keywords;
  OrderedMap<std::string, std::string> tags;  // come before the shader's
  bool instancing = false;

 private:
  Ref<Shader> shader_;
  int renderQueue_ = -1;
};

}  // namespace scenix
