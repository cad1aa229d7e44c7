#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>

#include "engine/asset/asset_bundle.h"
#include "engine/web/web_request.h"

namespace scenix {

struct BundleDownloadOptions {
  WebRequestOptions web;  // without a sink; its time-out is for silence, as bundles may be large
  // With both, the bundle comes out of the BundleCache when that holds it, else it is kept there.
  std::string name = {};
  std::string hash = {};
  uint32_t crc = 0;  // as AssetBundle takes it
};

// A bundle from the network. Polled from the main thread; letting go of a running one aborts it.
class BundleDownload final : public AsyncOperation,
                             public std::enable_shared_from_this<BundleDownload> {
 public:
  static SharedRef<BundleDownload> Send(BundleDownloadOptions options);

  // Blocks until it is done, passing the cache by. For local files.
  void Wait();

  // What arrives from the network is opened only if `check` likes it; else the result is DataError.
  // It runs on a worker. To be set in the frame of Send, and not for one that is waited for.
  void SetCheck(std::function<bool(const Bytes&)> check) { check_ = std::move(check); }

  bool IsDone() const override { return result_ != WebResult::Running; }
  // DataError when what arrived is no such bundle.
  WebResult GetResult() const noexcept { return result_; }
  const std::string& GetUrl() const noexcept { return options_.web.url; }
  float GetProgress() const;
  std::optional<std::string> GetError() const;  // none while running and after success
  Ref<AssetBundle> GetBundle() const noexcept { return bundle_; }

  // For what else there is to know of the exchange; null when the cache had the bundle.
  const SharedRef<WebRequest>& GetWebRequest() const noexcept { return web_; }

 private:
  explicit BundleDownload(BundleDownloadOptions options) : options_(std::move(options)) {}

  static void AdvanceAll();
  void Advance();
  void Request();
  void Keep();
  void TakeBundle();

  const BundleDownloadOptions options_;
  std::function<bool(const Bytes&)> check_;
  SharedRef<WebRequest> web_;
  SharedRef<Bytes> body_;  // as far as it has come
  SharedRef<BundleCreateRequest> creation_;
  WebResult result_ = WebResult::Running;
  Ref<AssetBundle> bundle_;
};

}  // namespace scenix
