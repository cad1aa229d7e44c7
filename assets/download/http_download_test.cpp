#include "assets/download/http_download.h"

#include <atomic>
#include <cstdlib>
#include <functional>
#include <future>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include <fmt/core.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <unistd.h>

#include "assets/download/http_request.h"
#include "assets/download/http_socket.h"
#include "core/runtime/worker_tasks.h"
#include "engine/lua/lua_env.h"
#include "engine/web/authorities.h"
#include "engine/web/test_server.h"

namespace Druv::Base {
namespace {

using scenix::TestServer;
using testing::HasSubstr;
using testing::StartsWith;

// Keeps what a transfer reports. A second end would throw out of the promise.
class Recorder : public DownloadHandler {
 public:
  struct End {
    int code = 0;
    std::string text;
    std::string body;
  };

  void OnDataStream(const scenix::SharedRef<Task>&, const scenix::Bytes& data,
                    int length) override {
    end_.body.append(data.begin(), data.begin() + length);
    if (!received_) got_.set_value();
    received_ = true;
  }
  void OnFinished(const scenix::SharedRef<Task>& task) override {
    EXPECT_EQ(task->State, TASK_STATE::Finished);
    ended_.set_value(end_);
  }
  void OnError(const scenix::SharedRef<Task>&, int errorcode,
               const std::string& errordesc) override {
    end_.code = errorcode;
    end_.text = errordesc;
    ended_.set_value(end_);
  }

  End Wait() { return ended_.get_future().get(); }
  void WaitForBody() { got_.get_future().get(); }

