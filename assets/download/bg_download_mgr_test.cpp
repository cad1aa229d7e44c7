/*
 * Runs the download manager against local HTTP servers and a temporary folder and compares what
 * listeners hear, which range was asked for and what is left on disk. The fixture turns the
 * finish, error and cancel events into strings; WaitForEvent steps the frame loop by hand until
 * one is there, since endings reach listeners only through it. Tests choose the server's behaviour
 * by replacing `answer_` before they send a request. The manager, its events and the catalog are
 * shared by the whole process, so the fixture's destructor has to put them back for the next test.
 */
#include "assets/download/bg_download_mgr.h"

#include <chrono>
#include <csignal>
#include <filesystem>
#include <fstream>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <thread>

#include <fmt/core.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sys/fsuid.h>
#include <sys/resource.h>

#include "assets/download/fs_mgr.h"
#include "assets/download/http_download.h"
#include "assets/download/test_catalog.h"
#include "assets/download/test_nginx.h"
#include "core/runtime/worker_tasks.h"
#include "engine/base/log_recorder.h"
#include "engine/base/test_folder.h"
#include "engine/base/text.h"
#include "engine/device/device.h"
#include "engine/frame/frame_loop.h"
#include "engine/lua/lua_env.h"
#include "engine/web/authorities.h"
#include "engine/web/test_server.h"

