#pragma once

#include <optional>
#include <string_view>

// The tags of texts with links and images. Each Find gives the first one from `from` on; walking a
// text that way takes linear time.
namespace Druv::UI {

// <a href=shop>Shop</a>. Quotes around the value stay part of it.
struct LinkTag {
  static std::optional<LinkTag> Find(std::string_view text, size_t from);

  size_t begin = 0;
  size_t end = 0;
  std::string_view href;
  std::string_view shown;
};

// <quad name=gold size=32 width=1/>, without a blank before its end.
struct QuadTag {
  static std::optional<QuadTag> Find(std::string_view text, size_t from);

  size_t begin = 0;
  size_t end = 0;
  std::string_view name;
  float size = 0;  // a "%" after it means nothing
};

}  // namespace Druv::UI
