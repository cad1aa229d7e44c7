#pragma once

#include <string>

#include "engine/draw/sprite_renderer.h"
#include "engine/ui/text/font.h"
#include "world/labels/held_text.h"

namespace Vendar {

// Shows a text of the atlas on the sprite renderer of its object, which it scales to the text's
// size. A new `text` shows in the next frame; other changes after MarkDirty. The outline is the
// material's, and so the same for all that share that.
class VTTextSprite : public scenix::Component {
 public:
  // A white square of one unit that all of them show.
  static scenix::Ref<scenix::Sprite> EnsureUnitSprite();

  std::string text = "Hello VT";
  scenix::Color faceColor;
  scenix::Ref<scenix::Font> font;  // absent: the default one
  int pixelHeight = 48;
  bool richText = false;
  int padding = 4;
  bool enableShaderOutline = false;
  scenix::Pixel outlineColor{0, 0, 0, 255};
  float outlineWidth = 0.01f;
  float pixelsPerUnit = 100;  // stored in templates, and without effect

  void OnEnable() override;
  void Update() override;
  void OnDisable() override;
  void OnDestroy() override;

  void MarkDirty();
  void Rebuild();

 private:
  scenix::Ref<scenix::Material> EnsureMaterial();

  scenix::Ref<scenix::SpriteRenderer> renderer_;
  scenix::Ref<scenix::Material> madeMaterial_;
  HeldText held_;
  std::string shownText_;
  bool isDirty_ = true;
};

}  // namespace Vendar
