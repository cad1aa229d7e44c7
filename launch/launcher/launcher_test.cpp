/*
 * Plays whole starts of the launcher against a test server and checks which code ends up loaded,
 * what was requested, what is saved on the device and which events were sent. A test publishes or
 * damages something and then starts the game, often several times, because the device's files
 * carry over from one start to the next. The number of classes in the loaded assembly "Update"
 * tells the server's code from the package's. Later fixtures add a signing key or a bundle, and
 * the last tests call the parsing and compression helpers without a game.
 */
#include <cstdlib>
#include <set>

#include "core/config/game_config.h"
#include "engine/base/file.h"
#include "engine/base/text.h"
#include "engine/code/code_loader.h"
#include "engine/device/device.h"
#include "engine/device/preferences.h"
#include "engine/device/scripted_java.h"
#include "engine/scene/scenes.h"
#include "engine/ui/text/text.h"
#include "launch/launcher/asset_mgr.h"
#include "launch/launcher/launch_mgr.h"
#include "launch/launcher/launch_ui.h"
#include "launch/launcher/launch_update.h"
#include "launch/launcher/utils.h"
#include "launch/test_launch_game.h"
#include "pack/packer.h"

namespace Launch {
namespace {

using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
namespace fs = std::filesystem;

class Launcher : public LaunchGame {
 protected:
  using LaunchGame::LaunchGame;

  // Java calls recorded before the first frames are dropped, so that TakeLaunchTypes afterwards
  // gives this start's events alone. The result is false when the "update" scene doesn't come.
  bool Start(double pace = kSlow) {
    Open();
    scenix::ScriptedJava::Get().TakeCalls();
    return RunUntilScene("update", pace);
  }
  bool RunUntilLogged(const std::string& text, double pace = kSlow) {
    return RunUntil([&] { return Log().find(text) != std::string::npos; }, pace);
  }
  // A launch version whose assembly "Update" has this one class.
  void PublishCode(int version, const std::string& type = "GameReStart", Files more = {}) {
    // The code file is added to the caller's other files, so both are published as one version.
    // Its single class is what makes LoadedClasses return 1 instead of the shipped 4.
    more.push_back(
        {"launch/datas/Update.code", R"({"assembly": "Update", "classes": [")" + type + R"("]})"});
    Publish("\"launchVersion\": " + std::to_string(version), more);
  }
  // A new package: its launcher has the same files under another version.
  void Ship(int version) {
    // Version 1's folder is copied unchanged and launch_update.json is then made to name the copy:
    // Ship(3) puts a folder 3 beside 1, with the same four classes.
    const fs::path shipped = game.Package() / "AssetBundlesLaunch/Android";
    fs::copy(shipped / "1", shipped / std::to_string(version), fs::copy_options::recursive);
    Amend(shipped / "launch_update.json", {{"launch_version", version}});
  }
  // Zero means that no assembly "Update" is loaded, so a test that expects 1 or 4 also proves that
  // loading took place.
  static size_t LoadedClasses() {
    for (const auto& assembly : scenix::CodeLoader::GetAssemblies()) {
      if (assembly->name == "Update") return assembly->classes.size();
    }
    return 0;
  }
  // The launcher's events since the start.
  static std::vector<std::string> TakeLaunchTypes() {
    std::vector<std::string> types;
    // The calls are taken out of the record, so asking twice in one start gives only the later
    // events the second time.
    for (const std::string& call : scenix::ScriptedJava::Get().TakeCalls()) {
      if (call.find("new_launch") == call.npos) continue;
      // The event's JSON lies inside the text of the recorded call and is cut out from the first
      // opening brace to the last closing one.
      const size_t begin = call.find('{');
      const auto values = scenix::ParseJson(call.substr(begin, call.rfind('}') + 1 - begin));
      types.push_back(scenix::ToText(values["launch_type"]));
    }
    return types;
  }
  fs::path Root() const { return game.Data() / "AssetBundlesLaunch/Android"; }
  SaveFiles Saved() const { return Utils::ToObj<SaveFiles>(Read(Root() / "save_files.json")); }

