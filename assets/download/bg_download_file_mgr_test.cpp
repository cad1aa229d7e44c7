/*
 * Checks the choice of cache paths, the checksum passes and the exclusive hold on files, using
 * real files in a temporary folder. A test enters bundles in the remote list of its TestCatalog,
 * puts files where PathOf says, runs a pass and reads the outcome from the recorded log, the
 * caching list and the disk. Results of a pass are told through the frame loop, so a test has to
 * step frames to see them. Cache state and catalog are process-wide, which is why the fixture
 * takes them down again.
 */
#include "assets/download/bg_download_file_mgr.h"

#include <chrono>
#include <cstdint>
#include <filesystem>
#include <fstream>
#include <stop_token>
#include <string>
#include <thread>
#include <vector>

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "assets/download/checksum_pass.h"
#include "assets/download/fs_mgr.h"
#include "assets/download/test_catalog.h"
#include "core/runtime/worker_tasks.h"
#include "engine/base/log_recorder.h"
#include "engine/base/test_folder.h"
#include "engine/device/device.h"
#include "engine/frame/frame_loop.h"

namespace Druv::Base {
namespace {

using testing::Contains;
using testing::HasSubstr;

class DownloadCache : public testing::Test {
 protected:
  DownloadCache() { scenix::Device::SetFolders(folder_ / "data", folder_ / "package"); }
  // The stop has to come before the wait: after its check, the thread of CheckSum goes on saving
  // until it is stopped. The catalog goes last, when the passes that ask for it are over.
  ~DownloadCache() override {
    BgDownloadFileMgr::DisposeBgDownloadFile();
    WorkerTasks::Wait();
    StaticVariableCleanupManager::CleanupAll();
    scenix::FrameLoop::Reset();
    BundleCatalog::Install(nullptr);
  }

