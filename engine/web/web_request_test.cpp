/*
 * Sends real requests to test servers, to local files and into a package, then compares what the
 * caller sees with what the server received. Many tests go through Finish, which blocks until the
 * request is done; where delivery by frames matters, they step the frame loop themselves.
 * TestServer answers through a handler and records the requests, while SilentServer serves the
 * tests about connections that get no answer. Handlers refer to local variables of their test, so
 * those are declared before the server and outlive it.
 */
#include "engine/web/web_request.h"

#include <chrono>
#include <iterator>
#include <latch>

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <zip.h>

#include "engine/asset/package_reader.h"
#include "engine/base/file.h"
#include "engine/base/test_folder.h"
#include "engine/frame/frame_loop.h"
#include "engine/lua/lua_env.h"
#include "engine/object/register.h"
#include "engine/scene/scene_object.h"
#include "engine/web/authorities.h"
#include "engine/web/test_server.h"
#include "engine/web/test_silent_server.h"
#include "engine/web/web_form.h"

namespace scenix {
namespace {

using testing::HasSubstr;
using Answer = TestServer::Answer;
using Request = TestServer::Request;

// The request is done on return, and a sink has had its pieces by then, without a frame. Options
// passed as a named variable are copied, so a test can change them and send again.
SharedRef<WebRequest> Finish(WebRequestOptions options) {
  auto request = WebRequest::Send(std::move(options));
  request->Wait();
  return request;
}

// Keeps every byte, also a byte-order mark, which GetText would remove.
std::string BodyOf(const WebRequest& request) {
  return {request.GetBody().begin(), request.GetBody().end()};
}

// Fetches for scripts.
class Fetcher : public Component {
 public:
  void Fetch(const std::string& url, const Delegate<void()>& callback) {
    // Finish blocks, so the request is already done when the routine begins to wait for it. This
    // is the case in which a callback could most easily run inside the call.
    StartRoutine(CallWhenDone(Finish({.url = url}), callback));
  }
  // Takes its parameters by value because they then live in the coroutine's frame; references
  // could dangle once Fetch has returned.
  static Routine CallWhenDone(SharedRef<WebRequest> request, Delegate<void()> callback) {
    co_await request;
    callback();
  }
};
const auto kFetcher = Register<Fetcher, Component>().Method<&Fetcher::Fetch>();

// The numbers 0 to 249999 in a row: 10 + 180 + 2700 + 36000 + 450000 + 900000 = 1388890 bytes.
// That is more than the 1 MiB or so that a sink gets in one frame, and as the text keeps changing,
// a lost or swapped piece shows.
const std::string kLong = [] {
  std::string text;
  for (int i = 0; i < 250'000; ++i) text += std::to_string(i);
  return text;
}();

TEST(WebRequest, GoodAnswer) {
  TestServer server([](const Request&) {
    return Answer{.headers = {{"Content-Type", "text/plain"}}, .body = "\xEF\xBB\xBFhello"};
  });
  const auto request =
      Finish({.url = server.Url("/a file?x=1"), .headers = {{"Range", "bytes=0-"}}});
  EXPECT_EQ(request->GetResult(), WebResult::Success);
  EXPECT_EQ(request->GetError(), std::nullopt);
  EXPECT_EQ(request->GetStatus(), 200);
  EXPECT_EQ(request->GetText(), "hello");
  // Counts the bytes as they came: three of the mark and five of the text.
  EXPECT_EQ(request->GetDownloadedBytes(), 8u);
  EXPECT_EQ(request->GetProgress(), 1);
  // Asked for in lower case, though the server wrote it with capitals.
  EXPECT_EQ(*request->GetHeader("content-type"), "text/plain");
  EXPECT_EQ(request->GetHeader("etag"), std::nullopt);
  const Request sent = server.GetRequests().at(0);
  // The space is escaped on the way, while the question mark still begins the query.
  EXPECT_EQ(sent.target, "/a%20file?x=1");
  EXPECT_EQ(*FindHeader(sent.headers, "Range"), "bytes=0-");
}

// The script's assert runs right after Fetch, within the same call from C++. Had the callback
// already run, `answers` would be one above `before` and the assert would fail; it may change only
// in the frame that follows.
TEST(WebRequest, AScriptIsNeverAnsweredInsideTheCallThatAsks) {
  TestServer server([](const Request&) { return Answer{}; });
  LuaEnv env;
  env.GetGlobals().Set("fetcher", SceneObject::Create("fetcher")->AddComponent<Fetcher>());
  env.GetGlobals().Set("url", server.Url("/"));
  // In the first round `answers` is still nil in Lua, which is why the script reads it with "or
  // 0"; the second round starts from 1.
  for (int answers = 1; answers <= 2; ++answers) {
    env.Run(R"(
      local before = answers or 0
      fetcher:Fetch(url, function() answers = before + 1 end)
      assert((answers or 0) == before))");
    FrameLoop::Step(0);
    EXPECT_EQ(env.Run("return answers").at(0).ToInt(), answers);
  }
  FrameLoop::Reset();
}

TEST(WebRequest, Results) {
  struct Case {
    const char* name;
    Answer answer;
    WebResult result;
    int64_t status;
    // Null when no error is expected, else a part of the reason.
    const char* error;
    const char* body;
  };
  // The server finds an answer by its index here, so the order matters. In "cut chunks" five bytes
  // are let through: the chunk's size line "3\r\n" takes three of them, which leaves "al" of the
  // body. The shift in "endless" needs 64 bits and announces 1 TiB.
  const Case cases[] = {
      {"empty body", {}, WebResult::Success, 200, nullptr, ""},
      {"no length", {.body = "all", .announced = -1}, WebResult::Success, 200, nullptr, "all"},
      {"chunks", {.body = "all", .chunked = true}, WebResult::Success, 200, nullptr, "all"},
      {"unchanged", {.status = 304}, WebResult::Success, 304, nullptr, ""},
      {"missing",
       {.status = 404, .body = "page"},
       WebResult::ProtocolError,
       404,
       "404 Not Found",
       "page"},
      {"cut", {.body = "all", .cutAfter = 2}, WebResult::ConnectionError, 200, "", "al"},
      {"cut chunks",
       {.body = "all", .chunked = true, .cutAfter = 5},
       WebResult::ConnectionError,
       200,
       "",
       "al"},
      {"short", {.body = "all", .announced = 9}, WebResult::ConnectionError, 200, "", "all"},
      {"loop",
       {.status = 302, .headers = {{"Location", "/loop"}}},
       WebResult::ConnectionError,
       0,
       "",
       ""},
      {"endless",
       {.body = "all", .announced = int64_t{1} << 40},
       WebResult::ConnectionError,
       200,
       "too large",
       ""},
  };
  TestServer server([&](const Request& request) {
    // The case "loop" has index 8 and redirects to /loop, which must give the same answer again
    // for the redirects to go on. A case inserted before it has to change this number.
    return cases[std::stoul(request.target.substr(1) == "loop" ? "8" : request.target.substr(1))]
        .answer;
  });
  for (size_t i = 0; i < std::size(cases); ++i) {
    SCOPED_TRACE(cases[i].name);
    const auto request = Finish({.url = server.Url("/" + std::to_string(i))});
    EXPECT_EQ(request->GetResult(), cases[i].result);
    EXPECT_EQ(request->GetStatus(), cases[i].status);
    EXPECT_EQ(BodyOf(*request), cases[i].body);
    // Stops the test on a mismatch, because the error is dereferenced below.
    ASSERT_EQ(request->GetError() == std::nullopt, cases[i].error == nullptr);
    if (cases[i].error != nullptr) {
      EXPECT_THAT(*request->GetError(), HasSubstr(cases[i].error));
    } else {
      EXPECT_EQ(request->GetProgress(), 1);
    }
  }
}

// Send still returns a request for options that make no sense, and the fault shows as its result.
// The line breaks in the header and in the method would otherwise add lines to what is sent;
// status 0 says that no answer came.
TEST(WebRequest, WhatCannotBeSentFailsAsARequest) {
  const std::pair<WebRequestOptions, const char*> cases[] = {
      {{.url = ""}, "no web address"},
      {{.url = "http://127.0.0.1:1/"}, "connect"},
      {{.url = "gopher://127.0.0.1/"}, "gopher"},
      {{.url = "http://127.0.0.1/", .headers = {{"X", "a\r\nHost: b"}}}, "not one line"},
      {{.method = "GET / HTTP/1.1\r\n", .url = "http://127.0.0.1/"}, "no request method"},
  };
  for (const auto& [options, reason] : cases) {
    const auto request = Finish(options);
    EXPECT_EQ(request->GetResult(), WebResult::ConnectionError);
    EXPECT_EQ(request->GetStatus(), 0);
    EXPECT_THAT(*request->GetError(), HasSubstr(reason));
  }
}

TEST(WebRequest, BodiesAndMethods) {
  TestServer server([](const Request&) { return Answer(); });
  const std::string url = server.Url("/");
  // The zero byte in the middle shows that the body is sent by its length and not as a C string.
  Finish({.method = "POST", .url = url, .body = {'a', 0, 'b'}});
  // The length given here is wrong on purpose: the server must still receive the one byte "x".
  Finish({.method = "PUT", .url = url, .headers = {{"Content-Length", "7"}}, .body = {'x'}});
  // Both fields have the same name, and both must arrive, in this order.
  Finish(MakeForm(url, {{"name", "a b&c"}, {"name", "\xC3\xA4"}}));
  const WebFormPart part{.name = "fi\"le",
                         .fileName = "a\r\nb.log",
                         .contentType = "application/octet-stream",
                         .content = {'1', '\n'}};
  Finish(MakeMultipartForm(url, {&part, 1}));
  const auto requests = server.GetRequests();
  // Stops here if a request is missing, as the indices below would reach past the end.
  ASSERT_EQ(requests.size(), 4u);
  EXPECT_EQ(requests[0].method, "POST");
  // The length is given because the literal would otherwise end at its zero byte.
  EXPECT_EQ(requests[0].body, std::string("a\0b", 3));
  // No content type was asked for, so none may be added.
  EXPECT_EQ(FindHeader(requests[0].headers, "Content-Type"), nullptr);
  EXPECT_EQ(requests[1].method, "PUT");
  EXPECT_EQ(requests[1].body, "x");
  EXPECT_EQ(requests[2].body, "name=a+b%26c&name=%C3%A4");
  const std::string type = *FindHeader(requests[3].headers, "Content-Type");
  // The boundary is random, so it is read back from the header. The first equals sign is its own,
  // as only "multipart/form-data; boundary" stands before it.
  const std::string boundary = type.substr(type.find('=') + 1);
  // The content's own newline is followed by the line break of the closing boundary, hence
  // "1\n\r\n--".
  EXPECT_EQ(requests[3].body,
            "--" + boundary +
                "\r\nContent-Disposition: form-data; name=\"fi%22le\"; filename=\"a%0D%0Ab.log\""
                "\r\nContent-Type: application/octet-stream\r\n\r\n1\n\r\n--" +
                boundary + "--\r\n");
}

TEST(WebRequest, RedirectIsFollowed) {
  TestServer server([](const Request& request) {
    if (request.target == "/new") return Answer{.body = "moved"};
    return Answer{.status = 302, .headers = {{"Location", "/new"}, {"X", "old"}}, .body = "page"};
  });
  const auto request = Finish({.url = server.Url("/old")});
  EXPECT_EQ(request->GetText(), "moved");
  // Headers of the redirecting answer must not mix with those of the last one.
  EXPECT_EQ(request->GetHeader("X"), std::nullopt);
  // Stays the URL that was asked for, not the one it led to.
  EXPECT_EQ(request->GetUrl(), server.Url("/old"));
}

TEST(WebRequest, RedirectNeverLeadsFromHttpsToHttp) {
  // Without this trust each request to the secure server would fail for its certificate, and the
  // failure of /away would prove nothing.
  Authorities::Trust(TestAuthority::Get().GetCertificate());
  TestServer plain([](const Request&) { return Answer{.body = "anybody's"}; });
  TestServer secure(
      [&](const Request& request) {
        if (request.target == "/new") return Answer{.body = "moved"};
        // /old leads to /new on the same server, the counterpart that must work; any other target
        // leads to the plain server.
        const std::string to = request.target == "/old" ? "/new" : plain.Url("/");
        return Answer{.status = 302, .headers = {{"Location", to}}};
      },
      "127.0.0.1");
  EXPECT_EQ(Finish({.url = secure.Url("/old")})->GetText(), "moved");
  EXPECT_EQ(Finish({.url = secure.Url("/away")})->GetResult(), WebResult::ConnectionError);
  // The result alone could also come from a failure after the request; this shows that none
  // reached the plain server.
  EXPECT_TRUE(plain.GetRequests().empty());
}

// Addresses in a path or a query are no hosts and must stay, as must a host that is a name and a
// path without a scheme.
TEST(WebRequest, OnlyAnAddressGivesWayToTheServersName) {
  const struct {
    const char* given;
    const char* url;
    const char* connectTo;
  } cases[] = {
      {"https://10.0.0.1/a?b=10.0.0.1", "https://game.test/a?b=10.0.0.1", "10.0.0.1"},
      {"https://me:pw@10.0.0.1:8443?x=@", "https://me:pw@game.test:8443?x=@", "10.0.0.1"},
      {"https://[::1]:8443/", "https://game.test:8443/", "[::1]"},
      {"https://cdn.test/10.0.0.1", "https://cdn.test/10.0.0.1", ""},
      {"/a/file", "/a/file", ""},
  };
  for (const auto& [given, url, connectTo] : cases) {
    WebRequestOptions options{.url = given};
    NameTheServer(options, "game.test");
    EXPECT_EQ(options.url, url);
    EXPECT_EQ(options.connectTo, connectTo);
    // Holds for every case, also where the URL was left alone.
    EXPECT_EQ(*FindHeader(options.headers, "Host"), "game.test");
  }
}

// A body of exactly the limit passes, one byte more fails. The third case announces 400 << 20
// bytes but stops after 10, so only the announcement can end it. The fourth announces no length
// and stops after 900, so the bytes that came must be counted against the limit of 500.
TEST(WebRequest, StopsAtItsLimitWhateverTheServerAnnounces) {
  const std::string body(1000, 'x');
  const struct {
    Answer answer;
    int64_t limit;
    WebResult result;
  } cases[] = {
      {{.body = body}, 1000, WebResult::Success},
      {{.body = body}, 999, WebResult::DataError},
      // These two would never end by themselves.
      {{.body = body, .announced = 400 << 20, .holdAfter = 10}, 1000, WebResult::DataError},
      {{.body = body, .announced = -1, .holdAfter = 900}, 500, WebResult::DataError},
  };
  for (const auto& one : cases) {
    TestServer server([&](const Request&) { return one.answer; });
    // With this time-out, a limit that does not work makes the test fail with another result
    // instead of blocking for good.
    const auto request = WebRequest::Send({.url = server.Url("/"), .timeoutSeconds = 60});
    // Set after sending, so part of the answer, or all of it, may have come already; the limit has
    // to hold then too.
    request->LimitBody(one.limit);
    request->Wait();
    EXPECT_EQ(request->GetResult(), one.result) << one.limit;
    // What came before the limit was passed is not kept.
    EXPECT_EQ(request->GetBody().size(), one.result == WebResult::Success ? body.size() : 0);
  }
}

TEST(WebRequest, CertificateIsCheckedForTheNameThatCounts) {
  Authorities::Trust(TestAuthority::Get().GetCertificate());
  TestServer server([](const Request&) { return Answer{.body = "secret"}; }, "game.test");
  const auto named = Finish({.url = server.Url("/", "game.test"), .connectTo = "127.0.0.1"});
  EXPECT_EQ(named->GetText(), "secret");
  WebRequestOptions byAddress{.url = server.Url("/")};
  NameTheServer(byAddress, "game.test");
  EXPECT_EQ(Finish(byAddress)->GetText(), "secret");
  for (const Request& request : server.GetRequests()) {
    // The name sent in the TLS handshake, which has to match as well as the Host line.
    EXPECT_EQ(request.serverName, "game.test");
    EXPECT_THAT(*FindHeader(request.headers, "Host"), testing::StartsWith("game.test"));
  }

  const auto wrongName = Finish({.url = server.Url("/", "other.test"), .connectTo = "127.0.0.1"});
  const auto wrongAddress = Finish({.url = server.Url("/")});
  // A Host line alone does not change which name the certificate is checked for: that remains the
  // address in the URL.
  const auto onlyAHeader = Finish({.url = server.Url("/"), .headers = {{"Host", "game.test"}}});
  for (const auto& request : {wrongName, wrongAddress, onlyAHeader}) {
    EXPECT_EQ(request->GetResult(), WebResult::ConnectionError);
    EXPECT_THAT(*request->GetError(), HasSubstr("SSL"));
  }
  // Just the two good requests arrived. The other three failed before anything of them was sent to
  // the server.
  EXPECT_EQ(server.GetRequests().size(), 2u);
}

TEST(WebRequest, FiveConnectionsToAHostAtMost) {
  const SilentServer noHurry(0);
  // The delay makes the requests overlap; answered at once, they might never need five connections
  // together.
  TestServer server([](const Request&) { return Answer{.delay = std::chrono::milliseconds(5)}; });
  std::vector<SharedRef<WebRequest>> requests;
  for (int i = 0; i < 30; ++i) requests.push_back(WebRequest::Send({.url = server.Url("/")}));
  for (const auto& request : requests) request->Wait();
  EXPECT_EQ(server.GetRequests().size(), 30u);
  // Tests both sides: more than five would break the bound, fewer would mean that requests wait
  // without need.
  EXPECT_EQ(server.GetMostConnections(), 5);
}

// Five unanswered requests take up as many places as a host has. The next one can get its answer
// only if they stop counting, which must happen well within its own 5 s.
TEST(WebRequest, WhatIsNeverAnsweredKeepsNobodyElseFromAnAnswer) {
  SilentServer server(5, std::chrono::milliseconds(50));
  const auto next = server.Ask({.url = "/good", .timeoutSeconds = 5, .waitSeconds = 5});
  next->Wait();
  EXPECT_EQ(next->GetText(), "good");
}

// Places given up by silent requests are refilled, but not without end: with 20 such connections
// open, a further request gets none and ends by waitSeconds.
TEST(WebRequest, SilentConnectionsHaveABoundToo) {
  SilentServer server(20, std::chrono::milliseconds(0));
  const auto late = server.Ask({.url = "/good", .waitSeconds = 1});
  late->Wait();
  // Falls back to an empty text, so that a request without an error fails the check instead of
  // reading an empty optional.
  EXPECT_THAT(late->GetError().value_or(""), HasSubstr("no free connection within 1 s"));
  EXPECT_EQ(server.GetMostConnections(), 20);
}

// Shows that timeoutSeconds does not run while a request waits for its connection, which
// waitSeconds bounds instead.
TEST(WebRequest, ItsTimeBeginsWithTheConnection) {
  SilentServer server(5);
  const auto patient = server.Ask({.url = "/", .timeoutSeconds = 1});
  // Gives up after two seconds without a connection, which is longer than the one second that
  // `patient` has. Had that time run from Send, `patient` would be over by now.
  server.Ask({.url = "/", .waitSeconds = 2})->Wait();  // lets time pass
  EXPECT_FALSE(patient->HasBegun());
  EXPECT_EQ(patient->GetResult(), WebResult::Running);
  // Frees a place, so that `patient` begins and its one second starts to count.
  server.DropFirst();
  patient->Wait();
  EXPECT_THAT(*patient->GetError(), HasSubstr("no whole answer within 1 s"));
}

// A pause of 400 ms is below the bound of 1 s and must not end the request, whereas an answer that
// stops after its first byte must.
TEST(WebRequest, ASlowAnswerIsNotSilence) {
  const TestServer server([](const Request& request) {
    if (request.target == "/stalled") return Answer{.body = "slow", .holdAfter = 1};
    return Answer{.body = "slow", .pause = std::chrono::milliseconds(400)};
  });
  // Sent without waiting, so it stalls while the slow answer comes in.
  const auto stalled = WebRequest::Send({.url = server.Url("/stalled"), .silenceSeconds = 1});
  EXPECT_EQ(Finish({.url = server.Url("/"), .silenceSeconds = 1})->GetText(), "slow");
  stalled->Wait();
  EXPECT_THAT(*stalled->GetError(), HasSubstr("kept silent for 1 s"));
}

TEST(WebRequest, EndsWhenAbortedOrDropped) {
  // Counted down by the handler once per request, so both are known to have reached the server
  // before either is ended.
  std::latch asked(2);
  TestServer server([&](const Request&) {
    asked.count_down();
    return Answer{.body = "all", .holdAfter = 1};
  });
  const auto aborted = WebRequest::Send({.url = server.Url("/")});
  auto dropped = WebRequest::Send({.url = server.Url("/")});
  asked.wait();
  aborted->Abort();
  // The result is there right after Abort, without a frame or a Wait.
  EXPECT_EQ(aborted->GetResult(), WebResult::ConnectionError);
  // The last reference goes, and the destructor aborts the running request.
  dropped = nullptr;
  // The server's end waits for both connections to be closed by the client.
}

TEST(WebRequest, SinkGetsTheBodyInPieces) {
  TestServer server([](const Request& request) {
    if (request.target == "/missing") return Answer{.status = 404, .body = "page"};
    return Answer{.body = kLong, .ranges = true};
  });
  std::string got;
  SharedRef<WebRequest> request;
  WebRequestOptions options{.url = server.Url("/"), .headers = {{"Range", "bytes=7-"}}};
  options.sink = [&](const uint8_t* data, size_t size) {
    // Reading `request` here is sound because sinks are called on the main thread, in a later
    // frame than the assignment below. The status must be known by the first piece.
    EXPECT_EQ(request->GetStatus(), 206);
    got.append(reinterpret_cast<const char*>(data), size);
    return true;
  };
  request = WebRequest::Send(options);
  while (!request->IsDone()) FrameLoop::Step(0.001);
  EXPECT_EQ(request->GetResult(), WebResult::Success);
  // The range starts at byte 7, so the first seven bytes must be missing and nothing else.
  EXPECT_EQ(got, kLong.substr(7));
  EXPECT_TRUE(request->GetBody().empty());

  options.url = server.Url("/missing");
  got.clear();
  request = Finish(options);
  EXPECT_EQ(got, "") << "an error page is no data";
  EXPECT_EQ(BodyOf(*request), "page");

  options.url = server.Url("/");
  // Refuses the first piece.
  options.sink = [](const uint8_t*, size_t) { return false; };
  EXPECT_EQ(Finish(options)->GetResult(), WebResult::DataError);
  // A sink that throws must end in the same result as one that refuses, and the exception must not
  // leave Wait.
  options.sink = [](const uint8_t*, size_t) -> bool { throw Error("expected"); };
  EXPECT_EQ(Finish(options)->GetResult(), WebResult::DataError);

  // The game lets go of a request while it receives.
  int calls = 0;
  // Lets go of the last reference the test has while the request is calling it. DeliverToSinks
  // holds another until the call returns; after that the destructor aborts.
  options.sink = [&](const uint8_t*, size_t) {
    ++calls;
    request = nullptr;
    return true;
  };
  request = WebRequest::Send(options);
  while (request != nullptr) FrameLoop::Step(0.001);
  // One more frame in which a second piece could be delivered: the body is longer than what one
  // frame hands over, so a request still alive would call again.
  FrameLoop::Step(0.001);
  EXPECT_EQ(calls, 1);
}

TEST(WebRequest, LocalFiles) {
  const TestFolder folder;
  // The name has a space, something that looks like an escape, and a number sign. Decoding it or
  // cutting it at the number sign would lead to another file.
  WriteFileAtomic(folder / "a %20#b", kLong);
  WriteFileAtomic(folder / "empty", "");
  const std::string path = (folder / "a %20#b").string();
  // The same file as a plain path and with the scheme in either case.
  for (const std::string& url : {path, "file://" + path, "FILE://" + path}) {
    const auto request = Finish({.url = url});
    EXPECT_EQ(request->GetResult(), WebResult::Success);
    EXPECT_EQ(request->GetStatus(), 200);
    EXPECT_EQ(BodyOf(*request), kLong);
  }
  // Progress cannot be a share of zero bytes here, yet it must be 1 after a good end.
  EXPECT_EQ(Finish({.url = (folder / "empty").string()})->GetProgress(), 1);
  for (const char* name : {"none", ""}) {
    const auto request = Finish({.url = (folder / name).string()});
    EXPECT_EQ(request->GetResult(), WebResult::ConnectionError);
    // The reason has to name the path, so that a missing file can be found from the message.
    EXPECT_THAT(*request->GetError(), HasSubstr((folder / name).string()));
  }
}

TEST(WebRequest, FilesOfAPackedApplication) {
  const TestFolder folder;
  const std::string archive = (folder / "game.zip").string();
  zip_t* zip = zip_open(archive.c_str(), ZIP_CREATE, nullptr);
  // The last argument of zip_source_buffer is 0, so libzip neither copies nor frees the data. They
  // must last until zip_close, which reads them; kLong outlives the test.
  zip_file_add(zip, "lists/files.txt", zip_source_buffer(zip, kLong.data(), kLong.size(), 0), 0);
  // Only now is the archive written, so the reader is set up after it.
  ASSERT_EQ(zip_close(zip), 0);
  PackageReader::SetUp(archive);
  EXPECT_EQ(BodyOf(*Finish({.url = PackageReader::GetRoot() + "/lists/files.txt"})), kLong);
  // The second path names a file that does exist beside the package's content, but a path must not
  // climb out of the package.
  for (const char* name : {"/lists/none", "/../game.zip"}) {
    const auto request = Finish({.url = PackageReader::GetRoot() + name});
    EXPECT_EQ(request->GetResult(), WebResult::ConnectionError);
    EXPECT_EQ(request->GetStatus(), 0);
  }
  // Sets the reader up with another path, so that it does not stay with this archive after the
  // test.
  PackageReader::SetUp(folder.Path());
}

}  // namespace
}  // namespace scenix
