#include "net/dns/samples/dns_example.h"

#include "engine/base/log.h"
#include "engine/base/text.h"
#include "engine/frame/time.h"
#include "engine/object/enum_name.h"
#include "engine/object/register.h"
#include "net/dns/dns_api.h"
#include "net/dns/samples/sample_settings.h"

namespace Kelvo::Network::DNS {

using scenix::Format;
using scenix::Routine;
using Api = KelvoScenixDNSApi;
using enum DNSStrategy;

namespace {

constexpr float kResolveSeconds = 15;
constexpr float kRequestSeconds = 30;
constexpr auto Say = &KelvoDNSExample::Log;

std::string StrategyName() {
  return scenix::EnumName(Api::Instance()->GetCurrentStrategy());
}

void Switch(DNSStrategy strategy, const char* line) {
  Api::Instance()->SetStrategy(strategy);
  Say(line + StrategyName());
}

// What a test says of a request.
struct Telling {
  const char* title;
  bool failures;   // the error, and a time-out
  size_t preview;  // characters of the body; 0: nothing of it
  const char* afterwards = nullptr;
};
constexpr Telling kGet = {"Result", true, 200};
constexpr Telling kPost = {"Result", true, 300};
constexpr Telling kResult = {"Result", true, 0};
constexpr Telling kFirst = {"First request", false, 0};
constexpr Telling kSecond = {"Second request", false, 0,
                             "  Check logs above - second request should show 'Cache hit'"};
constexpr Telling kDisabled = {"DNSDisable request", false, 0};

// A GET, or a POST when there is `json`. An answer that comes too late is still told.
Routine Send(std::string url, Telling telling, std::string json = {}) {
  const auto isAnswered = std::make_shared<bool>(false);
  const Api::RequestCallback tell = [=](bool success, const MaybeText& body, int64_t code,
                                        const std::optional<TextMap>&, const MaybeText& error) {
    *isAnswered = true;
    Say(Format("  {0}: success={1}, httpCode={2}", telling.title, success, code));
    if (!success && telling.failures) Say("  Error: " + error.value_or(""));
    if (success && telling.preview > 0) {
      Say(Format("  Body length: {0}", scenix::Utf16Length(*body)));
      Say("  Body preview: " + Preview(*body, telling.preview));
    }
    if (telling.afterwards != nullptr) Say(telling.afterwards);
  };
  if (json.empty()) {
    Api::Instance()->SendGetRequest(url, {}, tell, 0);
  } else {
    Api::Instance()->SendPostRequest(url, {json.begin(), json.end()},
                                     {{"Content-Type", "application/json"}}, tell, 0);
  }
  co_await WaitUnscaled(*isAnswered, kRequestSeconds);
  if (!*isAnswered && telling.failures) Say("  Request TIMEOUT");
}

void Tell(const DNSEntity& entity) {
  Say("  Resolve SUCCESS:");
  Say("    Host: " + entity.Host);
  Say("    IP: " + entity.Ip);
  Say(Format("    TTL: {0}s", entity.TTL));
  Say("    DNS Service: " + entity.DnsService);
  Say("    Alternative IPs: " +
      (entity.AlternativeIps.empty() ? "none" : scenix::Join(entity.AlternativeIps, ", ")));
}

}  // namespace

void KelvoDNSExample::Log(const std::string& message) {
  scenix::Log::Info("[KelvoDNS-Test] " + message);
}

void KelvoDNSExample::Start() {
  if (_testUrl.empty()) _testUrl = Sample::EchoUrl("/get");
  if (_testPostUrl.empty()) _testPostUrl = Sample::EchoUrl("/post");
  KelvoDNSLogger::CurrentLevel = KelvoDNSLogger::LogLevel::Debug;
  Api::Instance()->Initialize(KelvoScenixDNSConfig::GetProductionConfig());
  Log("===== Kelvo DNS SDK Example Started =====");
  Log(Format("SDK Initialized: {0}", Api::Instance()->IsInitialized()));
  Log("Current Strategy: " + StrategyName());
  if (_autoRunOnStart) RunAllTests();
}

void KelvoDNSExample::RunAllTests() {
  if (run_.IsRunning()) return Log("Tests already running, please wait...");
  run_ = StartRoutine(RunTests());
}

Routine KelvoDNSExample::RunTests() {
  using E = KelvoDNSExample;
  static constexpr std::pair<const char*, Routine (E::*)()> kTests[] = {
      {"TestBasicResolve", &E::TestBasicResolve},
      {"TestGetRequest", &E::TestGetRequest},
      {"TestPostRequest", &E::TestPostRequest},
      {"TestDNSOnFailureStrategy", &E::TestDNSOnFailureStrategy},
      {"TestDNSFixedIntervalStrategy", &E::TestDNSFixedIntervalStrategy},
      {"TestCacheHit", &E::TestCacheHit},
      {"TestSwitchStrategy", &E::TestSwitchStrategy}};
  for (const auto& test : kTests) {
    if (&test != kTests) co_await scenix::Seconds(1);
    Log(Format("===== {0} START =====", test.first));
    co_await (this->*test.second)();
    Log(Format("===== {0} END =====\n", test.first));
  }
  Log("===== All Tests Completed =====");
}

Routine KelvoDNSExample::TestBasicResolve() {
  Log("Resolving: " + _testUrl);
  const auto isAnswered = std::make_shared<bool>(false);
  Api::Instance()->ResolveURL(
      _testUrl,
      [=](bool success, const scenix::SharedRef<DNSEntity>& entity, const MaybeText& error) {
        *isAnswered = true;
        success ? Tell(*entity) : Log("  Resolve FAILED: " + error.value_or(""));
      });
  co_await WaitUnscaled(*isAnswered, kResolveSeconds);
  if (!*isAnswered) Log("  Resolve TIMEOUT");
}

Routine KelvoDNSExample::TestGetRequest() {
  Log("GET: " + _testUrl);
  return Send(_testUrl, kGet);
}

Routine KelvoDNSExample::TestPostRequest() {
  Log("POST: " + _testPostUrl);
  const std::string json =
      Format(R"({{"test":"hello","timestamp":{0})", scenix::Time::UnixSeconds()) + '}';
  Log("  Body: " + json);
  return Send(_testPostUrl, kPost, json);
}

Routine KelvoDNSExample::TestDNSOnFailureStrategy() {
  Switch(DNSOnFailure, "  Strategy set to: ");
  Log("  Expected: domain first, DNS fallback on failure");
  Log("  Watch logs for '[StrategyExecutor]' entries to see the flow");
  return Send(_testUrl, kResult);
}

Routine KelvoDNSExample::TestDNSFixedIntervalStrategy() {
  Switch(DNSFixedInterval, "  Strategy set to: ");
  Log("  Expected: DNS resolve first, then IP request, fallback to domain on failure");
  return Send(_testUrl, kResult);
}

Routine KelvoDNSExample::TestCacheHit() {
  Api::Instance()->SetStrategy(DNSFixedInterval);
  Log("  Sending first request (should trigger DNS resolve)...");
  co_await Send(_testUrl, kFirst);
  const std::string host = Api::ExtractHostName(_testUrl).value_or("");
  Log("  Cached IP for " + host + ": " + Api::Instance()->GetCachedIP(host).value_or("null"));
  Log("  Sending second request (should hit cache)...");
  co_await Send(_testUrl, kSecond);
}

Routine KelvoDNSExample::TestSwitchStrategy() {
  Log("  Current strategy: " + StrategyName());
  Switch(DNSOnFailure, "  Switched to: ");
  Switch(DNSDisable, "  Switched to: ");
  co_await Send(_testUrl, kDisabled);
  Switch(DNSOnFailure, "  Restored to: ");
}

namespace {
const auto kExample = scenix::Register<KelvoDNSExample, scenix::Component>()

                          .Field<&KelvoDNSExample::_testUrl>()
                          .Field<&KelvoDNSExample::_testPostUrl>()
                          .Field<&KelvoDNSExample::_autoRunOnStart>()
                          .Method<&KelvoDNSExample::RunAllTests>();
}

const bool KelvoDNSExample::kSteps = scenix::Extend<KelvoDNSExample>()
                                         .Step<&KelvoDNSExample::TestBasicResolve>()
                                         .Step<&KelvoDNSExample::TestGetRequest>()
                                         .Step<&KelvoDNSExample::TestPostRequest>()
                                         .Step<&KelvoDNSExample::TestDNSOnFailureStrategy>()
                                         .Step<&KelvoDNSExample::TestDNSFixedIntervalStrategy>()
                                         .Step<&KelvoDNSExample::TestCacheHit>()
                                         .Step<&KelvoDNSExample::TestSwitchStrategy>();

}  // namespace Kelvo::Network::DNS
