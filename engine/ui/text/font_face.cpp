/*
 * Supplies glyph shapes from two sources behind one interface: outlines that FreeType reads from a
 * font file, and frames that are computed without one. Callers first turn a character into a glyph
 * number, then pass it to GetAdvance or Draw of the same face, as each face numbers its glyphs in
 * its own way.
 */
#include "engine/ui/text/font_face.h"

#include <algorithm>
#include <utility>

#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_ADVANCES_H
#include FT_SYNTHESIS_H

#include "engine/base/error.h"
#include "engine/base/format.h"

namespace scenix {

namespace {

class FileFace final : public FontFace {
 public:
  explicit FileFace(Bytes file) : file_(std::move(file)) {
    FT_Library library = nullptr;
    FT_Error error = FT_Init_FreeType(&library);
    // Owned before the error is checked, so that a throw below still ends the library.
    library_.reset(library);
    if (error == 0) error = FT_New_Memory_Face(library, file_.data(), file_.size(), 0, &face_);
    if (error != 0) throw Error(Format("it is no font (error {0})", error));
    if (!FT_IS_SCALABLE(face_)) throw Error("it is a font without outlines");
  }

  Line GetLine() const override { return {ToEms(face_->ascender), -ToEms(face_->descender)}; }

  uint32_t FindGlyph(char32_t character) const override {
    return FT_Get_Char_Index(face_, character);
  }

  float GetAdvance(uint32_t glyph) const override {
    FT_Fixed advance = 0;
    // Unscaled, so it doesn't depend on the size that Draw last set: 1024 units of 2048 per em are
    // 0.5.
    return FT_Get_Advance(face_, glyph, FT_LOAD_NO_SCALE, &advance) == 0 ? ToEms(advance) : 0;
  }

  // A damaged glyph has no picture.
  Picture Draw(uint32_t glyph, int pixelsPerEm, FontStyle style) override {
    if (FT_Set_Pixel_Sizes(face_, 0, pixelsPerEm) != 0) return {};
    if (FT_Load_Glyph(face_, glyph, FT_LOAD_NO_HINTING | FT_LOAD_NO_BITMAP) != 0) return {};
    FT_GlyphSlot slot = face_->glyph;
    const bool both = style == FontStyle::BoldAndItalic;
    // Both styles reshape the loaded outline, so they must come after loading and before
    // rendering.
    if (both || style == FontStyle::Bold) FT_GlyphSlot_Embolden(slot);
    if (both || style == FontStyle::Italic) FT_GlyphSlot_Oblique(slot);
    if (FT_Render_Glyph(slot, FT_RENDER_MODE_NORMAL) != 0) return {};

    const int width = slot->bitmap.width, height = slot->bitmap.rows;
    const float pixel = 1.0f / pixelsPerEm;
    // The box starts at the lowest row: a top of 15 pixels and a height of 20 give -5, which is
    // -0.25 em at 20 pixels per em.
    Picture picture{{slot->bitmap_left * pixel, (slot->bitmap_top - height) * pixel, width * pixel,
                     height * pixel},
                    width,
                    height,
                    {}};
    // FreeType puts the top row first here and may pad the rows, hence the walk backwards in steps
    // of the pitch.
    for (int row = height - 1; row >= 0; --row) {
      const uint8_t* from = slot->bitmap.buffer + row * slot->bitmap.pitch;
      picture.coverage.insert(picture.coverage.end(), from, from + width);
    }
    return picture;
  }

 private:
  float ToEms(long units) const { return static_cast<float>(units) / face_->units_per_EM; }

  // FreeType reads from these bytes without copying them, so they must outlive the library:
  // declared first, they are destroyed last.
  const Bytes file_;
  std::unique_ptr<FT_LibraryRec_, FT_Error (*)(FT_Library)> library_{nullptr, &FT_Done_FreeType};
  FT_Face face_ = nullptr;  // ends with the library
};

class FrameFace final : public FontFace {
 public:
  Line GetLine() const override { return kLine; }

  uint32_t FindGlyph(char32_t character) const override {
    if (character < ' ') return 0;
    if (character == ' ' || character == U'\u00A0') return kBlank;
    return IsWideCharacter(character) ? kWide : kNarrow;
  }

  float GetAdvance(uint32_t glyph) const override { return glyph == kWide ? 1 : 0.5f; }

  Picture Draw(uint32_t glyph, int pixelsPerEm, FontStyle) override {
    const int width = std::max(1, static_cast<int>(pixelsPerEm * GetAdvance(glyph)));
    const int stroke = std::max(1, pixelsPerEm / 12);
    Picture picture{{0, -kLine.descent, GetAdvance(glyph), 1}, width, pixelsPerEm, {}};
    for (int y = 0; y < pixelsPerEm; ++y) {
      for (int x = 0; x < width; ++x) {
        // The distance to the nearest edge, in strokes; the second stroke is filled. At 24 pixels
        // a stroke is 2, so distances 2 and 3 are drawn, while 0 and 1 stay clear as a margin.
        const int inside = std::min({x, y, width - 1 - x, pixelsPerEm - 1 - y}) / stroke;
        picture.coverage.push_back(glyph != kBlank && inside == 1 ? 255 : 0);
      }
    }
    return picture;
  }

 private:
  static constexpr Line kLine{0.75f, 0.25f};
  static constexpr uint32_t kBlank = 1, kNarrow = 2, kWide = 3;
};

}  // namespace

std::unique_ptr<FontFace> FontFace::FromFile(Bytes file) {
  return std::make_unique<FileFace>(std::move(file));
}

std::unique_ptr<FontFace> FontFace::Frames() {
  return std::make_unique<FrameFace>();
}

}  // namespace scenix
