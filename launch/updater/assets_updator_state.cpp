// The updater's static variables, and what a restart does with each.
#include <memory>
#include <optional>
#include <string>
#include <utility>

#include "engine/ui/text/font.h"
#include "launch/updater/assets_updator.h"

namespace global {

using U = AssetsUpdator;

namespace {

U::Map NewMap() {
  return std::make_shared<scenix::ValueMap>();
}

// Others hold the map too, and must not go on with what it said.
void EmptyAndReplace(U::Map& map, U::Map next) {
  if (const U::Map old = std::exchange(map, std::move(next))) old->Clear();
}

}  // namespace

Druv::Base::StaticGroup U::perRun;
Druv::Base::StaticGroup U::perProcess;

U::Map U::UpdateConfig =
    perRun.AddWith(UpdateConfig, [] { EmptyAndReplace(UpdateConfig, nullptr); });
U::Map U::ApkUpdateConfig =
    perRun.AddWith(ApkUpdateConfig, [] { EmptyAndReplace(ApkUpdateConfig, nullptr); });
U::Map U::ExtParams = perRun.AddWith(ExtParams, [] { EmptyAndReplace(ExtParams, nullptr); });
U::Map U::UrlConfig = perRun.AddWith(UrlConfig, [] { EmptyAndReplace(UrlConfig, nullptr); });
U::Map U::local_config = perRun.AddWith(
    local_config, [] { EmptyAndReplace(local_config, NewMap()); }, &NewMap);
bool U::first = perRun.Add(first, true);
bool U::isSetReview = perRun.Add(isSetReview);
bool U::s_IsReviewing = perRun.Add(s_IsReviewing);
bool U::s_last_IsReviewing = perRun.Add(s_last_IsReviewing);
bool U::enableLuaApk = perRun.Add(enableLuaApk);
bool U::isAgreePri = perRun.Add(isAgreePri);
bool U::isUseLocalUpdateJson = perRun.Add(isUseLocalUpdateJson);
bool U::usedLocalUpdateJson = perRun.Add(usedLocalUpdateJson);
bool U::isOpenReportEvent = perRun.Add(isOpenReportEvent, true);
std::string U::hashRemoteParseJson = perRun.Add(hashRemoteParseJson);
std::optional<std::string> U::ISOReqStr = perRun.AddWith(
    ISOReqStr, [] { ISOReqStr.reset(); }, [] { return std::optional<std::string>(""); });

int32_t U::_6M = perProcess.Add(_6M, 6 << 20);
scenix::Event<int32_t, int32_t> U::OnProgress = perProcess.Add(OnProgress);
scenix::Event<int32_t, int32_t> U::OnDownload = perProcess.Add(OnDownload);
scenix::Event<U::ErrCode, const std::string&> U::OnError = perProcess.Add(OnError);
scenix::Event<> U::OnCompleted = perProcess.Add(OnCompleted);
scenix::Event<U::Status> U::OnStatusChanged = perProcess.Add(OnStatusChanged);
scenix::Event<const std::string&> U::StartDownloadApk = perProcess.Add(StartDownloadApk);
scenix::Event<bool> U::IsUpdateDll = perProcess.Add(IsUpdateDll);
scenix::Event<> U::onSetReviewFinish = perProcess.Add(onSetReviewFinish);
scenix::Event<> U::onSetReviewFinishHost = perProcess.Add(onSetReviewFinishHost);
scenix::Event<const std::string&> U::OnUpdateDriverNodeUrl = perProcess.Add(OnUpdateDriverNodeUrl);
scenix::Event<> U::OnInitDynamicUrl = perProcess.Add(OnInitDynamicUrl);
bool U::isRestartGame = perProcess.Add(isRestartGame);
bool U::isSkipDownloadUpdateJson = perProcess.Add(isSkipDownloadUpdateJson);
std::string U::PACKAGE_JSON = perProcess.Add(PACKAGE_JSON, "package.json");
bool U::isGarbleUpdateJson = perProcess.Add(isGarbleUpdateJson);
bool U::isGarblePackageJson = perProcess.Add(isGarblePackageJson);
bool U::ms_IsReady = perProcess.Add(ms_IsReady);
U::Status U::currStatus = perProcess.Add(currStatus, Status::None);
std::map<std::string, scenix::Ref<scenix::Font>> U::fontWithinSceneDict =
    perProcess.Add(fontWithinSceneDict);

void U::ResetForRestart() {
  perRun.Reset();
  isRestartGame = true;
}

}  // namespace global
