#pragma once

#include <span>
#include <string>
#include <string_view>

namespace scenix {

// For the message about a name that isn't there: which of `names` has likely been meant; empty when
// none is near. An ending and ":" for "/" make no difference: "ui/coin" may mean "ui/coin.png", and
// "ui/coin.png" may mean "ui:coin".
std::string FindNearest(std::string_view name, std::span<const std::string> names);

}  // namespace scenix
