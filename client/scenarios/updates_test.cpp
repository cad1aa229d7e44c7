// New versions reach the phone, and whatever happens on the way, the game is of one version.

#include <algorithm>
#include <filesystem>
#include <functional>
#include <iterator>
#include <optional>
#include <random>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include <gmock/gmock.h>

#include "client/scenarios/test_scenario.h"
#include "engine/base/file.h"
#include "engine/base/format.h"
#include "engine/base/text.h"
#include "engine/object/json.h"
#include "pack/settings.h"
#include "pack/sources.h"

namespace client {
namespace {

namespace fs = std::filesystem;
using scenix::ValueMap;
using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;
using testing::StartsWith;

constexpr char kGameConfig[] = "resources/game_config.json";
constexpr char kInit[] = "bundles/luascript/init.lua";
// Names a file in the sample as well as in the scenario's sources: Release reads the first and
// writes the second.
constexpr char kMiniGame[] = "minigames/SorvelPreloadEnter/basket/scene.template.json";
constexpr const char* kServerErrors[] = {  // of one that says nothing
    "Empty reply from server", "load remoteLaunchUpdatePath fail",
    "launch_update remoteContent is NullOrEmpty"};

// Both host names lead to the same server, so this header is what tells them apart. A port may
// follow the name.
bool IsForLocalhost(const Scenario::Request& request) {
  return scenix::FindHeader(request.headers, "Host")->starts_with("localhost");
}

// `place`: which part of the file lies before it.
void FlipABit(const fs::path& file, double place) {
  std::string content = scenix::TryReadText(file).value();
  // The file keeps its size, so only its content can betray the damage. `place` must be below 1
  // and the file not empty: 0.5 of 1001 bytes is the byte at 500.
  content[static_cast<size_t>(place * static_cast<double>(content.size()))] ^= 1;
  scenix::WriteFileAtomic(file, content);
}

// The texts are those that updates/bundles/luascript/story.lua expects.
class UpdateScenario : public testing::Test {
 protected:
  // Versions 1 and 3 have the same note and tale and lack season.txt, while 2 changes both and
  // adds it. The step from 2 to 3 thus takes changes back. The number itself reaches the game
  // through pack.json, the mini-game's value and the edition module.
  void Release(int version) {
    const bool isChanged = version == 2;
    scenario.Amend("pack.json", {{"version", version}});
    scenario.Write("bundles/art/note.txt", isChanged ? "changed" : "shipped");
    scenario.Write("bundles/art/late/tale.txt", isChanged ? "new" : "old");
    scenario.Write("bundles/art/late/season.txt", "only in 2");
    // Read from the sample each time, because the scenario's own copy has lost its 7 after the
    // first release.
    const std::string miniGame = scenix::TryReadText(fs::path("content") / kMiniGame).value();
    scenario.Write(kMiniGame, scenix::Replace(miniGame, R"("value": 7)",
                                              scenix::Format(R"("value": {0})", version)));
    const fs::path bundles = scenario.Sources() / "bundles";
    // The file was written just above, so it is there to be removed in the first release too.
    if (!isChanged) fs::remove(bundles / "art/late/season.txt");

    // The pack gets the same scripts as the bundle, including an init.lua that a test has changed.
    // Its bundle.json and edition.lua are written after the copy, which would otherwise put the
    // bundle's over them.
    fs::copy(bundles / "luascript", bundles / "luascript_vfs",
             fs::copy_options::overwrite_existing | fs::copy_options::recursive);
    scenario.Write("bundles/luascript_vfs/bundle.json", R"({"scripts": true})");
    const std::string edition = "return {version = " + std::to_string(version) + ", source = ";
    scenario.Write("bundles/luascript/edition.lua", edition + "'bundle'}");
    scenario.Write("bundles/luascript_vfs/edition.lua", edition + "'pack'}");
    scenario.Publish();
  }

  // Raises the launcher's version and leaves that of the resources as it was. The code files of
  // earlier launchers stay in the sources.
  void ReleaseLauncher(int version) {
    scenario.Amend("pack.json", {{"launchVersion", version}});
    scenario.Write(scenix::Format("launch/datas/More{0}.code", version), R"({"assembly": "More"})");
    scenario.Publish();
  }

