#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "engine/asset/asset_bundle.h"
#include "engine/web/web_request.h"
#include "net/http/header_map.h"
#include "net/texts.h"

namespace scenix {
class BundleDownload;
class Texture;
}  // namespace scenix

namespace Druv::Base {

// A bundle's place in the engine's cache.
struct CachedAssetBundle {
  std::string name;
  std::string hash;
};

// A GET of `url`, with `hostName`, if there is one, as the name that the server goes by.
scenix::WebRequestOptions MakeGet(std::string url, int32_t timeout, const std::string& hostName);

// One download, begun by the constructor. A routine can wait for it. Main thread.
//
//   const auto www = std::make_shared<WWW>(url, 5, "");
//   co_await www;
//   if (!www->error()) Use(www->text());
//
// What it holds may only be asked for once it is done: before, the answer is empty and an error is
// logged; a "file://" address is waited for instead. After an error status the body is what the
// server sent.
class WWW : public scenix::AsyncOperation {
 public:
  WWW() = default;  // done, with nothing
  WWW(const std::string& url, int32_t timeout, const std::string& hostName = {});
  // A bundle, through the engine's cache.
  WWW(const std::string& url, const std::string& name, const std::string& hash, uint32_t crc,
      const std::string& hostName = {});
  static scenix::SharedRef<WWW> LoadFromCacheOrDownload(const std::string& url,
                                                        const CachedAssetBundle& cachedBundle,
                                                        uint32_t crc);
  void Dispose();

  bool IsDone() const override;
  bool keepWaiting() const;
  bool WaitUntilDoneIfPossible();
  std::string url() const;
  float progress() const;
  float uploadProgress() const;
  int32_t bytesDownloaded() const;
  // Moves `lastProcessTime` on when there was progress, for callers that watch for a stall.
  void CheckTimeOut();

  MaybeText error() const;
  scenix::SharedRef<HeaderMap> responseHeaders();    // with the first line as "STATUS"
  MaybeText GetHeader(std::string_view name) const;  // in any letter case
  const scenix::Bytes& bytes();
  std::string text();
  scenix::Ref<scenix::AssetBundle> assetBundle();
  // Each call makes a new texture, which is the caller's.
  scenix::Ref<scenix::Texture> texture();
  scenix::Ref<scenix::Texture> textureNonReadable();
  scenix::Ref<scenix::Texture> CreateTextureFromDownloadedData(bool markNonReadable);
  void LoadImageIntoTexture(scenix::Ref<scenix::Texture> texture);

  static std::string GetStatusCodeName(int64_t statusCode);
  static std::optional<std::vector<std::string>> FlattenedHeadersFrom(
      const std::optional<TextMap>& headers);
  // Names in upper case; the values of a repeated one joined by ",".
  static scenix::SharedRef<HeaderMap> ParseHTTPHeaderString(const MaybeText& input);

  int32_t threadPriority = 0;  // has no effect
  float lastProcess = 0;
  double lastProcessTime = 0;

 private:
  const scenix::WebRequest* Exchange() const;  // null when there is none
  bool IsNetworkError() const;

  std::string url_;  // as it was given: the request may have a name in place of its address
  scenix::SharedRef<scenix::WebRequest> _uwr;
  scenix::SharedRef<scenix::BundleDownload> bundleDownload_;  // in its place
  scenix::Ref<scenix::AssetBundle> _assetBundle;
  scenix::SharedRef<HeaderMap> _responseHeaders;
};

// The check that every request of the client makes of its server, for certificates that scripts
// hold themselves. Despite its name it accepts only what is valid for the host.
class AcceptAllCert {
 public:
  explicit AcceptAllCert(std::string host = {}) : host_(std::move(host)) {}
  bool ValidateCertificate(const scenix::Bytes& certificateData) const;

 private:
  std::string host_;
};

}  // namespace Druv::Base
