// Downloading an application package or one of its parts, also for scripts that update by
// themselves.
#include <filesystem>

#include "assets/download/file_stream.h"
#include "core/crypto/algorithm_utils.h"
#include "engine/base/file.h"
#include "engine/base/guard.h"
#include "engine/web/web_request.h"
#include "launch/fetch/documents.h"
#include "launch/updater/assets_updator.h"
#include "launch/updater/download_tries.h"

namespace global {

using scenix::Routine;
using scenix::Seconds;
using U = AssetsUpdator;

namespace {

constexpr float kPollSeconds = 0.1f;
constexpr float kSecondsAfterError = 2;
constexpr float kSecondsAfterMismatch = 1.6f;

// Tells the caller whether the file is there in the end, whatever went wrong on the way.
Routine ReportFile(Routine download, std::string path, U::DownloadResult completeCallback,
                   int32_t partIndex) {
  try {
    co_await std::move(download);
  } catch (const std::exception& error) {
    U::LogError(error.what());
  }
  std::error_code ignored;
  if (completeCallback) completeCallback(std::filesystem::exists(path, ignored) ? 0 : 1, partIndex);
}

}  // namespace

Routine U::WatchProgress(Request request, UpdateProgress downloadProgress,
                         scenix::SharedRef<Launch::DownloadTries> tries) {
  do {
    co_await Seconds(kPollSeconds);
    if (tries) tries->Watch(*request);
    const float progress = request->GetProgress();
    // The page of an error isn't a part of the package.
    if (progress > 0 && downloadProgress && !Launch::WhyNoFile(*request)) {
      scenix::Guard([&] { downloadProgress(static_cast<int32_t>(progress * 100), 100); });
    }
  } while (!request->IsDone());
}

Routine U::DownloadApkTo(std::string url, UpdateProgress downloadProgress, std::string saveName) {
  const Request request = WWWFromServer(url);
  co_await WatchProgress(request, downloadProgress);
  const auto error = Launch::WhyNoFile(*request);
  if (!error) co_return SavePackage(saveName, request->GetBody());
  co_await Seconds(kSecondsAfterError);
  LogError(url + *error);
}

Routine U::DownloadApk_ByCoroutine(std::string url, UpdateProgress downloadProgress,
                                   DownloadResult completeCallback, std::string saveName) {
  return ReportFile(DownloadApkTo(url, downloadProgress, saveName), saveName, completeCallback, 0);
}

void U::DownloadApk_Async(const scenix::Ref<scenix::Component>& component, const std::string& url,
                          const UpdateProgress& downloadProgress,
                          const DownloadResult& completeCallback, const std::string& saveName) {
  component->StartRoutine(
      DownloadApk_ByCoroutine(url, downloadProgress, completeCallback, saveName));
}

Routine U::DownloadApk_md5(std::string url, UpdateProgress downloadProgress, std::string saveName,
                           std::string suffix, std::string md5Value, int32_t partIndex,
                           bool isTail) {
  const int64_t begin = int64_t{partIndex} * _6M;
  const std::string range =
      scenix::Format("bytes={0:D}-", begin) + (isTail ? "" : scenix::ToText(begin + _6M - 1));
  const auto tries = std::make_shared<Launch::DownloadTries>();
  int32_t failures = 0;
  Request request;
  do {
    request = scenix::WebRequest::Send({.url = UrlStr(url), .headers = {{"Range", range}}});
    co_await WatchProgress(request, downloadProgress, tries);
    if (request->GetError()) {
      co_await Seconds(kSecondsAfterError);
      LogError(url + *request->GetError());
    }
    const std::string md5 = Druv::Common::AlgorithmUtils::HashMD5(request->GetBody());
    if (md5 == md5Value) co_return scenix::WriteFileAtomic(saveName + suffix, request->GetBody());
    co_await Seconds(kSecondsAfterMismatch);
    Log(md5 + " != " + md5Value);
  } while (tries->HasNext(*request, failures));
  throw scenix::Error(scenix::Format("part {0} of {1} doesn't come", suffix, url));
}

Routine U::DownloadApk_Md5ByCoroutine(std::string url, UpdateProgress downloadProgress,
                                      DownloadResult completeCallback, std::string saveName,
                                      std::string suffix, std::string md5Value, int32_t partIndex,
                                      bool isTail) {
  return ReportFile(
      DownloadApk_md5(url, downloadProgress, saveName, suffix, md5Value, partIndex, isTail),
      saveName + suffix, completeCallback, partIndex);
}

void U::DownloadApk_Md5_Async(const scenix::Ref<scenix::Component>& component,
                              const std::string& url, const UpdateProgress& downloadProgress,
                              const DownloadResult& completeCallback, const std::string& saveName,
                              const std::string& suffix, const std::string& md5Value,
                              int32_t partIndex, bool isTail) {
  component->StartRoutine(DownloadApk_Md5ByCoroutine(
      url, downloadProgress, completeCallback, saveName, suffix, md5Value, partIndex, isTail));
}

scenix::Bytes U::AppendFile(const scenix::SharedRef<Druv::Base::FileStream>& output,
                            const std::string& path, scenix::Bytes buffer) {
  scenix::FileReader file(path);
  buffer.resize(std::max<size_t>(buffer.size(), file.GetSize()));
  const size_t size = file.Read(buffer);
  Druv::Base::FileStream& stream = *output;
  stream.Write(stream.GetLength(), buffer.data(), static_cast<int>(size));
  return buffer;
}

}  // namespace global