 private:
  End end_;
  bool received_ = false;
  std::promise<void> got_;
  std::promise<End> ended_;
};

Recorder::End Download(HttpDownload& queue, const std::string& url, int64_t from = 0,
                       int64_t to = -1) {
  auto recorder = std::make_shared<Recorder>();
  queue.Request(url, "", recorder, from, to);
  return recorder->Wait();
}

// Both ways of carrying the tasks must judge every answer alike.
class HttpDownloadModes : public testing::TestWithParam<bool> {
 protected:
  ~HttpDownloadModes() override {
    queue_.Dispose();
    WorkerTasks::Wait();
  }
  HttpDownload queue_{GetParam()};
};

TEST_P(HttpDownloadModes, JudgesAnswers) {
  struct Case {
    const char* name;
    std::string answer;
    int code;
    const char* body;
  };
  const std::string kOk = "HTTP/1.1 200 OK\r\n";
  const std::string kPart = "HTTP/1.1 206 Partial Content\r\n";
  const Case cases[] = {
      {"whole", kOk + "Content-Length: 3\r\n\r\nall", 0, "all"},
      {"part", kPart + "Content-Range: bytes 0-2/3\r\nContent-Length: 3\r\n\r\nall", 0, "all"},
      {"bare line ends, small letters", "http/1.1 200 OK\ncontent-length:3\n\nall", 0, "all"},
      {"empty file", kOk + "Content-Length: 0\r\n\r\n", 0, ""},
      {"more than announced", kOk + "Content-Length: 3\r\n\r\nall of it", 0, "all"},
      {"missing", "HTTP/1.1 404 Not Found\r\nContent-Length: 4\r\n\r\npage", -7, ""},
      {"moved", "HTTP/1.1 302 Found\r\nLocation: /else\r\nContent-Length: 0\r\n\r\n", -7, ""},
      {"elsewhere", kOk + "Location: /else\r\nContent-Length: 3\r\n\r\nall", -10, ""},
      {"gzip", kPart + "Content-Encoding: gzip\r\nContent-Length: 3\r\n\r\nall", -2, ""},
      {"deflate", kOk + "Content-Encoding: deflate\r\nContent-Length: 3\r\n\r\nall", -2, ""},
      {"chunks", kOk + "Transfer-Encoding: chunked\r\n\r\n3\r\nall\r\n0\r\n\r\n", -1, ""},
      {"no length", kOk + "\r\nall", -3, ""},
      {"negative length", kOk + "Content-Length: -3\r\n\r\nall", -9, ""},
      {"no status", "HTTP/1.1 OK 200\r\n\r\n", -9, ""},
      {"blank first line", "\r\n" + kOk + "Content-Length: 3\r\n\r\nall", -9, ""},
      {"another part", kPart + "Content-Range: bytes 1-3/4\r\nContent-Length: 3\r\n\r\nall", -3,
       ""},
      {"only a part of the part",
       kPart + "Content-Range: bytes 0-2/4\r\nContent-Length: 3\r\n\r\nall", -3, ""},
      {"more than any file has", kOk + "Content-Length: 9223372036854775807\r\n\r\nall", -3, ""},
      {"part up to there",
       kPart + "Content-Range: bytes 0-9223372036854775807/9\r\nContent-Length: 3\r\n\r\nall", -3,
       ""},
      {"endless head", kOk + std::string(200'000, 'x'), -3, ""},
      {"nothing", "", -3, ""},
  };
  for (const Case& c : cases) {
    TestServer server([&](const auto&) { return TestServer::Answer{.raw = c.answer}; });
    const Recorder::End end = Download(queue_, server.Url("/file"));
    EXPECT_EQ(end.code, c.code) << c.name << ": " << end.text;
    EXPECT_EQ(end.body, c.body) << c.name;
  }
}

TEST_P(HttpDownloadModes, SurvivesACutAtEveryByte) {
  const std::string answer =
      "HTTP/1.1 206 Partial Content\r\nContent-Range: bytes 5-9/10\r\nContent-Length: "
      "5\r\n\r\nfghij";
  std::atomic<size_t> cut = 0;
  TestServer server([&](const auto&) { return TestServer::Answer{.raw = answer.substr(0, cut)}; });
  for (; cut <= answer.size(); ++cut) {
    const Recorder::End end = Download(queue_, server.Url("/file"), 5);
    EXPECT_EQ(end.code == 0, cut == answer.size()) << cut << ": " << end.text;
    EXPECT_THAT("fghij", StartsWith(end.body)) << cut;
  }
}

TEST_P(HttpDownloadModes, ReportsWhatCantBeReached) {
  int port;
  {
    TestServer gone([](const auto&) { return TestServer::Answer{}; });
    port = gone.GetPort();
  }
  EXPECT_THAT(Download(queue_, fmt::format("http://127.0.0.1:{}/", port)).text,
              HasSubstr("Connection refused"));
  // The system refuses this name by itself, whatever the network does.
  EXPECT_THAT(Download(queue_, "http://no..where/").text,
              HasSubstr("can't find the host no..where"));
  EXPECT_EQ(Download(queue_, "ftp://127.0.0.1/file").code, -9);
}

TEST_P(HttpDownloadModes, CarriesManyTasks) {
  const std::string body(300'000, 'b');
  TestServer server([&](const auto&) { return TestServer::Answer{.body = body, .ranges = true}; });
  std::vector<scenix::SharedRef<Recorder>> recorders;
  for (int i = 0; i < 30; ++i) {
    recorders.push_back(std::make_shared<Recorder>());
    queue_.Request(server.Url("/file"), "", recorders.back(), i, -1);
  }
  for (size_t i = 0; i < recorders.size(); ++i) {
    const Recorder::End end = recorders[i]->Wait();
    EXPECT_EQ(end.code, 0) << end.text;
    EXPECT_EQ(end.body.size(), body.size() - i);
  }
}

TEST_P(HttpDownloadModes, EndsInTheMiddleWhenItIsToldTo) {
  class Ender : public Recorder {
   public:
    explicit Ender(std::function<void(const Task&)> end) : end_(std::move(end)) {}
    void OnDataStream(const scenix::SharedRef<Task>& task, const scenix::Bytes& data,
                      int length) override {
      Recorder::OnDataStream(task, data, length);
      end_(*task);
    }

   private:
    const std::function<void(const Task&)> end_;
  };
  const std::string body(3'000'000, 'b');
  TestServer server([&](const auto&) { return TestServer::Answer{.body = body}; });
  const std::pair<int, std::function<void(const Task&)>> ends[] = {
      {-6, [&](const Task& task) { queue_.CancelRequest(task.ID); }},
      {-8, [&](const Task&) { queue_.Dispose(); }}};
  for (const auto& [code, tell] : ends) {
    auto recorder = std::make_shared<Ender>(tell);
    queue_.Request(server.Url("/"), "", recorder, 0, -1);
    const Recorder::End end = recorder->Wait();
    EXPECT_EQ(end.code, code) << end.text;
    EXPECT_LT(end.body.size(), body.size());
  }
}

TEST_P(HttpDownloadModes, StoppingBreaksOffASilentTransferAndEndsTheThreads) {
  TestServer server([&](const auto&) { return TestServer::Answer{.body = "abc", .holdAfter = 1}; });
  auto recorder = std::make_shared<Recorder>();
  queue_.Request(server.Url("/"), "", recorder, 0, -1);
  recorder->WaitForBody();
  queue_.Dispose();
  EXPECT_EQ(recorder->Wait().code, -8);
  WorkerTasks::Wait();
}

INSTANTIATE_TEST_SUITE_P(, HttpDownloadModes, testing::Bool(),
                         [](const auto& mode) { return mode.param ? "Async" : "Normal"; });

TEST(TaskQueue, HandsOutATaskOnce) {
  TaskQueue queue;
  const auto task = std::make_shared<Task>();
  queue.Add(task);
  queue.RemoveTask(task->ID);
  queue.Add(task);
  queue.Add(task);
  EXPECT_EQ(queue.GetTask(), task);
  queue.Add(task);  // while it is carried
  EXPECT_EQ(queue.GetTask(), nullptr);
  queue.RemoveTask(task->ID);
  queue.Add(task);
  EXPECT_EQ(queue.GetTask(), task);
}

TEST(DownloadMgrDeathTest, TheProcessEndsInTheMiddleOfATransfer) {
  EXPECT_EXIT(
      {
        alarm(60);  // ends a process that hangs
        static TestServer server(
            [](const auto&) { return TestServer::Answer{.body = "abc", .holdAfter = 1}; });
        const auto recorder = std::make_shared<Recorder>();
        DownloadMgr::Instance()->Request(server.Url("/"), "", recorder, 0, -1);
        recorder->WaitForBody();
        std::exit(0);
      },
      testing::ExitedWithCode(0), "");
}

TEST(HttpRequest, SendsTheHeadByteForByte) {
  TestServer server([](const auto&) { return TestServer::Answer{.body = "abc", .ranges = true}; });
  HttpDownload queue(false);
  EXPECT_EQ(Download(queue, server.Url("/a b\r\nX: y?v=1#top"), 1, 1).body, "b");
  queue.Dispose();
  WorkerTasks::Wait();
  const std::string url = server.Url("/a%20b%0D%0AX:%20y?v=1");
  EXPECT_EQ(server.GetRequests().at(0).head,
            "GET /a%20b%0D%0AX:%20y?v=1 HTTP/1.1\r\n"
            "Accept: text/html, application/xhtml+xml, */*\r\n"
            "Referer: " +
                url +
                "\r\n"
                "Accept-Language: zh-CN\r\n"
                "User-Agent: Mozilla/5.0 (compatible; MSIE 9.0; Windows NT 6.1; WOW64; "
                "Trident/5.0)\r\n"
                "Accept-Encoding:  deflate\r\n"
                "Host: 127.0.0.1\r\n"
                "Connection: Keep-Alive\r\n"
                "Cache-Control: no-cache\r\n"
                "Range:bytes=1-1\r\n"
                "\r\n");
}

TEST(HttpRequest, ScriptsReplaceWhatIsSent) {
  TestServer server([](const auto&) { return TestServer::Answer{.body = "abc"}; });
  scenix::LuaEnv environment;
  environment.Run(
      R"(hotfix(CS.Druv.Base.HttpUtil, "BuildHeaders", function(uri, task, cookies)
           return "GET " .. uri.pathAndQuery .. " HTTP/1.1\r\nTask: " .. task.ID .. "\r\n\r\n"
         end))",
      "=test");
  HttpDownload queue(false);
  EXPECT_EQ(Download(queue, server.Url("/file")).body, "abc");
  queue.Dispose();
  WorkerTasks::Wait();
  EXPECT_EQ(server.GetRequests().at(0).head, "GET /file HTTP/1.1\r\nTask: 1\r\n\r\n");
}

TEST(HttpRequest, GivesUpOnASilentServer) {
  TestServer server([](const auto&) { return TestServer::Answer{.body = "abc", .holdAfter = 1}; });
  SocketPoller poller;
  HttpRequest request(poller);
  request.Timeout = 1;
  const auto task = std::make_shared<Task>();
  task->Url = server.Url("/");
  std::vector<uint8_t> buffer(1000);
  const auto readAll = [&] {
    if (request.HttpDownload(task, buffer) != WEB_REQ_CODE::Success) return;
    while (request.ReadData(buffer.data(), 3) > 0) {
    }
  };
  EXPECT_THAT(readAll, testing::ThrowsMessage<scenix::Error>("the server sent nothing for 1 s"));
}

TEST(HttpsSocket, TakesOnlyACertificateForTheHost) {
  const auto answer = [](const auto&) { return TestServer::Answer{.body = "safe"}; };
  TestServer server(answer, "localhost");
  HttpDownload queue(false);
  const std::string url = server.Url("/", "localhost");
  EXPECT_THAT(Download(queue, url).text, HasSubstr("certificate verify failed"));
  scenix::Authorities::Trust(scenix::TestAuthority::Get().GetCertificate());
  EXPECT_EQ(Download(queue, url).body, "safe");
  EXPECT_EQ(server.GetRequests().at(0).serverName, "localhost");
  EXPECT_THAT(Download(queue, server.Url("/")).text, HasSubstr("certificate verify failed"));
  queue.Dispose();
  WorkerTasks::Wait();
}

TEST(HttpSocket, ReusesAConnectionOnlyAfterAWholeAnswer) {
  TestServer server([](const TestServer::Request& request) {
    return TestServer::Answer{.status = request.target == "/bad" ? 404 : 200, .body = "abc"};
  });
  HttpDownload::isHttpRepeatUse = true;
  HttpDownload queue(false);
  for (const char* path : {"/1", "/2", "/bad", "/3", "/4"}) Download(queue, server.Url(path));
  queue.Dispose();
  WorkerTasks::Wait();
  HttpSocket::ClearAllAvaliableSocket();
  HttpDownload::isHttpRepeatUse = false;
  std::vector<int> connections;
  for (const auto& request : server.GetRequests()) connections.push_back(request.connection);
  EXPECT_THAT(connections, testing::ElementsAre(1, 1, 1, 2, 2));
}

}  // namespace
}  // namespace Druv::Base