  // Must differ from the one class of PublishCode, or the tests couldn't tell shipped code from
  // downloaded code.
  static constexpr size_t kShippedClasses = 4;
};

TEST_F(Launcher, AFirstStartLoadsTheShippedCodeAndAsksOnlyForTheVersion) {
  ASSERT_TRUE(Start());
  EXPECT_EQ(LoadedClasses(), kShippedClasses);
  EXPECT_THAT(scenix::CodeLoader::GetMetadataNames(), Contains("Base"));
  EXPECT_TRUE(LaunchUpdateBase::useNewVision);
  // The single request is the one for the version; as the package already has that version, no
  // list or file is fetched.
  EXPECT_EQ(CountRequests("/launch/"), 1u);
  EXPECT_THAT(TakeLaunchTypes(), ElementsAre("startup", "version", "load_complete"));
  // The text is compared as a whole, which fixes the field names, their order and the list's place
  // ahead of the files it describes.
  EXPECT_EQ(Read(Root() / "save_files.json"),
            R"({"persistentLaunchVersion":1,"isload_assembly_atstartup":true,)"
            R"("saveFiles":["1/files.json","1/Base.meta","1/Update.code"]})");
}

TEST_F(Launcher, ANewerVersionIsDownloadedOnceAndADamagedFileOfItAgain) {
  PublishCode(2);
  ASSERT_TRUE(Start());
  EXPECT_EQ(LoadedClasses(), 1u);
  EXPECT_EQ(Saved().persistentLaunchVersion, 2);
  EXPECT_THAT(TakeLaunchTypes(),
              ElementsAre("startup", "version", "download_start", "download_end", "load_complete"));

  // The same version is offered again. The installed files pass their checksums, so neither the
  // list nor a file is requested.
  ASSERT_TRUE(Start());
  EXPECT_EQ(CountRequests("/launch/2/"), 0u);
  EXPECT_THAT(Log(), HasSubstr("hasCheckCRC32 success!!!"));

  // Only the damaged file is fetched again: the one request is for Update.code, and the list on
  // the device is reused.
  scenix::WriteFileAtomic(Root() / "2/Update.code", "damaged");
  ASSERT_TRUE(Start());
  EXPECT_EQ(CountRequests("/launch/2/"), 1u);
  EXPECT_EQ(LoadedClasses(), 1u);

  // Now the repair fails too. The start must still succeed with the shipped four classes, and
  // version 2 must come back once the server answers again.
  scenix::WriteFileAtomic(Root() / "2/Update.code", "damaged");
  AnswerWith("2/Update.code", {.status = 503});
  ASSERT_TRUE(Start(kQuick));
  EXPECT_EQ(LoadedClasses(), kShippedClasses);
  Misbehave(nullptr);
  ASSERT_TRUE(Start());
  EXPECT_EQ(LoadedClasses(), 1u);
}

TEST_F(Launcher, WithoutAServerTheInstalledVersionIsLoadedAndADamagedOneGivesWayToTheShipped) {
  PublishCode(2);
  ASSERT_TRUE(Start());
  // Two ways of having no server: a connection that yields no bytes, and a network's login page,
  // which arrives as a proper answer but isn't JSON. Neither may cost the player the installed
  // version 2.
  for (const Answer& answer : {Answer{.raw = ""}, Answer{.body = "<html>Please log in</html>"}}) {
    AnswerWith("/", answer);
    ASSERT_TRUE(Start(kQuick));
    EXPECT_EQ(LoadedClasses(), 1u);
    EXPECT_FALSE(LaunchUpdateBase::useNewVision);
    EXPECT_THAT(TakeLaunchTypes(),
                ElementsAre("startup", "remote_launch_update_error", "load_complete"));
  }
  // With the server still unusable the damaged file can't be replaced, so the whole version gives
  // way to the shipped one, not just this file.
  scenix::WriteFileAtomic(Root() / "2/Base.meta", "damaged");
  ASSERT_TRUE(Start(kQuick));
  EXPECT_EQ(LoadedClasses(), kShippedClasses);
  EXPECT_THAT(TakeLaunchTypes(), Contains("crc32_fail"));
}

TEST_F(Launcher, NoDamagedSavedFileStopsAStartOrHoldsTheVersionBack) {
  // Sixteen cases: two versions, four files each, and two contents, an empty file and JSON that
  // breaks off. Version 2 is published only when version 1's cases are done, so those run against
  // the package's own version.
  for (const int version : {1, 2}) {
    if (version == 2) PublishCode(2);
    const std::string folder = std::to_string(version) + "/";
    for (const std::string& name : {std::string("save_files.json"), folder + "files.json",
                                    folder + "Base.meta", folder + "Update.code"}) {
      for (const char* content : {"", "{\"metas\": ["}) {
        ASSERT_TRUE(Start());
        scenix::WriteFileAtomic(Root() / name, content);
        // Two starts follow each damage: the first has to get through with the damaged file, the
        // second shows that nothing bad was left behind. The version must be the server's again by
        // then.
        ASSERT_TRUE(Start()) << name;
        ASSERT_TRUE(Start()) << name;
        EXPECT_TRUE(LaunchUpdateBase::useNewVision) << name;
      }
    }
  }
}

// Such a list still reads like one.
TEST_F(Launcher, AChangedLetterInASavedListStopsNoStartOrHoldsTheVersionBack) {
  for (const int version : {1, 2}) {
    if (version == 2) PublishCode(2);
    const fs::path list = Root() / std::to_string(version) / "files.json";
    for (const char* changed : {"fileDatas", "Base.meta", "Base.meta\":", "zipCrc32\":"}) {
      SCOPED_TRACE(scenix::Format("{0} of version {1}", changed, version));
      ASSERT_TRUE(Start());
      std::string text = Read(list);
      // Flipping the lowest bit gives a neighbouring character and keeps the JSON valid:
      // "fileDatas" becomes "gileDatas", "Base.meta" becomes "Case.meta". If the text isn't in the
      // list, at() throws, so a case can't pass without having changed anything.
      text.at(text.find(changed)) ^= 1;
      scenix::WriteFileAtomic(list, text);
      Open();
      // This start may end in either of two ways, in the scene or with the logged metadata error,
      // so its result isn't asserted. The start after it has to be whole again.
      RunUntil(
          [&] {
            return scenix::Scenes::GetActiveSceneName() == "update" ||
                   Log().find("can not load metaName") != std::string::npos;
          },
          kQuick);
      ASSERT_TRUE(Start());
      EXPECT_TRUE(LaunchUpdateBase::useNewVision);
      EXPECT_EQ(LoadedClasses(), version == 1 ? kShippedClasses : 1);
    }
  }
}

TEST_F(Launcher, NoDamagedPreferenceStopsAStart) {
  PublishCode(2);
  // A full game is played first so that the preferences it writes exist on the device; their keys
  // are then read from the file instead of being listed here.
  ASSERT_TRUE(Play());
  Close();
  std::set<std::string> keys;
  for (const std::string& line : scenix::Split(Read(game.Data() / "preferences.txt"), '\n')) {
    if (!line.empty()) keys.insert(scenix::Split(line, '\t').at(1));
  }
  // Guards the loop below: if the file's format changed and no proper keys were found, the test
  // would otherwise pass without testing much.
  ASSERT_THAT(keys, Contains("utc0_timestamp"));
  for (const std::string& key : keys) {
    // The text is neither a number nor complete JSON, so it is wrong for a reader of either kind.
    // Each key is damaged in its turn, and the test doesn't restore the earlier ones.
    scenix::Preferences::SetText(key, "{\"9");
    ASSERT_TRUE(Play()) << key;
  }
}

TEST_F(Launcher, ANewApplicationBringsItsOwnLauncherAlsoWithoutAServer) {
  PublishCode(2);
  ASSERT_TRUE(Start());
  ASSERT_EQ(LoadedClasses(), 1u);
  // The new package's version 3 is above the installed 2, so its own code is loaded although the
  // server can't be asked.
  Ship(3);
  AnswerWith("/", {.raw = ""});
  ASSERT_TRUE(Start(kQuick));
  EXPECT_EQ(LoadedClasses(), kShippedClasses);

  // From then on the server decides.
  Misbehave(nullptr);
  // The server still names version 2, and its word counts even against the higher shipped 3. The
  // start after this one, again without a server, stays with 2 and doesn't jump back to the
  // package.
  ASSERT_TRUE(Start());
  AnswerWith("/", {.raw = ""});
  ASSERT_TRUE(Start(kQuick));
  EXPECT_EQ(LoadedClasses(), 1u);
}

TEST_F(Launcher, DownloadsThatFailFallBackToTheInstalledVersion) {
  PublishCode(2);
  const std::string escaping = R"({"fileDatas": {"../../evil": {"version": 2}}})";
  const struct {
    const char* target;
    Answer answer;
    size_t tries;
    const char* event;
  } cases[] = {{"2/files.json", {.status = 500}, 4, "remote_files_error"},
               {"2/files.json", {.body = "[1,"}, 4, "remote_files_error"},
               {"2/files.json", {.body = escaping}, 4, "remote_files_error"},
               {"2/files.json", {.body = R"({"code": 500})"}, 4, "remote_files_error"},
               {"2/files.json", {.body = "{}"}, 4, "remote_files_error"},
               {"2/Update.code", {.status = 404}, 4, "download_fail"},
               {"2/Update.code", {.body = std::string(100000, 'x')}, 4, "download_fail"},
               {"2/Update.code", {.body = "other bytes"}, 1, "download_fail"}};
  for (const auto& each : cases) {
    AnswerWith(each.target, each.answer);
    ASSERT_TRUE(Start(kQuick));
    EXPECT_EQ(CountRequests(each.target), each.tries) << each.answer.body;
    EXPECT_THAT(TakeLaunchTypes(), Contains(each.event));
    EXPECT_EQ(LoadedClasses(), kShippedClasses);
    // The saved version stays at 1 after each failure, so every case begins from the same state as
    // the first.
    EXPECT_EQ(Saved().persistentLaunchVersion, 1);
  }
  EXPECT_EQ(CountRequests("evil"), 0u);
}

// The pauses between the tries add up to more than the bar takes.
TEST_F(Launcher, TheSceneComesAlsoWhenTheBarIsLongOver) {
  PublishCode(2);
  AnswerWith("2/Update.code", {.status = 503});
  Open();
  ASSERT_TRUE(RunUntilLogged("download fail:"));
  // The value is set on the running launcher, hence after Open, and once the log shows that the
  // first try has failed.
  LaunchMgr::Ins->LaunchUpdate->retryDelayTime = 6;
  // The server recovers only when a second request has been counted, so at least one retry has
  // gone out while it was still failing.
  ASSERT_TRUE(RunUntil([&] { return CountRequests("2/Update.code") == 2; }, kQuick));
  Misbehave(nullptr);
  ASSERT_TRUE(RunUntilScene("update", kQuick));
  EXPECT_EQ(LoadedClasses(), 1u);
}

TEST_F(Launcher, FiveFilesComeAtOnceTheLastOnesFirst) {
  // Ten more files, a to j, give the launcher more to fetch than it may request at once.
  Files many;
  for (char letter = 'a'; letter <= 'j'; ++letter) {
    many.push_back({std::string("launch/datas/") + letter, R"({"assembly": "More"})"});
  }
  PublishCode(2, "GameReStart", many);
  // JSON is answered as usual, so the list arrives. Any other file stops after its first byte and
  // never finishes, which keeps its download slot occupied.
  Misbehave([](const Request& request) -> std::optional<Answer> {
    if (request.target.ends_with(".json")) return std::nullopt;
    return Answer{.body = "never whole", .holdAfter = 1};
  });
  Open();
  // Six requests are the list and five files. After a further wait the number must still be six,
  // as no slot has become free. Of the five, the four last letters are checked by name.
  ASSERT_TRUE(RunUntil([&] { return CountRequests("/launch/2/") == 6; }));
  RunFor(1);
  for (const char* name : {"/2/j", "/2/i", "/2/h", "/2/g"}) EXPECT_EQ(CountRequests(name), 1u);
  EXPECT_EQ(CountRequests("/launch/2/"), 6u);
}

TEST_F(Launcher, CodeThatDoesNotLoadEndsOneStartAndIsPassedOverUntilTheServerHasOther) {
  PublishCode(2, "No.Such.Class");
  Open();
  // The class doesn't exist, so loading fails after the download has succeeded. This start stays
  // in the launch scene; it doesn't try the shipped code in the same run.
  ASSERT_TRUE(RunUntilLogged("load Update.code error:"));
  RunFor(6);
  EXPECT_EQ(scenix::Scenes::GetActiveSceneName(), "launch");
  AnswerWith("/", {.raw = ""});
  EXPECT_TRUE(Start(kQuick));

  Misbehave(nullptr);
  // The server still offers version 2, which is known to be broken, so the shipped code is loaded
  // and useNewVision stays false. Only another version, here 3, ends this.
  ASSERT_TRUE(Start());
  EXPECT_EQ(LoadedClasses(), kShippedClasses);
  EXPECT_FALSE(LaunchUpdateBase::useNewVision);
  PublishCode(3);
  ASSERT_TRUE(Start());
  EXPECT_EQ(LoadedClasses(), 1u);
}

TEST_F(Launcher, BrokenCodeIsPassedOverAlsoWhenTheSavedStateStillNamesIt) {
  PublishCode(2, "No.Such.Class");
  Open();
  ASSERT_TRUE(RunUntilLogged("load Update.code error:"));
  Close();
  // The saved state is made to name version 2 again, so the launcher has to know the broken
  // version from something other than this field.
  Amend(Root() / "save_files.json", {{"persistentLaunchVersion", 2}});
  ASSERT_TRUE(Start());
  EXPECT_EQ(LoadedClasses(), kShippedClasses);
}

TEST_F(Launcher, AnObjectThatNamesNoVersionIsNoAnswer) {
  // The answer is valid JSON but has no launch_version. Its switch must be ignored with the rest,
  // or an error message from a server could turn the loading of code off for later starts.
  AnswerWith("launch_update.json",
             {.body = R"({"code": 500, "isload_assembly_atstartup": false})"});
  ASSERT_TRUE(Start(kQuick));
  EXPECT_EQ(LoadedClasses(), kShippedClasses);
  EXPECT_TRUE(Saved().isload_assembly_atstartup);
}

TEST_F(Launcher, AVersionWithoutCodeIsTakenToo) {
  // A second game with nothing but a pack.json is packed to get a genuine list without code.
  // PublishCode makes the server announce version 2, and only the list's content is then exchanged
  // for the bare one.
  const scenix::TestFolder bare;
  fs::create_directories(bare / "game/launch");
  scenix::WriteFileAtomic(bare / "game/pack.json", R"({"launchVersion": 2})");
  scenix::pack::Pack(bare / "game", bare / "packed", {game.Url("")});
  PublishCode(2);
  AnswerWith("2/files.json", {.body = Read(bare / "packed/server/launch/2/files.json")});
  ASSERT_TRUE(Start());
  EXPECT_EQ(Saved().persistentLaunchVersion, 2);
  EXPECT_TRUE(LaunchUpdateBase::useNewVision);
}

TEST_F(Launcher, ASkippedFileIsNeitherFetchedNorLoaded) {
  // The missing class would keep the start in the launch scene, so reaching "update" proves that
  // the file wasn't loaded, and the request count that it wasn't fetched.
  PublishCode(2, "No.Such.Class");
  scenix::WriteFileAtomic(game.Package() / "launchdatafilterlist.json", R"(["Update.code"])");
  ASSERT_TRUE(Start());
  EXPECT_EQ(CountRequests("Update.code"), 0u);
}

TEST_F(Launcher, TheServerCanSwitchTheLoadingOfCodeOff) {
  Publish(R"("launchVersion": 2, "loadsCodeAtStart": false)");
  ASSERT_TRUE(Start());
  // Version 2 is newer, yet nothing of it is downloaded while loading is off. The events
  // accordingly end after "version", without a "load_complete".
  EXPECT_EQ(CountRequests("/launch/2/"), 0u);
  EXPECT_FALSE(Saved().isload_assembly_atstartup);
  EXPECT_THAT(TakeLaunchTypes(), ElementsAre("startup", "version"));
}

TEST_F(Launcher, TheStoredAddressCountsButCodeIsNotTakenOverAnUnprovenConnection) {
  const std::string plain = R"({"launch_version": 2, "launch_resource_url": "http://cdn.test"})";
  AnswerWith("/elsewhere", {.body = plain});
  // The address in the preferences replaces the usual one, so nothing under /launch/ is requested.
  // The answer itself is accepted; what is refused is the plain http address it gives for the
  // files.
  scenix::Preferences::SetText("launch_update_url", game.Url("/elsewhere"));
  ASSERT_TRUE(Start(kQuick));
  EXPECT_EQ(CountRequests("/elsewhere"), 1u);
  EXPECT_EQ(CountRequests("/launch/"), 0u);
  EXPECT_THAT(Log(), HasSubstr("code is only taken over https, not from http://cdn.test"));
}

TEST_F(Launcher, OnAnotherPlatformItOnlySaysSo) {
  scenix::DeviceProfile desktop;
  desktop.platform = "Windows";
  scenix::Device::SetProfile(desktop);
  Open();
  RunFor(1);
  // ElementsAre allows exactly these two lines, so any further step of the launcher that logs
  // something would fail the test.
  EXPECT_THAT(log.Take(), ElementsAre(HasSubstr("LaunchInit start"),
                                      HasSubstr("not support current platform:Windows")));
}

TEST_F(Launcher, TheScreenTellsShareAndMegabytes) {
  fs::remove(game.Package() / "updatehero1.png");
  // Without the shipped launch_update.json the launcher logs an error; the test waits for that
  // line and then sets the progress itself.
  fs::remove(game.Package() / "AssetBundlesLaunch/Android/launch_update.json");
  Open();
  ASSERT_TRUE(RunUntilLogged("can not load stream launch_update:"));
  LaunchUI& screen = *LaunchMgr::Ins->LaunchUI;
  // 3 << 20 is 3145728 bytes, or 3 MB, and half of it gives 1.50MB. The bar's width follows the
  // same share.
  screen.SetAllProgressUI(0.5f, 3 << 20);
  EXPECT_EQ(screen.progressLoadingTxt->GetText(), "Loading 1.50MB/3.00MB");
  EXPECT_EQ(screen.percentTxt->GetText(), "50%");
  EXPECT_EQ(screen.progressFill->GetSize().x, screen.progressFillRoot->GetSize().x / 2);
  // With a total of zero there are no sizes to tell, so the text is the bare word.
  screen.SetAllProgressUI(0, 0);
  EXPECT_EQ(screen.progressLoadingTxt->GetText(), "Loading");
}

// A package that names its publisher.
class SignedLauncher : public Launcher {
 protected:
  // Makes two P-256 key pairs and exports the public half of the publisher's alone, so a signature
  // by "stranger" is well formed but doesn't match. Needs openssl on the machine that runs the
  // tests.
  SignedLauncher() {
    PublishCode(2);
    const std::string folder = keys_.Path();
    for (const char* name : {"publisher", "stranger"}) {
      Shell("openssl ecparam -name prime256v1 -genkey -noout -out " + folder + "/" + name);
    }
    Shell("openssl pkey -pubout -in " + folder + "/publisher -out " + folder + "/public");
  }

