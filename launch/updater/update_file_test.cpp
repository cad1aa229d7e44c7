/*
 * Follows the update file from its sources to the running game: the server's answer, the shipped
 * copy, the saved copy, a server's own file and the changes made by the SDK. The tests shape the
 * package with AmendPackage and the server with AmendServer or AnswerWith, run the updater, and
 * then check the applied configuration, the recorded events, the files on disk and the requests
 * counted at the server. A second run within a test keeps preferences and saved files, and several
 * tests rely on that. The later fixtures repeat parts of this with a server under another name and
 * with a package whose files are stored under other names.
 */
#include <functional>

#include "assets/bundles/asset_loader.h"
#include "assets/bundles/bundle_addresses.h"
#include "assets/selection/split_server_res_ver_mgr.h"
#include "core/config/config.h"
#include "core/config/game_config.h"
#include "engine/base/file.h"
#include "engine/base/text.h"
#include "engine/device/device.h"
#include "engine/device/preferences.h"
#include "engine/ui/text/font.h"
#include "launch/updater/game_config.h"
#include "launch/updater/test_updater.h"
#include "luahost/lua_environment.h"
#include "net/connection/server_info.h"

namespace Launch {
namespace {

using Druv::Base::BundleAddresses;
using Druv::Base::SplitServerResVerMgr;
using scenix::Preferences;
using scenix::Value;
using scenix::ValueList;
using scenix::ValueMap;
using testing::ElementsAre;
using testing::HasSubstr;
namespace fs = std::filesystem;

class UpdateFile : public UpdaterTest {
 protected:
  using UpdaterTest::UpdaterTest;

