#pragma once

#include "engine/ui/graphics/graphic.h"
#include "engine/ui/layout/layout.h"

namespace scenix {

class Sprite;

enum class ImageType {
  Simple,
  Sliced,  // the sprite's border keeps its size
  Filled   // only a share of it is drawn
};
enum class FillMethod { Horizontal, Vertical, Radial360 };

// A sprite in its rectangle; without one, the rectangle in the graphic's colour.
class UIImage : public UIGraphic, public LayoutSource {
 public:
  // A new object "Image" at the root of the active scene, 100 units square.
  static Ref<UIImage> CreateDefault();

  Ref<Sprite> GetSprite() const noexcept { return sprite_; }
  void SetSprite(const Ref<Sprite>& sprite);
  // The one that is shown: it stands in for the sprite until it is taken away again.
  Ref<Sprite> GetOverrideSprite() const noexcept;
  void SetOverrideSprite(const Ref<Sprite>& sprite);

  ImageType GetType() const noexcept { return type_; }
  bool PreservesAspect() const noexcept { return preserveAspect_; }
  void SetType(ImageType type) { SetShown(type_, type); }
  void SetPreserveAspect(bool preserve) { SetShown(preserveAspect_, preserve); }

  float GetFillAmount() const noexcept { return fillAmount_; }
  FillMethod GetFillMethod() const noexcept { return fillMethod_; }
  int GetFillOrigin() const noexcept { return fillOrigin_; }
  void SetFillAmount(float amount);  // cut to [0, 1]
  void SetFillMethod(FillMethod method) { SetShown(fillMethod_, method); }
  // 0: from the left or the bottom, 1: from the far side. A circle fills clockwise from the bottom
  // (0), the right, the top or the left (3).
  void SetFillOrigin(int origin) { SetShown(fillOrigin_, origin); }

  // Gives the rectangle the size of the sprite.
  void SetNativeSize();
  // Where the sprite is drawn: the rectangle without the sprite's padding.
  Rect GetDrawnArea(bool preserveAspect) const;

  Ref<Texture> GetMainTexture() const override;
  LayoutWish GetLayoutWish(Axis axis) override;
  void OnPopulateMesh(const SharedMesh& mesh) override;

 private:
  float GetUnitsPerPixel() const;
  void AddSlices(UIMesh& mesh, const Sprite& sprite) const;
  void AddFill(UIMesh& mesh, const Rect& area, const Rect& uv) const;

  Ref<Sprite> sprite_;
  Ref<Sprite> overrideSprite_;
  ImageType type_ = ImageType::Simple;
  bool preserveAspect_ = false;
  float fillAmount_ = 1;
  FillMethod fillMethod_ = FillMethod::Horizontal;
  int fillOrigin_ = 0;
};

// A texture, or a part of one, in its rectangle.
class UIRawImage : public UIGraphic {
 public:
  Ref<Texture> GetTexture() const noexcept { return texture_; }
  void SetTexture(const Ref<Texture>& texture) noexcept { texture_ = texture; }
  const Rect& GetUvRect() const noexcept { return uv_; }
  void SetUvRect(const Rect& uv) { SetShown(uv_, uv); }
  void SetNativeSize();

  Ref<Texture> GetMainTexture() const override { return texture_; }
  void OnPopulateMesh(const SharedMesh& mesh) override;

 private:
  Ref<Texture> texture_;
  Rect uv_{0, 0, 1, 1};
};

}  // namespace scenix
