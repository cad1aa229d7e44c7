// What scripts can reach and replace of the bundle manager and its downloads.

#include <optional>
#include <string>
#include <string_view>

#include <gmock/gmock.h>

#include "assets/bundles/asset_bundle_manager.h"
#include "assets/bundles/event_recorder.h"
#include "assets/bundles/test_game.h"
#include "core/runtime/worker_tasks.h"
#include "engine/base/file.h"
#include "engine/base/log_recorder.h"
#include "engine/frame/frame_loop.h"
#include "engine/lua/lua_env.h"

namespace Druv::Base {
namespace {

// Runs Lua code against a started game to check that scripts can replace steps of the bundle
// manager, call its functions and write to its collections. The game ships near.txt and keeps
// everything under late/ on the server, so loading far.txt needs a download. Each test starts a
// load through the global function load and then runs frames until got holds the text. Values that
// must last from one Run to the next are Lua globals, since a local ends with its chunk.
class BundleScripts : public testing::Test {
 protected:
  // load clears got first, so an earlier result can't satisfy a later wait. A load that fails sets
  // got to "none", which ends a wait for any value but not one for the right text.
  void SetUp() override {
    ASSERT_TRUE(game_.Start());
    Run(R"(Base = CS.Druv.Base
           Manager = Base.AssetBundleManager
           function load(name)
             got = nil
             Base.AssetLoader.LoadAssetAsync(name, "", function(asset) got = asset and asset.text or "none" end)
           end)");
  }
  void TearDown() override {
    game_.Stop();
    WorkerTasks::Wait();  // they may be inside of a replacement
  }

  void Run(const std::string& code) { lua_.Run(code, "test"); }
  // The double not turns whatever the condition gives into a boolean, so nil counts as not yet.
  bool Until(const std::string& condition) {
    return TestGame::RunUntil(
        [&] { return lua_.Run("return not not (" + condition + ")", "test")[0].ToBool(); });
  }