  // Looks at the configuration in force, from whatever source it came; a key that isn't there
  // gives an empty value.
  static Value Applied(const char* key) { return Value(U::UpdateConfig)[key]; }
  // Lets the scripted Java side answer getSPStr with this value as text. The whole device profile
  // is replaced, so it has to be set before the run starts.
  static void SetExtParams(const Value& answer) {
    scenix::DeviceProfile phone;
    const ValueMap methods{{"getSPStr", ValueMap{{"returns", scenix::ToText(answer)}}}};
    phone.java.Set("com.kelvo.support.KelvoSDKWrapper", ValueMap{{"methods", methods}});
    scenix::Device::SetProfile(phone);
  }
};

TEST_F(UpdateFile, TheServersIsAppliedAndTheGameRunsOnIt) {
  AmendServer({{"motto", "onward"},
               {"launch_update_url", game.Url("/next")},
               {"enable_global_lua_exception_report", "TRUE"}});
  ASSERT_TRUE(Play());
  EXPECT_EQ(Applied("motto"), "onward");
  EXPECT_EQ(Applied("files_url"), game.Url("/resource/1/files2.bytes"));
  EXPECT_EQ(Preferences::GetText("launch_update_url"), game.Url("/next"));
  EXPECT_TRUE(Druv::Script::LuaEnvironment::EnableGlobalLuaExceptionReport);
  EXPECT_EQ(events["asset_updator_end"]["loop_times"], "1");
  EXPECT_EQ(game.LoadText("art/late/story.txt"), "a story");
  // Outside skip mode the server's answer isn't saved.
  EXPECT_FALSE(fs::exists(Bundles() / "update.json"));
  EXPECT_FALSE(fs::is_empty(Bundles() / "Log"));
}

TEST_F(UpdateFile, WithoutANetworkOrBehindALoginPageTheShippedGameStarts) {
  // One answer is empty, the other is a page in place of JSON. Both must lead to the shipped file.
  for (const Answer& answer : {Answer{.raw = ""}, Answer{.body = "<html>Please log in</html>"}}) {
    AnswerWith("/", answer);
    ASSERT_TRUE(Play(kQuick));
    EXPECT_TRUE(U::usedLocalUpdateJson);
    EXPECT_EQ(events["update_config_finish"]["url"], "use local update.json");
    EXPECT_EQ(game.LoadText("art/note.txt"), "a note");
    // An upper bound on the tries: the fall back has to come after a limited number of requests.
    EXPECT_LT(CountRequests("/update.json"), 30u);
  }
}

TEST_F(UpdateFile, WithoutTheFallBackItWaitsUntilTheServerMakesSense) {
  AmendPackage({{"use_local_update_json_new", false}});
  AnswerWith("update.json", {.body = "<html>"});
  Begin();
  // Long enough for tries to fail; UpdateConfig must stay empty rather than take the shipped file.
  RunFor(10);
  EXPECT_FALSE(U::UpdateConfig);
  // Takes the false answer away while the same run is still going, so completing it shows that the
  // updater kept asking.
  Misbehave(nullptr);
  ASSERT_TRUE(RunUntilScene("start1", kQuick));
  EXPECT_FALSE(U::usedLocalUpdateJson);
}

TEST_F(UpdateFile, AnUnreadableShippedFileIsShownAndTriedAgain) {
  const fs::path shipped = game.Package() / "AssetBundles/Android/update.json";
  fs::rename(shipped, game.Package() / "aside");
  Begin();
  // A second error proves that reading was tried again. The file is put back during that run,
  // which then has to go on without a new start.
  ASSERT_TRUE(RunUntil([&] { return errors.size() == 2; }, kQuick));
  fs::rename(game.Package() / "aside", shipped);
  ASSERT_TRUE(RunUntilScene("start1", kQuick));

  // The preference makes a further run meet the error of the shipped file. That run must still
  // complete, and the event shows that the Android loader has delivered the file.
  Preferences::SetInt("test_load_streaming_error", 1);
  ASSERT_TRUE(Update());
  EXPECT_THAT(errors, testing::Each(U::ErrCode::ELoadStreamAssetsVersion));
  EXPECT_EQ(events["LoadStreamingByAndroidAssetLoader"]["isSucceed"], true);
}

TEST_F(UpdateFile, InSkipModeTheAnswerIsSavedFilteredAndTakenWithoutAskingNextTime) {
  // "Notice" has to match the server's NOTICE regardless of case. version is listed as well, but
  // must stay in the saved file.
  AmendPackage({{"skip_download_update_json", true}, {"filter_key_update_json", "Notice,version"}});
  AmendServer({{"NOTICE", "today only"}, {"motto", "onward"}});
  ASSERT_TRUE(Update());
  // The filter works on the saved copy only; the run that fetched the answer still sees the whole
  // of it.
  EXPECT_EQ(Applied("NOTICE"), "today only");

  ASSERT_TRUE(Update());
  EXPECT_EQ(events["update_config_finish"]["url"], "skip download update json");
  EXPECT_EQ(Applied("motto"), "onward");
  EXPECT_TRUE(Applied("NOTICE").IsNone() && !Applied("version").IsNone());

  // A file cut off in the middle can't be taken, so the server is asked again, and the unfiltered
  // NOTICE is back.
  scenix::WriteFileAtomic(Bundles() / "update.json", "{\"version\": ");
  ASSERT_TRUE(Update());
  EXPECT_EQ(Applied("NOTICE"), "today only");
}

TEST_F(UpdateFile, AnObjectThatNamesNoListIsNeitherAppliedNorKept) {
  AmendPackage({{"skip_download_update_json", true}});
  // Valid JSON alone isn't enough: this object has no files_url, so the run falls back to the
  // shipped file.
  AnswerWith("/update.json", {.body = R"({"code": 500})"});
  ASSERT_TRUE(Update(kQuick));
  EXPECT_TRUE(U::usedLocalUpdateJson);
  EXPECT_TRUE(Applied("code").IsNone());
  EXPECT_FALSE(fs::exists(Bundles() / "update.json"));

  Misbehave(nullptr);
  // The same object placed by hand as the saved file must be passed over too, so that the address
  // in the event is the server's.
  scenix::WriteFileAtomic(Bundles() / "update.json", R"({"code": 500})");
  ASSERT_TRUE(Update());
  EXPECT_EQ(events["update_config_finish"]["url"], game.Url("/update.json"));
}

// "Not this device" for the client, but answered by the same server.
class PlainHttp : public UpdateFile {
 protected:
  // The short spelling of the loopback host reaches the same test server, but as text it differs
  // from the name the client takes for this device.
  std::string Elsewhere(const std::string& path) const {
    return scenix::Replace(game.Url(path), "127.0.0.1", "127.1");
  }
  // Waits for the refusal in the log and then a little longer, so that a request sent in spite of
  // it would be counted.
  void RunUntilRefused() {
    Begin();
    EXPECT_TRUE(RunUntil([&] { return Log().find("only taken over https") != std::string::npos; }));
    RunFor(1);
  }
};

// Moves the plain address one step further each time: first for the update file, then for the
// update addresses inside it, last for the resources. At each step the requests of the next stage
// must be missing. In the end plain addresses are allowed, and the waiting run has to finish.
TEST_F(PlainHttp, BringsNoUpdateFileNoListAndNoBundle) {
  AmendPackage({{"is_open_old_res_version", false}});
  Publish(R"("version": 2)", {{"bundles/luascript/edition.lua", "return 'second'"}});
  const fs::path shipped = game.Package() / "AssetBundles/Android/update.json";
  // The list of further addresses is emptied, so that none of them can stand in for the refused
  // one.
  Amend(shipped, {{"update_url", Elsewhere("/update.json")}, {"update_urls", ValueList()}});
  RunUntilRefused();
  EXPECT_EQ(CountRequests("/update.json"), 0u);

  Amend(shipped, {{"update_url", game.Url("/update.json")}});
  AmendServer({{"update_urls", ValueList{Elsewhere("/update.json")}}});
  RunUntilRefused();
  EXPECT_EQ(CountRequests("/files"), 0u);

  AmendServer({{"update_urls", ValueList()}, {"resource_url", Elsewhere("/resource/$file_ver/")}});
  RunUntilRefused();
  Value story;
  // Asks again from within its own callback until the asset arrives, so the request is still alive
  // when plain addresses are allowed. story and ask are captured by reference and have to outlive
  // the loading, which the last wait sees to.
  const std::function<void()> ask = [&] {
    Druv::Base::AssetLoader::LoadAssetAsync("art/late/story.txt", "", [&](const Value& asset) {
      story = asset;
      if (asset.IsNone()) ask();
    });
  };
  ask();
  RunFor(1);
  EXPECT_TRUE(story.IsNone());
  // The file lists lie under /resource/ too. Equal counts mean that nothing but lists was fetched
  // from there.
  EXPECT_EQ(CountRequests("/resource/"), CountRequests("/files"));

  // Changed in the middle of the run: both the updater and the pending asset have to pick it up
  // without a restart.
  Druv::Base::GameConfig::GetCfg()->Set("ALLOW_PLAIN_HTTP", true);
  ASSERT_TRUE(RunUntil([&] { return Run("return edition") == "second"; }, kQuick));
  EXPECT_TRUE(RunUntil([&] { return !story.IsNone(); }));
}

TEST_F(UpdateFile, ASavedFileIsAskedAtItsOwnAddressOnlyWhenItIsNewerAndStandsInWithItsOwnText) {
  // The server refuses each JSON file, so the applied text can only come from the device.
  AnswerWith(".json", {.status = 503});
  for (const int64_t version : {1, 2}) {
    const std::string url = game.Url("/$platform/saved.json");
    const ValueMap saved{{"version", version},
                         {"update_url", url},
                         {"update_urls", ValueList()},
                         {"files_url", game.Url("/resource/1/files.txt")}};
    scenix::WriteFileAtomic(Bundles() / "update.json", scenix::WriteJson(saved));
    ASSERT_TRUE(Update(kQuick));
    // Version 1 isn't newer than the shipped file, so its address isn't asked; version 2 is.
    // $platform in the address has become Android.
    EXPECT_EQ(CountRequests("/Android/saved.json") > 0, version == 2);
    // Asked or not, the saved text itself is what the bundle addresses get, recognisable by the
    // address in it.
    EXPECT_THAT(BundleAddresses::serverUpdateJson.value_or(""), HasSubstr("saved.json"));
  }
}

TEST_F(UpdateFile, TheLastServersOwnFileLeadsToItsAddress) {
  const std::string own = Cache() / "split_server/7.json";
  const ValueMap file{{"version", 1},
                      {"update_url", game.Url("/7.json")},
                      {"update_urls", ValueList()},
                      {"files_url", game.Url("/resource/1/files.txt")}};
  scenix::WriteFileAtomic(own, scenix::WriteJson(file));
  // The address named in the stored file has to exist at the server, or the run would move on to
  // another one.
  fs::copy(game.ServerFiles() / "update.json", game.ServerFiles() / "7.json");
  // Three stored values lead to the file: the split was open at the last start, the last world was
  // 7, and the path is kept under a key that ends in 7.
  Preferences::SetInt("is_open_split_ser_launch", 1);
  Preferences::SetInt("worldid", 7);
  Preferences::SetText(SplitServerResVerMgr::ServerLocalUpdatePath + "7", own);
  ASSERT_TRUE(Update());
  EXPECT_EQ(events["update_config_finish"]["url"], game.Url("/7.json"));
  EXPECT_TRUE(SplitServerResVerMgr::IsUseSplitServerConfig);

  // With the comparison on, the stored file of version 1 no longer leads the way and the usual
  // address is asked.
  AmendPackage({{"is_compare_package_ver", "true"}});
  ASSERT_TRUE(Update());
  EXPECT_EQ(events["update_config_finish"]["url"], game.Url("/update.json"));

  // Nothing is stored for this number yet, so 1 counts as a rise, and DecideSplitServerRes deletes
  // the path kept for world 7.
  AmendPackage({{"clear_split_ser_cache_ver", 1}});
  ASSERT_TRUE(Update());
  EXPECT_FALSE(SplitServerResVerMgr::IsUseSplitServerConfig);
}

TEST_F(UpdateFile, ARestartReadsTheLastServersOwnFileAnew) {
  AmendPackage({{"skip_download_update_json", true}});
  const fs::path own = Cache() / "split_server/7.json";
  scenix::WriteFileAtomic(own, Read(game.ServerFiles() / "update.json"));
  Preferences::SetInt("is_open_split_ser_launch", 1);
  Preferences::SetInt("worldid", 7);
  Preferences::SetText(SplitServerResVerMgr::ServerLocalUpdatePath + "7", own.string());
  ASSERT_TRUE(Play());

  // Changed after the first start has read it. Only a restart that reads the file again can show
  // the new motto.
  Amend(own, {{"motto", "stored meanwhile"}});
  Run("restart()");
  // starts counts the starts of the game's script, so 2 means that the restart has gone all the
  // way through.
  ASSERT_TRUE(RunUntil([] { return Run("return starts").ToInt() == 2; }));
  EXPECT_EQ(Applied("files_url"), game.Url("/resource/1/files2.bytes"));
  EXPECT_EQ(Applied("motto"), "stored meanwhile");
}

TEST_F(UpdateFile, TheSdkChangesThePackageButForItsFixedNamesAndItsSwitchesComeFirst) {
  AmendPackage({{"use_specific_updatejson", true},
                {"specific_updatejson", ",res_key"},
                {"res_key", "own"},
                {"sw_use_new_httpWithDNS", false},
                {"updateSkipTimeout", 99}});
  // res_key is listed in specific_updatejson and keeps the package's value; motto isn't listed and
  // takes the SDK's. The empty name before the comma in that list must do no harm.
  const ValueMap update{{"res_key", "other"}, {"motto", "changed"}};
  // The package says false and the operators say "True". The operators come first, and case
  // doesn't matter, so the preference ends up as 1.
  const ValueMap operations{{"sw_use_new_httpWithDNS", "True"}};
  // The values are JSON written as text inside JSON, so they have to be parsed a second time.
  const ValueList entries{
      ValueMap{{"Key", "update"}, {"Value", scenix::WriteJson(update)}},
      ValueMap{{"Key", "operationConfig"}, {"Value", scenix::WriteJson(operations)}}};
  SetExtParams(ValueMap{{"region", 3}, {"extConfig", entries}});
  ASSERT_TRUE(Update());
  // The number 3 arrives as text.
  EXPECT_EQ(Value(U::ExtParams)["region"], "3");
  EXPECT_EQ(Value(U::ApkUpdateConfig)["motto"], "changed");
  EXPECT_EQ(Value(U::ApkUpdateConfig)["res_key"], "own");
  EXPECT_EQ(Preferences::GetInt("sw_use_new_httpWithDNS"), 1);
  EXPECT_EQ(events["getExtParam_end"]["isGetOperation"].ToInt(), 2);
  // The package's 99 is passed over, because GetTimeOutConfigByDomain asks only the operators; the
  // default of 4 is left.
  EXPECT_EQ(events["old_res_version__toggle"]["skipTimeout"].ToInt(), 4);
}

TEST_F(UpdateFile, AnSdkWithoutAUsableAnswerHoldsTheRunUpForThirtyTries) {
  // An answer that isn't an object is treated like none: it is asked for 30 times, and then the
  // run goes on without the SDK's parameters.
  SetExtParams("[no object]");
  ASSERT_TRUE(Update(kQuick));
  EXPECT_EQ(events["getExtParam_end"]["tryGetExtTime"].ToInt(), 30);
  EXPECT_EQ(events["getExtParam_end"]["isGetExtParams"], false);
}

TEST_F(UpdateFile, AScrambledOneHasAnotherAddress) {
  std::string scrambled = Read(game.ServerFiles() / "update.json");
  // Applying XOR with the same number twice restores the byte, so the client gets the text back
  // once SERVER_FILE_SCRAMBLE holds the number used here.
  for (char& c : scrambled) c ^= 0x5A;
  scenix::WriteFileAtomic(game.ServerFiles() / "update.data", scrambled);
  Begin();
  Druv::Base::GameConfig::GetCfg()->Set("SERVER_FILE_SCRAMBLE", 0x5A);
  // This switch changes the address from update.json to update.data; the number alone only says
  // how to read the bytes.
  Druv::Base::Config::SetConfig("p_encryptUpdateAndServerInfo", true);
  ASSERT_TRUE(RunUntilScene("start1"));
  EXPECT_EQ(events["update_config_finish"]["url"], game.Url("/update.data"));
}

TEST_F(UpdateFile, ABuildUnderReviewGetsItsServersAndLeavesOutABrokenOne) {
  // The package has the number 5 and the server the text "5"; they have to count as equal.
  AmendPackage({{"reviewing_version", 5}});
  AmendServer({{"reviewing_version", "5"},
               {"reviewing_server_info_url", game.Url("/servers.json")},
               {"downdload_url", game.Url("/game_9.0.apk")}});
  Begin();
  // servers.json doesn't exist at first, so the run stops with an error for the server list
  // instead of completing.
  ASSERT_TRUE(RunUntil([&] { return !errors.empty(); }));
  EXPECT_THAT(errors, ElementsAre(U::ErrCode::EUpdateServerInfo));
  // One error stands for the whole series of tries: it is raised only after six times URL_LENGTH
  // requests.
  EXPECT_EQ(CountRequests("/servers.json"), static_cast<size_t>(6 * BundleAddresses::URL_LENGTH));

  // The first entry has nothing but an id and is left out. The second is complete, and its id is
  // accepted as text.
  scenix::WriteFileAtomic(game.ServerFiles() / "servers.json", R"({"server_list": [{"server_id": 1},
      {"server_id": "2", "server_name": "Two", "is_new": true, "region_id": 3,
       "tcp_ip_port": ["192.0.2.1:8001"], "udp_ip_port": []}]})");
  ASSERT_TRUE(Update());
  EXPECT_TRUE(U::s_IsReviewing && BundleAddresses::s_IsReviewing);
  EXPECT_FALSE(SplitServerResVerMgr::IsOpenSplitServerRes);
  // The server names an application file with a higher version, yet a build under review must not
  // fetch it.
  EXPECT_EQ(CountRequests(".apk"), 0u);
  const auto servers = Druv::Script::ServerInfo::Instance()->GetTcpServerInfo();
  ASSERT_EQ(servers.size(), 1u);
  EXPECT_EQ(servers[0].serverid, 2);
  EXPECT_EQ(servers[0].realIpList, servers[0].ipList);
}

