/*
 * Kills a downloading client again and again and checks that the next one can build on what is
 * left. The parent keeps the folder and the web server; for each run it forks a client that loads
 * the saved list, fetches what is missing and writes a byte per frame into a pipe, by which the
 * parent picks the moment to kill. The last run is left alone and must end by itself. At the end
 * the server's log shows whether bundles that were already whole were sent again.
 */
#include <csignal>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <random>
#include <set>
#include <string>

#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include "assets/download/bg_download_mgr.h"
#include "assets/download/test_catalog.h"
#include "assets/download/test_nginx.h"
#include "engine/base/log.h"
#include "engine/base/test_folder.h"
#include "engine/device/device.h"
#include "engine/frame/frame_loop.h"

namespace Druv::Base {
namespace {

// A client that is killed at random moments. KILL_ROUNDS=200 makes it a long run.
class KilledClient : public testing::Test {
 protected:
  static constexpr int kBundles = 40;

  KilledClient() : server_(folder_ / "nginx") {
    for (int i = 0; i < kBundles; ++i) {
      // The text carries its own offset and bundle number, so a piece in the wrong place or from
      // another bundle makes a difference.
      std::string content;
      while (content.size() < 100'000) content += fmt::format("{} of {}; ", content.size(), i);
      std::ofstream(folder_ / "nginx/files" / NameOf(i)) << content;
      contents_.push_back(std::move(content));
    }
  }

  ~KilledClient() override {
    StaticVariableCleanupManager::CleanupAll();
    BundleCatalog::Install(nullptr);
  }

  static std::string NameOf(int i) { return "bundle" + std::to_string(i); }

  scenix::SharedRef<TestCatalog> StartCatalog(int run) {
    scenix::Device::SetFolders(folder_ / "data", folder_ / "package");
    const auto catalog = TestCatalog::Make(server_.GetHttpUrl());
    // The run number ends up in the server's log, where it tells the requests of one run from
    // those of another.
    catalog->query = "?" + std::to_string(run);
    for (int i = 0; i < kBundles; ++i) catalog->remote->SetContent(NameOf(i), contents_[i]);
    BgDownloadMgr::Instance()->Start();
    catalog->caching->Load(TestCatalog::GetListFile());
    return catalog;
  }

  bool IsWhole(int i) const {
    // A missing file gives no text at all, which counts as not whole.
    return scenix::TryReadText(BgDownloadFileMgr::GetNewCachingDataPath(NameOf(i))) == contents_[i];
  }

  // The whole life of one client, in a process of its own: it fetches what is missing and ends, or
  // goes on until it is killed. It tells each frame.
  [[noreturn]] void RunClient(int run, int frames, bool isKilled) {
    scenix::Log::SetTerminal(false);
    const auto catalog = StartCatalog(run);
    for (int i = 0; i < kBundles; ++i) {
      // What the saved list calls local must be whole before anything is fetched. _exit skips the
      // exit handlers and buffers copied from the parent; its code tells which check failed.
      if (catalog->IsLocalFile(NameOf(i)) && !IsWhole(i)) _exit(2);
    }
    BgDownloadFileMgr::CheckSum();
    int open = 0;
    BgDownloadMgr& manager = *BgDownloadMgr::Instance();
    manager.RegisterDownloadFinishHandler([&](const std::string&) { --open; });
    manager.RegisterDownloadErrorHandler(
        [](const std::string&, const std::string&, int, const std::string&) { _exit(3); });
    for (int i = 0; i < kBundles; ++i) {
      if (catalog->IsLocalFile(NameOf(i))) continue;
      // Counted before the request, so that a report can't come ahead of it.
      ++open;
      manager.Request(NameOf(i));
    }
    while (open > 0 || isKilled) {
      scenix::FrameLoop::Step(0.001);
      if (catalog->caching->IsDirty()) catalog->UpdateCachingFileTxt();
      if (write(frames, "", 1) != 1) _exit(4);
      usleep(100);
    }
    _exit(0);
  }

  scenix::TestFolder folder_;
  TestNginx server_;
  std::vector<std::string> contents_;
};

TEST_F(KilledClient, ServesOnlyWholeFilesAndFetchesNoneTwice) {
#ifdef __SANITIZE_THREAD__
  GTEST_SKIP() << "the thread sanitizer can't follow a fork";
#endif
  const char* wanted = std::getenv("KILL_ROUNDS");
  const int rounds = wanted == nullptr ? 10 : std::atoi(wanted);
  // The fixed seed picks the same frame counts each time the test runs.
  std::mt19937 random(7);
  std::set<std::string> finished;  // before a run: "/bundle3?7"
  // Ten rounds make eleven runs, 0 to 10, of which the last isn't killed.
  for (int run = 0; run <= rounds; ++run) {
    StartCatalog(run);
    std::set<std::string> whole;
    for (int i = 0; i < kBundles; ++i) {
      if (IsWhole(i)) whole.insert(fmt::format("/{}?{}", NameOf(i), run));
    }
    // With everything there the next client would have nothing to be interrupted in, so the cache
    // is emptied. These names aren't noted as finished, since this run has to fetch them again.
    if (whole.size() == kBundles) {
      std::filesystem::remove_all(folder_ / "data/NewCaching");
    } else {
      finished.merge(whole);
    }
    int frames[2];
    ASSERT_EQ(pipe(frames), 0);
    const pid_t client = fork();
    if (client == 0) RunClient(run, frames[1], run < rounds);
    // With the parent's writing end open, read would never report the end of a dead client and the
    // loop below would hang.
    close(frames[1]);
    char frame;
    // Waits for 0 to 59 frames before the kill; in the last run it reads on until the client
    // closes the pipe by ending.
    for (size_t left = run < rounds ? random() % 60 : SIZE_MAX; left > 0; --left) {
      if (read(frames[0], &frame, 1) != 1) break;
    }
    if (run < rounds) kill(client, SIGKILL);
    close(frames[0]);
    int status = 0;
    waitpid(client, &status, 0);
    // The raw status of a killed process is the signal's number, while an exit code lies 8 bits
    // higher: _exit(2) shows as 512.
    ASSERT_EQ(status, run < rounds ? SIGKILL : 0) << "run " << run;
  }

  // Stopped first, so that the log is complete when it is read.
  server_.Stop();
  std::ifstream log(folder_ / "nginx/sent.log");
  std::string path;
  for (int bytes = 0; log >> path >> bytes;) {
    if (finished.contains(path)) {
      EXPECT_LE(bytes, 1) << path;  // asked for its last byte at most
    }
  }
}

}  // namespace
}  // namespace Druv::Base