  TestGame game_{{{"bundles/near.txt", "shipped"}, {"bundles/late/far.txt", "served"}},
                 R"({"onlyOnServer": ["late/"]})"};
  // Declared after game_ and so destroyed before it. TearDown waits for the workers first, as they
  // may still be running Lua code.
  scenix::LuaEnv lua_;
};

// With all five steps replaced, a single frame must call each once and in this order. The load can
// only finish after the replacements are taken out again with nil.
TEST_F(BundleScripts, ReplaceTheStepsOfAFrame) {
  Run(R"(steps = {}
         for _, step in ipairs{"CheckBundleToLoad", "CheckBundleToCallBack", "CheckListToCallBack", "CheckRemoveBundle", "CheckFakeBundle"} do
           hotfix(Manager, step, function() steps[#steps + 1] = step end)
         end
         load("near.txt"))");
  scenix::FrameLoop::Step(0.1);
  Run(R"(assert(table.concat(steps, " ") == "CheckBundleToLoad CheckBundleToCallBack CheckListToCallBack CheckRemoveBundle CheckFakeBundle")
         for _, step in ipairs(steps) do hotfix(Manager, step, nil) end)");
  EXPECT_TRUE(Until("got == 'shipped'"));
}

// Replaces a function field and passes each call on to the original. The shipped file comes from
// the streaming list, the served one from the caching list once its download is done.
TEST_F(BundleScripts, StandInForTheLoadFunctions) {
  Run(R"(plain, loaded = Manager.loadFuncLocal, {}
         Manager.loadFuncLocal = function(list, name, record, ...)
           assert(record.m_cachedAssetBundle.name == name and record.retryTime == 1)
           loaded[#loaded + 1] = list.name .. " " .. name
           plain(list, name, record, ...)
         end
         load("near.txt"))");
  EXPECT_TRUE(Until("got == 'shipped'"));
  Run("load('late/far.txt')");
  EXPECT_TRUE(Until("got == 'served'"));
  // Puts the original back before the assert, so a failure doesn't leave the replacement in.
  Run(R"(Manager.loadFuncLocal = plain
         assert(table.concat(loaded, ", ") == "hashStreamingAssets near.txt, hashCaching late/far.txt"))");
}

// The replacement is removed right after load returns, so LoadBackground has to be called within
// load itself. Its answer of 0 stands for no download; the later direct call starts the real one
// and must return the id kept in the record.
TEST_F(BundleScripts, GetAllThatADownloadIsAskedWith) {
  Run(R"(hotfix(Manager, "LoadBackground", function(record, url, cachedBundle, crc, forceRemote)
           asked = {record.name, url, cachedBundle.hash, crc, forceRemote}
           return 0
         end)
         load("late/far.txt")
         hotfix(Manager, "LoadBackground", nil)
         local name, list = "late/far.txt", Manager.hashRemote
         assert(asked[1] == name and asked[2] == Manager.GetResUrl(name) and asked[3] == list[name])
         assert(asked[4] == list:GetScenixCrc(name) and asked[5] == false)
         local record = Manager.GetLoadState(name)
         assert(Manager.LoadBackground(record, "", record.m_cachedAssetBundle, 0, false) == record.m_bgId))");
  EXPECT_TRUE(Until("got == 'served'"));
}

// Here the finish handler gets the save path, not the bundle name. Comparing bytes with the
// server's file shows that the right content was stored.
TEST_F(BundleScripts, DownloadByAListOfTheirOwn) {
  Run(R"(local name = "late/far.txt"
         local downloader = Base.BgDownloadMgr.Instance
         path = Manager.HttpDownloadingPath .. "own"
         downloader:RegisterDownloadFinishHandler(function(saved) finished = saved end)
         downloader:RequestWithSavePath(path, name, Manager.GetResUrl(name), Manager.hashRemote, false))");
  EXPECT_TRUE(Until("finished == path"));
  EXPECT_EQ(scenix::ReadFile(game_.Data() / "NewCaching/own"),
            scenix::ReadFile(game_.ServerFiles() / "resource/1/late/far.txt"));
}

// Names under .invalid are reserved and never resolve, so the listed host can't answer. The file
// arrives because the address comes from GetResUrl instead.
TEST_F(BundleScripts, ChooseTheHostOfADownload) {
  Run(R"(Manager.resource_urls = {"https://nobody.invalid/$file_ver/"}
         hotfix(Manager, "GetResUrlOffset", Manager.GetResUrl)
         load("late/far.txt"))");
  EXPECT_TRUE(Until("got == 'served'"));
}

// The replacement stays in for the whole test, so the file can't come by this way. The code -4
// isn't the one that OnErrorEventHandler ignores, so a new try follows.
TEST_F(BundleScripts, CarryADownloadThemselves) {
  Run(R"(hotfix(Base.HttpThread, "Do", function(self, task)
           carried = task.Url
           task.Handler:OnError(task, -4, "not this way")
         end)
         load("late/far.txt"))");
  EXPECT_TRUE(Until("got == 'served'")) << "the next try is by web request";
  Run("assert(carried == Manager.GetResUrl('late/far.txt'))");
}

// Adding a folder that is already in the set makes AddNeedCopyStreamingassetSets return false. The
// ignore filter keeps an event out of the log but not from being sent, and the event carries the
// uniform property.
TEST_F(BundleScripts, WriteToTheManagersSetsAndMaps) {
  const EventRecorder events;
  scenix::LogRecorder log;
  Run(R"(Manager.loadAbSynSet:Add("near.txt")
         assert(Manager.IsInLoadAbSynSet("near.txt"))
         Manager.needCopyStreamingasset:Add(Manager.HttpDownloadingPath .. "x")
         assert(not Manager.AddNeedCopyStreamingassetSets("x"))
         Manager.userUniformProperties.guild = "north"
         Manager.eventLogIgnoreFilter:Add("quiet")
         Manager.TrackEvent("quiet", {})
         Manager.eventLogIgnoreFilter:Remove("quiet"))");
  EXPECT_EQ(events["quiet"]["guild"], scenix::Value("north"));
  EXPECT_THAT(log.Take(), testing::Not(testing::Contains(testing::HasSubstr("quiet"))));
}

// Loads by name at once, then everything in the bundle through a request. The second gives exactly
// one asset, as the bundle holds one file.
TEST_F(BundleScripts, TakeAnAssetOutOfARecordThemselves) {
  Run("load('near.txt')");
  ASSERT_TRUE(Until("got"));
  Run(R"(record, config = Manager.GetLoadState("near.txt"), CS.LoadConfig()
         assert(config:LoadImmediate(record.m_AssetBundle, record.AssetName).text == "shipped")
         config.loadType = CS.LoadConfig.ALL
         request = config:Load(record.m_AssetBundle, ""))");
  ASSERT_TRUE(Until("request.isDone"));
  Run("assert(#config:GetAsset(request) == 1)");
}

}  // namespace
}  // namespace Druv::Base
