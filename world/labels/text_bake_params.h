#pragma once

#include <cstdint>
#include <string>

#include "engine/math/color.h"
#include "engine/scene/component.h"
#include "engine/ui/text/font.h"

namespace scenix {
class TextMesh;
}

namespace Vendar {

// The style of a label. Texts are baked in white and without an outline, which are the shader's
// work; but two styles that differ in anything are two.
struct TextBakeParamsNative {
  static constexpr float kCharacterSize = 0.05f;

  std::string Signature() const;
  void ApplyToTextMesh(scenix::Ref<scenix::TextMesh> t) const;

  scenix::Ref<scenix::Font> font;
  int32_t pixelHeight = 0;
  scenix::Pixel faceColor;
  scenix::Pixel outlineColor;
  float outlineWidth = 0;
  bool richText = false;
  int32_t padding = 0;
};

// Holds the style for the labels of its object.
class VTTextComp : public scenix::Component {
 public:
  TextBakeParamsNative GetBakeParams() const;

  scenix::Ref<scenix::Font> font;
  int32_t pixelHeight = 48;
  scenix::Pixel faceColor{255, 255, 255, 255};
  scenix::Pixel outlineColor{0, 0, 0, 255};
  float outlineWidth = 0;
  bool richText = false;
  int32_t padding = 4;
};

}  // namespace Vendar