  testing::AssertionResult Play(const std::string& steps) {
    // Drops the targets of earlier runs, so that a test that calls TakeRequests afterwards sees
    // those of this run alone.
    scenario.TakeRequests();
    return scenario.Play({{"steps", steps}});
  }

  // The server still accepts connections, but the handler answers every request itself, so no file
  // is served. Afterwards the allowed errors are as before, whereas the profile and the handler
  // are cleared: a test that has set its own must set them again.
  testing::AssertionResult PlayWithoutServer(const std::string& steps) {
    const std::vector<std::string> usual = scenario.allowedErrors;
    scenario.allowedErrors.insert(scenario.allowedErrors.end(), std::begin(kServerErrors),
                                  std::end(kServerErrors));
    scenario.Serve([](const Scenario::Request&) { return Scenario::Answer{.raw = ""}; });
    scenario.profile = OperatorsSay({{"updateSkipTimeout", "0.1"}});  // instead of four seconds
    const testing::AssertionResult result = Play(steps);
    scenario.profile = {};
    scenario.Serve(nullptr);
    scenario.allowedErrors = usual;
    return result;
  }

  // A phone whose SDK brings these switches.
  static ValueMap OperatorsSay(const ValueMap& switches) {
    // The switches are JSON inside JSON: they are written as text into "Value", and the object
    // around them becomes the text that the phone's getSPStr returns.
    const ValueMap entry{{"Key", "operationConfig"}, {"Value", scenix::WriteJson(switches)}};
    const std::string answer = scenix::WriteJson(ValueMap{{"extConfig", scenix::ValueList{entry}}});
    const ValueMap methods{{"getSPStr", ValueMap{{"returns", answer}}}};
    return {
        {"java", ValueMap{{"com.kelvo.support.KelvoSDKWrapper", ValueMap{{"methods", methods}}}}}};
  }

