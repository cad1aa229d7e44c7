#pragma once

#include <memory>
#include <string>

#include "engine/object/method_shape.h"
#include "ui/richtext/html/html_reader.h"

namespace Druv::Script {

// Turns HTML into the tags that texts understand. It knows font, span, p, b, strong, i, em, br and
// del; what it doesn't know is dropped, with a line on the standard output. Main thread.
class HtmlToRtf : public HtmlReader {
 public:
  using Text = const std::string&;
  using Item = const scenix::SharedRef<HtmlItem>&;
  using Tag = const scenix::SharedRef<HtmlTag>&;

  static scenix::SharedRef<HtmlToRtf> GetInstance();

  std::string to_richtext(Text html);  // empty when it can't be read
  std::string to_richtext(Item item);
  std::string content_to_rt(const HtmlItems& items);
  std::string tag_to_richtext(Tag tag);
  std::string symbol_to_string(Text name);

  // What an element holds, up to a paragraph in it; with `checkChild` also what its elements hold.
  bool checkHaveContent(Item item, bool checkChild);
  bool checkHaveTag(Item item, Text tagstr, bool checkChild);
  bool checkHaveContentAndTag(Item item, Text tagstr, bool checkChild);

  // The opening and closing tags for attributes and styles (html_styles.cpp).
  std::string rt_color(Text value);
  std::string rt_size(Text value);  // of a font element: 3 is 34
  std::string rt_font(Tag tag);
  std::string rt_font_close(Tag tag);
  std::string rt_span(Tag tag);
  std::string rt_span_close(Tag tag);
  std::string rt_span_style(Text style);
  std::string rt_span_style_close(Text style);
  std::string font_size(Text desc);
  std::string font_color(Text desc);

  // These read from a place in UTF-16 units. The declaration there, and the place of the next; the
  // key is empty when there is none.
  int style_pop(Text style, int pos, std::string& key, std::string& value);
  // The next character that is no spacing, 0 at the end; and a number from 0 to 255.
  char16_t pop_char(Text value, scenix::InOut<int> pos);
  bool pop_byte(Text desc, scenix::InOut<int> pos, int& val);

 private:
  std::string RgbToHex(Text value);
};

}  // namespace Druv::Script