  // Asking also fixes the path once the hash is known, so a test must enter the bundle in the
  // remote list before it writes a file there.
  static std::string PathOf(const std::string& name) {
    return BgDownloadFileMgr::GetNewCachingDataPath(name);
  }
  static bool Exists(const std::string& name) { return std::filesystem::exists(PathOf(name)); }
  // Runs frames until the pass has told its result.
  std::string WaitForResult() {
    for (;;) {
      scenix::FrameLoop::Step(0.01);
      for (const std::string& line : log_.Take()) {
        if (line.starts_with("Log: ThreadCheckSum")) return line;
      }
      std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
  }

  scenix::TestFolder folder_;
  scenix::LogRecorder log_;
  scenix::SharedRef<TestCatalog> catalog_ = TestCatalog::Make("");
};

TEST_F(DownloadCache, PathsFollowTheFirstListThatKnowsTheHash) {
  const std::string root = folder_.Path().string() + "/data/NewCaching/";
  const std::string zeros(32, '0');
  // No list knows the bundle yet, so this makeshift path isn't remembered and the next one can
  // differ.
  EXPECT_EQ(PathOf("ui/a"), root + "ui/a/" + zeros + "/__data");
  catalog_->remote->Set("ui/a", {std::string(32, 'A'), 1, 1});
  const std::string known = root + "ui/a/" + std::string(32, 'a') + "/__data";
  EXPECT_EQ(PathOf("ui/a"), known);
  // The changed hash has no effect, since the path was settled by the call before.
  catalog_->remote->Set("ui/a", {std::string(32, 'b'), 1, 1});
  EXPECT_EQ(PathOf("ui/a"), known);
  // The caching list is a different one and has no entry, hence the all-zero folder.
  EXPECT_EQ(BgDownloadFileMgr::GetCurNewCachingDataPath("ui/a"),
            root + "ui/a/" + zeros + "/__data");
  EXPECT_EQ(PathOf("../a"), "");
  EXPECT_EQ(BgDownloadFileMgr::GetHashFolder("../../../../../../../../../../x"), zeros);
}

// Of the six names, good makes deal:1 and held makes breakCount:1; short, damaged and absent
// together make Del:3, and known isn't counted.
TEST_F(DownloadCache, ThePassEntersGoodFilesAndDropsBadOnes) {
  for (const char* name : {"good", "short", "damaged", "held", "absent", "known"}) {
    catalog_->remote->SetContent(name, "content");
  }
  catalog_->caching->Set(
      "known",
      catalog_->remote->Get("known"));  // never looked at, so its missing file isn't noticed
  scenix::WriteFileAtomic(PathOf("good"), std::string_view("content"));
  scenix::WriteFileAtomic(PathOf("short"), std::string_view("conten"));
  // As long as the right content, so its size doesn't give it away and the checksum has to.
  scenix::WriteFileAtomic(PathOf("damaged"), std::string_view("cantent"));
  scenix::WriteFileAtomic(PathOf("held"), std::string_view("conten"));
  // Held until the result is in. Its content is as short as that of "short", so it survives just
  // because someone holds it.
  const auto stream = FSMgr::Instance()->Get(PathOf("held"));
  BgDownloadFileMgr::CheckSum();
  EXPECT_THAT(
      WaitForResult(),
      testing::MatchesRegex("Log: ThreadCheckSum Del:3 deal:1 duration:[0-9]+ breakCount:1"));
  FSMgr::Instance()->Return(PathOf("held"), stream);
  EXPECT_TRUE(catalog_->IsLocalFile("good"));
  EXPECT_TRUE(Exists("good") && Exists("held"));
  EXPECT_FALSE(Exists("short") || Exists("damaged"));
  EXPECT_GE(catalog_->saves, 1);
}

// With 301 files the save after 300 falls just before the last one. The path lookup for the last
// name is the moment to look: the file on disk must then list 300 bundles, and 301 after the run.
TEST_F(DownloadCache, TheListIsSavedWhileALongPassRuns) {
  for (int i = 0; i < BgDownloadFileMgr::CHECK_SUM_NUM + 1; ++i) {
    const std::string name = std::to_string(i);
    catalog_->remote->SetContent(name, name);
    std::filesystem::create_directories(std::filesystem::path(PathOf(name)).parent_path());
    std::ofstream(PathOf(name)) << name;
  }
  // Loads the list from disk into a fresh object, as the one in memory would show entries that
  // were never saved.
  const auto countSaved = [] {
    TestBundleList saved;
    saved.Load(TestCatalog::GetListFile());
    return saved.GetListKeys().size();
  };
  const std::vector<std::string> names = catalog_->remote->GetListKeys();
  size_t savedBeforeTheLast = 0;
  // Run directly on the test's thread, so no background saving blurs the count.
  ChecksumPass pass;
  pass.saveWhileRunning = true;
  pass.pathOf = [&](const std::string& name) {
    if (name == names.back()) savedBeforeTheLast = countSaved();
    return PathOf(name);
  };
  EXPECT_TRUE(pass.Run(names));
  EXPECT_EQ(savedBeforeTheLast, 300u);
  EXPECT_EQ(countSaved(), 301u);
}

TEST_F(DownloadCache, APassOfAStartThatIsOverSaysNothingInTheNext) {
  std::stop_source start;
  ChecksumPass pass;
  pass.stop = start.get_token();
  EXPECT_TRUE(pass.Run({}));
  // The run is over but its report still waits for a frame; a stop in between must silence it.
  start.request_stop();
  scenix::FrameLoop::Step(0.01);
  EXPECT_THAT(log_.Take(), testing::Not(Contains(HasSubstr("ThreadCheckSum"))));
}

TEST_F(DownloadCache, ThePreCheckTellsWhenItIsOver) {
  // Names nothing, so no pass runs and the flag stays false.
  BgDownloadFileMgr::PreABCheckSum("|");
  WorkerTasks::Wait();
  EXPECT_FALSE(BgDownloadFileMgr::GetPreABChecked());
  catalog_->remote->SetContent("a", "content");
  catalog_->remote->SetContent("b", "content");
  scenix::WriteFileAtomic(PathOf("a"), std::string_view("content"));
  scenix::WriteFileAtomic(PathOf("b"), std::string_view("content"));
  // The empty part is skipped. "absent" isn't in the remote list here and raises neither count,
  // while b is on disk and intact but not named, so it must stay unlisted.
  BgDownloadFileMgr::PreABCheckSum("a||absent");
  EXPECT_THAT(WaitForResult(), HasSubstr("ThreadCheckSum.PreABCheck Del:0 deal:1"));
  WorkerTasks::Wait();  // it reports just before its end
  EXPECT_TRUE(BgDownloadFileMgr::GetPreABChecked());
  EXPECT_TRUE(catalog_->IsLocalFile("a"));
  EXPECT_FALSE(catalog_->IsLocalFile("b"));
  // The new state starts with the flag unset; the empty text below then sets it without a thread.
  BgDownloadFileMgr::DisposeBgDownloadFile();
  EXPECT_FALSE(BgDownloadFileMgr::GetPreABChecked());
  BgDownloadFileMgr::PreABCheckSum("");
  EXPECT_TRUE(BgDownloadFileMgr::GetPreABChecked());
}

TEST_F(DownloadCache, AFileHasOneHolder) {
  FSMgr& files = *FSMgr::Instance();
  const std::string path = PathOf("ui/a");
  const auto stream = files.Get(path);
  ASSERT_TRUE(stream);
  EXPECT_EQ(files.Get(path), nullptr);
  EXPECT_THAT(log_.Take(), Contains(HasSubstr("FilsStream Get mReference >= 1：" + path)));
  EXPECT_FALSE(files.IsFree(path));
  const auto always = [] { return true; };
  // The condition would allow it, but the file is held. Further down it is free and the condition
  // refuses.
  EXPECT_FALSE(files.DeleteIfFree(path, always));
  files.Return(path, stream);
  EXPECT_TRUE(files.IsFree(path));
  EXPECT_FALSE(files.DeleteIfFree(path, [] { return false; }));

  // The first holder has no part any more in what the next one does.
  const auto next = files.Get(path);
  const uint8_t late = 1;
  EXPECT_THROW(stream->Write(0, &late, 1), scenix::Error);
  // Giving back a stream that is no longer the holder is logged and must leave the present
  // holder's hold untouched.
  files.Return(path, stream);
  EXPECT_THAT(log_.Take(), Contains(HasSubstr("Return false:" + path)));
  EXPECT_TRUE(next->CanWrite());
  files.ReturnAndDelete(path, next);
  EXPECT_FALSE(std::filesystem::exists(path));
  EXPECT_TRUE(files.IsFree(path));

  // Get answers an empty path or one outside the data folder with null, whereas DeleteIfFree
  // throws.
  EXPECT_EQ(files.Get(""), nullptr);
  EXPECT_EQ(files.Get("/etc/passwd"), nullptr);
  EXPECT_THROW(files.DeleteIfFree(folder_ / "data/../x", always), scenix::Error);
}

// Whoever asks for a path fixes the cache's folder, which ends with that test.
class CacheOfEachTest : public testing::EmptyTestEventListener {
  void OnTestEnd(const testing::TestInfo&) override { BgDownloadFileMgr::DisposeBgDownloadFile(); }
};
// The comma expression makes the registration part of a static initializer, so it happens before
// main and covers the other tests of the same program. The listener list takes ownership of the
// object.
const bool kEachTestHasACache =
    (testing::UnitTest::GetInstance()->listeners().Append(new CacheOfEachTest), true);

}  // namespace
}  // namespace Druv::Base
