#include "assets/bundles/asset_loader.h"

#include <filesystem>

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "assets/bundles/asset_bundle_manager.h"
#include "assets/bundles/test_game.h"

namespace Druv::Base {
namespace {

using testing::Contains;
using testing::Not;

TEST(AssetLoader, GetsWhatShipsAndWhatDoesNot) {
  TestGame game(
      {{"bundles/shipped.txt", "from the package"}, {"bundles/late/a.txt", "from the server"}},
      R"({"onlyOnServer": ["late/"]})");
  ASSERT_TRUE(game.Start());
  game.TakeRequests();
  EXPECT_EQ(game.LoadText("shipped.txt"), "from the package");
  EXPECT_THAT(game.TakeRequests(), Not(Contains("/resource/1/shipped.txt")));
  EXPECT_EQ(game.LoadText("late/a.txt"), "from the server");
  EXPECT_THAT(game.TakeRequests(), Contains("/resource/1/late/a.txt"));
  EXPECT_EQ(game.LoadText("late/a.txt"), "from the server");
  EXPECT_THAT(game.TakeRequests(), Not(Contains("/resource/1/late/a.txt")));
}

TEST(AssetLoader, AnswersWithNoneWhatCanNeverBeHad) {
  TestGame game({{"bundles/late/a.txt", "x"}, {"bundles/late/b.txt", "x"}},
                R"({"onlyOnServer": ["late/"]})");
  ASSERT_TRUE(game.Start());
  EXPECT_EQ(game.LoadText("no/such.txt"), std::nullopt);
  EXPECT_EQ(game.LoadText("no/such.txt"), std::nullopt);
  std::filesystem::remove_all(game.ServerFiles() / "resource/1/late");
  EXPECT_EQ(game.LoadText("late/a.txt"), std::nullopt);
  AssetBundleManager::s_IsEnableHttpsocket2Rewww = false;
  EXPECT_EQ(game.LoadText("late/b.txt"), std::nullopt);
}

}  // namespace
}  // namespace Druv::Base
