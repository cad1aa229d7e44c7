/*
 * Checks how a resource list is written to disk: which place is noted for each bundle, which
 * version key is stored, and what stays on disk when a save fails or the lists go away during it.
 * The first case works through a started TestGame, the second calls the threaded save directly.
 * Both touch static state, so they undo their switches and handlers at the end.
 */
#include <filesystem>
#include <memory>
#include <string>
#include <string_view>

#include <gmock/gmock.h>

#include "assets/bundles/asset_bundle_manager.h"
#include "assets/bundles/event_recorder.h"
#include "assets/bundles/hash_lists.h"
#include "assets/bundles/test_game.h"
#include "assets/selection/old_res_version_manager.h"
#include "core/runtime/worker_tasks.h"
#include "engine/base/error.h"
#include "engine/base/file.h"
#include "engine/base/log_recorder.h"
#include "engine/base/test_folder.h"
#include "engine/device/preferences.h"
#include "engine/frame/frame_loop.h"

namespace Druv::Base {
namespace {

using Old = OldResVersionManager;
using testing::ElementsAre;

TEST(ListSaving, TheSavedListSaysWhereEachBundleLies) {
  TestGame game({{"bundles/shipped.txt", "a"}, {"bundles/late/remote.txt", "b"}},
                R"({"onlyOnServer": ["late/"]})");
  ASSERT_TRUE(game.Start());
  Old::SetIsSaveHashRemoteVirtual(true);
  Old::SetIsEnableSafetySaveHash(true);
  bool isSaved = false;
  const std::string path = (game.Data() / "lists/saved.txt").string();
  Old::BeginUseNewResList();
  Old::AddNewResList({{"new.txt", {"12", "h", "1", "77"}}});
  Old::CreateHashRemoteVirtualOfCurrentDownLoad(
      "split_server_res_download", true, "http://a/resource/12/files.txt", {}, true,
      [&] { isSaved = true; }, path);
  ASSERT_TRUE(TestGame::RunUntil([&] { return isSaved; }));

  const auto saved = hashCheck::Parse(*scenix::TryReadText(path), "", "");
  // The sixth field holds the place that GetFilePathType reads back.
  const auto placeOf = [&](const char* name) { return saved->GetListKeyContent(name)->at(5); };
  EXPECT_EQ(placeOf("shipped.txt"), "1");
  EXPECT_EQ(placeOf("late/remote.txt"), "4");
  // Four fields came in, so the fifth is filled with an empty text to let the place stand sixth.
  EXPECT_THAT(*saved->GetListKeyContent("new.txt"), ElementsAre("12", "h", "1", "77", "", "3"));
  // The list in use keeps its shorter entries: the places were not written into it.
  EXPECT_LT(Old::GetNowHashRemote()->GetListKeyContent("shipped.txt")->size(), 6u);
  EXPECT_EQ(scenix::Preferences::GetInt("MaxHashRemoteVirtualVersion"), 0);

  // Text that isn't a list throws, and the earlier file must remain whole with no .tmp file beside
  // it.
  EXPECT_THROW(Old::SaveHashJsonFileSafely(path, "no list"), scenix::Error);
  EXPECT_EQ(hashCheck::Parse(*scenix::TryReadText(path), "", "")->Count(), saved->Count());
  EXPECT_FALSE(std::filesystem::exists(path + ".tmp"));

  // The tag decides the key: the preload tag stores 12 as PreloadVirtualVersion and leaves the
  // maximum at 0, while the other tag stores 13 as the maximum.
  Old::SaveHashFileTxtBy(path, saved, 12, "newVersion_res_load__preload");
  EXPECT_EQ(scenix::Preferences::GetInt("MaxHashRemoteVirtualVersion"), 0);
  EXPECT_EQ(scenix::Preferences::GetInt("PreloadVirtualVersion"), 12);
  Old::SaveHashFileTxtBy(path, saved, 13, "split_server_res_download");
  EXPECT_EQ(scenix::Preferences::GetInt("MaxHashRemoteVirtualVersion"), 13);
  Old::EndUseNewResList();
  Old::SetIsSaveHashRemoteVirtual(false);
  Old::SetIsEnableSafetySaveHash(false);
}

TEST(ListSaving, AListThatIsEmptiedMeanwhileIsNotSaved) {
  const scenix::TestFolder folder;
  const scenix::LogRecorder log;
  const auto remote = std::make_shared<hashCheck>();
  for (int i = 0; i < 5000; ++i) remote->Update(std::to_string(i), hashCheck::Entry(5, "1"));
  HashLists::SetHashRemote(remote);
  const std::string path = (folder / "saved.txt").string();
  const Old::SaveCallback complete = [](const scenix::SharedRef<Old::SaveHashFileParam>&) {
    ADD_FAILURE() << "told after the manager's end";
  };
  Old::SaveHashFileTxtByThread(path, {}, false, 1, "", false, "", complete, nullptr);
  // The lists are dropped after the save was handed over and before Wait, so the worker may meet
  // either state.
  AssetBundleManager::OnDestroyAction();
  HashLists::ForgetLists();
  WorkerTasks::Wait();
  // Gives a queued completion its chance to run, which would trip the ADD_FAILURE above.
  scenix::FrameLoop::Step(0);
  const auto saved = scenix::TryReadText(path);
  // No file and a file with all 5000 entries are both accepted; a partial list isn't.
  EXPECT_TRUE(!saved || hashCheck::Parse(*saved, "", "")->Count() == 5000);
  AssetBundleManager::OnDestroyAction.Clear();
}

}  // namespace
}  // namespace Druv::Base
