// Patches and application packages.
#include <thread>

#include "core/crypto/algorithm_utils.h"
#include "engine/base/file.h"
#include "engine/device/device.h"
#include "engine/device/scripted_java.h"
#include "engine/frame/time.h"
#include "engine/ui/text/text.h"
#include "engine/ui/widgets/button.h"
#include "launch/updater/test_updater.h"

namespace Launch {
namespace {

using scenix::ScriptedJava;
using scenix::ValueList;
using scenix::ValueMap;
using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;
namespace fs = std::filesystem;

class Patches : public UpdaterTest {
 protected:
  void Serve(int version, const std::map<std::string, std::string>& files) const {
    ValueMap list;
    for (const auto& [name, content] : files) list.Set(name, ValueList{scenix::ToText(version)});
    const ValueMap patch{{"list", list}, {"patch_list", ValueList{game.Url("/$version/all.zip")}}};
    const fs::path folder = game.ServerFiles() / std::to_string(version);
    scenix::WriteFileAtomic(folder / "patch.json", scenix::WriteJson(patch));
    scenix::WriteFileAtomic(folder / "all.zip", Zip(files));
  }
  bool Apply(int newest) {
    return Finish(Idle().HandlePatchsFromServer(game.Url("/$version/patch.json"), 1, newest));
  }
};

TEST_F(Patches, AreUnpackedFromTheOldestThatIsNeededAndThenTheApplicationRestarts) {
  Serve(2, {{"art/a", "2"}, {"art/deep/b", "2"}});
  Serve(3, {{"art/a", "3"}});
  Serve(5, {{"art/a", "5"}});
  ASSERT_TRUE(Apply(5));
  EXPECT_THAT(errors, ElementsAre(U::ErrCode::ERequestPatchList));  // of version 4
  EXPECT_EQ(CountRequests("/3/all.zip"), 0u);
  EXPECT_EQ(Read(Bundles() / "art/a") + Read(Bundles() / "art/deep/b"), "52");
  EXPECT_THAT(Read(Bundles() / "files.txt"), HasSubstr(R"("art/a":["5"])"));
  EXPECT_THAT(ScriptedJava::Get().TakeCalls(), Contains(HasSubstr("reboot()")));
  EXPECT_EQ(events.Count("asset_updator_end"), 1u);
}

TEST_F(Patches, OneThatDoesNotComeOrDoesNotUnpackEndsTheRunUnrecorded) {
  Serve(2, {{"art/a", "2"}});
  for (const auto& [answer, tries] :
       {std::pair(Answer{.status = 503}, 4u), std::pair(Answer{.status = 304}, 4u),
        std::pair(Answer{.body = "no archive"}, 1u)}) {
    AnswerWith("all.zip", answer);
    ASSERT_TRUE(Apply(2));
    EXPECT_EQ(CountRequests("all.zip"), tries);
    EXPECT_THAT(errors, ElementsAre(U::ErrCode::EDownloadPatch));
    EXPECT_FALSE(fs::exists(Bundles() / "files.txt"));
  }
  EXPECT_EQ(events.Count("asset_updator_end"), 0u);
}

class Package : public UpdaterTest {
 protected:
  Package() {
    U::_6M = 4;
    scenix::WriteFileAtomic(game.ServerFiles() / "1/game_1.0.10.apk", "aaaabbbbcccccc");
    AmendServer({{"downdload_url", game.Url("/$CHANNEL_ID/game_1.0.10.apk")}});
  }
  ~Package() override { U::_6M = 6 << 20; }

