/*
 * Runs the facade and its backends against test servers, and the task executor by itself. Begin
 * sends a request whose callback writes one line into notes: "ok " and the text, or the error as
 * code|reason. Notes hands these lines over, so a typical test begins a request, reads Notes and
 * compares. Tests on EveryBackend run once for each of the four methods; those on HttpFacade cover
 * what sets single backends apart, scripts, time-outs and restarts.
 */
#include "net/http/http_facade.h"

#include <latch>

#include "assets/bundles/event_recorder.h"
#include "engine/frame/frame_loop.h"
#include "engine/scene/scene_object.h"
#include "engine/web/test_silent_server.h"
#include "net/http/callback_response.h"
#include "net/test_network.h"

namespace Druv::Base {
namespace {

using enum EMHTTP_METHOD;
using testing::HasSubstr;
using testing::StartsWith;

class HttpFacade : public NetworkTest {
 protected:
  // Expects Request to return true, so the failures that tests look for must come through the
  // handler, even for an address that is none.
  scenix::SharedRef<CCallbackResponse> Begin(EMHTTP_METHOD method, const std::string& url,
                                             int timeout = -1, const std::string& host = "") {
    const auto response = std::make_shared<CCallbackResponse>();
    response->cMethod = method;
    response->url = url;
    response->callback = [this](const auto& done, bool success) {
      notes.push_back(success ? "ok " + done->text() : done->error());
    };
    EXPECT_TRUE(CHttp::Instance()->Request(method, url, response, timeout, host));
    return response;
  }

