#include "net/test_network.h"

#include <atomic>
#include <chrono>
#include <thread>

#include "core/config/game_config.h"
#include "core/runtime/static_cleanup.h"
#include "engine/base/text.h"
#include "engine/device/preferences.h"
#include "engine/frame/frame_loop.h"
#include "engine/frame/time.h"
#include "engine/web/authorities.h"
#include "net/dns/dns_api.h"
#include "net/dns/dns_resolver.h"
#include "net/dns/ip_host_mapping.h"

namespace Druv {

namespace dns = Kelvo::Network::DNS;

NetworkTest::NetworkTest() {
  scenix::Time::SetManual(true);
  scenix::Authorities::Trust(scenix::TestAuthority::Get().GetCertificate());
  lua.GetGlobals().Set("keep", scenix::Delegate<void(std::string)>([this](std::string line) {
                         std::lock_guard lock(notesMutex);
                         notes.push_back(std::move(line));
                       }));
  Run(R"(
    function note(...)
      local texts = {}
      for i = 1, select("#", ...) do texts[i] = tostring((select(i, ...))) end
      keep(table.concat(texts, ","))
    end
    function add(class) return CS.scenix.SceneObject.Create("test"):AddComponent(class) end
  )");
  log.Take();
}

NetworkTest::~NetworkTest() {
  scenix::FrameLoop::Reset();
  scenix::Time::SetManual(false);
}

void NetworkTest::Run(const std::string& script) {
  lua.Run(script, "test");
}

void NetworkTest::Set(const char* global, const std::string& text) {
  lua.GetGlobals().Set(global, text);
}

bool NetworkTest::RunUntil(const std::function<bool()>& condition, double seconds) {
  const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(30);
  while (!condition()) {
    if (std::chrono::steady_clock::now() > end) return false;
    scenix::FrameLoop::Step(seconds);
    std::this_thread::sleep_for(std::chrono::microseconds(200));
  }
  return true;
}

std::string NetworkTest::Notes(size_t count, double seconds) {
  RunUntil(
      [&] {
        std::lock_guard lock(notesMutex);
        return notes.size() >= count;
      },
      seconds);
  std::lock_guard lock(notesMutex);
  return scenix::Join(std::exchange(notes, {}), "; ");
}

std::string NetworkTest::Log() {
  return scenix::Join(log.Take(), "\n");
}

HttpDnsTest::HttpDnsTest()
    : resolver(
          [this](const Request& request) {
            std::lock_guard lock(mutex);
            if (misbehaviour) return misbehaviour(request);
            const auto found = answers.find(request.target.substr(request.target.rfind('=') + 1));
            return Answer{.body = found == answers.end() ? R"({"Status": 3})" : found->second};
          },
          "127.0.0.1") {
  const auto settings = std::make_shared<scenix::ValueMap>();
  for (const std::string service : {"FLARE", "ALI", "ALI_BACKUP", "GOOGLE"}) {
    settings->Set("DOH_CLOUD_" + service, scenix::Format("127.0.0.1:{0}", resolver.GetPort()));
  }
  Base::GameConfig::SetCfg(settings);
  Run(R"(hotfix(CS.Kelvo.Network.DNS.DNSServiceManager, "IsValidPublicIPv4",
                function() return true end))");
}

HttpDnsTest::~HttpDnsTest() {
  Base::DNSResolver::Instance()->EnableDNSService(false);
  Base::DNSResolver::Instance()->CleanupStaticVariables();
  scenix::Preferences::DeleteAll();
  dns::IpHostMappingManager::Instance().ClearAllMappings();
  dns::KelvoDNSLogger::CurrentLevel =
      dns::KelvoScenixDNSConfig::GetProductionConfig()->GetLogLevel();
  Base::GameConfig::SetCfg(scenix::SharedRef<scenix::ValueMap>());
  scenix::FrameLoop::Reset();
}

void HttpDnsTest::Teach(const std::string& host, const std::vector<std::string>& addresses,
                        int ttl) {
  std::vector<std::string> records;
  for (const std::string& address : addresses) {
    records.push_back(scenix::Format(R"({{"type":1,"TTL":{0},"data":"{1}"}})", ttl, address));
  }
  std::lock_guard lock(mutex);
  answers[host] = R"({"Status":0,"Answer":[)" + scenix::Join(records, ",") + "]}";
}

void HttpDnsTest::Misbehave(scenix::TestServer::Handler handler) {
  std::lock_guard lock(mutex);
  misbehaviour = std::move(handler);
}

scenix::TestServer::Handler FailingAtFirst(int count, scenix::TestServer::Answer then) {
  return [left = std::make_shared<std::atomic<int>>(count), then](const auto&) {
    return (*left)-- > 0 ? scenix::TestServer::Answer{.raw = ""} : then;
  };
}

}  // namespace Druv