  // Signs the list's bytes as they are at this moment and writes the signature beside it in
  // Base64. Any later change to the list makes it invalid until Sign is called again.
  void Sign(const char* by) const {
    Shell(scenix::Format("openssl dgst -sha256 -sign {0} {1} | base64 > {1}.sig",
                         (keys_ / by).string(), List().string()));
  }
  // Whether the server's code is what is loaded.
  bool TakesTheServers() {
    Open();
    // The key goes into the configuration after Open and before the launcher's frames run. Start
    // doesn't set it, so a test can first play a package that names no publisher.
    Druv::Base::GameConfig::GetCfg()->Set("LAUNCH_PUBLIC_KEY", Read(keys_ / "public"));
    EXPECT_TRUE(RunUntilScene("update", kQuick / 5));
    return LoadedClasses() != kShippedClasses;
  }
  fs::path List() const { return game.ServerFiles() / "launch/2/files.json"; }

 private:
  static void Shell(const std::string& command) { EXPECT_EQ(std::system(command.c_str()), 0); }

  const scenix::TestFolder keys_;
};

TEST_F(SignedLauncher, TakesOnlyAListThatThePublisherHasSignedAsItIs) {
  EXPECT_FALSE(TakesTheServers());
  Sign("stranger");
  EXPECT_FALSE(TakesTheServers());
  Sign("publisher");
  // The signature was right until this change of one number, which shows that it covers the list's
  // content. Nothing of version 2 may have reached the device up to here, not even its folder.
  Amend(List(), {{"filesVersion", 9}});
  EXPECT_FALSE(TakesTheServers());
  EXPECT_FALSE(fs::exists(Root() / "2"));
  Sign("publisher");
  EXPECT_TRUE(TakesTheServers());
}

TEST_F(SignedLauncher, DoesNotLoadWhatHasComeUnsignedBefore) {
  // Installs version 2 with no key set. Once the key is there, the same files on the device no
  // longer count, although their checksums are right.
  ASSERT_TRUE(Start());
  ASSERT_EQ(LoadedClasses(), 1u);
  EXPECT_FALSE(TakesTheServers());
  Sign("publisher");
  EXPECT_TRUE(TakesTheServers());
  // The signature has been stored with the list, so it can be checked again when no server
  // answers.
  AnswerWith("/", {.raw = ""});
  EXPECT_TRUE(TakesTheServers()) << "without a server";
}

TEST_F(SignedLauncher, LoadsItsOwnFilesOfAVersionThatHasComeUnsignedBefore) {
  ASSERT_TRUE(Start());
  ASSERT_EQ(LoadedClasses(), 1u);
  // The package now ships a version 2 of its own, while the device holds a downloaded, unsigned
  // version 2. The four shipped classes must be loaded, not the one from the server.
  Ship(2);
  EXPECT_FALSE(TakesTheServers());
}

TEST_F(SignedLauncher, ARightChecksumIsNotEnoughForAFile) {
  const std::string digest = LaunchFiles::Parse(Read(List())).fileDatas.Find("Update.code")->sha256;
  // Only the SHA-256 is replaced; the file and its CRC-32 still agree. Signing comes afterwards,
  // so the list itself is accepted and the refusal can only come from the digest.
  scenix::WriteFileAtomic(List(), scenix::Replace(Read(List()), digest, std::string(64, '0')));
  Sign("publisher");
  EXPECT_FALSE(TakesTheServers());
  EXPECT_THAT(Log(), HasSubstr("sha256 check fail:"));
  EXPECT_FALSE(fs::exists(Root() / "2/Update.code"));
}

class LauncherWithBundles : public Launcher {
 protected:
  LauncherWithBundles()
      : Launcher({{"launch/bundles/arena.scene.json", R"({"objects": [{"name": "Arena"}]})"}}) {}
};

TEST_F(LauncherWithBundles, ScriptsLoadItsScenesAlsoAfterARestartAndAreToldOfAMissingOne) {
  ASSERT_TRUE(Play());
  // `done` is reset before each load, so the callback of an earlier one can't count. The empty
  // level name selects the bundle's first scene.
  const auto load = [&](const std::string& bundle) {
    Run("done = false CS.SceneLoadMgr.LoadLevelAsync('" + bundle +
        "', '', true, function() done = true end)");
    return RunUntil([] { return Run("return done").ToBool(); });
  };
  // The load "succeeds" here in the sense that the callback came, so a script that waits for it
  // doesn't hang on a missing scene.
  ASSERT_TRUE(load("nowhere"));
  EXPECT_THAT(Log(), HasSubstr("can not load scene:nowhere"));
  ASSERT_TRUE(load("arena"));
  EXPECT_TRUE(scenix::SceneObject::Find("/Arena"));

  // The restart must clear away the additively loaded scene; otherwise finding "/Arena" after the
  // next load would prove nothing.
  Run("restart()");
  ASSERT_TRUE(RunUntil([] { return Run("return starts").ToInt() == 2; }));
  EXPECT_FALSE(scenix::SceneObject::Find("/Arena"));
  ASSERT_TRUE(load("arena"));
  EXPECT_TRUE(scenix::SceneObject::Find("/Arena"));
}

TEST_F(Launcher, ScriptsReadItsFilesThroughTasks) {
  ASSERT_TRUE(Play());
  const std::string shipped = game.Package() / "launchdatafilterlist.json";
  // The result is there right after the call, since no frame is run between the two.
  EXPECT_EQ(LaunchMgr::Ins->AssetMgr->LoadStringRequestAsync(shipped, "", 0)->GetResult(),
            Read(shipped))
      << "without a frame";
  // Stored files are decrypted first and decompressed after that, and decryption needs the file's
  // own name. The result joins the metadata's name "Base" and the hash's length of 32 characters.
  EXPECT_EQ(Run(R"(
    local launcher = CS.Launch.LaunchMgr.Ins
    assert(not pcall(function() launcher.AssetMgr = nil end))
    assert(launcher.AssetMgr:LoadBytesAsync "unlisted":GetResult() == nil)
    local stored = launcher.AssetMgr:LoadBytesAsync "Base.meta":GetResult()
    local image = CS.Launch.Utils.Decompress(CS.Launch.Utils.Decryptor(stored, "Base.meta"))
    return CS.Launch.Utils.ToObj(image).metadata .. #CS.Launch.AlgorithmUtils.HashUtf8MD5 "")"),
            "Base32");
}

TEST(LaunchUtils, ReadsWhatItKnowsOfAListAndTheStoredChecksumCounts) {
  // Unknown fields and a null list are skipped. For "b" zipCrc32 is 0, so crc32 counts, here the
  // largest 32-bit value, which a signed 32-bit field couldn't hold; for "a" zipCrc32 is 2 and
  // wins over 1. That begin() gives "b" shows that the text's order is kept.
  const auto list = LaunchFiles::Parse(R"({"metas": null, "news": 1, "fileDatas": {
      "b": {"crc32": 4294967295, "zipCrc32": 0}, "a": {"crc32": 1, "zipCrc32": 2, "more": []}}})");
  EXPECT_EQ(list.fileDatas.begin()->second.GetStoredCrc(), 4294967295);
  EXPECT_EQ(list.fileDatas.Find("a")->GetStoredCrc(), 2);
  EXPECT_THROW(Utils::ToObj<SaveFiles>("[]"), scenix::Error);
}

TEST(LaunchUtils, ACutStreamDoesNotDecompress) {
  const scenix::Bytes content(200000, 7);
  scenix::Bytes packed = Utils::Compress(content);
  EXPECT_EQ(Utils::Decompress(packed), content);
  // One byte less cuts into gzip's trailer, so all the content could still be unpacked; it must be
  // refused nevertheless.
  packed.pop_back();
  EXPECT_THROW(Utils::Decompress(packed), scenix::Error);
}

}  // namespace
}  // namespace Launch