namespace Druv::Base {
namespace {

using scenix::TestServer;
using testing::ElementsAre;
using testing::HasSubstr;
using Answer = TestServer::Answer;

// The squares 0 1 4 9 16 and so on, cut at 250,000 bytes. Unlike a repeated pattern, this text
// shows when a piece lands at the wrong place. The loop ends before i reaches 30,000, so i * i
// fits into an int.
const std::string kContent = [] {
  std::string text;
  for (int i = 0; text.size() < 250'000; ++i) text += std::to_string(i * i) + " ";
  text.resize(250'000);
  return text;
}();

class BgDownloadMgrTest : public testing::Test {
 protected:
  BgDownloadMgrTest()
      : server_([this](const TestServer::Request& request) { return answer_(request); }) {
    // The folders have to be set before the manager starts, since the cache lies below them.
    scenix::Device::SetFolders(folder_ / "data", folder_ / "package");
    catalog_ = TestCatalog::Make(server_.Url("/"));
    catalog_->remote->SetContent("ui/menu", kContent);
    Manager().Start();
    Manager().RegisterDownloadFinishHandler(onFinish_);
    Manager().RegisterDownloadErrorHandler(onError_);
    Manager().RegisterDownloadCancleHandler(onCancel_);
  }
  // The handlers refer to this fixture while the events outlive it, so they must be taken off. If
  // the test has already cleaned up, Manager() makes a new manager here, which CleanupAll then
  // removes as well.
  ~BgDownloadMgrTest() override {
    Manager().UnRegisterDownloadFinishHandler(onFinish_);
    Manager().UnRegisterDownloadErrorHandler(onError_);
    Manager().UnRegisterDownloadCancleHandler(onCancel_);
    StaticVariableCleanupManager::CleanupAll();
    // A worker may still be inside a callback when the manager is gone and may post one more
    // ending. Waiting first and resetting the frame loop afterwards makes sure that this one is
    // dropped too.
    WorkerTasks::Wait();
    scenix::FrameLoop::Reset();
    BundleCatalog::Install(nullptr);
  }

  // Asks anew each time, because a clean-up replaces the manager during a test.
  static BgDownloadMgr& Manager() { return *BgDownloadMgr::Instance(); }

  // Runs frames until the next event: "finish ui/menu", "error -7 ui/menu ...", "cancel ui/menu".
  std::string WaitForEvent() {
    // There is no time limit: if an event fails to come, the test hangs here. An event raised
    // directly by a request is already in the list, and then no frame is run.
    while (events_.empty()) {
      scenix::FrameLoop::Step(0.01);
      std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    std::string event = events_.front();
    // Takes the oldest event only; later ones stay for the next call or for a check that nothing
    // more came.
    events_.erase(events_.begin());
    return event;
  }
  std::string Fetch(const std::string& name) {
    Manager().Request(name);
    return WaitForEvent();
  }

  std::string LastRange() const {
    const auto requests = server_.GetRequests();
    // The header is expected in the last request, even when nothing was stored: a new file is
    // asked for with "bytes=0-".
    return requests.empty() ? "" : *scenix::FindHeader(requests.back().headers, "Range");
  }

  scenix::TestFolder folder_;
  std::function<Answer(const TestServer::Request&)> answer_ = [](const auto&) {
    return Answer{.body = kContent, .ranges = true};
  };
  // Declared after `answer_`, so the server is destroyed before the function that its threads
  // call.
  TestServer server_;
  scenix::SharedRef<TestCatalog> catalog_;
  std::vector<std::string> events_;
  // Kept as members so that the destructor can unregister the very handlers that the constructor
  // registered.
  const BgDownloadMgr::NameHandler onFinish_ = [this](const std::string& name) {
    events_.push_back("finish " + name);
  };
  const BgDownloadMgr::NameHandler onCancel_ = [this](const std::string& name) {
    events_.push_back("cancel " + name);
  };
  const BgDownloadMgr::ErrorHandler onError_ = [this](const std::string& name, const std::string&,
                                                      int code, const std::string& text) {
    events_.push_back(fmt::format("error {} {} {}", code, name, text));
  };
};

// Keeps the first request waiting for the rest of its answer.
Answer HoldTheFirst(const TestServer::Request& request) {
  Answer answer = {.body = kContent, .ranges = true};
  // Later connections get the whole answer at once, so a second request can finish while the first
  // is still stuck after 1,000 bytes.
  if (request.connection == 1) answer.holdAfter = 1000;
  return answer;
}

std::string PathOf(const std::string& name) {
  return BgDownloadFileMgr::GetNewCachingDataPath(name);
}

TEST_F(BgDownloadMgrTest, FetchesWhatIsMissingWhateverTheServerDoes) {
  // `event` is just the beginning of the expected text. An empty `stored` means that there is no
  // file before, an empty `left` that there is none afterwards.
  struct Case {
    const char* name;
    std::optional<std::string> stored;
    Answer answer;
    const char* event;
    const char* range;
    std::optional<std::string> left;  // in the cache after the event
  };
  // 100,000 stored bytes are resumed from their last one, hence "bytes=99999-" in the cases that
  // begin with this half.
  const std::string half = kContent.substr(0, 100'000);
  const Answer good = {.body = kContent, .ranges = true};
  // Some numbers: "too long" has 250,004 bytes stored and asks from 250,003 on, behind the
  // server's 250,000, so it gets 416 and loses its file. "damaged" has one byte too many in front,
  // so it reaches the right length with the wrong CRC. "cut" gets 50,001 bytes from 99,999 on and
  // keeps 150,000. In "no ranges, too long" the whole file overwrites the old one, and the 4 bytes
  // behind its end are cut off.
  const Case cases[] = {
      {"new", {}, good, "finish ui/menu", "bytes=0-", kContent},
      {"resumed", half, good, "finish ui/menu", "bytes=99999-", kContent},
      {"complete", kContent, good, "finish ui/menu", "bytes=249999-", kContent},
      {"no ranges", half, {.body = kContent}, "finish ui/menu", "bytes=99999-", kContent},
      {"no ranges, too long",
       kContent + "more",
       {.body = kContent},
       "finish ui/menu",
       "bytes=250003-",
       kContent},
      {"too long",
       kContent + "more",
       good,
       "error -7 ui/menu HTTP返回了错误状态码:416",
       "bytes=250003-",
       {}},
      {"damaged", "x" + half, good, "error -11 ui/menu crc校验不通过", "bytes=100000-", {}},
      {"other file", {}, {.body = half}, "error -11 ui/menu crc校验不通过", "bytes=0-", {}},
      {"longer than the list says",
       half,
       {.body = kContent + "more", .ranges = true},
       "error -9 ui/menu",
       "bytes=99999-",
       half},
      {"cut",
       half,
       {.body = kContent, .ranges = true, .cutAfter = 50'001},
       "error -9 ui/menu",
       "bytes=99999-",
       kContent.substr(0, 150'000)},
      {"missing",
       half,
       {.status = 404},
       "error -7 ui/menu HTTP返回了错误状态码:404",
       "bytes=99999-",
       half},
      {"broken server", half, {.status = 500}, "error -7 ui/menu", "bytes=99999-", half},
      {"no length",
       half,
       {.body = kContent, .announced = -1},
       "error -3 ui/menu",
       "bytes=99999-",
       half},
      {"chunks",
       half,
       {.body = kContent, .chunked = true},
       "error -1 ui/menu",
       "bytes=99999-",
       half},
  };
  const std::string path = PathOf("ui/menu");
  for (const Case& c : cases) {
    SCOPED_TRACE(c.name);
    const scenix::LogRecorder log;
    std::filesystem::remove(path);
    if (c.stored) scenix::WriteFileAtomic(path, *c.stored);
    // An earlier case that finished has entered the bundle here; with that entry the next request
    // would be refused as already present.
    catalog_->caching = std::make_shared<TestBundleList>();
    answer_ = [&](const auto&) { return c.answer; };
    EXPECT_THAT(Fetch("ui/menu"), testing::StartsWith(c.event));
    EXPECT_EQ(LastRange(), c.range);
    EXPECT_TRUE(scenix::TryReadText(path) == c.left);
    // The catalog may count the bundle as present exactly when the right content is on disk.
    EXPECT_EQ(catalog_->IsLocalFile("ui/menu"), c.left == kContent);
    // Whatever the ending, the stream must have been given back, or the next request for this path
    // would be refused.
    EXPECT_TRUE(FSMgr::Instance()->IsFree(path));
  }
}

TEST_F(BgDownloadMgrTest, AFileCheckedAgainstAnOlderListIsNotThere) {
  // The list changes while the request is being answered, after the download has taken its CRC
  // from the old one. The file passes that check and finishes, but the catalog compares it with
  // the new list and doesn't count it as present.
  answer_ = [this](const auto&) {
    catalog_->remote->SetContent("ui/menu", "the next version");
    return Answer{.body = kContent};
  };
  EXPECT_EQ(Fetch("ui/menu"), "finish ui/menu");
  EXPECT_FALSE(catalog_->IsLocalFile("ui/menu"));
}

// Nobody checks the content of a plain address, so no wrong byte may get into its file.
TEST_F(BgDownloadMgrTest, UncheckedFilesAreRightToo) {
  struct Case {
    const char* name;
    Answer answer;
    bool isFinished;
  };
  // The stored text has 22 bytes, so byte 21 and what follows is asked for. The first two answers
  // bring a whole file instead, and nothing of the old text may remain. The last answer claims to
  // be a range but starts at 0, which must end in an error.
  const Case cases[] = {
      {"whole file for a range", {.body = "shorter"}, true},
      {"empty file for a range", {}, true},
      {"cut off", {.body = "a part only", .cutAfter = 5}, false},
      {"a part that nobody asked for",
       {.status = 206, .headers = {{"Content-Range", "bytes 0-3/9"}}, .body = "part"},
       false},
  };
  const std::string path = folder_ / "data/file";
  for (const Case& c : cases) {
    SCOPED_TRACE(c.name);
    const scenix::LogRecorder log;
    scenix::WriteFileAtomic(path, std::string_view("an old and longer file"));
    answer_ = [&](const auto&) { return c.answer; };
    Manager().RequestUrl(server_.Url("/file"), path)->Start();
    EXPECT_EQ(WaitForEvent().starts_with("finish "), c.isFinished);
    if (c.isFinished) {
      EXPECT_EQ(scenix::TryReadText(path), c.answer.body);
    }
  }
}

TEST_F(BgDownloadMgrTest, AnUncheckedFileThatHasChangedIsFetchedWhole) {
  TestNginx server(folder_ / "nginx");
  const std::filesystem::path original = folder_ / "nginx/files/news";
  const std::string path = folder_ / "data/news";
  auto time = std::filesystem::file_time_type::clock::now();
  for (const char* text : {"Monday: sunny", "Tuesday: rain, and a lot of it", "dry"}) {
    scenix::WriteFileAtomic(original, std::string_view(text));
    // Each edition is dated an hour before the one it replaces. Looking for a newer file would
    // miss the change; the time has to be compared for being the same.
    std::filesystem::last_write_time(original, time -= std::chrono::hours(1));
    // The first round has to bring the whole edition, the second just its last byte. The texts
    // have 13, 30 and 3 bytes, so the server's log shows 13, 1, 30, 1, 3 and 1 in some order.
    for (int round = 1; round <= 2; ++round) {
      Manager().RequestUrl(server.GetHttpUrl() + "news", path)->Start();
      EXPECT_THAT(WaitForEvent(), testing::StartsWith("finish "));
      EXPECT_EQ(scenix::TryReadText(path), text);
    }
  }
  // Stopped before its log is read, so that no line is still to come.
  server.Stop();
  std::vector<std::string> sent =
      scenix::Split(*scenix::TryReadText(folder_ / "nginx/sent.log"), '\n');
  std::erase_if(sent, [](const std::string& line) { return !line.starts_with("/news "); });
  // Its workers write the log each for itself.
  EXPECT_THAT(sent, testing::UnorderedElementsAre("/news 13", "/news 1", "/news 30", "/news 1",
                                                  "/news 3", "/news 1"));
}

TEST_F(BgDownloadMgrTest, AFailedWriteIsAnErrorAndTheFileIsResumed) {
  const scenix::LogRecorder log;
  rlimit before;
  getrlimit(RLIMIT_FSIZE, &before);
  // A write beyond the size limit raises this signal, which by default ends the process. Ignored,
  // it lets the write fail with an error that the manager can report.
  const auto handler = std::signal(SIGXFSZ, SIG_IGN);
  // Only the soft limit is lowered. With the hard one unchanged, the old value can be set again
  // without special rights.
  const rlimit small = {120'000, before.rlim_max};
  setrlimit(RLIMIT_FSIZE, &small);
  const std::string path = folder_ / "data/file";
  Manager().RequestUrl(server_.Url("/file"), path)->Start();
  const std::string event = WaitForEvent();
  // The limit holds for the whole process, so it is lifted before anything else is checked or
  // written.
  setrlimit(RLIMIT_FSIZE, &before);
  std::signal(SIGXFSZ, handler);
  EXPECT_THAT(event, HasSubstr("can't write " + path + ": File too large"));
  // What was written up to the limit is kept, and the next request goes on from byte 119,999.
  EXPECT_EQ(scenix::TryReadText(path), kContent.substr(0, 120'000));

  Manager().RequestUrl(server_.Url("/file"), path)->Start();
  EXPECT_THAT(WaitForEvent(), testing::StartsWith("finish "));
  EXPECT_EQ(LastRange(), "bytes=119999-");
  EXPECT_TRUE(scenix::TryReadText(path) == kContent);
}

TEST_F(BgDownloadMgrTest, AFolderWithoutPermissionRefusesTheRequest) {
  scenix::LogRecorder log;
  std::filesystem::permissions(BgDownloadFileMgr::GetRootPath(), std::filesystem::perms(0555));
  // On Linux this changes the user for file access of the calling thread alone. That is enough,
  // because Request opens the file on this thread.
  const int user = setfsuid(65534);  // the superuser may write everywhere
  const std::string event = Fetch("ui/menu");
  setfsuid(static_cast<uid_t>(user));
  EXPECT_EQ(event, "cancel ui/menu");
  EXPECT_THAT(log.Take(), testing::Contains(testing::AllOf(HasSubstr("can't open "),
                                                           HasSubstr("Permission denied"))));
  std::filesystem::permissions(BgDownloadFileMgr::GetRootPath(), std::filesystem::perms(0755));
  // The same request works once the folder can be written again, so the refused one has left
  // nothing behind that blocks the name.
  EXPECT_EQ(Fetch("ui/menu"), "finish ui/menu");
}

TEST_F(BgDownloadMgrTest, NamesFromAListStayInTheCache) {
  const scenix::LogRecorder log;
  // Each of these names climbs out of the cache folder by another route. RequestObj answers with
  // the cancel event, RequestWithSavePath with error -212.
  for (const std::string name : {"/../../evil", "../preferences", "a/../../../evil"}) {
    catalog_->remote->SetContent(name, kContent);
    EXPECT_EQ(Fetch(name), "cancel " + name);
    const std::string path = BgDownloadFileMgr::GetRootPath() + name;
    Manager().RequestWithSavePath(path, name, server_.Url("/"), catalog_->remote, true);
    EXPECT_THAT(WaitForEvent(), testing::StartsWith("error -212")) << path;
  }
  // The refusals happen before any transfer is queued, so the server hears nothing.
  EXPECT_THAT(server_.GetRequests(), testing::IsEmpty());
}

TEST_F(BgDownloadMgrTest, ACancelledDownloadIsHeardOfOnceAndFreesItsFile) {
  const scenix::LogRecorder log;
  answer_ = HoldTheFirst;
  Manager().Request("ui/menu");
  while (server_.GetRequests().empty()) std::this_thread::yield();
  // The loop above has waited until the server got the request, so this cancels a running transfer
  // and not a queued one.
  Manager().CancleTask("ui/menu");
  EXPECT_EQ(WaitForEvent(), "error -121 ui/menu 检测超时，主动取消任务");
  // The name is no longer known, so this second cancel must raise nothing. The empty list at the
  // end proves it.
  Manager().CancleTask("ui/menu");
  EXPECT_EQ(Fetch("ui/menu"), "finish ui/menu");
  EXPECT_THAT(events_, testing::IsEmpty());
}

TEST_F(BgDownloadMgrTest, AListenerMayAskAgainAtOnce) {
  const scenix::LogRecorder log;
  // 250,008 stored bytes ask for a range behind the end and get 416. The file is deleted before
  // the listener is called, so its new request starts from byte 0 and doesn't fail the same way
  // again.
  scenix::WriteFileAtomic(PathOf("ui/menu"), kContent + "too long");
  const BgDownloadMgr::ErrorHandler again = [&](const std::string& name, const auto&, int,
                                                const auto&) { Manager().Request(name); };
  Manager().RegisterDownloadErrorHandler(again);
  EXPECT_THAT(Fetch("ui/menu"), HasSubstr("416"));
  EXPECT_EQ(WaitForEvent(), "finish ui/menu");
  Manager().UnRegisterDownloadErrorHandler(again);
  EXPECT_TRUE(scenix::TryReadText(PathOf("ui/menu")) == kContent);
}

TEST_F(BgDownloadMgrTest, PlainHttpOnlyWhenAsked) {
  const auto urlOf = [&] {
    // The download is prepared but not started, so nobody tries to reach this address.
    const auto data = Manager().RequestObj("ui/menu", false);
    const scenix::LogRecorder log;
    // Frees the name and the file, so that the second call can prepare the same bundle again.
    Manager().CancleTask("ui/menu");
    return data->Url;
  };
  // The address contains "https" twice to show that only the scheme is replaced.
  catalog_->address = "https://cdn.test/https/";
  EXPECT_EQ(urlOf(), "https://cdn.test/https/ui/menu");
  // Set back to false by the clean-up in the fixture's destructor.
  BgDownloadMgr::useHttp = true;
  EXPECT_EQ(urlOf(), "http://cdn.test/https/ui/menu");
}

TEST_F(BgDownloadMgrTest, FetchesFromARealServerWithAndWithoutTls) {
  const TestNginx server(folder_ / "nginx");
  scenix::Authorities::Trust(server.GetAuthority());
  for (int i = 0; i < 20; ++i) {
    const std::string name = "bundles/" + std::to_string(i);
    const std::string content = name + kContent;
    catalog_->remote->SetContent(name, content);
    scenix::WriteFileAtomic(folder_ / "nginx/files" / name, content);
    // Bundles 1, 5, 9, 13 and 17 have a part stored, for example 5,000 bytes of number 5. Their
    // numbers are odd, so these resumed transfers go over TLS; the even ones use plain HTTP.
    if (i % 4 == 1) scenix::WriteFileAtomic(PathOf(name), content.substr(0, 1000 * i));
    catalog_->address = i % 2 == 0 ? server.GetHttpUrl() : server.GetHttpsUrl();
    Manager().Request(name);
  }
  // The downloads run side by side and may end in any order, so the names aren't compared here.
  // The loop below checks every file.
  for (int i = 0; i < 20; ++i) EXPECT_THAT(WaitForEvent(), testing::StartsWith("finish "));
  for (int i = 0; i < 20; ++i) {
    const std::string name = "bundles/" + std::to_string(i);
    EXPECT_TRUE(scenix::TryReadText(PathOf(name)) == name + kContent);
  }
}

TEST_F(BgDownloadMgrTest, TheEndsOfManyDownloadsShareAFrame) {
  const scenix::LogRecorder log;
  constexpr size_t kCount = 30;
  for (size_t i = 0; i < kCount; ++i) {
    const std::string name = std::to_string(i);
    const auto task = Manager().RequestUrl(server_.Url("/") + name, folder_ / "data" / name)->mTask;
    // The callbacks are called directly on tasks that were never started, so all 30 endings are
    // waiting before the first frame runs. Both ways of ending must go through the shared queue.
    i % 2 == 0 ? Manager().OnFinished(task) : Manager().OnError(task, -1, "expected");
  }
  size_t frames = 0;
  // Each step may run endings for a few milliseconds. One ending per frame would take 30 frames,
  // while the test demands fewer than 15.
  for (; events_.size() < kCount; ++frames) scenix::FrameLoop::Step(0);
  EXPECT_LT(frames, kCount / 2);  // one alone, unless the machine is busy
}

TEST_F(BgDownloadMgrTest, AScriptsFailingHandlerKeepsNobodyElseFromHearing) {
  scenix::LogRecorder log;
  scenix::LuaEnv lua;
  // Taken off and added again after the script's handler, so that the failing one is called first.
  Manager().UnRegisterDownloadFinishHandler(onFinish_);
  // Lua's own `error` serves as the handler: called with the bundle's name, it raises that name as
  // its message, which is what the log must show.
  lua.Run("CS.Druv.Base.BgDownloadMgr.Instance:RegisterDownloadFinishHandler(error)");
  Manager().RegisterDownloadFinishHandler(onFinish_);
  EXPECT_EQ(Fetch("ui/menu"), "finish ui/menu");
  EXPECT_THAT(log.Take(), testing::Contains("Exception: ui/menu"));
}

TEST_F(BgDownloadMgrTest, ARestartForgetsTheDownloads) {
  const scenix::LogRecorder log;
  answer_ = HoldTheFirst;
  Manager().Request("ui/menu");
  while (server_.GetRequests().empty()) std::this_thread::yield();
  // The first transfer is still held by the server at this moment. Its download must vanish
  // without an event.
  StaticVariableCleanupManager::CleanupAll();
  WorkerTasks::Wait();
  EXPECT_EQ(BgDownloadFileMgr::GetRootPath(), "");
  // Manager() creates a new manager here. The fixture's handlers hear it without being registered
  // again, because the events are static.
  EXPECT_EQ(Fetch("ui/menu"), "finish ui/menu");
}

}  // namespace
}  // namespace Druv::Base