  static std::string Md5(std::string_view text) {
    return Druv::Common::AlgorithmUtils::HashUtf8MD5(text);
  }
  static std::string GetShownText() {
    const auto info = scenix::SceneObject::Find("StartupCanvas/Info");
    return info ? info->GetComponent<scenix::UIText>()->GetText() : "";
  }
  bool RunUntilPending() {
    Begin();
    return RunUntil([] { return Updater() && Updater()->shouldInstallApk; }, 0.01);
  }
};

TEST_F(Package, ANewerOneEndsTheRunWithAPromptThatInstallsIt) {
  scenix::WriteFileAtomic(Bundles() / "game_1.0.1.apk", "old");
  scenix::WriteFileAtomic(Bundles() / "dlls/old", "old");
  ASSERT_TRUE(RunUntilPending());
  EXPECT_EQ(Read(Bundles() / "game_1.0.10.apk"), "aaaabbbbcccccc");
  EXPECT_FALSE(fs::exists(Bundles() / "game_1.0.1.apk") || fs::exists(Bundles() / "dlls"));
  RunFor(1);
  scenix::SceneObject::Find("ConfirmRoot/Install")
      ->GetComponent<scenix::UIButton>()
      ->onClick->Invoke();
  EXPECT_THAT(ScriptedJava::Get().TakeCalls(),
              Contains(HasSubstr("installApk(String " + (Bundles() / "game_1.0.10.apk").string())));
  EXPECT_EQ(events.Count("asset_updator_end"), 0u);
}

TEST_F(Package, OnlyPartsThatAreMissingOrWrongAreFetched) {
  AmendServer({{"md5", ValueMap{{"ac", Md5("cccccc")}, {"aa", Md5("aaaa")}, {"ab", Md5("bbbb")}}}});
  scenix::WriteFileAtomic(Bundles() / "game_1.0.10.apkab", "bbbb");
  scenix::WriteFileAtomic(Bundles() / "game_1.0.10.apkaa", "aa");
  scenix::WriteFileAtomic(Bundles() / "game_1.0.9.apkac", "of another version");
  std::vector<std::string> ranges;
  Misbehave([&](const Request& request) -> std::optional<Answer> {
    if (!request.target.ends_with(".apk")) return std::nullopt;
    ranges.push_back(*scenix::FindHeader(request.headers, "Range"));
    return ranges.size() == 1 ? std::optional(Answer{.status = 206, .body = "xxxx"}) : std::nullopt;
  });
  ASSERT_TRUE(RunUntilPending());
  Misbehave(nullptr);
  EXPECT_THAT(ranges, ElementsAre("bytes=0-3", "bytes=0-3", "bytes=8-"));
  EXPECT_EQ(Read(Bundles() / "game_1.0.10.apk"), "aaaabbbbcccccc");
  EXPECT_FALSE(fs::exists(Bundles() / "game_1.0.10.apkab"));
}

TEST_F(Package, OneThatCantBeHadIsShownAsAnErrorAndTheInstalledVersionPlays) {
  const fs::path package = Bundles() / "game_1.0.10.apk";
  const scenix::Value parts = ValueMap{{"aa", Md5("aaaabbbbcccccc")}};
  for (const scenix::Value& md5 : {scenix::Value(), parts}) {
    AmendServer({{"md5", md5}});
    for (const bool isServed : {false, true}) {
      SCOPED_TRACE(scenix::Format("md5 {0}, served {1}", md5, isServed));
      if (isServed) fs::create_directories(package / "in the way");
      Misbehave([=](const Request& request) {
        const bool isMissing = !isServed && request.target.ends_with(".apk");
        return isMissing ? std::optional(Answer{.status = 404, .body = "gone"}) : std::nullopt;
      });
      Begin();
      ASSERT_TRUE(RunUntil([&] { return CountRequests(".apk") > 0; }));
      if (!isServed) {
        ASSERT_TRUE(RunUntil([&] { return CountRequests(".apk") > 1; }, kQuick));
        EXPECT_THAT(GetShownText(), Not(HasSubstr("100%"))) << "that of the error's page";
      }
      ASSERT_TRUE(RunUntil([&] { return !errors.empty(); }, isServed ? kSlow : kQuick));
      RunFor(1);
      EXPECT_THAT(GetShownText(), HasSubstr("EDownloadPatch")) << "too short to read";
      ASSERT_TRUE(RunUntilScene("start1"));
      EXPECT_EQ(CountRequests(".apk"), isServed ? 1u : 21u);
      EXPECT_THAT(errors, ElementsAre(U::ErrCode::EDownloadPatch));
      fs::remove_all(package);
    }
  }
  EXPECT_FALSE(fs::exists(package.string() + ".joining"));
}

TEST_F(Package, OneOfWhichNothingComesForAMinuteIsGivenUp) {
  const scenix::Value parts = ValueMap{{"aa", Md5("aaaabbbbcccccc")}};
  for (const scenix::Value& md5 : {scenix::Value(), parts}) {
    AmendServer({{"md5", md5}});
    for (const size_t received : {0, 3}) {
      SCOPED_TRACE(scenix::Format("md5 {0}, received {1}", md5, received));
      AnswerWith(".apk", {.body = "aaaabbbbcccccc", .holdAfter = received});
      Begin();
      ASSERT_TRUE(RunUntil([&] { return CountRequests(".apk") > 0; }));
      ASSERT_TRUE(RunUntil([&] { return !errors.empty(); }, 0.1));
      EXPECT_EQ(CountRequests(".apk"), received == 0 ? 1u : 2u);
      EXPECT_THAT(errors, ElementsAre(U::ErrCode::EDownloadPatch));
      ASSERT_TRUE(RunUntilScene("start1", 0.01));
    }
  }
}

TEST_F(Package, AMinuteIsNoLongerOnASlowPhone) {
  AnswerWith(".apk", {.body = "a", .holdAfter = 0});
  Begin();
  ASSERT_TRUE(RunUntil([&] { return CountRequests(".apk") > 0; }));
  const double begin = scenix::Time::SinceStartup();
  ASSERT_TRUE(RunUntil([&] { return !errors.empty(); }, 0.3));
  EXPECT_LE(scenix::Time::SinceStartup() - begin, 60);
}

TEST_F(Package, TheSilenceOfItsTriesCountsTogether) {
  std::atomic<bool> isRefused = false;
  Misbehave([&](const Request& request) -> std::optional<Answer> {
    if (!request.target.ends_with(".apk")) return std::nullopt;
    if (isRefused) return Answer{.body = "a", .holdAfter = 0};
    while (!isRefused) std::this_thread::sleep_for(std::chrono::milliseconds(1));
    return Answer{.status = 504};
  });
  Begin();
  ASSERT_TRUE(RunUntil([&] { return CountRequests(".apk") > 0; }));
  RunFor(52);
  isRefused = true;
  ASSERT_TRUE(RunUntil([&] { return CountRequests(".apk") > 1; }, 0.002));
  ASSERT_TRUE(RunUntil([&] { return !errors.empty(); }, kQuick));
  EXPECT_EQ(CountRequests(".apk"), 2u);
}

TEST_F(Package, OneThatGetsFurtherEachTimeIsTakenHoweverOftenItIsCutOff) {
  const std::string content(U::MaxTry + 5, 'a');
  const scenix::Value parts = ValueMap{{"aa", Md5(content)}};
  for (const scenix::Value& md5 : {scenix::Value(), parts}) {
    SCOPED_TRACE(scenix::Format("md5 {0}", md5));
    AmendServer({{"md5", md5}});
    std::atomic<size_t> tries = 0;
    Misbehave([&](const Request& request) {
      const bool isPackage = request.target.ends_with(".apk");
      return isPackage ? std::optional(Answer{.body = content, .cutAfter = ++tries}) : std::nullopt;
    });
    Begin();
    ASSERT_TRUE(RunUntil([&] { return tries > 0; }));
    EXPECT_TRUE(RunUntil([&] { return Updater()->shouldInstallApk || !errors.empty(); }, kQuick));
    EXPECT_THAT(errors, IsEmpty());
    EXPECT_EQ(Read(Bundles() / "game_1.0.10.apk"), content);
    Misbehave(nullptr);
  }
}

TEST_F(Package, ASlowOneIsTakenHoweverLongItTakes) {
  AnswerWith(".apk", {.body = "aaaabbbbcccccc", .pause = std::chrono::milliseconds(100)});
  Begin();
  ASSERT_TRUE(RunUntil([&] { return CountRequests(".apk") > 0; }));
  ASSERT_TRUE(RunUntil([] { return Updater()->shouldInstallApk; }, kQuick));
  EXPECT_EQ(CountRequests(".apk"), 1u);
}

TEST_F(Package, AConnectionThatDiedWhileThePhoneSleptIsFollowedByANewOne) {
  Begin();
  for (const size_t received : {0, 3, 2}) {
    AnswerWith(".apk", {.body = "aaaabbbbcccccc", .holdAfter = received});
    const size_t before = CountRequests(".apk");
    ASSERT_TRUE(
        RunUntil([&] { return CountRequests(".apk") > before; }, before == 0 ? kSlow : 0.01));
    scenix::Time::Advance(3600);
    RunFor(50);
  }
  Misbehave(nullptr);
  ASSERT_TRUE(RunUntil([] { return Updater()->shouldInstallApk; }, 0.01));
  EXPECT_EQ(Read(Bundles() / "game_1.0.10.apk"), "aaaabbbbcccccc");
}

TEST_F(Package, WhatIsNoNewerPackageIsPassedOver) {
  const ValueMap cases[] = {
      {{"downdload_url", game.Url("/game_1.0.0.apk")}},
      {{"downdload_url", game.Url("/9.0/game.apk")}},
      {{"downdload_url", game.Url("/game_9.0.zip")}},
      {{"downdload_url", game.Url("/game_9.0.apk")}, {"md5", ValueMap{{"/../a", ""}}}}};
  for (const ValueMap& members : cases) {
    AmendServer(members);
    EXPECT_TRUE(Update()) << scenix::WriteJson(members);
    EXPECT_THAT(errors, IsEmpty());
  }
}

TEST_F(Package, AnInstalledVersionWithLettersCountsByItsDigits) {
  scenix::DeviceProfile phone;
  phone.applicationVersion = "1.0.10-beta";
  scenix::Device::SetProfile(phone);
  EXPECT_TRUE(Update());
}

TEST_F(Package, ScriptsFetchOneThemselves) {
  Idle();
  Run("url, path, md5 = '" + game.Url("/1/game_1.0.10.apk") + "', '" +
      (Bundles() / "own.apk").string() + "', '" + Md5("bbbb") + R"(' notes = {}
      local host = CS.scenix.SceneObject.Find("AssetsUpdator"):GetComponent(CS.AssetsUpdator)
      local function Note(name) return function(code, part) notes[name] = code .. "/" .. part end end
      CS.AssetsUpdator.DownloadApk_Async(host, url, nil, Note "whole", path)
      CS.AssetsUpdator.DownloadApk_Async(host, url .. "x", nil, Note "lost", path .. "x")
      CS.AssetsUpdator.DownloadApk_Md5_Async(host, url, nil, Note "part", path, "ab", md5, 1, false))");
  ASSERT_TRUE(RunUntil(
      [] { return !Run("return notes.whole and notes.lost and notes.part").IsNone(); }, kQuick));
  EXPECT_EQ(Run("return notes.whole .. ' ' .. notes.lost .. ' ' .. notes.part"), "0/0 1/0 0/1");
}

TEST_F(Package, ScriptsAreNotAnsweredInsideTheCallHoweverQuickTheServerIs) {
  Idle();
  Run("url, path = '" + game.Url("/1/game_1.0.10.apk") + "', '" + (Bundles() / "own.apk").string() +
      R"('
      hotfix(CS.AssetsUpdator, "WWWFromServer", function(address)
        local request = CS.AssetsUpdator.UWRFromServerPure(address, 0)
        while not request:IsDone() do end
        return request
      end)
      local host = CS.scenix.SceneObject.Find("AssetsUpdator"):GetComponent(CS.AssetsUpdator)
      CS.AssetsUpdator.DownloadApk_Async(host, url, nil, function(code) result = code end, path)
      wasEarly = result ~= nil)");
  EXPECT_TRUE(RunUntil([] { return Run("return result").ToInt(-1) == 0; }, kQuick));
  EXPECT_EQ(Run("return wasEarly"), false);
}

}  // namespace
}  // namespace Launch
