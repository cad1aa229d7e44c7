#include "net/http/www.h"

#include <algorithm>
#include <cmath>

#include "assets/download/proven_server.h"
#include "engine/base/log.h"
#include "engine/base/text.h"
#include "engine/draw/texture.h"
#include "engine/frame/time.h"
#include "engine/object/register.h"
#include "engine/web/authorities.h"
#include "engine/web/bundle_download.h"
#include "engine/web/http_head.h"

namespace Druv::Base {

using scenix::Log;
using scenix::Ref;
using scenix::Texture;
using scenix::WebResult;

namespace {
constexpr int32_t kBundleTimeout = 20;
constexpr int64_t kFirstErrorStatus = 400;
}  // namespace

scenix::WebRequestOptions MakeGet(std::string url, int32_t timeout, const std::string& hostName) {
  scenix::WebRequestOptions options = {.url = std::move(url), .timeoutSeconds = timeout};
  scenix::NameTheServer(options, hostName);
  return options;
}

WWW::WWW(const std::string& url, int32_t timeout, const std::string& hostName)
    : lastProcessTime(scenix::Time::SinceStartup()),
      url_(url),
      _uwr(scenix::WebRequest::Send(MakeGet(url, timeout, hostName))) {}

WWW::WWW(const std::string& url, const std::string& name, const std::string& hash, uint32_t crc,
         const std::string& hostName)
    : lastProcessTime(scenix::Time::SinceStartup()),
      url_(url),
      bundleDownload_(scenix::BundleDownload::Send(
          {MakeGet(OnlyProven(url), kBundleTimeout, hostName), name, hash, crc})) {}

scenix::SharedRef<WWW> WWW::LoadFromCacheOrDownload(const std::string& url,
                                                    const CachedAssetBundle& cachedBundle,
                                                    uint32_t crc) {
  return std::make_shared<WWW>(url, cachedBundle.name, cachedBundle.hash, crc);
}

void WWW::Dispose() {
  _uwr = nullptr;
  bundleDownload_ = nullptr;
}

const scenix::WebRequest* WWW::Exchange() const {
  return bundleDownload_ ? bundleDownload_->GetWebRequest().get() : _uwr.get();
}

bool WWW::IsDone() const {
  return bundleDownload_ ? bundleDownload_->IsDone() : !_uwr || _uwr->IsDone();
}

bool WWW::keepWaiting() const {
  return !IsDone();
}

// What isn't the bundle that was asked for counts as one, too.
bool WWW::IsNetworkError() const {
  if (!_uwr && !bundleDownload_) return false;
  const WebResult result = _uwr ? _uwr->GetResult() : bundleDownload_->GetResult();
  return result == WebResult::ConnectionError || result == WebResult::DataError;
}

bool WWW::WaitUntilDoneIfPossible() {
  if (IsDone()) return true;
  if (scenix::ToLower(url()).starts_with("file://")) {
    _uwr ? _uwr->Wait() : bundleDownload_->Wait();
    return true;
  }
  Log::Error(
      "You are trying to load data from a www stream which has not completed the download yet.\n"
      "You need to yield the download or wait until isDone returns true.");
  return false;
}

std::string WWW::url() const {
  return bundleDownload_ || _uwr ? url_ : std::string();
}

float WWW::progress() const {
  return bundleDownload_ ? bundleDownload_->GetProgress() : _uwr ? _uwr->GetProgress() : 0;
}

float WWW::uploadProgress() const {
  return Exchange() ? Exchange()->GetUploadProgress() : 0;
}

int32_t WWW::bytesDownloaded() const {
  return Exchange() ? static_cast<int32_t>(Exchange()->GetDownloadedBytes()) : 0;
}

void WWW::CheckTimeOut() {
  const float now = progress();
  if (std::abs(now - lastProcess) <= 1e-6f * std::max(now, lastProcess)) return;
  lastProcess = now;
  lastProcessTime = scenix::Time::SinceStartup();
}

MaybeText WWW::error() const {
  if (!IsDone()) return std::nullopt;
  if (IsNetworkError()) return _uwr ? _uwr->GetError() : bundleDownload_->GetError();
  const int64_t status = Exchange() ? Exchange()->GetStatus() : 0;
  if (status < kFirstErrorStatus) return std::nullopt;
  return scenix::Format("{0} {1}", status, GetStatusCodeName(status));
}

scenix::SharedRef<HeaderMap> WWW::responseHeaders() {
  if (_responseHeaders) return _responseHeaders;
  auto headers = std::make_shared<HeaderMap>();
  if (!IsDone() || !Exchange() || Exchange()->GetHeaders().empty()) return headers;
  for (const auto& [name, value] : Exchange()->GetHeaders()) headers->Set(name, value);
  const int64_t status = Exchange()->GetStatus();
  headers->Set("STATUS", scenix::Format("HTTP/1.1 {0} {1}", status, GetStatusCodeName(status)));
  return _responseHeaders = headers;
}

MaybeText WWW::GetHeader(std::string_view name) const {
  return Exchange() ? Exchange()->GetHeader(name) : std::nullopt;
}

const scenix::Bytes& WWW::bytes() {
  static const scenix::Bytes kNone;
  return WaitUntilDoneIfPossible() && _uwr && !IsNetworkError() ? _uwr->GetBody() : kNone;
}

std::string WWW::text() {
  return bytes().empty() ? std::string() : _uwr->GetText();
}

Ref<scenix::AssetBundle> WWW::assetBundle() {
  if (_assetBundle || !WaitUntilDoneIfPossible() || IsNetworkError()) return _assetBundle;
  try {
    if (bundleDownload_) {
      _assetBundle = bundleDownload_->GetBundle();
    } else if (!bytes().empty()) {
      _assetBundle = scenix::AssetBundle::LoadFromMemory(bytes());
    }
  } catch (const std::exception& failure) {
    Log::Error(std::string("WWW AssetBundle.Get Error !!!! ErrorMsg:") + failure.what());
  }
  return _assetBundle;
}

Ref<Texture> WWW::texture() {
  return CreateTextureFromDownloadedData(false);
}

Ref<Texture> WWW::textureNonReadable() {
  return CreateTextureFromDownloadedData(true);
}

Ref<Texture> WWW::CreateTextureFromDownloadedData(bool markNonReadable) {
  if (!WaitUntilDoneIfPossible()) return scenix::Create<Texture>();
  if (IsNetworkError() || !_uwr) return nullptr;
  const Ref<Texture> made = scenix::Create<Texture>();
  made->LoadImage(_uwr->GetBody());
  if (markNonReadable) made->MakeUnreadable();
  return made;
}

void WWW::LoadImageIntoTexture(Ref<Texture> texture) {
  if (!WaitUntilDoneIfPossible()) return;
  if (IsNetworkError()) return Log::Error("Cannot load image: download failed");
  if (!_uwr) return Log::Error("Cannot load image: internal error");
  texture->LoadImage(_uwr->GetBody());
}

std::string WWW::GetStatusCodeName(int64_t statusCode) {
  return std::string(scenix::ReasonPhrase(statusCode));
}

std::optional<std::vector<std::string>> WWW::FlattenedHeadersFrom(
    const std::optional<TextMap>& headers) {
  if (!headers) return std::nullopt;
  std::vector<std::string> flat;
  for (const auto& [name, value] : *headers) flat.insert(flat.end(), {name, value});
  return flat;
}

scenix::SharedRef<HeaderMap> WWW::ParseHTTPHeaderString(const MaybeText& input) {
  if (!input) throw scenix::Error("input was null to ParseHTTPHeaderString");
  auto headers = std::make_shared<HeaderMap>();
  bool isFirst = true;
  for (const std::string& line : scenix::Split(scenix::Replace(*input, "\r\n", "\n"), '\n')) {
    if (std::exchange(isFirst, false) && line.starts_with("HTTP")) {
      headers->Set("STATUS", line);
    } else if (const size_t colon = line.find(": "); colon != std::string::npos) {
      const std::string name = scenix::ToUpper(line.substr(0, colon));
      const std::string* earlier = headers->Find(name);
      headers->Set(name, (earlier ? *earlier + ',' : "") + line.substr(colon + 2));
    }
  }
  return headers;
}

bool AcceptAllCert::ValidateCertificate(const scenix::Bytes& certificateData) const {
  return scenix::Authorities::Accept(certificateData, host_);
}

namespace {
using Text = const std::string&;
const auto kCached = scenix::Register<CachedAssetBundle>()
                         .Constructor<std::string, std::string>()
                         .Field<&CachedAssetBundle::name>()
                         .Field<&CachedAssetBundle::hash>();
const auto kWww = scenix::Register<WWW, scenix::AsyncOperation>()
                      .Constructor<Text, int32_t>()
                      .Constructor<Text, int32_t, Text>()
                      .Constructor<Text, Text, Text, uint32_t, Text>()
                      .Method<&WWW::LoadFromCacheOrDownload>(0)
                      .Method<&WWW::Dispose>()
                      .Method<&WWW::WaitUntilDoneIfPossible>()
                      .Method<&WWW::CheckTimeOut>()
                      .Property<&WWW::keepWaiting>()
                      .Property<&WWW::url>()
                      .Property<&WWW::progress>()
                      .Property<&WWW::uploadProgress>()
                      .Property<&WWW::bytesDownloaded>()
                      .Property<&WWW::error>()
                      .Property<&WWW::responseHeaders>()
                      .Property<&WWW::bytes>()
                      .Property<&WWW::text>()
                      .Property<&WWW::assetBundle>()
                      .Property<&WWW::texture>()
                      .Property<&WWW::textureNonReadable>()
                      .Method<&WWW::CreateTextureFromDownloadedData>()
                      .Method<&WWW::LoadImageIntoTexture>()
                      .Method<&WWW::GetStatusCodeName>()
                      .Method<&WWW::FlattenedHeadersFrom>()
                      .Method<&WWW::ParseHTTPHeaderString>()
                      .Field<&WWW::threadPriority>()
                      .Field<&WWW::lastProcess>()
                      .Field<&WWW::lastProcessTime>();
const auto kCertificates = scenix::Register<AcceptAllCert>()
                               .Constructor<std::string>()
                               .Method<&AcceptAllCert::ValidateCertificate>();
}  // namespace

}  // namespace Druv::Base
