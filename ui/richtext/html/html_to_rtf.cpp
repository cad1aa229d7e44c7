/*
 * Reads a text into a tree and writes that out as rich text in one walk, depth first. to_richtext
 * picks the form for each item, and tag_to_richtext puts opening and closing tags around what
 * content_to_rt makes of the children, which leads back to to_richtext. Entities come out as plain
 * characters, with nothing escaped again. The checkHave methods look into an element without
 * converting it; a paragraph uses one to decide on its line break.
 */
#include "ui/richtext/html/html_to_rtf.h"

#include <fmt/core.h>

#include "engine/base/limits.h"
#include "engine/object/register.h"

namespace Druv::Script {

using namespace scenix;

namespace {

// Searches the children in order, each with its own children before the next. A p among them ends
// the search at that level, even if a match comes after it; one further down ends only the search
// of the child that holds it. An item that is null or no element holds nothing.
template <class IsWanted>
bool Holds(const HtmlItem* item, bool checkChild, const IsWanted& isWanted) {
  const auto* element = dynamic_cast<const HtmlTag*>(item);
  if (element == nullptr) return false;
  // A tree can also be handed in by a script, and then the reader's limit on nesting needn't hold.
  RequireStackRoom("nested HTML tags");
  for (const auto& child : element->content) {
    const auto* tag = dynamic_cast<const HtmlTag*>(&*child);
    if (tag != nullptr && tag->ident == "p") return false;
    if (isWanted(*child, tag) || (checkChild && Holds(tag, true, isWanted))) return true;
  }
  return false;
}

bool IsText(const HtmlItem& item) {
  return item.is_content() || item.is_symbol();
}

}  // namespace

// Made at the first call and shared by all who ask, together with the reader's position and last
// token.
SharedRef<HtmlToRtf> HtmlToRtf::GetInstance() {
  static const auto _Instance = std::make_shared<HtmlToRtf>();
  return _Instance;
}

std::string HtmlToRtf::to_richtext(Text html) {
  const SharedRef<HtmlBody> body = parse(html);
  // After an error the whole text is given up, including what was read before it.
  return body ? content_to_rt(body->content) : "";
}

std::string HtmlToRtf::to_richtext(Item item) {
  // The casts give null for a null item, so that ends at the message below, as does an HtmlBody.
  if (const auto tag = std::dynamic_pointer_cast<HtmlTag>(item)) return tag_to_richtext(tag);
  if (const auto* run = dynamic_cast<const HtmlContent*>(item.get())) return run->content;
  if (const auto* entity = dynamic_cast<const HtmlSymbol*>(item.get())) {
    return symbol_to_string(entity->symbol);
  }
  fmt::print("Invalid html style.\n");
  return "";
}

std::string HtmlToRtf::content_to_rt(const HtmlItems& items) {
  RequireStackRoom("nested HTML tags");
  std::string text;
  for (Item item : items) text += to_richtext(item);
  return text;
}

// Names are compared as written, so a capital B is an unknown tag.
std::string HtmlToRtf::tag_to_richtext(Tag tag) {
  const std::string& name = tag->ident;
  // The children are appended to the opening tags, which are therefore complete before the first
  // child is converted.
  const auto opened = [&](std::string opening) {
    return opening.append(content_to_rt(tag->content));
  };
  if (name == "font") return opened(rt_font(tag)).append(rt_font_close(tag));
  if (name == "span") return opened(rt_span(tag)).append(rt_span_close(tag));
  // The break comes only before a paragraph with text of its own. Of two paragraphs directly
  // inside each other around an x, the outer finds a p first and adds nothing, so the result has
  // one break.
  if (name == "p") return opened(checkHaveContent(tag, true) ? "\n" : "");
  if (name == "b" || name == "strong") return opened("<b>") + "</b>";
  if (name == "i" || name == "em") return opened("<i>") + "</i>";
  // Whatever a br element holds is dropped.
  if (name == "br") return "\n";
  // An unknown element loses its content along with its tags; del does too, but without a message.
  if (name != "del") fmt::print("Invalid html tag : {0}\n", name);
  return "";
}

std::string HtmlToRtf::symbol_to_string(Text name) {
  if (name == "amp") return "&";
  if (name == "lt") return "<";
  if (name == "gt") return ">";
  if (name == "quot") return "\"";
  // The reader drops blanks within a run of text, so these entities are the way to have a space
  // there.
  if (name == "nbsp" || name == "ensp" || name == "emsp") return " ";
  fmt::print("invalid symbol :{0}\n", name);
  return "";
}

bool HtmlToRtf::checkHaveContent(Item item, bool checkChild) {
  return Holds(item.get(), checkChild,
               [](const HtmlItem& child, const HtmlTag*) { return IsText(child); });
}

bool HtmlToRtf::checkHaveTag(Item item, Text tagstr, bool checkChild) {
  return Holds(item.get(), checkChild, [&](const HtmlItem&, const HtmlTag* tag) {
    return tag != nullptr && tag->ident == tagstr;
  });
}

// Either is enough, text or an element of that name.
bool HtmlToRtf::checkHaveContentAndTag(Item item, Text tagstr, bool checkChild) {
  return Holds(item.get(), checkChild, [&](const HtmlItem& child, const HtmlTag* tag) {
    return IsText(child) || (tag != nullptr && tag->ident == tagstr);
  });
}

namespace {
// to_richtext has two forms, so Overload has to say which one each entry means.
const auto kHtmlToRtf =
    Register<HtmlToRtf, HtmlReader>()
        .Property<&HtmlToRtf::GetInstance>("Instance")
        .Method<Overload<std::string(HtmlToRtf::Text)>(&HtmlToRtf::to_richtext)>()
        .Method<Overload<std::string(HtmlToRtf::Item)>(&HtmlToRtf::to_richtext)>()
        .Method<Overload<char16_t(HtmlToRtf::Text, InOut<int>)>(&HtmlToRtf::pop_char)>()
        .Method<&HtmlToRtf::content_to_rt>()
        .Method<&HtmlToRtf::tag_to_richtext>()
        .Method<&HtmlToRtf::symbol_to_string>()
        .Method<&HtmlToRtf::checkHaveContent>()
        .Method<&HtmlToRtf::checkHaveTag>()
        .Method<&HtmlToRtf::checkHaveContentAndTag>()
        .Method<&HtmlToRtf::rt_color>()
        .Method<&HtmlToRtf::rt_size>()
        .Method<&HtmlToRtf::rt_font>()
        .Method<&HtmlToRtf::rt_font_close>()
        .Method<&HtmlToRtf::rt_span>()
        .Method<&HtmlToRtf::rt_span_close>()
        .Method<&HtmlToRtf::rt_span_style>()
        .Method<&HtmlToRtf::rt_span_style_close>()
        .Method<&HtmlToRtf::font_size>()
        .Method<&HtmlToRtf::font_color>()
        .Method<&HtmlToRtf::style_pop>()
        .Method<&HtmlToRtf::pop_byte>();
}  // namespace

}  // namespace Druv::Script
