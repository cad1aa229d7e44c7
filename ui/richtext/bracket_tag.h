#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace Druv::UI {

// "[3&name]", or with a value "[-5&name:value]": how emoji and links stand in stored texts.
struct BracketTag {
  enum class Values { None, Allowed };

  // The first one from `from` on. Walking a text this way takes linear time.
  static std::optional<BracketTag> Find(std::string_view text, size_t from, Values values);
  // Older texts have "EAB&" for "&".
  static std::string Modernized(std::string_view text);

  size_t begin = 0;
  size_t end = 0;
  std::optional<int32_t> key;  // 0 when it has none; nothing when it is too large
  std::string_view name;
  std::string_view value;  // with its colon
};

}  // namespace Druv::UI
