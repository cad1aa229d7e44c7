#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "engine/ui/text/font_face.h"

namespace scenix {

// Which tags of a text are obeyed. Any other is shown as it stands. What a tag is doesn't depend on
// those before it, so a text that is cut in front of a tag shows the same in two parts.
enum class Markup {
  None,
  Basic,  // <b>, <i>, <color=red>, <size=36.5>, and <quad size=20 width=2/>, which keeps room free
  Label   // also <link=id>, and <sprite name="smile" anim=5,8,6>, a square of the font size
};

// A sprite tag. With `speed`, in frames for a second, it steps through as many sprites of its sheet
// as there are from `first` to `last`, beginning with the named one.
struct SpriteTag {
  std::string name;
  int first = 0;
  int last = 0;
  float speed = 0;
};

// One character with its looks, or the room of a quad or sprite.
struct Letter {
  static constexpr char32_t kRoom = 0xFFFC;

  char32_t character = 0;
  float size = 0;
  float width = 0;  // of a room
  Color color;
  FontStyle style = FontStyle::Normal;
  int link = -1;      // index into the links
  int sprite = -1;    // index into the sprites
  size_t source = 0;  // where it begins in the text, in UTF-16 units

  bool IsBlank() const noexcept {
    return character == ' ' || character == '\t' || character == '\r' || character == '\n';
  }
};

struct MarkedUpText {
  std::vector<Letter> letters;
  std::vector<std::string> links;
  std::vector<SpriteTag> sprites;
  size_t length = 0;  // of the text, in UTF-16 units
};

// `plain` has the looks outside of all tags. Takes linear time, whatever a player has written.
MarkedUpText ReadMarkup(std::string_view text, Markup markup, const Letter& plain);

// What is seen of a text: no tags and no blanks, and Letter::kRoom for each quad and sprite.
// TextGenerator draws one quad for each of its UTF-16 units.
std::string GetVisibleText(std::string_view text, Markup markup);

}  // namespace scenix
