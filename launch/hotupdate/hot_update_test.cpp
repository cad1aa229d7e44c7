/*
 * Tests how code is loaded while the game runs: out of bundles, through the manager and from an
 * address or path. The fixture starts a game with prepared bundles, and the tests drive it through
 * scripts as the game's own scripts would. Besides what gets loaded, they check that the script's
 * callback comes after failures too, since a script waiting for it would otherwise hang.
 */
#include "core/config/config.h"
#include "engine/base/file.h"
#include "engine/scene/scene_object.h"
#include "launch/hotupdate/hotrun_manager.h"
#include "launch/hotupdate/wexel_data_loader.h"
#include "launch/test_launch_game.h"
#include "pack/shipping.h"

namespace Launch {
namespace {

using testing::HasSubstr;
using testing::Not;

// The name goes into the encryption, so the result can be read only under that same name. The
// tests use this to make a bundle that was moved to another place.
std::string Encrypted(std::string_view image, const char* name) {
  const scenix::Bytes stored =
      scenix::pack::Encrypt({image.begin(), image.end()}, "k;vm.tuaq!%&$471)#", name);
  return {stored.begin(), stored.end()};
}

bool IsLoaded(const std::string& name) {
  return std::ranges::any_of(scenix::CodeLoader::GetAssemblies(),
                             [&](const auto& assembly) { return assembly->name == name; });
}

class HotUpdate : public LaunchGame {
 protected:
  // The last bundle is encrypted for a name other than the one it is stored under, so loading it
  // has to fail.
  HotUpdate()
      : LaunchGame(
            {{"bundles/code/maze",
              Encrypted(R"({"assembly": "Maze", "classes": ["GrayEngine"]})", "code/maze")},
             {"bundles/code/meta", Encrypted(R"({"metadata": "MazeBase"})", "code/meta")},
             {"bundles/code/stolen", Encrypted(R"({"assembly": "Stolen"})", "another name")}}) {}

  // Runs a call that ends in the callback `done`, and waits for that.
  static bool Call(const std::string& call) {
    // The counter is set back first, so a callback of an earlier call can't satisfy the wait. If
    // `done` never comes, RunUntil decides the outcome and the caller's assertion fails.
    Run("calls = 0 local function done() calls = calls + 1 end " + call);
    return RunUntil([] { return Run("return calls").ToInt() == 1; });
  }
};

TEST_F(HotUpdate, ScriptsHaveCodeLoadedOutOfBundlesAndAreCalledBackHoweverItGoes) {
  ASSERT_TRUE(Play());
  ASSERT_TRUE(Call("CS.Launch.WexelDataLoader.LoadAotMetaAsync('code/meta', done)"));
  EXPECT_THAT(scenix::CodeLoader::GetMetadataNames(), testing::Contains("MazeBase"));
  ASSERT_TRUE(Call("CS.Launch.WexelDataLoader.LoadAssemblyAsync('code/maze', done)"));
  EXPECT_EQ(WexelDataLoader::GetAssembly("code/maze")->name, "Maze");
  EXPECT_EQ(Run("return CS.Launch.WexelDataLoader.assemblies['code/maze'].name"), "Maze");
  EXPECT_THAT(Log(), HasSubstr("LoadTypesForLua complete"));
  EXPECT_THAT(Log(), Not(HasSubstr("LoadTypesForLua fail")));

  // Two kinds of failure, a bundle that can't be decrypted and one that doesn't exist. Call
  // returns true for both because `done` still comes.
  ASSERT_TRUE(Call("CS.Launch.WexelDataLoader.LoadAssemblyAsync('code/stolen', done)"));
  EXPECT_EQ(events["load_launch_error"]["launch_type"], "load_data_fail");
  ASSERT_TRUE(Call("CS.Launch.WexelDataLoader.LoadAssemblyAsync('code/none', done)"));
  EXPECT_THAT(Log(), HasSubstr("can not load metaName: code/none"));
}

TEST_F(HotUpdate, TheManagerIsMadeAgainAfterARestartAndLoadsProtectedCode) {
  ASSERT_TRUE(Play());
  Run("CS.AssetsUpdator.EnableHotrun()");
  const auto first = scenix::SceneObject::Find("/HotrunManager");
  ASSERT_TRUE(first);
  Run("restart()");
  ASSERT_TRUE(RunUntil([] { return Run("return starts").ToInt() == 2; }));
  // The handle turns false once its object is destroyed, which shows that the manager didn't
  // survive the restart.
  EXPECT_FALSE(first);

  const auto manager = global::HotrunManager::Instance();
  const std::string stored =
      Encrypted(R"({"assembly": "Quiz", "classes": ["GrayEngine"]})", "quiz");
  // The bytes are still encrypted here and must not load. The same bytes load below, after
  // Decryptor was given the name they were encrypted for.
  manager->LoadAssembly({stored.begin(), stored.end()});
  EXPECT_FALSE(IsLoaded("Quiz"));
  manager->LoadAssembly(manager->Decryptor({stored.begin(), stored.end()}, "quiz"));
  EXPECT_TRUE(IsLoaded("Quiz"));
  EXPECT_THAT(Log(), HasSubstr("LoadAssemblyForLuaEnv complete!"));
}

TEST_F(HotUpdate, CodeFromAnAddressIsOnlyLoadedWhenItShipsOrItsDigestIsListed) {
  ASSERT_TRUE(Play());
  const auto load = [](const std::string& path) {
    return Call("CS.HotrunManager.Instance:LoadCasualGameByPath('" + path + "', done)");
  };
  // Nothing was set up to answer at this path, so this covers the callback after a failed
  // download.
  ASSERT_TRUE(load(game.Url("/missing")));
  AnswerWith("/game", {.body = R"({"assembly":"Casual"})"});
  ASSERT_TRUE(load(game.Url("/game")));
  EXPECT_FALSE(IsLoaded("Casual"));
  // The SHA-256 of the exact body given to AnswerWith above. Changing a single character there,
  // even a space, needs a new digest here.
  Druv::Base::Config::SetConfig("TRUSTED_CODE_SHA256",
                                "1a2e287a60dd72818e549666aa6d2102fabef4d39890fd11ac094828089ecaf3");
  ASSERT_TRUE(load(game.Url("/game")));
  EXPECT_TRUE(IsLoaded("Casual"));
  Druv::Base::Config::SetConfig("TRUSTED_CODE_SHA256", "");

  scenix::WriteFileAtomic(game.Package() / "shipped.code", R"({"assembly": "Shipped"})");
  // This file lies outside the package, though its path begins with the package's folder.
  // Comparing the beginnings of paths would let it through, so ".." has to be resolved first.
  scenix::WriteFileAtomic(game.Package() / "../beside.code", R"({"assembly": "Beside"})");
  ASSERT_TRUE(load(game.Package() / "shipped.code"));
  ASSERT_TRUE(load(game.Package() / "../beside.code"));
  EXPECT_TRUE(IsLoaded("Shipped"));
  EXPECT_FALSE(IsLoaded("Beside"));
}

}  // namespace
}  // namespace Launch