TEST_F(UpdateFile, OnlyThePackagesOwnMarkMakesAReviewWithoutTheServer) {
  // The server can't confirm the review, so the decision rests on the package alone.
  AnswerWith("update.json", {.status = 503});
  AmendPackage({{"reviewing_version", 5}});
  ASSERT_TRUE(Update(kQuick));
  EXPECT_FALSE(U::s_IsReviewing);
  // reviewing_version by itself wasn't enough. Once vision holds the same 5, the package counts as
  // under review.
  AmendPackage({{"vision", "5"}});
  Begin();
  // The run is followed only until the review has been decided, not to its end.
  ASSERT_TRUE(RunUntil([] { return U::isSetReview; }, kQuick));
  EXPECT_TRUE(U::s_IsReviewing);
}

TEST_F(UpdateFile, WaitingForServersGoesOnUntilThereIsOneAndStartsTheConnectionTest) {
  // A well-formed answer with an empty list counts as not ready, so the routine has to ask again.
  AnswerWith("/servers", {.body = R"({"server_list": []})"});
  U& updater = Idle();
  const scenix::RoutineHandle waiting =
      updater.StartRoutine(updater.WaitUpdateServerInfo(game.Url("/servers")));
  ASSERT_TRUE(RunUntil([&] { return CountRequests("/servers") >= 2; }, kQuick));
  // Replaces the method on the Lua side to catch its arguments, so no real connection test is
  // sent. The first parameter is the object itself.
  Run("hotfix(CS.Druv.Script.ConnectTest, 'SendRequest', function(_, a, b) tested = a .. b end)");
  AnswerWith("/servers", {.body = R"({
      "server_list": [{"server_id": 1, "server_name": "One", "is_new": false, "region_id": 1,
                       "tcp_ip_port": [], "udp_ip_port": []}],
      "connect_test": [{"ip": ["a"]}, {"ip": ["b", "c"], "domain": []}, {"ip": [], "domain": ["d"]}]})"});
  ASSERT_TRUE(RunUntil([&] { return !waiting.IsRunning(); }, kQuick));
  // b comes from the second entry and d from the third. The first entry has no domain member and
  // supplies nothing.
  EXPECT_EQ(Run("return tested"), "bd");
}

