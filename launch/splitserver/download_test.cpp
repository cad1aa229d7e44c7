#include <chrono>
#include <thread>

#include "core/config/game_config.h"
#include "core/crypto/crc32.h"
#include "core/runtime/worker_tasks.h"
#include "engine/base/file.h"
#include "engine/base/text.h"
#include "launch/splitserver/hash_checker.h"
#include "launch/splitserver/http_web_request.h"
#include "launch/splitserver/scenix_web_request.h"
#include "launch/test_launch_game.h"
#include "net/test_network.h"

namespace Druv::Res {
namespace {

namespace fs = std::filesystem;

std::string Content(size_t size) {
  std::string content(size, 0);
  for (size_t i = 0; i < size; ++i) content[i] = static_cast<char>(i * i >> 3);
  return content;
}

template <class Downloader>
class Download : public Launch::LaunchGame {
 protected:
  Download() { Offer(300000); }

  void Offer(size_t size) {
    content = Content(size);
    scenix::WriteFileAtomic(game.ServerFiles() / "bundle", content);
    *task = {"bundle",
             static_cast<int32_t>(size),
             Common::Crc32({reinterpret_cast<const uint8_t*>(content.data()), size}),
             game.Url("/bundle"),
             Cache() / "bundle/__data.tmp",
             Cache() / "bundle/__data"};
  }
  // The error code that the callback finds.
  int32_t Fetch() {
    std::optional<int32_t> code;
    request->Download(task, [&](bool isDone) {
      code = request->ErrorCode;
      EXPECT_EQ(isDone, code == 0);
    });
    EXPECT_TRUE(RunUntil([&] { return code.has_value(); }));
    return code.value_or(1);
  }
  // The range that a download asks for when the file has been begun so.
  std::string RangeAfter(const std::string& begun) {
    scenix::WriteFileAtomic(task->savePath, begun);
    std::string range;
    Misbehave([&](const Request& asked) {
      if (const auto* header = scenix::FindHeader(asked.headers, "Range")) range = *header;
      return std::nullopt;
    });
    EXPECT_EQ(Fetch(), 0);
    Misbehave(nullptr);
    EXPECT_TRUE(Read(task->finalSavePath) == content);
    return range;
  }
  bool RunUntilSaved(uintmax_t size) {
    std::error_code missing;
    return RunUntil([&] { return fs::file_size(task->savePath, missing) == size; });
  }

