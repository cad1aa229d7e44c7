#pragma once

#include <memory>
#include <optional>
#include <unordered_map>

#include "engine/asset/asset.h"
#include "engine/ui/text/font_face.h"

namespace scenix {

class Texture;

// A face, and an atlas of the glyphs that were asked for. Measures are proportional to the font
// size, so a text breaks alike on every screen. Main thread.
class Font final : public Asset {
 public:
  struct Glyph {
    Rect box;  // from the pen, in ems
    Rect uv;
  };

  Font() : Font(FontFace::Frames()) {}
  explicit Font(std::unique_ptr<FontFace> face) noexcept : face_(std::move(face)) {}

  // What a text without a font is set in: the device's, or FontFace::Frames when it has none.
  static Ref<Font> GetDefault();

  FontFace::Line GetLine() const { return face_->GetLine(); }
  bool HasCharacter(char32_t character) const { return face_->FindGlyph(character) != 0; }
  float GetAdvance(char32_t character, float size, FontStyle style = FontStyle::Normal);

  // Enters it into the atlas. A full atlas is emptied and, up to a limit, enlarged; its version
  // rises then, and all earlier glyphs are void. While the largest atlas keeps overflowing, the
  // large glyphs are drawn less and less sharp until all fit: else the texts on the screen would
  // push each other out in every frame.
  Glyph GetGlyph(char32_t character, float pixelsPerEm, FontStyle style);
  Ref<Texture> GetAtlas();  // white, with the glyphs in alpha; clear at (0, 0)
  int GetAtlasVersion() const noexcept { return atlasVersion_; }

 protected:
  void OnEnd() override;

 private:
  bool TakeRoom(int width, int height, glm::ivec2& place);
  void MakeRoom();
  void RenewAtlas(int side);
  bool IsCrowded() const noexcept;

  std::unique_ptr<FontFace> face_;
  std::unordered_map<char32_t, float> advances_;
  std::unordered_map<uint64_t, Glyph> glyphs_;
  Ref<Texture> atlas_;
  int atlasVersion_ = 0;
  glm::ivec2 pen_{0};  // glyphs stand in rows
  int rowHeight_ = 0;
  // The last time that the largest atlas was full, and the limit that holds for a while after it.
  std::optional<int> overflowFrame_;
  int crowdedPixelsPerEm_ = 0;
};

}  // namespace scenix