  // Made anew for each test, so every test begins with an empty server and a phone without data.
  Scenario scenario{"updates",
                    {"minigames", "bundles/luascript/basket.lua", "bundles/luascript/herald.lua"}};
};

// Goes from 1 to 2 and on to 3, whose note.txt is again the one in the package of version 1.
TEST_F(UpdateScenario, TheThirdVersionTakesAChangeBackAndStaysWithoutAServer) {
  Release(1);
  ASSERT_TRUE(Play("runs 1, declines"));
  Release(2);
  ASSERT_TRUE(Play("runs 1, upgrades, runs 2, declines"));
  ASSERT_TRUE(Play("runs 2"));
  // The run before has stored what version 2 needs, so a second start asks for no resource.
  EXPECT_THAT(scenario.TakeRequests(), Not(Contains(HasSubstr("/resource/"))));
  Release(3);
  ASSERT_TRUE(Play("runs 2, upgrades, runs 3"));
  EXPECT_THAT(scenario.TakeRequests(), Not(Contains(HasSubstr("note.txt"))));  // it has shipped
  EXPECT_TRUE(PlayWithoutServer("runs 3, restarts, runs 3"));
}

// The mini-game's value is the version's number, so a template left over from another version
// would show.
TEST_F(UpdateScenario, TheMiniGameIsOfTheVersionThatRuns) {
  Release(1);
  ASSERT_TRUE(PlayWithoutServer("plays 1"));
  for (const int version : {2, 3}) {
    Release(version);
    ASSERT_TRUE(
        Play(scenix::Format("plays {0}, upgrades, plays {1}, plays {1}", version - 1, version)));
    ASSERT_TRUE(Play(scenix::Format("runs {0}, plays {0}", version)));
  }
  // The phone has version 3 by now and must fall back to 1, with the server and then without it.
  Release(1);  // the server takes the others back
  ASSERT_TRUE(Play("runs 1, plays 1"));
  EXPECT_TRUE(PlayWithoutServer("plays 1"));
}

TEST_F(UpdateScenario, AMiniGameThatDoesNotShipIsPlayedFromTheServer) {
  // Set before the first release, since that one makes the phone's package, which must lack the
  // mini-games here.
  scenario.Amend("pack.json", {{"onlyOnServer", scenix::ValueList{"minigames/"}}});
  scenario.allowedErrors.push_back("load minigame_manifest error");
  Release(1);
  EXPECT_TRUE(Play("plays 1, plays 1"));
}

// In the second round each server lacks a file that the other has.
TEST_F(UpdateScenario, WhatOneServerFailsToGiveComesFromTheOther) {
  // Publish hands the hosts to the packer, so they have to be set before the release. localhost is
  // then asked first.
  scenario.otherHosts = {"localhost"};
  Release(1);
  scenario.allowedErrors.insert(scenario.allowedErrors.end(), std::begin(kServerErrors),
                                std::end(kServerErrors));
  scenario.allowedErrors.push_back(" ReWWW:");
  std::vector<std::string> asked;  // of the silent one
  scenario.Serve([&](const Scenario::Request& request) -> std::optional<Scenario::Answer> {
    if (!IsForLocalhost(request)) return std::nullopt;
    // Filled on the server's threads, but read only after Play has seen the client end.
    asked.push_back(request.target);
    return Scenario::Answer{.raw = ""};
  });
  Release(2);
  ASSERT_TRUE(Play("runs 1, upgrades, runs 2, plays 2"));
  EXPECT_THAT(asked, Not(Contains(HasSubstr("/minigames/"))));  // the upgrade has found the other
  scenix::WriteFileAtomic(scenario.ServerFiles() / "game_server", "127.0.0.1:1");
  ASSERT_TRUE(Play("learns_the_game_server"));
  scenario.Serve([=](const Scenario::Request& request) {
    // Of version 3, localhost lacks one file and the other host another. Neither has the whole
    // version, so the upgrade must take files from both.
    const char* lacks = IsForLocalhost(request) ? "/3/Android" : "/3/luascript_vfs";
    return request.target.ends_with(lacks) ? std::optional(Scenario::Answer{.status = 404})
                                           : std::nullopt;
  });
  Release(3);
  EXPECT_TRUE(Play("runs 2, upgrades, runs 3, plays 3"));
}

// As when the player has to log in to a network first. The mini-game's manifest comes through.
TEST_F(UpdateScenario, APageInPlaceOfAFileSendsTheGameToTheNextServer) {
  scenario.otherHosts = {"localhost"};
  // Both versions are out before the first run: the package is of version 1, the server offers 2.
  Release(1);
  Release(2);
  scenix::WriteFileAtomic(scenario.ServerFiles() / "game_server", "127.0.0.1:1\n");
  scenario.allowedErrors.push_back("");
  // One page isn't JSON and the other is, so being readable as JSON can't be the sign of a good
  // file.
  for (const char* page : {"<html>log in: here</html>", R"({"error": "log in"})"}) {
    for (const bool isEverywhere : {false, true}) {
      SCOPED_TRACE(scenix::Format("{0}, everywhere: {1}", page, isEverywhere));
      scenario.Serve([=](const Scenario::Request& request) -> std::optional<Scenario::Answer> {
        const std::string& file = request.target;
        if (file.find("_manifest_") != file.npos) return std::nullopt;
        // Everywhere, only the game server's address and the mini-games are replaced, under both
        // names. Otherwise localhost answers each request with the page, manifests excepted, and
        // the other host gives the real files.
        const bool isPage = isEverywhere ? file == "/game_server" || file.starts_with("/minigames/")
                                         : IsForLocalhost(request);
        return isPage ? std::optional(Scenario::Answer{.body = page}) : std::nullopt;
      });
      // The four passes share one phone. The first begins with the packaged version 1, the third
      // with version 2 from the passes before, and the same steps have to suit both.
      ASSERT_TRUE(Play(isEverywhere
                           ? "finds_no_game_server, finds_no_mini_game"
                           : "catches_up, runs 2, plays 2, plays 2, learns_the_game_server"));
    }
  }
}

// No file game_server is written here, so both hosts answer that question with 404.
TEST_F(UpdateScenario, AQuestionThatNoServerCanAnswerSaysNothingAboutTheirBundles) {
  scenario.otherHosts = {"localhost"};
  Release(1);
  std::vector<std::string> asked;
  scenario.Serve([&](const Scenario::Request& request) -> std::optional<Scenario::Answer> {
    // tale.txt lies below art/late and doesn't ship, so the phone has to fetch it.
    if (request.target.ends_with("/tale.txt"))
      asked.push_back(*scenix::FindHeader(request.headers, "Host"));
    return std::nullopt;
  });
  ASSERT_TRUE(Play("finds_no_game_server, runs 1"));
  // Exactly one request, and to the first host: the unanswered question before it mustn't make the
  // game turn to the other one.
  EXPECT_THAT(asked, ElementsAre(StartsWith("localhost")));
}

TEST_F(UpdateScenario, WhoeverPacksChangesThatNobodyWillSeeIsToldSo) {
  const auto isTold = [&](const char* steps) {
    ClientRun run = scenario.Start({{"steps", steps}});
    // EXPECT and not ASSERT, which can't be used in a function that returns a value.
    EXPECT_TRUE(run.Finish());
    return run.HasPrinted("don't show");
  };
  Release(1);
  Release(2);
  EXPECT_FALSE(isTold("runs 1, upgrades, runs 2"));
  EXPECT_FALSE(isTold("runs 2"));
  // Changes a bundle under the same version number. Release would write the note anew, so this
  // goes through Write and Publish.
  scenario.Write("bundles/art/note.txt", "changed once more");
  scenario.Publish();
  EXPECT_TRUE(isTold("runs 2"));
  Release(3);
  EXPECT_FALSE(isTold("runs 2, upgrades, runs 3"));
  Release(1);  // the server withdraws the others
  EXPECT_FALSE(isTold("runs 1"));
}

TEST_F(UpdateScenario, AReleaseMayComeWhileTheGameRuns) {
  Release(1);
  Release(2);
  // The story waits for version 3 by itself, while the test publishes it after the line about
  // version 2. The time for packing counts toward the run's deadline.
  ClientRun run = scenario.Start(
      {{"steps", "upgrades, runs 2, awaits_release 3, restarts, runs 2, upgrades, runs 3"}});
  ASSERT_TRUE(run.WaitForLine("version 2 runs"));
  Release(3);
  EXPECT_TRUE(run.Finish());
}

// The restart interrupts the upgrade to 2. After it, version 1 must run, and a second upgrade must
// succeed.
TEST_F(UpdateScenario, AStartOverEndsAnUpgradeThatIsUnderWay) {
  Release(1);
  Release(2);
  EXPECT_TRUE(Play("restarts_amid_an_upgrade, runs 1, upgrades, runs 2"));
}

// There is no data from an earlier run, so the package alone must be enough.
TEST_F(UpdateScenario, TheFirstStartNeedsNoServer) {
  Release(1);
  EXPECT_TRUE(PlayWithoutServer("has_launcher 1, restarts, has_launcher 1"));
}

TEST_F(UpdateScenario, ANewerLauncherIsFetchedOnceAndStaysWithoutAServer) {
  Release(1);
  for (const int version : {2, 3}) {
    ReleaseLauncher(version);
    const std::string steps = scenix::Format("has_newest_launcher {0}, runs 1", version);
    // For version 2 this is "/launch/2/More2.code".
    const std::string code = scenix::Format("/launch/{0}/More{0}.code", version);
    ASSERT_TRUE(Play(steps));
    EXPECT_THAT(scenario.TakeRequests(), Contains(code));
    // The same steps again: the launcher must still be the newest, but its code mustn't be
    // requested a second time.
    ASSERT_TRUE(Play(steps));
    EXPECT_THAT(scenario.TakeRequests(), Not(Contains(code)));
  }
  EXPECT_TRUE(PlayWithoutServer("has_launcher 3, runs 1"));
}

TEST_F(UpdateScenario, ARestartRunsTheNewScriptsOutOfPacks) {
  Release(1);
  Release(2);
  ASSERT_TRUE(Play("chooses_packs, restarts, from_pack, runs 1, upgrades, from_pack, runs 2"));
  Release(3);
  // The packs aren't chosen again in this run, so the choice must have been kept in the phone's
  // data.
  EXPECT_TRUE(Play("from_pack, runs 2, upgrades, from_pack, runs 3"));
}

TEST_F(UpdateScenario, ARestartRunsTheNewScriptsAndThenTheirByteCode) {
  // Before the first release, as the phone keeps the package that this one makes.
  scenario.Amend("package.json", {{"enable_bytecode_loader", true}});
  Release(1);
  ASSERT_TRUE(Play("from_bundle, compiles"));
  for (const int version : {2, 3}) {
    Release(version);
    ASSERT_TRUE(
        Play(scenix::Format("from_byte_code, runs {0}, upgrades, from_bundle, runs {1}, "
                            "compiles, restarts, from_byte_code, runs {1}",
                            version - 1, version)));
  }
}

TEST_F(UpdateScenario, WhatTheServerTakesBackRunsNoMoreUntilItComesAgain) {
  Release(1);
  Release(2);
  ASSERT_TRUE(Play("upgrades, runs 2"));
  Release(1);
  ASSERT_TRUE(Play("runs 1, declines"));
  // The phone may still hold files of version 2, but the withdrawal must last without the server
  // too.
  ASSERT_TRUE(PlayWithoutServer("runs 1, restarts, runs 1"));
  Release(3);
  ASSERT_TRUE(Play("runs 1, upgrades, runs 3"));
  // The server goes from 3 back to 2, a version that the phone has had before. The run starts with
  // the packaged version 1 and upgrades from there.
  Release(2);
  ASSERT_TRUE(Play("runs 1, upgrades, runs 2"));
  EXPECT_TRUE(PlayWithoutServer("runs 2"));
}

TEST_F(UpdateScenario, AReleaseWhoseScriptsDoNotStartLeavesTheOneBefore) {
  Release(1);
  // Read before the loop overwrites it, to be put back for the releases that are to work.
  const std::string good = scenix::TryReadText(scenario.Sources() / kInit).value();
  // Lua's message for the syntax error in "a slip" ends in the quoted word, and the other script
  // raises the same text, so one entry covers both.
  scenario.allowedErrors.push_back("slip'");
  // Fails only after it has changed much of the Lua state: loaded modules, a patched C# method,
  // false editions 0 and -1, a global LateUpdate and a locked global table. Version 1 must then
  // run as if none of this had happened.
  constexpr char kHalfway[] = R"(
    require "edition"
    hotfix(CS.Druv.Base.AssetBundleManager, "IsInRemote", function() return false end)
    function package.preload.edition() return {version = 0} end
    table.insert(package.loaders, 1, function() return function() return {version = -1} end end)
    function LateUpdate() error "a game that was given up is called" end
    local function Refuse(_, name) error("no global " .. name) end
    setmetatable(_G, {__metatable = "protected", __index = Refuse})
    error "'slip'")";
  for (const char* bad : {"a slip", kHalfway}) {
    SCOPED_TRACE(bad);
    scenario.Write(kInit, bad);
    Release(2);
    ASSERT_TRUE(Play("runs 1, upgrades, runs 1"));
    scenario.Write(kInit, good);
    // Withdraws the broken version 2, so that the next pass can offer the same number with another
    // script.
    Release(1);
    ASSERT_TRUE(Play("runs 1, declines"));
  }
  // This time version 3 follows the broken 2 directly, without a withdrawal between them.
  scenario.Write(kInit, "a slip");
  Release(2);
  ASSERT_TRUE(Play("runs 1, upgrades, runs 1"));
  scenario.Write(kInit, good);
  Release(3);
  EXPECT_TRUE(Play("runs 1, upgrades, runs 3"));
}

TEST_F(UpdateScenario, ASampleWhoseGameShipsWithAFaultStillFetchesItsMend) {
  const std::string good = scenix::TryReadText(scenario.Sources() / kInit).value();
  // Version 1 ships with the sample's own init.lua and a game.lua that can't be compiled. Its
  // steps can't be played, so the list below begins with version 2.
  scenario.Write(kInit, scenix::TryReadText("content/bundles/luascript/init.lua").value());
  scenario.Write("bundles/luascript/game.lua", "a slip");
  Release(1);
  // game.lua keeps its fault in version 2; the scenario's init.lua is what is mended.
  scenario.Write(kInit, good);
  Release(2);
  scenario.allowedErrors.push_back("slip'");
  EXPECT_TRUE(Play("runs 2"));
}

TEST_F(UpdateScenario, AReleaseThatThePhoneCannotReadLeavesTheOneBefore) {
  Release(1);
  const scenix::ValueMap good = scenix::pack::ReadMap(scenario.Sources() / kGameConfig);
  // The phone's package has the former phrase, so it can't read what is packed with this one.
  scenario.Amend(kGameConfig, {{"RESOURCE_PASS_PHRASE", "another"}});
  Release(2);
  scenario.allowedErrors.push_back("");
  ASSERT_TRUE(Play("runs 1, upgrades, runs 1"));
  // Amend overwrites each member that the former file had with its former value.
  scenario.Amend(kGameConfig, good);
  Release(3);
  EXPECT_TRUE(Play("runs 1, upgrades, runs 3"));
}

TEST_F(UpdateScenario, WithoutAServerDamagedScriptsOrAManifestLeaveTheVersionBefore) {
  Release(1);
  Release(2);
  for (const char* bundle : {"luascript.zip", "Android"}) {
    SCOPED_TRACE(bundle);
    // Opens both passes: after the first, the phone has fallen back to 1 and must be able to take
    // version 2 again.
    ASSERT_TRUE(Play("runs 1, upgrades, runs 2"));
    const std::vector<fs::path> copies =
        scenix::pack::ListFiles(scenario.Data() / "NewCaching" / bundle);
    // Makes copies[0] valid, and proves that the damaged copy is the only one the phone could use.
    ASSERT_EQ(copies.size(), 1);
    FlipABit(copies[0], 0.5);
    // Without the server the damaged file can't be replaced, so the phone has to go back to the
    // packaged version.
    ASSERT_TRUE(PlayWithoutServer("runs 1, restarts, runs 1"));
  }
}

TEST_F(UpdateScenario, LostScriptsOrAManifestComeBackWithTheServer) {
  Release(1);
  Release(2);
  const fs::path cache = scenario.Data() / "NewCaching";
  const auto upgrade = [&] {
    // The story stays at its end, so the client lives on until it has saved its list. Finish would
    // wait in vain for such a run, which is why it ends with Kill.
    ClientRun run = scenario.Start({{"steps", "upgrades, runs 2, stays"}});
    const auto isOver = run.WaitUntil([&] {  // the list of the cache names them a little later
      // The file may not be there yet, which counts as an empty list and leads to another round.
      const std::string list = scenix::TryReadText(cache / "ncfiles.txt").value_or("");
      return run.HasPrinted("the game stays") && list.find("luascript.zip") != list.npos &&
             list.find("\"Android\"") != list.npos;
    });
    return isOver ? run.Kill() : isOver;
  };
  ASSERT_TRUE(upgrade());
  for (const char* bundle : {"luascript.zip", "Android"}) {
    SCOPED_TRACE(bundle);
    // More than 1, as the folder itself counts: at least one file must have been lost with it.
    ASSERT_GT(fs::remove_all(cache / bundle), 1);
    // Checks the launcher alone; which version of the game runs here is left open.
    ASSERT_TRUE(PlayWithoutServer("has_launcher 1"));
    ASSERT_TRUE(upgrade());
  }
}

// The note of version 3 was in the first application's package alone.
TEST_F(UpdateScenario, ANewerApplicationWithoutAServerRunsItsOwnVersionWhereTheOtherLacksBundles) {
  Release(1);
  Release(2);
  ASSERT_TRUE(Play("upgrades, runs 2"));
  Release(3);
  ASSERT_TRUE(Play("upgrades, runs 3"));
  // The next release then installs its own package: the phone gets an application of version 2,
  // with the changed note, while its data is that of version 3.
  fs::remove_all(scenario.Package());
  Release(2);
  Release(3);
  // Version 3 needs the note "shipped", which was never downloaded because the first package had
  // it. The new package has "changed", so without a server only version 2 is whole.
  ASSERT_TRUE(PlayWithoutServer("runs 2, restarts, runs 2"));
  ASSERT_TRUE(Play("runs 3, declines"));
  // The run before has fetched what was lacking, so version 3 now starts without the server.
  EXPECT_TRUE(PlayWithoutServer("runs 3"));
}

// The cache has the version's bundles then, so that none of them is a task.
TEST_F(UpdateScenario, ASavedListThatIsDamagedOrClearedIsMadeAnew) {
  Release(1);
  Release(2);
  ASSERT_TRUE(Play("upgrades, runs 2"));
  const fs::path list = scenario.Data() / "NewCaching/hashRemoteVirtualFile2.txt";
  // Both are written in place of the whole list, and each time the phone must start with the
  // packaged version and upgrade again.
  for (const char* damage : {R"({"list": {"luascr)", ""}) {
    scenix::WriteFileAtomic(list, damage);
    ASSERT_TRUE(Play("runs 1, upgrades, runs 2"));
  }
  // Spread from the first byte to nearly the last; 1.0 would lie behind the end.
  for (const double place : {0.0, 0.2, 0.4, 0.6, 0.8, 0.99}) {
    SCOPED_TRACE(place);
    FlipABit(list, place);
    // The first step names no version, as it depends on the damaged bit whether the list can still
    // be used. After catching up it has to be version 2.
    ASSERT_TRUE(Play("runs, catches_up, runs 2"));
  }
  // The list is whole again here, yet with this switch the phone must begin with version 1.
  scenario.profile = OperatorsSay({{"p_clear_old_res_ver", "1"}});
  EXPECT_TRUE(Play("runs 1, upgrades, runs 2"));
}

TEST_F(UpdateScenario, EachStateFileMayBeCutEmptiedOrOverwritten) {
  Release(1);
  Release(2);
  ReleaseLauncher(2);
  ClientRun run = scenario.Start({{"steps", "upgrades, runs 2, stays"}});
  // Only files that exist by now are damaged below, so the run mustn't be killed before the cache
  // has saved its list.
  ASSERT_TRUE(run.WaitUntil([&] {  // the list of the cache is saved a little later
    return run.HasPrinted("the game stays") &&
           fs::exists(scenario.Data() / "NewCaching/ncfiles.txt");
  }));
  ASSERT_TRUE(run.Kill());
  for (const char* remark : {"[launch]", "damaged lines"}) {
    scenario.allowedErrors.push_back(remark);
  }
  // A fixed seed, so that each run of the test writes the same random bytes.
  std::mt19937 random(13);
  size_t damage = 0;
  // The list of files is made once, before the first damage. After each damaged file a whole run
  // follows, which has to cope with that file before the next one is damaged.
  for (const fs::path& file : scenix::pack::ListFiles(scenario.Data())) {
    if (!std::set<fs::path>{".json", ".txt", ".bytes"}.contains(file.extension())) continue;
    std::string content = scenix::TryReadText(file).value();
    // The kinds take turns over the files that pass the filter: the first is cut in half, the
    // second emptied, the third overwritten, the fourth cut again.
    switch (damage++ % 3) {
      case 0:
        content.resize(content.size() / 2);
        break;
      case 1:
        content.clear();
        break;
      case 2:
        // By reference, since generate would otherwise work on a copy of the engine and give each
        // file the same bytes.
        std::ranges::generate(content, std::ref(random));
        break;
    }
    SCOPED_TRACE(file.string() + " is damaged");
    scenix::WriteFileAtomic(file, content);
    ASSERT_TRUE(Play("runs, catches_up, runs 2"));
  }
  // Nine files mean that each kind of damage has been tried three times at least.
  EXPECT_GE(damage, 9);
  EXPECT_TRUE(Play("has_newest_launcher 2, runs 2"));
}

TEST_F(UpdateScenario, AFolderThatLiesWhereAFileBelongsMakesRoom) {
  Release(1);
  Release(2);
  ReleaseLauncher(2);
  const std::string steps = "has_newest_launcher 2, catches_up, runs 2";
  ASSERT_TRUE(Play(steps));
  for (const fs::path& file : scenix::pack::ListFiles(scenario.Data())) {
    if (file.extension() == ".log" || file.filename() == "preferences.txt") continue;
    fs::remove(file);
    // The path becomes a folder that isn't empty, so removing it as one would a file or an empty
    // folder fails.
    fs::create_directories(file / "folder");
  }
  const std::vector<std::string> usual = std::exchange(scenario.allowedErrors, {""});
  // In this run the phone has to clear the folders away and fetch everything anew.
  ASSERT_TRUE(Play(steps));
  scenario.allowedErrors = usual;
  scenario.allowedErrors.push_back("ncfiles.txt");  // it is saved every few seconds
  // The second run allows few errors again, which shows that the files were really restored. It
  // has no catching up either: version 2 must be there from the start.
  EXPECT_TRUE(Play("has_newest_launcher 2, runs 2"));
}

TEST_F(UpdateScenario, TheSampleDoesNotStartOverForAVersionThatItWillNotGet) {
  Release(1);
  Release(2);
  // The profile is written to a file when a run starts, so it has to be set before Play. With this
  // switch the upgrade leaves version 1 running, and the game mustn't offer it again.
  scenario.profile = OperatorsSay({{"delete_old_res_ver_list", "2"}});
  ASSERT_TRUE(Play("upgrades, runs 1, declines"));
  scenario.profile = OperatorsSay(
      {{"is_open_old_res_version", "false"}, {"oldres_version_update_size", "1000000"}});
  EXPECT_TRUE(Play("runs 2, declines, restarts, runs 2, declines"));
}

// The moments are lines of the log, out of those that an undisturbed run writes.
TEST_F(UpdateScenario, AfterAKillAtAnyMomentTheGameIsOfOneVersion) {
  Release(1);
  Release(2);
  ReleaseLauncher(2);
  // Catches up and then stays, so that the runs below have a line to stop at even if their moment
  // never comes.
  const Scenario::Settings upgrade = {{"steps", "catches_up, runs 2, stays"}};
  ClientRun whole = scenario.Start(upgrade);
  ASSERT_TRUE(whole.WaitForLine("the game stays"));
  ASSERT_TRUE(whole.Kill());
  // Counted after the kill, when the log can't grow any more. The moments below are parts of this
  // number.
  const size_t lines = whole.GetLog().size();

  constexpr size_t kKills = 6;
  std::mt19937 random(13);
  for (size_t kill = 0; kill < kKills; ++kill) {
    // Gives one random moment in each sixth of the log. With 600 lines, the third kill and a
    // remainder of 300, it is (1200 + 300) / 6 = 250, between 200 and 300.
    const size_t moment = (kill * lines + random() % lines) / kKills;
    SCOPED_TRACE(scenix::Format("killed at line {0} of {1}", moment, lines));
    // Each kill hits a phone without data, which goes the whole way from the package to version 2
    // and the new launcher.
    fs::remove_all(scenario.Data());
    ClientRun run = scenario.Start(upgrade);
    ASSERT_TRUE(run.WaitUntil(
        [&] { return run.GetLog().size() > moment || run.HasPrinted("the game stays"); }));
    ASSERT_TRUE(run.Kill());
    // What runs first depends on the moment of the kill, so no version is named. After catching up
    // it must be version 2, with the newest launcher.
    ASSERT_TRUE(Play("has_newest_launcher 2, runs, catches_up, runs 2"));
  }
}

}  // namespace
}  // namespace client