TEST_F(UpdateFile, TheCountryIsLookedUpBesideTheRunAndTheScenesFontsAreKnown) {
  AnswerWith("/ip/api/ips/selfcountry", {.body = "NL"});
  Begin();
  // Set on the open scene, before frames have run, so that the lookup goes to the test server.
  global::GameConfig::Instance()->gameConfig->Set("COUNTRY_LOOKUP_URL", game.Url(""));
  // Keeps the update run from starting: the country has to be found without it.
  U::first = false;
  ASSERT_TRUE(RunUntil([] { return U::ISOReqStr == "NL"; }));
  const auto font = scenix::Font::GetDefault();
  EXPECT_EQ(U::GetSceneFont(font->GetName()), font);
  // An unknown name gives null, not the default font.
  EXPECT_FALSE(U::GetSceneFont("unknown"));
}

class HiddenUpdateFile : public UpdateFile {
 protected:
  // pack.json gives the two files other names on disk: update.json is kept as a1 and package.json
  // as b2. The umlaut in the motto checks that text beyond ASCII survives the reading.
  HiddenUpdateFile()
      : UpdateFile(
            {{"package.json", R"({"skip_download_update_json": "true", "motto": "vorwärts"})"},
             {"pack.json", R"({"scenes": ["launch", "update", "start1", "reStart"],
                        "storedNames": {"update.json": "a1", "package.json": "b2"}})"}}) {}
};

TEST_F(HiddenUpdateFile, IsReadAndSavedEncryptedAlsoAfterARestart) {
  ASSERT_TRUE(Play());
  // Reads the raw bytes under the stored name; a key of the update file must not appear there in
  // plain text.
  EXPECT_THAT(Read(Bundles() / "a1"), testing::Not(HasSubstr("files_url")));
  // The restart has to read back what the first start saved, and the event shows that it did so
  // without asking the server.
  Run("restart()");
  ASSERT_TRUE(RunUntil([] { return Run("return starts").ToInt() == 2; }));
  EXPECT_EQ(events["update_config_finish"]["url"], "skip download update json");
  EXPECT_EQ(Value(U::ApkUpdateConfig)["motto"], "vorwärts");
}

TEST(UpdateAddress, NamesItsVersion) {
  scenix::LogRecorder quiet;
  // The version is the number in the folder right before files.txt; a folder that is no number, a
  // missing one and an empty address all give -1. So does a host whose own name begins with files,
  // although 12 stands in the right place.
  const std::pair<const char*, int32_t> cases[] = {{"http://a/resource/12/files.txt", 12},
                                                   {"http://a/resource/x/files.txt", -1},
                                                   {"http://a/resource/files.txt", -1},
                                                   {"http://files.a/resource/12/files.txt", -1},
                                                   {"", -1}};
  for (const auto& [url, version] : cases) {
    EXPECT_EQ(global::AssetsUpdator::GetFileVer(url), version) << url;
  }
}

}  // namespace
}  // namespace Launch
