#include <filesystem>
#include <string>

#include "assets/selection/old_res_version_manager.h"
#include "engine/base/format.h"
#include "launch/test_launch_game.h"

namespace Launch {
namespace {

using Versions = Druv::Base::OldResVersionManager;

class NextVersion : public LaunchGame {
 protected:
  void Release(int version, const std::string& edition) {
    Publish("\"version\": " + std::to_string(version),
            {{"bundles/luascript/edition.lua", "return '" + edition + "'"},
             {"bundles/art/note.txt", "of " + std::to_string(version)}});
  }
  // The phone runs the release, and has it from then on.
  bool Fetch(int version, const std::string& edition) {
    Release(version, edition);
    if (!Play()) return false;
    testing::internal::CaptureStdout();
    Run("upgrade.Check()");
    const bool runs = RunUntil([] { return Run("return starts").ToInt() == 2; });
    testing::internal::GetCapturedStdout();
    return runs && Versions::currentOldResVersion == version;
  }
  // A new application with this release.
  void Install(int version, const std::string& edition) {
    Close();
    Release(version, edition);
    game.Install();
  }
  std::string Edition() {
    return scenix::ToText(Run("return edition")) + ", " +
           game.LoadText("art/note.txt").value_or("none");
  }
};

// The scripts of 5 and 6 were in the first application's package alone.
TEST_F(NextVersion, IsTheNewestWholeOneHoweverTheServersFailTheOthers) {
  for (const Answer& answer : {Answer{.status = 404}, Answer{.status = 503}, Answer{.raw = ""}}) {
    for (const bool hasWholeOne : {true, false}) {
      SCOPED_TRACE(answer.status);
      Install(1, "first");
      std::filesystem::remove_all(game.Data());
      if (hasWholeOne) ASSERT_TRUE(Fetch(4, "fourth"));
      ASSERT_TRUE(Fetch(5, "first"));
      ASSERT_TRUE(Fetch(6, "first"));
      Install(3, "third");
      Release(6, "first");
      AnswerWith("/resource/", answer);
      ASSERT_TRUE(Play(kQuick));
      EXPECT_EQ(Edition(), hasWholeOne ? "fourth, of 4" : "third, of 3");
      Misbehave(nullptr);
    }
  }
}

}  // namespace
}  // namespace Launch