  std::string content;
  const FileTask task = std::make_shared<TaskFileInfo>();
  scenix::SharedRef<Downloader> request = std::make_shared<Downloader>();
};

using Downloaders = testing::Types<SplitServerHttpWebRequest, SplitServerScenixWebRequest>;
TYPED_TEST_SUITE(Download, Downloaders);

TYPED_TEST(Download, GoesOnOnlyWithALargeFileThatIsStillShort) {
  EXPECT_EQ(this->RangeAfter(this->content.substr(0, 1000)), "bytes=1000-");
  EXPECT_EQ(this->RangeAfter(this->content), "");
  this->Offer(100000);
  EXPECT_EQ(this->RangeAfter(this->content.substr(0, 1000)), "");
  this->task->abSize = 0;
  this->task->checkSum = 0;
  EXPECT_EQ(this->RangeAfter(this->content.substr(0, 1000)), "bytes=1000-");
  this->Offer(0);
  EXPECT_EQ(this->RangeAfter(""), "");
}

TYPED_TEST(Download, ACutFileStaysAndAWholeAnswerToARangeIsNotAppended) {
  this->task->checkSum = 0;
  this->AnswerWith("/", {.body = this->content, .cutAfter = 5000});
  EXPECT_EQ(this->Fetch(), -131);
  EXPECT_TRUE(fs::exists(this->task->savePath));
  this->AnswerWith("/", {.body = this->content});
  EXPECT_EQ(this->Fetch(), 0);
  EXPECT_TRUE(this->Read(this->task->finalSavePath) == this->content);
}

TYPED_TEST(Download, EachFailureHasItsCodeAndLeavesNothingThatWouldSpoilTheNextTry) {
  using Answer = scenix::TestServer::Answer;
  const struct {
    Answer answer;
    int32_t code;
    bool isKept;
  } cases[] = {
      {{.status = 404, .body = "gone"}, -131, true},
      {{.status = 304}, -131, true},
      {{.status = 204}, -131, true},
      {{.status = 416}, -131, false},
      {{.status = 206, .headers = {{"Content-Range", "bytes 7-9/10"}}, .body = "abc"}, -131, false},
      {{.body = std::string(300000, 'x')}, -11, false},
      {{.body = "short"}, -11, false}};
  for (const auto& each : cases) {
    scenix::WriteFileAtomic(this->task->savePath, "begun");
    this->AnswerWith("/", each.answer);
    EXPECT_EQ(this->Fetch(), each.code) << each.answer.status;
    EXPECT_EQ(this->Read(this->task->savePath), each.isKept ? "begun" : "(missing)");
    EXPECT_EQ(this->request->ErrorCode, 0);  // disposed
  }
  this->Misbehave(nullptr);
  this->task->finalSavePath += "/no folder";
  EXPECT_EQ(this->Fetch(), -121);
  this->task->savePath = "no folder";
  EXPECT_EQ(this->Fetch(), -131);
}

TYPED_TEST(Download, AnEndlessAnswerIsCutOffAtTheListedSize) {
  for (const int64_t checkSum : {this->task->checkSum, int64_t{0}}) {
    this->task->checkSum = checkSum;
    const std::string body = this->content + this->content;
    this->AnswerWith("/", {.body = body + "more", .holdAfter = body.size()});
    EXPECT_EQ(this->Fetch(), -11);
    EXPECT_FALSE(fs::exists(this->task->savePath) || fs::exists(this->task->finalSavePath));
  }
}

TYPED_TEST(Download, BundlesComeOnlyFromAProvenServer) {
  this->task->downloadUrl = scenix::Replace(*this->task->downloadUrl, "127.0.0.1", "127.1");
  EXPECT_EQ(this->Fetch(), -131);
  EXPECT_EQ(this->CountRequests("/bundle"), 0u);
  Base::GameConfig::SetCfg(R"({"ALLOW_PLAIN_HTTP": true})");
  EXPECT_EQ(this->Fetch(), 0);
  Base::GameConfig::SetCfg(scenix::SharedRef<scenix::ValueMap>());
}

TYPED_TEST(Download, OneThatIsDisposedCallsNobodyAndDoesNotDisturbTheNext) {
  this->AnswerWith("/", {.body = this->content, .holdAfter = 5000});
  this->request->Download(this->task, [](bool) { ADD_FAILURE(); });
  ASSERT_TRUE(this->RunUntilSaved(5000));
  this->request->Dispose();
  EXPECT_EQ(this->RangeAfter(this->content.substr(0, 5000)), "bytes=5000-");
  Base::WorkerTasks::Wait();
  this->RunFor(0.2);
}

TYPED_TEST(Download, OneThatIsCancelledCanBeStartedAgain) {
  bool isDone = false;
  this->request->Download(this->task, [&](bool result) { isDone = result; });
  this->request->Cancel();
  this->request->Start();
  ASSERT_TRUE(this->RunUntil([&] { return isDone; }));
  EXPECT_TRUE(this->Read(this->task->finalSavePath) == this->content);
}

TYPED_TEST(Download, ScriptsTryAgainFromInsideTheCallbackAndNeedNotHoldTheObject) {
  SplitServerHashChecker::IsEnableReport = true;
  int tries = 0;
  this->Misbehave([&](const auto&) {
    return ++tries < 3 ? std::optional(scenix::TestServer::Answer{.status = 503}) : std::nullopt;
  });
  this->Run("local request = CS." + scenix::ClassOf<TypeParam>().GetFullName() + R"(()
    local task = CS.Druv.Res.TaskFileInfo()
    task.downloadUrl, task.savePath = ')" +
            this->game.Url("/bundle") + "', '" + this->task->savePath + R"('
    local function Done(isDone)
      if isDone then finished = true else request:Download(task, Done) end
    end
    request:Download(task, Done))");
  EXPECT_TRUE(
      this->RunUntil([&] { return this->Run("collectgarbage() return finished").ToBool(); }));
  EXPECT_EQ(this->events.Count("split_ser_download_file_result"), 3u);
  SplitServerHashChecker::IsEnableReport = false;
}

using PlainDownload = Download<SplitServerHttpWebRequest>;

TEST_F(PlainDownload, WritesNothingWhilePausedAndCanDeleteWhatIsCancelled) {
  AnswerWith("/", {.body = content, .delay = std::chrono::milliseconds(50), .holdAfter = 5000});
  request->Download(task, nullptr);
  request->Pause();
  ASSERT_TRUE(RunUntil([&] { return fs::exists(task->savePath); }));
  RunFor(1);
  EXPECT_EQ(request->DownloadedLen(), 0);
  request->Resume();
  ASSERT_TRUE(RunUntil([&] { return request->DownloadedLen() == 5000; }));
  SplitServerHttpWebRequest::IsDeleteOnCancel = true;
  request->Cancel();
  SplitServerHttpWebRequest::IsDeleteOnCancel = false;
  EXPECT_FALSE(fs::exists(task->savePath));
}

using EngineDownload = Download<SplitServerScenixWebRequest>;

TEST_F(EngineDownload, AnswersInALaterFrameHoweverQuickTheServerIs) {
  Offer(0);
  const scenix::LogListeners::Listener letItFinish = [&](const scenix::LogLine& line) {
    if (line.text.find("request start, len") == line.text.npos) return;
    while (CountRequests("/bundle") == 0) std::this_thread::yield();
    std::this_thread::sleep_for(std::chrono::milliseconds(100));
  };
  std::optional<bool> result;
  scenix::Log::Listeners().Add(letItFinish);
  request->Download(task, [&](bool isDone) { result = isDone; });
  scenix::Log::Listeners().Remove(letItFinish);
  EXPECT_EQ(result, std::nullopt);
  EXPECT_TRUE(RunUntil([&] { return result == true; }));
}

class ResolvedDownload : public HttpDnsTest {};

TEST_F(ResolvedDownload, GoesToTheResolvedAddressUnderItsOwnName) {
  const scenix::TestFolder folder;
  const scenix::TestServer server([](const Request&) { return Answer{.body = "hello"}; },
                                  "cdn.test");
  Teach("cdn.test", {"127.0.0.1"});
  const auto task = std::make_shared<TaskFileInfo>();
  task->downloadUrl = server.Url("/file", "cdn.test");
  task->savePath = folder / "file";
  std::optional<bool> result;
  SplitServerHttpWebRequest::IsEnableDns = true;
  std::make_shared<SplitServerHttpWebRequest>()->Download(task,
                                                          [&](bool isDone) { result = isDone; });
  EXPECT_TRUE(RunUntil([&] { return result.has_value(); }));
  SplitServerHttpWebRequest::IsEnableDns = false;
  ASSERT_EQ(result, true);
  EXPECT_THAT(*scenix::FindHeader(server.GetRequests().at(0).headers, "Host"),
              testing::StartsWith("cdn.test"));
}

}  // namespace
}  // namespace Druv::Res
