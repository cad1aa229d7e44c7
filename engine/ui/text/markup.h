#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "engine/ui/text/font_face.h"

namespace scenix {

// Which tags of a text are obeyed. Any other, and one that closes nothing, is shown as it stands.
enum class Markup {
  None,
  Basic,  // <b>, <i>, <color=red>, <size=36.5>, and <quad size=20 width=2/>, which keeps room free
  Label   // also <link=id>, and <sprite ...>, which keeps a square of the font size free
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
  size_t source = 0;  // where it begins in the text, in UTF-16 units
};

struct MarkedUpText {
  std::vector<Letter> letters;
  std::vector<std::string> links;
  size_t length = 0;  // of the text, in UTF-16 units
};

// `plain` has the looks outside of all tags. Takes linear time, whatever a player has written.
MarkedUpText ReadMarkup(std::string_view text, Markup markup, const Letter& plain);

}  // namespace scenix
