#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

namespace scenix {

// Values out of texts, whatever the locale. Blanks around them are allowed; for any other text, and
// for a number that the type can't hold, there is nothing. ParseInt32 is in text.h.
std::optional<int64_t> ParseInt64(std::string_view text) noexcept;
std::optional<float> ParseFloat(std::string_view text) noexcept;  // "-1.5", "2e3"
std::optional<double> ParseDouble(std::string_view text) noexcept;
std::optional<bool> ParseBool(std::string_view text);  // "true" and "false" in any letter case

}  // namespace scenix
