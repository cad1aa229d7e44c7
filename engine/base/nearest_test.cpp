/*
 * Checks which name FindNearest suggests for endings, separators and slips, and when it suggests
 * none.
 */
#include "engine/base/nearest.h"

#include <string>
#include <utility>
#include <vector>

#include <gtest/gtest.h>

namespace scenix {
namespace {

TEST(Nearest, IsTheNameWithAnotherEndingThenTheOneWithASlip) {
  // "ui/coin" equals both coin names once endings are gone; "ui/coin.png" wins with 4 added
  // letters against 8. "ui/coat" is 2 changes away and loses to them.
  const std::vector<std::string> names = {"ui/coat",     "ui/coin.png",  "ui/coin.big.png",
                                          "ui/settings", "common:frame", "a"};
  // "ui/sword" is 4 changes from the nearest name where 2 are allowed. For "b" and the empty name
  // the single change to "a" is already too much.
  for (const auto& [name, meant] :
       std::vector<std::pair<const char*, const char*>>{{"ui/coin", "ui/coin.png"},
                                                        {"ui/coin.jpg", "ui/coin.png"},
                                                        {"ui/settings.data.json", "ui/settings"},
                                                        {"ui/setings", "ui/settings"},
                                                        {"common/frame.png", "common:frame"},
                                                        {"ui/sword", ""},
                                                        {"b", ""},
                                                        {"", ""}}) {
    EXPECT_EQ(FindNearest(name, names), meant) << name;
  }
}

}  // namespace
}  // namespace scenix
