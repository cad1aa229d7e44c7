/*
 * Plays the game against a test server whose releases can't be fetched or can't start, and checks
 * which version runs in the end. Release publishes a version, Fetch also brings it onto the phone,
 * and Install puts a new application there. A test first builds up the versions on the phone, then
 * makes the server or the files fail, starts the game and compares Edition with the version
 * expected.
 */
#include <filesystem>
#include <functional>
#include <string>

#include "assets/selection/old_res_version_manager.h"
#include "core/crypto/crc32.h"
#include "engine/base/file.h"
#include "engine/base/format.h"
#include "engine/base/test_folder.h"
#include "engine/base/text.h"
#include "engine/frame/frame_loop.h"
#include "launch/test_launch_game.h"
#include "luahost/lua_manager.h"
#include "pack/output.h"

namespace Launch {
namespace {

using Versions = Druv::Base::OldResVersionManager;
namespace fs = std::filesystem;

class NextVersion : public LaunchGame {
 protected:
  // Each release carries one mark in its scripts and one in an art bundle, so Edition shows
  // whether both come from the same version. Without a note, version 4 has the mark "of 4".
  void Release(int version, const std::string& edition, const std::string& note = "") {
    Publish("\"version\": " + std::to_string(version),
            {{"bundles/luascript/edition.lua", "return '" + edition + "'"},
             {"bundles/art/note.txt", note.empty() ? "of " + std::to_string(version) : note}});
  }
  // The phone runs the release, and has it from then on.
  bool Fetch(int version, const std::string& edition, const std::string& note = "") {
    Release(version, edition, note);
    return Upgrade([] { return Run("return starts").ToInt() == 2; }) &&
           Versions::currentOldResVersion == version;
  }
  bool Upgrade(const std::function<bool()>& isDone) {
    if (!Play()) return false;
    // The output of the check is caught and dropped. The result is kept in a variable, so that the
    // capture ends whether or not isDone came true in time.
    testing::internal::CaptureStdout();
    Run("upgrade.Check()");
    const bool isInTime = RunUntil(isDone);
    testing::internal::GetCapturedStdout();
    return isInTime;
  }
  // A new application with this release.
  void Install(int version, const std::string& edition) {
    Close();
    Release(version, edition);
    game.Install();
  }
  // The phone sleeps twice, so many frames after the manifest was asked for.
  bool PlayWithNaps(int frames) {
    Open();
    size_t asked = events.Count("manifest_load");
    int naps = 0;
    return RunUntil(
        [&] {
          // The count has to grow past the one last seen, so the second nap comes only after the
          // manifest was asked for again.
          if (naps < 2 && events.Count("manifest_load") > asked) {
            asked = events.Count("manifest_load");
            for (int frame = 0; frame < frames; ++frame) scenix::FrameLoop::Step(kSlow);
            // One single long frame stands for the sleep.
            scenix::FrameLoop::Step(11);
            ++naps;
          }
          const auto& manager = Druv::Script::LuaManager::Instance;
          return manager && manager->UpdateFunc;
        },
        kQuick);
  }
  // The server lists what it has, but that is no manifest.
  static void SpoilManifest(const fs::path& files) {
    const fs::path manifest = files / "Android", list = files / "files2.txt";
    const auto sum = [&] { return scenix::ToText(Druv::Common::Crc32OfFile(manifest)); };
    const std::string listed = sum();
    // The file keeps its length and the list gets its new checksum, so list and file agree and the
    // damage shows only when the content is read as a manifest. The old checksum must be taken
    // before the file is overwritten, and the archive packed after the list has changed.
    scenix::WriteFileAtomic(manifest, std::string(fs::file_size(manifest), 'x'));
    scenix::WriteFileAtomic(list, scenix::Replace(Read(list), listed, sum()));
    scenix::pack::ArchiveFile(list, files / "files2.bytes");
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
      // Version 4 from the round before would otherwise still be on the phone in the round that
      // must do without it.
      fs::remove_all(game.Data());
      if (hasWholeOne) {
        ASSERT_TRUE(Fetch(4, "fourth"));
      }
      ASSERT_TRUE(Fetch(5, "first"));
      ASSERT_TRUE(Fetch(6, "first"));
      // This package replaces the first one, so 5 and 6 now lack their scripts. That leaves 4
      // where it was fetched, else the package's own 3.
      Install(3, "third");
      Release(6, "first");
      AnswerWith("/resource/", answer);
      ASSERT_TRUE(Play(kQuick));
      EXPECT_EQ(Edition(), hasWholeOne ? "fourth, of 4" : "third, of 3");
      // Ends the failing answers, as the next round has to fetch again.
      Misbehave(nullptr);
    }
  }
}

// The manifest takes a few frames; after a nap in any of them it is read anew.
TEST_F(NextVersion, DoesNotComeBecauseThePhoneSleptAsTheManifestWasRead) {
  ASSERT_TRUE(Fetch(2, "second"));
  AnswerWith("/", {.raw = ""});
  for (const bool hasSavedVersions : {true, false}) {
    AmendPackage({{"is_open_old_res_version", hasSavedVersions}});
    // Moves the nap from frame 0 to frame 7 after the request, to meet each stage of the reading.
    for (int frames = 0; frames < 8; ++frames) {
      SCOPED_TRACE(frames);
      ASSERT_TRUE(PlayWithNaps(frames));
      EXPECT_EQ(Edition(), hasSavedVersions ? "second, of 2" : "first, a note");
    }
  }
}

// Everything of version 5 was in the first application's package alone.
TEST_F(NextVersion, ComesWhenTheManifestIsOnAServerThatStaysSilent) {
  ASSERT_TRUE(Fetch(5, "first", "a note"));
  Install(3, "third");
  Release(5, "first", "a note");
  // The body begins and then stalls, so the game gets no error that would tell it to go on.
  AnswerWith("/resource/", {.body = "no end", .holdAfter = 2});
  ASSERT_TRUE(Play(kQuick));
  EXPECT_EQ(Edition(), "third, of 3");
}

// The process ends as soon as each is on the phone, so none of them has run before.
TEST_F(NextVersion, ComesForEachThatCannotStart) {
  ASSERT_TRUE(Fetch(2, "second"));
  const scenix::TestFolder lists;
  const auto fetchOnly = [&](int version) {
    const std::string list = "hashRemoteVirtualFile" + std::to_string(version) + ".txt";
    ASSERT_TRUE(Upgrade([&] { return Run("return versionFetched").ToInt() == version; }));
    Close();
    // With its list moved away the version is unknown to the phone, so the next one is fetched
    // from version 2 again.
    fs::rename(Cache() / list, lists / list);
  };
  // The quote inside the name ends the Lua string early, so the script is a syntax error.
  Release(3, "third'slip");
  fetchOnly(3);
  const std::string config = Read("content/resources/game_config.json");
  // These scripts are valid Lua; what sets this version apart is one changed text in its game
  // config.
  Publish(R"("version": 4)",
          {{"bundles/luascript/edition.lua", "return 'fourth'"},
           {"resources/game_config.json", scenix::Replace(config, "sample resources", "another")}});
  fetchOnly(4);
  Release(5, "fifth");
  SpoilManifest(game.ServerFiles() / "resource/5");
  fetchOnly(5);

  for (const bool hasServer : {true, false}) {
    SCOPED_TRACE(hasServer);
    Close();
    // Now 3, 4 and 5 are all on the phone and have to be given up one after the other until 2
    // runs. The copy throws if a list is still there, so the second round also relies on the first
    // having removed them.
    fs::copy(lists.Path(), Cache());
    if (!hasServer) AnswerWith("/", {.raw = ""});
    ASSERT_TRUE(Play(kQuick));
    EXPECT_EQ(Edition(), "second, of 2");
  }
}

}  // namespace
}  // namespace Launch
