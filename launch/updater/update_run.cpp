// The run once there is an update file, and the game servers of a build that is under review.
#include "assets/bundles/bundle_addresses.h"
#include "assets/selection/split_server_res_ver_mgr.h"
#include "core/config/config_value.h"
#include "engine/base/guard.h"
#include "engine/frame/time.h"
#include "engine/scene/scene_object.h"
#include "engine/web/web_request.h"
#include "launch/fetch/documents.h"
#include "launch/updater/assets_updator.h"
#include "net/connection/server_info.h"
#include "platform/device/connection_timing.h"

namespace global {

using Druv::Base::ConvertToBool;
using Druv::Base::ConvertToInt;
using Druv::Script::ServerInfo;
using Launch::NumberOf;
using Launch::TextsOf;
using scenix::Format;
using scenix::RaiseGuarded;
using scenix::Routine;
using scenix::ToText;
using scenix::Value;
using U = AssetsUpdator;

namespace {

// Multiplied by GetUrlLength() in FetchServerInfo: a length of 3 allows 18 tries.
constexpr int32_t kTriesForEachHost = 6;
// Pass 2, try 5 is reported as 2005. The numbers stay distinct as long as a pass has no more than
// 1000 tries.
constexpr float kTriesOfAPass = 1000;  // events number their tries across passes by this

// Throws for an absent field, which makes AddServers drop that one entry and go on.
const Value& Required(const Value& entry, const char* key) {
  if (entry[key].IsNone()) throw scenix::Error(Format("it has no {0}", key));
  return entry[key];
}

// Reads and converts the whole entry before it touches ServerInfo, so a missing field can't leave
// a server with TCP addresses but no UDP ones. Only is_repaired and real_ip may be absent; without
// real_ip the TCP list stands in for it.
void AddServer(const Value& entry) {
  const int32_t id = ConvertToInt(Required(entry, "server_id"));
  const std::string name = ToText(Required(entry, "server_name"));
  const bool isNew = ConvertToBool(Required(entry, "is_new"));
  const bool isRepaired = ConvertToBool(entry["is_repaired"]);
  const int32_t region = ConvertToInt(Required(entry, "region_id"));
  const auto tcp = TextsOf(Required(entry, "tcp_ip_port"));
  const auto real = entry["real_ip"].IsNone() ? tcp : TextsOf(entry["real_ip"]);
  const auto udp = TextsOf(Required(entry, "udp_ip_port"));
  ServerInfo::Instance()->AddTcpIpPort(tcp, real, id, name, isNew, isRepaired, region);
  ServerInfo::Instance()->AddUdpIpPort(udp, id, name, isNew, isRepaired, region);
}

void AddServers(const Value& entries) {
  if (entries.AsList() == nullptr) return;
  for (const Value& entry : *entries.AsList()) {
    // The try sits inside the loop so that one bad entry costs only itself.
    try {
      AddServer(entry);
    } catch (const std::exception& error) {
      U::LogError(Format("the server {0} is left out: {1}", entry, error.what()));
    }
  }
}

// The first text under `key` of the entries that have both an address and a host name.
std::optional<std::string> FirstTestTarget(const Value& entries, const char* key) {
  if (entries.AsList() == nullptr) return std::nullopt;
  for (const Value& entry : *entries.AsList()) {
    if (entry["ip"].IsNone() || entry["domain"].IsNone()) continue;
    // An entry with nothing under the key is passed over and the search goes on.
    if (const auto texts = TextsOf(entry[key]); !texts.empty()) return texts.front();
  }
  return std::nullopt;
}

}  // namespace

// The review decision comes first, because the rest depends on it: a build under review loads its
// server list here and skips UpdateApk, another one skips the list and may stop for an install.
// Both go through PrepareHashCheck.
Routine U::UpdateRes() {
  Log("UpdateRes");
  // The run keeps its own hold on the file, so an assignment to UpdateConfig during one of the
  // awaits doesn't switch files halfway.
  const Map updateFile = UpdateConfig;
  const Value file(updateFile);
  const std::string filesUrl = ToText(file["files_url"]);
  // Both copies of the flag and isSetReview are set before the callbacks are raised, so a listener
  // that reads them finds the decision made.
  s_IsReviewing = Druv::Base::BundleAddresses::s_IsReviewing = DecideReview();
  isSetReview = true;
  RaiseGuarded(onSetReviewFinish);
  RaiseGuarded(onSetReviewFinishHost);

  if (s_IsReviewing) {
    Log("***REVIEWING APP***");
    const Value& url = file["reviewing_server_info_url"];
    if (!url.IsNone()) co_await UpdateServerInfo(ServerFileUrl(ToText(url)));
    // UpdateServerInfo returns no result, so success is read from ServerInfo. On failure the run
    // ends here and OnUpdateCompleted is not reached.
    if (url.IsNone() || !ServerInfo::Instance()->IsValid()) {
      co_return RaiseError(ErrCode::EUpdateServerInfo, "Failed to update server info");
    }
    Log("update remote version res complete");
  }
  co_await PrepareHashCheck(filesUrl);
  Log("Updator:PrepareHashCheck");
  if (!s_IsReviewing) {
    co_await UpdateApk(updateFile, PersistentFolder());
    // A pending install ends the run without OnUpdateCompleted, so neither the completion
    // callbacks nor ms_IsReady are triggered from here.
    if (shouldInstallApk) co_return;
  }
  co_await OnUpdateCompleted();
}

// A split server configuration rules a review out. Otherwise local 5 with GetRwVer() 5 is a review
// whatever the server says; local 5 with GetRwVer() 4 is one only if the remote number is 5 too
// and the update file isn't the local copy. The test against -1 keeps two absent numbers from
// counting as a match.
bool U::DecideReview() const {
  const int64_t remote = NumberOf(Value(UpdateConfig)["reviewing_version"], -1);
  Log(Format("remoteReviewingVersion:{0}", remote));
  const int64_t local = NumberOf(Value(assetsUpdateInfo)["reviewing_version"], -1);
  Log(Format("localReviewingVersion:{0}", local));
  if (Druv::Base::SplitServerResVerMgr::IsUseSplitServerConfig) return false;
  return local == GetRwVer() || (!usedLocalUpdateJson && local == remote && remote != -1);
}

// A value that fails to convert is logged and leaves the version at 0.
int32_t U::GetRwVer() const {
  const Value vision = Value(assetsUpdateInfo)["vision"];
  int32_t version = 0;
  try {
    if (vision.IsNone()) Log("UpdateConfig cannot find key vision");
    version = ConvertToInt(vision);
  } catch (const scenix::Error& error) {
    Log(Format("UpdateConfig vision form exception:{0}", error.what()));
  }
  Log(Format("UpdateConfig key vision:{0}", version));
  return version;
}

// Clears the old servers first, so after a failure callers find an empty list, not a stale one,
// and must ask IsValid(). The URL is taken by value because a coroutine may outlive the caller's
// string.
Routine U::UpdateServerInfo(std::string url) {
  ServerInfo::Instance()->Clear();
  if (url.empty()) co_return LogError("UpdateServerInfo url is empty");
  // Shared with FetchServerInfo, which fills it. It stays null when the tries run out, and a reply
  // that doesn't parse leaves it null as well.
  const auto serverInfo = std::make_shared<Map>();
  co_await FetchServerInfo(url, serverInfo);
  if (!*serverInfo) co_return LogError(Format("Failed to parse server info [{0}]!", url));

  const Value file(*serverInfo);
  AddServers(file["server_list"]);
  const auto address = FirstTestTarget(file["connect_test"], "ip");
  const auto host = FirstTestTarget(file["connect_test"], "domain");
  if (address && host) StartConnectTest(*address, *host);
  Log("UpdateServerInfo-Finish");
}

// Only a failed request leads to another try. Once a body has arrived the loop ends, even if that
// body is no JSON object.
Routine U::FetchServerInfo(std::string url, scenix::SharedRef<Map> serverInfo) {
  const int32_t tries = GetUrlLength() * kTriesForEachHost;
  for (int32_t i = 0; i < tries; ++i) {
    SetStatus(Status::UpdateServerInfo);
    const scenix::ValueMap tracked{{"url", url},
                                   {"times", loopTimes * kTriesOfAPass + static_cast<float>(i)}};
    Log(Format("try get server_info remain:{0},url:{1}!", tries, url));
    Track("update_server_start", tracked);
    const Request request = UWRFromServerPure(url, GetTimeout(i));
    co_await request;
    if (const auto error = request->GetError()) {
      LogError(Format("Get server_info remain:{0},url:{1}!error:{2}", tries, url, *error));
      continue;
    }
    *serverInfo = Launch::ParseMap(ServerFileText(request->GetBody()));
    Log(Format("Get server_info finish:{0},url:{1}!", tries, url));
    Log(Format("serverInfo:{0}", *serverInfo ? (*serverInfo)->Size() : 0));
    Track("update_server_finish", tracked);
    co_return;
  }
}

// Has no limit of its own: it goes on until ServerInfo is valid, with a second between rounds, and
// each round may use up the full set of tries. If the list is valid already, nothing is fetched.
Routine U::WaitUpdateServerInfo(std::string url) {
  scenix::Log::Warning("ServerInfo, wait end, start to load serverinfo");
  while (!ServerInfo::Instance()->IsValid()) {
    co_await UpdateServerInfo(url);
    if (!ServerInfo::Instance()->IsValid()) co_await scenix::Seconds(1);
  }
  scenix::Log::Warning("ServerInfo, wait end, load serverinfo end");
}

void U::StartConnectTest(const std::string& url1, const std::string& url2) {
  const auto object = scenix::SceneObject::Find("/ConnectTest");
  if (!object) return;
  // The test has to outlive the scene it was placed in, since its requests may still be running
  // when the next one loads.
  object->KeepAcrossScenes();
  if (const auto test = object->GetComponent<Druv::Script::ConnectTest>()) {
    test->SendRequest(url1, url2);
  }
}

// The completion callbacks run before ms_IsReady is set, so code that polls the flag goes ahead
// only after them. The coroutine then lasts one more frame.
Routine U::OnUpdateCompleted() {
  Log("OnUpdateCompleted:");
  Track("asset_updator_end",
        {{"consume", ToText(static_cast<float>(scenix::Time::SinceStartup() - startTime))},
         {"loop_times", ToText(loopTimes)}});
  StartEvent("updateEnd", VersionStamp());
  RaiseGuarded(OnCompleted);
  Log("Updator:CompleteCallback");
  ms_IsReady = true;
  co_await scenix::NextFrame();
}

}  // namespace global
