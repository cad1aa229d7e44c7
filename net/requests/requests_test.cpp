#include "engine/device/preferences.h"
#include "engine/frame/dispatcher.h"
#include "engine/frame/frame_loop.h"
#include "engine/web/test_silent_server.h"
#include "net/requests/http_utils.h"
#include "net/requests/http_utils_with_dns.h"
#include "net/test_network.h"
#include "net/test_peer.h"

namespace Druv::Script {
namespace {

using scenix::TestServer;
using testing::HasSubstr;
using testing::MatchesRegex;

class Requests : public HttpDnsTest {
 protected:
  Requests() {
    Run(R"(
      http, utils = CS.Druv.Script.HttpUtilsWithDNS.Instance, CS.Druv.Script.HttpUtils.Instance
      req = add(CS.Druv.Script.HTTPReq)
      function outcome(asked, ...) assert(asked == url) note(...) end
    )");
  }

  void Serve(TestServer::Handler handler, bool overTls = false) {
    server.emplace(std::move(handler), overTls ? "game.localhost" : "");
    Set("url", server->Url("/x", "game.localhost"));
  }
  void SwitchOn() {
    Teach("game.localhost", {"127.0.0.1"});
    Run("assert(http:SetDNSServiceEnable(true) and http.Inited)");
  }
  std::string Ask(const std::string& call) {
    Run(call);
    return Notes();
  }
  static Answer Picture() {
    const scenix::Bytes file = scenix::Create<scenix::Texture>(5, 3)->EncodePng();
    return {.body = {file.begin(), file.end()}};
  }

