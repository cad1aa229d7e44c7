#pragma once

#include <string>

#include "engine/draw/renderer.h"
#include "engine/ui/layout/alignment.h"
#include "engine/ui/text/font.h"

namespace scenix {

enum class LineAlignment { Left, Center, Right };

struct TextMeshSettings {
  std::string text;
  Ref<Font> font;    // absent: the default one
  int fontSize = 0;  // pixels; 0: the usual size
  FontStyle fontStyle = FontStyle::Normal;
  float characterSize = 1;                  // ten pixels of the font are this many units
  Alignment anchor = Alignment::UpperLeft;  // the point of the text that lies at the origin
  LineAlignment alignment = LineAlignment::Left;
  Color color;
  bool richText = true;
  float lineSpacing = 1;
  float tabSize = 4;

  friend bool operator==(const TextMeshSettings&, const TextMeshSettings&) = default;
};

// A text in the world, and its own renderer. Mesh and bounds follow the settings at once.
class TextMesh final : public MeshRenderer, public TextMeshSettings {
 public:
  Ref<Mesh> GetMesh() const override;

 protected:
  void Describe(Draw& draw) override;
  void OnEnd() override;

 private:
  Ref<Font> GetFont() const { return font ? font : Font::GetDefault(); }
  void Build() const;

  mutable Ref<Mesh> mesh_;
  mutable TextMeshSettings built_;
  mutable Ref<Font> builtFont_;
  mutable int builtVersion_ = 0;  // of the font's atlas
};

}  // namespace scenix
