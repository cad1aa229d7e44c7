#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "engine/base/bytes.h"
#include "engine/math/shapes.h"

namespace scenix {

enum class FontStyle { Normal, Bold, Italic, BoldAndItalic };

// The shapes of a font. Lengths are in ems: shares of the font size.
class FontFace {
 public:
  struct Line {
    float ascent;   // above the base line
    float descent;  // below it, positive
  };
  struct Picture {
    Rect box;  // from the pen
    int width = 0;
    int height = 0;
    std::vector<uint8_t> coverage;  // the lowest row first
  };

  // Of a TrueType or OpenType file. Throws Error when it is none.
  static std::unique_ptr<FontFace> FromFile(Bytes file);
  // Needs no file and measures alike everywhere: each character is a frame one em high and half an
  // em wide, a whole one in the scripts of East Asia.
  static std::unique_ptr<FontFace> Frames();

  virtual ~FontFace() = default;
  virtual Line GetLine() const = 0;
  // 0, the mark for a missing character, when it has none.
  virtual uint32_t FindGlyph(char32_t character) const = 0;
  virtual float GetAdvance(uint32_t glyph) const = 0;
  virtual Picture Draw(uint32_t glyph, int pixelsPerEm, FontStyle style) = 0;
};

// Whether it belongs to a script that is written in squares and without blanks.
constexpr bool IsWideCharacter(char32_t character) noexcept {
  return character >= 0x2E80 && !(character >= 0xE000 && character < 0xF900);
}

}  // namespace scenix