  std::optional<TestServer> server;
};

struct Shapes {
  const char* call;
  const char* success;
  const char* failure;
  const char* withoutUrl;
};
const Shapes kShapes[] = {
    {"http:Get(url, 30, outcome)", "false,false,nil,200,hi", "true,false,#,404,nil",
     "true,false,url is null or empty,404,nil"},
    {"http:Post(url, 30, {'a', 1}, outcome)", "false,false,nil,200,hi", "true,false,#,404,",
     "true,false,url is null or empty,404,nil"},
    {"http:RequestRecord_Raw(url, note)", "hi,false", "nil,true", "nil,true"},
    {"http:HttpPostJson(url, '{}', note)", "hi,nil,hi", "nil,#,nil",
     "nil,url is null or empty,nil"},
    {"http:RequestRecord(url, note)", "hi", "nil", "nil"},
    {"http:RequestRecord_Timeout(url, 30, note)", "hi,nil,hi", ",404 [^,]*,nil", "nil,nil,nil"}};

TEST_F(Requests, EachOperationReportsInItsOwnShape) {
  SwitchOn();
  for (const auto& [call, success, failure, withoutUrl] : kShapes) {
    SCOPED_TRACE(call);
    Serve(FailingAtFirst(3, {.body = "hi"}));
    EXPECT_EQ(Ask(call), success);
    EXPECT_EQ(*scenix::FindHeader(server->GetRequests().at(3).headers, "Host"), "game.localhost");

    Serve([](const Request&) { return Answer{.status = 404}; });
    std::string pattern = failure;
    if (const size_t at = pattern.find('#'); at != pattern.npos) {
      pattern.replace(at, 1, "Max retry count \\(3\\) exceeded: 404 [^,]*");
    }
    EXPECT_THAT(Ask(call), MatchesRegex(pattern));
    EXPECT_EQ(server->GetRequests().size(), 4u);

    Run(std::string("url = '' ") + call);
    EXPECT_EQ(Notes(0), withoutUrl);
  }
}

TEST_F(Requests, WithoutAnAddressTheFirstFailureIsTheLast) {
  Serve([](const Request&) { return Answer{.status = 503}; });
  EXPECT_EQ(Ask("http:Get(url, 30, outcome)"),
            "true,false,DNS resolve failed after retry 0,503,nil");
  EXPECT_EQ(Ask("url = 'no address' http:Get(url, 30, outcome)"),
            "true,false,DNS resolve failed after retry 0,0,nil");
}

TEST_F(Requests, AnHttpsRetryCarriesAnyBytesThroughTheTlsClient) {
  SwitchOn();
  Set("bytes", Pattern(70'000));
  Serve(FailingAtFirst(2, {.body = Pattern(70'000), .chunked = true}), true);
  EXPECT_EQ(Ask("http:GetRaw(url, 30, function(got) note(got == bytes) end)"), "true");
  EXPECT_EQ(server->GetRequests().back().serverName, "game.localhost");
  EXPECT_THAT(server->GetRequests().back().head, HasSubstr("KelvoDNSSslClient"));

  Serve(FailingAtFirst(1, {}), true);
  EXPECT_EQ(Ask("http:Post(url, 30, {'b', 'x y', 'a', '中&'}, outcome)"), "false,false,nil,200,");
  EXPECT_EQ(server->GetRequests().back().body, "b=x%20y&a=%E4%B8%AD%26");
}

TEST_F(Requests, AFormMustBePairsWithKeysOfTheirOwn) {
  Run(R"(url = "http://a.test"
         http:Post(url, 1, {"a"}, outcome) utils:Post(url, 1, {"a"}, outcome)
         assert(not pcall(http.Post, http, url, 1, {"k", "v", "k", "w"}, outcome))
         assert(not pcall(utils.Post, utils, url, 1, {"k", "v", "k", "w"}, outcome)))");
  EXPECT_EQ(Notes(0), "true,false,Invalid body format,0,");
}

TEST_F(Requests, AnUploadIsSentOnce) {
  SwitchOn();
  Serve(FailingAtFirst(1, {}));
  EXPECT_EQ(Ask("http:PostBytes(url, 'data', note)"), "false");
  EXPECT_EQ(Ask("http:ReqPostBytes(url, 'data', note)"), "true");
  EXPECT_EQ(server->GetRequests().size(), 2u);
  Serve([](const Request&) { return Answer{.status = 500}; });
  EXPECT_EQ(Ask("http:PostBytes(url, 'data', note)"), "false");
}

TEST_F(Requests, TheOlderUploadTellsOnlyThatItsDataHasLeft) {
  TestPeer silent;
  Set("url", scenix::Format("http://127.0.0.1:{0}/", silent.GetPort()));
  Run("utils:ReqPostBytes(url, 'data', note)");
  silent.Accept();
  EXPECT_THAT(silent.ReadUpTo("\r\n\r\ndata"), testing::EndsWith("data"));
  silent.StopListening();
  Run("utils:ReqPostBytes(url, 'data', note)");
  EXPECT_EQ(Notes(0), "true; false");
  EXPECT_THAT(Log(), HasSubstr("Error: ReqPostBytes error:http://"));
}

TEST_F(Requests, TheOlderUploadWaitsForNobodyElsesAnswer) {
  const scenix::SilentServer server(5);
  Set("url", server.Url("/"));
  Run("utils:ReqPostBytes(url, 'data', note)");
  EXPECT_EQ(Notes(0), "true");
}

TEST_F(Requests, PicturesAreKeptUntilTheyAreReleased) {
  SwitchOn();
  Serve(FailingAtFirst(1, Picture()), true);
  EXPECT_EQ(Ask("http:DownLoadImage(url, function(got) sprite = got note(got.texture.width) end)"),
            "5");
  EXPECT_EQ(Ask("http:DownLoadRawImage(url, function(got) texture = got note(got.height) end)"),
            "3");
  Run(R"(http:DownLoadImage(url, function(got) note(got == sprite) end)
         under = sprite.texture
         http:ReleaseImage(url))");
  EXPECT_EQ(Notes(0), "true");
  scenix::FrameLoop::Step(0);
  Run("assert(IsNull(sprite) and IsNull(under) and IsNull(texture) and #http.downSpriteDic == 0)");

  Serve([](const Request&) { return Answer{.body = "<html>"}; });
  EXPECT_EQ(Ask("http:DownLoadImage(url, note)"),
            "Max retry count (3) exceeded: what arrived is no picture");
  EXPECT_EQ(Ask("http:DownLoadRawImage(url, note)"), "nil");
}

TEST_F(Requests, AUrlIsResolvedOrHandedBackWithTheReason) {
  Teach("a.test", {"203.0.113.7"});
  EXPECT_EQ(Ask("http:ResolveAndReplaceIP('http://a.test/x', note)"),
            "false,http://a.test/x,DNSServices NOT OPEN");
  EXPECT_EQ(Ask("http:ResolveAndReplaceIP('http://a.test/x', note, true)"),
            "true,http://203.0.113.7/x,nil");
  EXPECT_EQ(Ask("http:ResolveAndReplaceIP('http://b.test', note)"), "false,http://b.test,nil");
  EXPECT_EQ(Ask("http:ResolveAndReplaceIP('http://b.test', note)"),
            "false,http://b.test,URL Invalid or ALL DNS Fail");
}

TEST_F(Requests, TheOlderClientsTryOnceAndDeliverWhatHasArrived) {
  Serve([](const Request& request) { return Answer{.status = 404, .body = "no" + request.body}; });
  EXPECT_EQ(Ask("req:RequestRecord(url, note)"), "no");
  EXPECT_EQ(Ask("req:RequestRecord_Raw(url, note)"), "no,true");
  EXPECT_THAT(Ask("req:HttpPostJson(url, '{}', note)"), MatchesRegex("no\\{\\},404 .*,no\\{\\}"));
  EXPECT_EQ(Ask("req:RequestFriendsRecords(url, {'1', 'a\"'}, note)"), R"(no["1","a\""])");
  EXPECT_EQ(Ask("req:DownLoadImage(url, note)"), "404 Not Found");
  EXPECT_THAT(Ask("utils:Post(url, 30, {'a', 1, 'b', 2}, outcome)"),
              MatchesRegex("false,true,404 .*,404,noa=1&b=2"));
  Run("notice = add(CS.Druv.Script.Notice) notice:GetJson(url, note) notice:GetJson(url, note)");
  EXPECT_EQ(Notes(2), "no; no");
  Run("assert(next(notice.requestList) == nil and notice.requestIndex == 2)");
  EXPECT_EQ(server->GetRequests().size(), 8u);
}

TEST_F(Requests, TheOlderClientsHandOverOnlyWhileBothSwitchesAreOn) {
  SwitchOn();
  Serve(FailingAtFirst(2, {.body = "hi"}));
  EXPECT_EQ(Ask("req:RequestRecord(url, note)"), "");
  scenix::Preferences::SetInt("sw_use_new_httpWithDNS", 1);
  EXPECT_EQ(Ask("utils:Get(url, 30, outcome)"), "false,false,nil,200,hi");
  Run("assert(req.downSpriteDic == http.downSpriteDic)");
}

TEST_F(Requests, ARestartEndsRequestsSilentlyAndTheClientsAreMadeAgain) {
  Serve([picture = Picture()](const Request&) { return picture; });
  Ask("req:DownLoadImage(url, function(got) sprite = got note() end)");
  Run("http:Get(url, 30, note) utils:Get(url, 30, note) req:RequestRecord(url, note)");
  for (const char* name : {"http", "utils", "req"}) {
    scenix::DestroyImmediate(
        (*lua.GetGlobals().Get<scenix::Ref<scenix::Component>>(name))->GetSceneObject());
  }
  Run("assert(IsNull(sprite))");
  EXPECT_EQ(HttpUtils::Instance()->GetName(), "Druv.Script.HttpUtils");
  EXPECT_EQ(Ask(R"(CS.Druv.Script.HttpUtilsWithDNS.Instance:StartScenixCoroutine(
                     CS.Druv.Base.WWW(url, 30), function() note("done") end))"),
            "done");
}

// The game may begin in the frame in which the phone ends it.
TEST_F(Requests, ThereIsAnHttpClientUntilTheLastFrameIsOver) {
  const auto end = [] { scenix::DestroyImmediate(HttpUtils::Instance()->GetSceneObject()); };
  end();
  bool isThere = false;
  scenix::Dispatcher::Post([&] {
    scenix::FrameLoop::Quit();
    isThere = static_cast<bool>(HttpUtils::Instance());
  });
  scenix::FrameLoop::Run();
  EXPECT_TRUE(isThere);
  if (isThere) end();
  EXPECT_FALSE(HttpUtils::Instance());
}

}  // namespace
}  // namespace Druv::Script
