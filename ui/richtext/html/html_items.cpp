/*
 * Answers what kind of item a node of the HTML tree is, and registers the node types with their
 * fields for scripts. The base answers no to each question, and a tag, a symbol and a run of text
 * each override the one that concerns them. HtmlBody overrides none, so it answers no to all
 * three.
 */
#include "ui/richtext/html/html_items.h"

#include "engine/object/register.h"

namespace Druv::Script {

using namespace scenix;

bool HtmlItem::is_tag() const {
  return false;
}

bool HtmlItem::is_content() const {
  return false;
}

bool HtmlItem::is_symbol() const {
  return false;
}

bool HtmlTag::is_tag() const {
  return true;
}

bool HtmlSymbol::is_symbol() const {
  return true;
}

bool HtmlContent::is_content() const {
  return true;
}

namespace {
const auto kHtmlItem = Register<HtmlItem>()
                           .Method<&HtmlItem::is_tag>()
                           .Method<&HtmlItem::is_content>()
                           .Method<&HtmlItem::is_symbol>();
// The questions are registered on the base alone; being virtual, they still give the answer of the
// derived type.
const auto kHtmlTag = Register<HtmlTag, HtmlItem>()
                          .Field<&HtmlTag::ident>()
                          .Field<&HtmlTag::attributes>()
                          .Field<&HtmlTag::content>()
                          .Field<&HtmlTag::closed>();
const auto kHtmlSymbol = Register<HtmlSymbol, HtmlItem>().Field<&HtmlSymbol::symbol>();
const auto kHtmlContent = Register<HtmlContent, HtmlItem>().Field<&HtmlContent::content>();
const auto kHtmlBody = Register<HtmlBody, HtmlItem>().Field<&HtmlBody::content>();
}  // namespace

}  // namespace Druv::Script
