#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/ui/graphics/ui_mesh.h"
#include "engine/ui/layout/alignment.h"
#include "engine/ui/text/font.h"
#include "engine/ui/text/markup.h"

namespace scenix {

struct TextSettings {
  Ref<Font> font;  // absent: the default one
  float fontSize = 14;
  FontStyle fontStyle = FontStyle::Normal;
  Color color;
  Markup markup = Markup::Basic;
  float lineSpacing = 1;
  float tabSize = 4;  // in blanks

  Rect box;
  Alignment alignment = Alignment::UpperLeft;
  bool alignByGeometry = false;  // a line ends with its glyphs, not with their advances
  bool wrap = true;              // at blanks, between wide characters, and where a word is too long
  bool truncate = true;          // lines that don't fit wholly are left out

  // The largest size between the two at which all fits the box stands in for `fontSize`.
  bool bestFit = false;
  int bestFitMinSize = 10;
  int bestFitMaxSize = 40;

  float pixelsPerUnit = 1;  // how sharp the glyphs are drawn; it moves nothing
};

// Sets a text into a box.
//
// Each UTF-16 unit that is shown gives four vertices: upper left, upper right, lower right, lower
// left; so does each quad and sprite. Tags, blanks, tabs and line ends give none. GetVisibleText
// counts them, by which callers find the vertices of a part of their text.
class TextGenerator {
 public:
  void Generate(std::string_view text, const TextSettings& settings);

  // Of the last text that was generated:
  const std::vector<UIVertex>& GetVertices() const noexcept { return vertices_; }
  void AppendTo(UIMesh& mesh) const;
  std::optional<std::string> FindLink(const Vector2& point) const;  // its id
  // Around the vertices from `first` to `last`, as far as there are any: one for each line.
  std::vector<Rect> FindBoxes(int first, int last) const;
  // The sprites among it, and the first vertex of each.
  struct PlacedSprite {
    SpriteTag tag;
    int vertex;
  };
  const std::vector<PlacedSprite>& GetSprites() const noexcept { return sprites_; }
  // On which the letters of that vertex's line stand.
  float GetBaseline(int vertex) const;
  int GetLineCount() const noexcept { return lineCount_; }
  // The UTF-16 units up to where it was cut off, with blanks and tags.
  int GetVisibleCharacterCount() const noexcept { return visibleCharacters_; }
  // Around its lines.
  const Rect& GetBounds() const noexcept { return bounds_; }

  // Its width without wrapping, and its height in the width of the box.
  static float GetPreferredWidth(std::string_view text, const TextSettings& settings);
  static float GetPreferredHeight(std::string_view text, const TextSettings& settings);
  // What GetVisibleCharacterCount would answer; no glyph is drawn for it.
  static int CountVisibleCharacters(std::string_view text, const TextSettings& settings);

 private:
  struct Lines;
  struct LinkBox {
    int link;  // index into the ids
    Rect box;  // a link has one for each of its lines
  };

  struct LineStart {
    int vertex;
    float baseline;
  };

  void Emit(const Lines& lines, const TextSettings& settings);
  void AddToLink(int link, const Rect& cell, bool continues);

  std::vector<UIVertex> vertices_;
  std::vector<LineStart> lineStarts_;
  std::vector<PlacedSprite> sprites_;
  std::vector<std::string> linkIds_;
  std::vector<LinkBox> linkBoxes_;
  int lineCount_ = 0;
  int visibleCharacters_ = 0;
  Rect bounds_;
};

}  // namespace scenix