  std::string Fetch(EMHTTP_METHOD method, const Answer& answer) {
    const scenix::TestServer server([&](const Request&) { return answer; });
    Begin(method, server.Url("/file"));
    // The return value is made before the server goes out of scope, so the answer can still
    // arrive.
    return Notes();
  }
};

class EveryBackend : public HttpFacade, public testing::WithParamInterface<EMHTTP_METHOD> {};
INSTANTIATE_TEST_SUITE_P(, EveryBackend,
                         testing::Values(EMHTTP_METHOD_WWW, EMHTTP_METHOD_HTTPWEB,
                                         EHHTTP_METHOD_SCENIXWEB, EHHTTP_METHOD_SCENIXWEB_TIMEOUT));

TEST_P(EveryBackend, StoresABodyOnceHoweverItComes) {
  std::string large;
  // Rising numbers make a lost, doubled or swapped chunk show. 400,000 characters are more than
  // three buffers of CHTTPWebRequest, 3 * 131,072 = 393,216.
  for (int i = 0; large.size() < 400'000; ++i) large += std::to_string(i);
  // EXPECT_TRUE with == keeps a failure from printing both long texts.
  EXPECT_TRUE(Fetch(GetParam(), {.body = large}) == "ok " + large);
  EXPECT_TRUE(Fetch(GetParam(), {.body = large, .announced = -1}) == "ok " + large);
  EXPECT_EQ(Fetch(GetParam(), {}), "ok ");
}

TEST_P(EveryBackend, TakesNoCutBodyAndNoErrorPageForAnAnswer) {
  EXPECT_THAT(Fetch(GetParam(), {.body = "0123456789", .cutAfter = 4}),
              testing::Not(StartsWith("ok")));
  EXPECT_THAT(Fetch(GetParam(), {.status = 404, .body = "gone"}), HasSubstr("404"));
  Begin(GetParam(), "no address");
  EXPECT_THAT(Notes(), HasSubstr("no web address"));
}

TEST_P(EveryBackend, ChecksTheCertificateAgainstTheGivenName) {
  const scenix::TestServer server([](const Request&) { return Answer{.body = "safe"}; },
                                  "cdn.test");
  // The given name is what the certificate must match, and it goes out as the Host line as well.
  Begin(GetParam(), server.Url("/"), -1, "other.test");
  EXPECT_THAT(Notes(), HasSubstr("certificate"));
  Begin(GetParam(), server.Url("/"), -1, "cdn.test");
  EXPECT_EQ(Notes(), "ok safe");
  EXPECT_EQ(*scenix::FindHeader(server.GetRequests().back().headers, "Host"), "cdn.test");
}

TEST_P(EveryBackend, GivesUpOnABodyThatNoMemoryHolds) {
  const scenix::TestServer server([](const Request&) {
    // 1 << 40 announces a tebibyte, of which two bytes come. The expected log line shows that the
    // length ends the request and not a time-out.
    return Answer{.body = "abc", .announced = int64_t{1} << 40, .holdAfter = 2};
  });
  const auto response = Begin(GetParam(), server.Url("/"), 600);
  EXPECT_THAT(Notes(), testing::ContainsRegex("^[0-9]+\\|"));
  EXPECT_THAT(Log(), HasSubstr("too large"));
  EXPECT_TRUE(response->data().empty());
}

TEST_P(EveryBackend, CompletesOnceWhenReleasedUnderWay) {
  const scenix::TestServer server(
      [](const Request&) { return Answer{.body = "abc", .holdAfter = 1}; });
  const auto response = Begin(GetParam(), server.Url("/"));
  ASSERT_TRUE(RunUntil([&] { return !server.GetRequests().empty(); }));
  const auto backend = response->GetRequest();
  backend->Release();
  // A second Release must not complete the handler again: after the first note, Notes(0) finds
  // nothing more.
  backend->Release();
  Notes();
  // A count of 1 means that only this test still holds the backend; whatever ran it and the
  // handler have let go.
  EXPECT_TRUE(RunUntil([&] { return backend.use_count() == 1; }));
  EXPECT_EQ(Notes(0), "");
}

TEST_F(HttpFacade, TheBackendsDifferInWhatTheyAskAndAccept) {
  const scenix::TestServer server(
      [](const Request&) { return Answer{.body = "x", .ranges = true}; });
  Begin(EMHTTP_METHOD_HTTPWEB, server.Url("/"));
  EXPECT_EQ(Notes(), "ok x");
  EXPECT_THAT(server.GetRequests().back().head,
              testing::AllOf(HasSubstr("HTTP/1.0"), HasSubstr("Accept-Encoding: identity")));
  Begin(EHHTTP_METHOD_SCENIXWEB, server.Url("/"));
  EXPECT_EQ(Notes(), "ok x");
  EXPECT_THAT(server.GetRequests().back().head, HasSubstr("Range: bytes=0-"));

  // CHTTPWebRequest takes status 200 alone, so 204 fails with code 0. The WWW backend gives code 6
  // for a 404. CScenixWebRequest gives the status itself, and its text starts with the time-out in
  // seconds, 30,000 / 1000 = 30, then the status, then the engine's error.
  EXPECT_EQ(Fetch(EMHTTP_METHOD_HTTPWEB, {.status = 204}), "0|NoContent:No Content");
  EXPECT_EQ(Fetch(EMHTTP_METHOD_WWW, {.status = 404}), "6|404 Not Found");
  EXPECT_THAT(Fetch(EHHTTP_METHOD_SCENIXWEB, {.status = 404}), StartsWith("404|30:404:404"));
}

TEST_F(HttpFacade, AHandlerServesOneRequestAndMayBeReadMeanwhile) {
  const scenix::TestServer server([](const Request&) {
    // The last byte is held back, so the request stays under way with 299,999 characters to read
    // until it is released.
    return Answer{.body = std::string(300'000, 'x'), .holdAfter = 299'999};
  });
  const auto response = Begin(EMHTTP_METHOD_HTTPWEB, server.Url("/"));
  lua.GetGlobals().Set("response", response);
  lua.Run(R"(
    local http = CS.Druv.Base.CHttp.Instance
    local isGood, text = pcall(http.Request, http, response.cMethod, response.url, response)
    assert(not isGood and text:find "serves another request", text)
  )");
  const scenix::LuaFunction size = lua.Load("return #response.text");
  EXPECT_TRUE(RunUntil([&] { return size.Call<int>() == 299'999; }));
  response->GetRequest()->Release();
  Notes();
  EXPECT_EQ(server.GetRequests().size(), 1u);
}

// The handler's log lines go to scripts that listen.
TEST_F(HttpFacade, AScriptMayReleaseARequestWhoseWorkerWaitsForTheScripts) {
  // OnError runs on the worker and needs the scripts, which the script below keeps busy. The latch
  // makes sure that the worker is inside OnError when Release is called. Release must then let the
  // script lock go, or each thread would wait for the other for good.
  struct Talkative : CCallbackResponse {
    void OnError(uint32_t, const std::string&, const std::string&) override {
      hasBegun.count_down();
      lua->Run("isHeard = true");
    }
    scenix::LuaEnv* lua;
    std::latch hasBegun{1};
  };
  const scenix::TestServer server([](const Request&) { return Answer{.status = 204}; });
  const auto response = std::make_shared<Talkative>();
  response->lua = &lua;
  lua.GetGlobals().Set("release", scenix::Delegate<void()>([&] {
                         CHttp::Instance()->Request(EMHTTP_METHOD_HTTPWEB, server.Url("/"),
                                                    response, -1, "");
                         response->hasBegun.wait();
                         response->GetRequest()->Release();
                       }));
  // The flag is set when release() returns, because Release waits for the handler call to end.
  Run("release() assert(isHeard)");
}

TEST_F(HttpFacade, AStalledBodyTimesOut) {
  const scenix::TestServer server(
      [](const Request&) { return Answer{.body = "abc", .holdAfter = 1}; });
  const auto response = Begin(EHHTTP_METHOD_SCENIXWEB_TIMEOUT, server.Url("/"));
  ASSERT_TRUE(RunUntil([&] { return !response->data().empty(); }));
  // The count runs from the last sign of the server: 4.9 s is within this backend's 5,000 ms, and
  // 4.9 + 0.2 = 5.1 s is past it. The text then holds the time-out, status 200 and an empty engine
  // error.
  scenix::FrameLoop::Step(4.9);
  EXPECT_EQ(response->error(), "");
  scenix::FrameLoop::Step(0.2);
  EXPECT_EQ(Notes(), "6|CScenixWebRequestReadTimout:5000:200:");

  // One second is shorter than the 30 that CHTTPWebRequest allows by itself, so the silence counts
  // as a failed read with code 0, not as code 6.
  Begin(EMHTTP_METHOD_HTTPWEB, server.Url("/"), 1);
  EXPECT_THAT(Notes(), StartsWith("0|ReceivedData EndRead fail:"));
}

TEST_F(HttpFacade, TheWaitForAConnectionIsNoSilenceOfTheServer) {
  scenix::SilentServer server(5);
  Begin(EHHTTP_METHOD_SCENIXWEB, server.Url("/good"));
  Begin(EHHTTP_METHOD_SCENIXWEB_TIMEOUT, server.Url("/good"));
  // 3 * 31 = 93 s pass, more than the limits of 30 s and 5 s, but OnExcute restarts its count in
  // each frame until the request has begun.
  for (int i = 0; i < 3; ++i) scenix::FrameLoop::Step(31);
  server.Speak();
  EXPECT_EQ(Notes(2), "ok good; ok good");
}

TEST_F(HttpFacade, TextFollowsTheCharacterSet) {
  const auto fetch = [&](const char* type, const std::string& body) {
    return Fetch(EMHTTP_METHOD_WWW, {.headers = {{"Content-Type", type}}, .body = body});
  };
  // D6 D0 is 中 in GBK. The parameter must be found in capitals, in quotes and before another
  // parameter.
  EXPECT_EQ(fetch("text/plain; CHARSET=\"GBK\"; x=1", "\xD6\xD0"), "ok 中");
  // Without the length 4 the string would end at its first zero byte. The low byte comes first: 61
  // 00 62 00 is "ab".
  EXPECT_EQ(fetch("text/plain; charset=utf-16", std::string("a\0b\0", 4)), "ok ab");
  EXPECT_EQ(fetch("text/plain", "中"), "ok 中");
  // An unknown name is read as UTF-8, just as a missing one, but leaves a warning.
  EXPECT_EQ(fetch("text/plain; charset=runes", "中"), "ok 中");
  EXPECT_THAT(Log(), HasSubstr("Warning: Unsupported encoding 'runes': "));
}

TEST_F(HttpFacade, BeginningAndEndAreTracked) {
  const EventRecorder events;
  Fetch(EMHTTP_METHOD_HTTPWEB, {.status = 204});
  EXPECT_EQ(ToText(events["VeziDiva"]["method"]), "EMHTTP_METHOD_HTTPWEB");
  // The same num ties the end to its beginning.
  EXPECT_EQ(events["VeziDivaEnd"]["num"], events["VeziDiva"]["num"]);
  EXPECT_EQ(events["VeziDivaEnd"]["mark"].ToInt(), 1);
  EXPECT_EQ(ToText(events["VeziDivaEnd"]["err"]), "0|NoContent:No Content");
}

TEST_F(HttpFacade, BadArgumentsAreRefusedInTheirOrder) {
  // 4 is EMHTTP_MAX, the first value out of range. Each call returns false, so "or" goes on and
  // all three run. The first has three bad arguments and still logs one line, for the method.
  Run(R"(
    local http = CS.Druv.Base.CHttp.Instance
    assert(not (http:Request(4, "", nil) or http:Request(0, nil, nil) or http:Request(0, "u", nil)))
  )");
  EXPECT_EQ(Log(),
            "Error: CHttp Request failed! UnKnow requestType.\n"
            "Error: CHttp Request failed! Incorrect szUrl.\n"
            "Error: CHttp Request failed! pHandler== null.");
}

TEST_F(HttpFacade, WorksAgainAfterARestart) {
  EXPECT_EQ(Fetch(EMHTTP_METHOD_WWW, {.body = "1"}), "ok 1");
  const auto before = RunableTaskExecutor::instance();
  // Ends both singletons, then destroys the executor's scene object. The next Instance() has to
  // build a new facade with a new executor, and the old reference tests false.
  before->CleanupStaticVariables();
  CHttp::Instance()->CleanupStaticVariables();
  scenix::Destroy(before->GetSceneObject());
  EXPECT_EQ(Fetch(EMHTTP_METHOD_WWW, {.body = "2"}), "ok 2");
  EXPECT_FALSE(before);
}

// Writes its letter at each step and ends after count steps; a count below 0 throws at the first.
// The 100 seconds it awaits don't hold it back: the executor resumes it at its next turn.
struct Letters : IRunnableTask {
  Letters(std::string& steps, char letter, int count)
      : steps(steps), letter(letter), count(count) {}
  scenix::Routine OnExcute() override {
    for (;; co_await scenix::Seconds(100)) {
      steps += letter;
      if (count < 0) throw scenix::Error("a task failed");
      if (--count == 0) co_return;
    }
  }
  std::string& steps;
  char letter;
  int count;
};

TEST_F(HttpFacade, TheExecutorGoesOnWhereTheLastFrameStopped) {
  std::string steps;
  const auto executor = RunableTaskExecutor::instance();
  executor->SetMaxConcurrent(2);
  for (const auto& [letter, count] : {std::pair('A', 3), {'B', 2}, {'C', 3}, {'X', -1}, {'D', 1}}) {
    executor->AddTask(std::make_shared<Letters>(steps, letter, count));
  }
  for (int frame = 0; frame < 6; ++frame) {
    scenix::FrameLoop::Step(0);
    steps += ' ';
  }
  // Two steps a frame, in a ring: A B, then C X, then D and A again. X has thrown and D is
  // finished, so both drop out; B C and A C follow, and the sixth frame has nothing to do.
  EXPECT_EQ(steps, "AB CX DA BC AC  ");
  EXPECT_EQ(Log(), "Error: a task failed");
}

}  // namespace
}  // namespace Druv::Base
