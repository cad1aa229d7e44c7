// What scripts and scenes know of the updater.
#include "assets/download/file_stream.h"
#include "assets/versions/hash_check.h"
#include "engine/object/register.h"
#include "engine/ui/text/font.h"
#include "engine/web/web_request.h"
#include "launch/updater/assets_updator.h"

namespace global {

namespace {

using U = AssetsUpdator;
using S = U::Status;
using E = U::ErrCode;

const bool kStatus =
    scenix::RegisterEnum<S, S::None, S::LoadingLocalVersionInfo, S::RequestingRemoteVersionInfo,
                         S::RequestingPatchInfo, S::DownloadingPatch, S::WaitingForExtraction,
                         S::UpdateServerInfo>();
const bool kErrors =
    scenix::RegisterEnum<E, E::ELoadStreamAssetsVersion, E::ERequestRemoteAssetVersion,
                         E::ERequestPatchList, E::EDownloadPatch, E::EReinstall,
                         E::EUpdateServerInfo, E::EShowAppStoreUI>();

const auto kState = scenix::Register<U, scenix::Component>()
                        .Constant<&U::TRUNK_SIZE>()
                        .Constant<&U::DOWNLOAD_RETRY_TIMES>()
                        .Constant<&U::DOWNLOAD_RETRY_INTERVAL>()
                        .Constant<&U::MaxTry>()
                        .Field<&U::_6M>()
                        .Field<&U::OnProgress>()
                        .Field<&U::OnDownload>()
                        .Field<&U::OnError>()
                        .Field<&U::OnCompleted>()
                        .Field<&U::OnStatusChanged>()
                        .Field<&U::StartDownloadApk>()
                        .Field<&U::IsUpdateDll>()
                        .Field<&U::onSetReviewFinish>()
                        .Field<&U::onSetReviewFinishHost>()
                        .Field<&U::OnUpdateDriverNodeUrl>()
                        .Field<&U::OnInitDynamicUrl>()
                        .Field<&U::UpdateConfig>()
                        .Field<&U::ApkUpdateConfig>()
                        .Field<&U::ExtParams>()
                        .Field<&U::UrlConfig>()
                        .Field<&U::local_config>()
                        .Field<&U::first>()
                        .Field<&U::isRestartGame>()
                        .Field<&U::isSetReview>()
                        .Field<&U::s_IsReviewing>()
                        .Field<&U::s_last_IsReviewing>()
                        .Field<&U::enableLuaApk>()
                        .Field<&U::isAgreePri>()
                        .Field<&U::isUseLocalUpdateJson>()
                        .Field<&U::usedLocalUpdateJson>()
                        .Field<&U::isSkipDownloadUpdateJson>()
                        .Field<&U::isOpenReportEvent>()
                        .Field<&U::PACKAGE_JSON>()
                        .Field<&U::isGarbleUpdateJson>()
                        .Field<&U::isGarblePackageJson>()
                        .Field<&U::hashRemoteParseJson>()
                        .Field<&U::ISOReqStr>()
                        .Field<&U::operationConfig>()
                        .Field<&U::assetsUpdateInfo>()
                        .Field<&U::assetsVersion>()
                        .Field<&U::ChannelStr>()
                        .Field<&U::ISOUrl>()
                        .Field<&U::startTime>()
                        .Field<&U::loopTimes>()
                        .Field<&U::shouldInstallApk>()
                        .Field<&U::iReportFilesFinish>()
                        .Field<&U::hashRemote>()
                        .Field<&U::hashStreamingAssets>()
                        .Field<&U::hashPersistent>()
                        .Field<&U::cachefullfileName>()
                        .Property<&U::IsReady>()
                        .Property<&U::GetStatus, &U::SetStatus>("CurrStatus")
                        .Property<&U::GetUrlLength, &U::SetUrlLength>("URL_LENGTH");

const auto kServices = scenix::Extend<U>()
                           .Method<&U::CheckAgreePri>()
                           .Method<&U::ReqISOCode>()
                           .Method<&U::Init>()
                           .Method<&U::InitStart>()
                           .Method<&U::RaiseError>()
                           .Method<&U::SetRestartGameMark>()
                           .Method<&U::RegisterDriverNodeUpdateCb>()
                           .Method<&U::RegisterInitDynamicUrlCb>()
                           .Method<&U::SetHookResKey>()
                           .Method<&U::EnableHotrun>()
                           .Method<&U::isCn>()
                           .Method<&U::GetBytesLength>()
                           .Method<&U::GetTimeout>()
                           .Method<&U::UrlStr>()
                           .Method<&U::WWWFromServer>()
                           .Method<&U::UWRFromServerPure>()
                           .Method<&U::FindAllFontInScene>()
                           .Method<&U::GetSceneFont>()
                           .Method<&U::TrackEvent>()
                           .Method<&U::TrackEventHandler>()
                           .Method<&U::StartEvent>()
                           .Method<&U::Log>()
                           .Method<&U::LogWarning>()
                           .Method<&U::LogFormat>()
                           .Method<&U::LogWarningFormat>()
                           .Method<&U::LogError>()
                           .Method<&U::LogErrorFormat>()
                           .Method<&U::InitLogCat>()
                           .Method<&U::LogCallback>()
                           .Method<&U::LoadLoadingBg>()
                           .Method<&U::LoadPersistentBg>()
                           .Method<&U::loadStreamingAssetsBg>()
                           .Method<&U::HybridLoadBg>();

const auto kUpdateFile = scenix::Extend<U>()
                             .Method<&U::Load>()
                             .Method<&U::ParseUpdateJson>()
                             .Method<&U::SaveLaunchUpdateUrl>()
                             .Method<&U::GetFileVer>()
                             .Method<&U::GetUrlByPlatform>()
                             .Method<&U::LoadStreamingByWWW>()
                             .Method<&U::LoadStreamingByAndroidAssetLoader>()
                             .Method<&U::GetStreamingPath>()
                             .Method<&U::SaveLocalUpdateInfo>()
                             .Method<&U::ReadLocalUpdateInfo>()
                             .Method<&U::ReadLocalFile>()
                             .Method<&U::IsGarble>()
                             .Method<&U::Decryptor>()
                             .Method<&U::GetConfigByDomainOrLocal>()
                             .Method<&U::GetTimeOutConfigByDomain>()
                             .Method<&U::GetDefaultTrueByStr>()
                             .Method<&U::GetListValueByStr>()
                             .Method<&U::SetCopyStreamingasset>()
                             .Method<&U::SetSplitServerResSwitch>()
                             .Method<&U::SetByteCodeLoaderSwitch>()
                             .Method<&U::CheckAndSetKelvoDNSResolveEnable>()
                             .Method<&U::SetOldResVersion>()
                             .Method<&U::CheckIsCloseSplitSerRes>()
                             .Method<&U::SplitServerResSwitchReport>()
                             .Method<&U::SetGlobalLuaExceptionReport>()
                             .Method<&U::DeleteUpdateCache>()
                             .Method<&U::CheckToDeleteLocalUpdateJsons>()
                             .Method<&U::DeleteCopyStreamingassetCacheTag>()
                             .Method<&U::DeleteAllOldRes>();

const auto kRun = scenix::Extend<U>()
                      .Method<&U::UpdateRes>()
                      .Method<&U::GetRwVer>()
                      .Method<&U::UpdateServerInfo>()
                      .Method<&U::WaitUpdateServerInfo>()
                      .Method<&U::StartConnectTest>()
                      .Method<&U::OnUpdateCompleted>()
                      .Method<&U::PrepareHashCheck>()
                      .Method<&U::DownloadFiles2Txt>()
                      .Method<&U::GetHashRemoteParseJson>()
                      .Method<&U::CombineHashCheck>()
                      .Method<&U::CheckUpdateFileTxt>()
                      .Method<&U::PrintDns>()
                      .Method<&U::HandlePatchsFromServer>()
                      .Method<&U::StartUnpackToPersistent>()
                      .Method<&U::UnpackResToPersistentDataPath>();

const auto kPackage = scenix::Extend<U>()
                          .Method<&U::UpdateApk>()
                          .Method<&U::DownloadApk>()
                          .MethodNamed<&U::DownloadApkTo>("DownloadApk")
                          .Method<&U::ShowGoToInstall>()
                          .Method<&U::InstallApk>()
                          .Method<&U::CallInstall>()
                          .Method<&U::SetCachedFullFileName>()
                          .Method<&U::SkipUpdateJumpAppStore>()
                          .Method<&U::ForceUpdateJumpAppStore>()
                          .Method<&U::DownloadApk_ByCoroutine>()
                          .Method<&U::DownloadApk_Async>()
                          .Method<&U::DownloadApk_md5>()
                          .Method<&U::DownloadApk_Md5ByCoroutine>()
                          .Method<&U::DownloadApk_Md5_Async>()
                          .Method<&U::AppendFile>();

}  // namespace

}  // namespace global
