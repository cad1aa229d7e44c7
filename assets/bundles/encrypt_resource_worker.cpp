#include "assets/bundles/encrypt_resource_worker.h"

#include <exception>
#include <filesystem>
#include <string_view>
#include <utility>

#include "assets/bundles/asset_bundle_manager.h"
#include "assets/bundles/bundle_paths.h"
#include "assets/bundles/track_events.h"
#include "core/crypto/crc32.h"
#include "engine/base/file.h"
#include "engine/base/log.h"
#include "engine/base/text.h"
#include "engine/device/device.h"
#include "engine/frame/time.h"
#include "engine/object/register.h"

namespace Druv::Base {

using scenix::Bytes;
using scenix::Log;

namespace {

std::mutex decryptorLock;
EncryptResourceWorker::DecryptorHandler decryptor;

std::string_view KindOf(const EncryptResourceLoader& request) {
  return request.isEncry ? "encrypted" : "unencrypted";
}

std::string HeadOf(const std::optional<Bytes>& content) {
  if (!content) return "null";
  return content->size() <= 30 ? "length<30" : scenix::ToUpper(scenix::ToHex(content->data(), 30));
}

// A script bundle that is gone may have been cleaned away while the per-server lists still name it.
void ForgetServerInfos(const std::string& path, const char* reason) {
  std::error_code ignored;
  if (!std::filesystem::exists(path, ignored) && path.find("luascript") != std::string::npos) {
    AssetBundleManager::CleanCachedSplitServerInfos(reason, "");
  }
}

}  // namespace

EncryptResourceLoader::EncryptResourceLoader(std::string assetBundleName,
                                             std::string assetBundlePath, bool isEncry)
    : assetBundleName(std::move(assetBundleName)),
      assetBundlePath(std::move(assetBundlePath)),
      isEncry(isEncry) {}

void EncryptResourceLoader::SetBytes(Bytes bytes) {
  std::lock_guard lock(lock_);
  bytes_ = std::move(bytes);
}
bool EncryptResourceLoader::IsDone() const {
  std::lock_guard lock(lock_);
  return isDone_;
}
std::optional<std::string> EncryptResourceLoader::GetError() const {
  std::lock_guard lock(lock_);
  return error_;
}
bool EncryptResourceLoader::HasBytes() const {
  std::lock_guard lock(lock_);
  return bytes_.has_value();
}
Bytes EncryptResourceLoader::TakeBytes() {
  std::lock_guard lock(lock_);
  return std::exchange(bytes_, std::nullopt).value_or(Bytes());
}
void EncryptResourceLoader::Dispose() {
  std::lock_guard lock(lock_);
  isDone_ = false;
  error_ = std::nullopt;
  bytes_ = std::nullopt;
}
void EncryptResourceLoader::Finish(std::optional<Bytes> bytes) {
  std::lock_guard lock(lock_);
  bytes_ = std::move(bytes);
  isDone_ = true;
}
void EncryptResourceLoader::Fail(std::string error) {
  std::lock_guard lock(lock_);
  error_ = std::move(error);
}

scenix::SharedRef<EncryptResourceWorker> EncryptResourceWorker::Start(
    const ShippedBundles& shipped) {
  scenix::SharedRef<EncryptResourceWorker> worker(new EncryptResourceWorker(shipped));
  StaticVariableCleanupManager::RegisterCleanupTarget(worker);
  Log::Info("EncryptResourceWorker:{0},{1}", shipped.inverted > 0, shipped.inverted);
  worker->thread_ = WorkerThread([self = worker.get()](std::stop_token) { self->ResourceLoad(); });
  return worker;
}

EncryptResourceWorker::EncryptResourceWorker(const ShippedBundles& shipped) : shipped_(shipped) {}

void EncryptResourceWorker::RequestLoad(scenix::SharedRef<EncryptResourceLoader> request) {
  std::lock_guard lock(lock_);
  m_QueueToLoad.push_back(std::move(request));
  wake_.notify_one();
}

void EncryptResourceWorker::Close() {
  thread_.End();
  std::lock_guard lock(lock_);
  m_QueueToLoad.clear();
}

EncryptResourceWorker::DecryptorHandler EncryptResourceWorker::GetDecryptor() {
  std::lock_guard lock(decryptorLock);
  return decryptor;
}

void EncryptResourceWorker::SetDecryptor(DecryptorHandler handler) {
  std::lock_guard lock(decryptorLock);
  decryptor = std::move(handler);
}

void EncryptResourceWorker::CleanupStaticVariables() {
  Close();
  SetDecryptor(nullptr);
  StaticVariableCleanupManager::UnregisterCleanupTarget(this);  // the next start has its own
}

void EncryptResourceWorker::ResourceLoad() {
  const std::stop_token stop = WorkerThread::ThisStop();
  for (;;) {
    scenix::SharedRef<EncryptResourceLoader> request;
    {
      std::unique_lock lock(lock_);
      wake_.wait(lock, stop, [this] { return !m_QueueToLoad.empty(); });
      if (stop.stop_requested()) return;
      request = std::move(m_QueueToLoad.front());
      m_QueueToLoad.pop_front();
    }
    if (request) Serve(*request);
  }
}

void EncryptResourceWorker::Serve(EncryptResourceLoader& request) const {
  const std::string path =
      shipped_
          .FindStored(request.assetBundlePath, BundlePaths::GetStreamingBundleRoot(),
                      request.assetBundleName)
          .value_or(request.assetBundlePath);
  std::optional<Bytes> content;
  if (request.HasBytes()) {
    content = request.TakeBytes();
  } else {
    if (request.isEncry) Log::Warning("cost time,开始加载文本数据");
    const uint64_t start = scenix::Time::SteadyMilliseconds();
    content = Read(request, path);
    if (request.isEncry) {
      Log::Warning("cost time,文本数据加载完成:{0} ms", scenix::Time::SteadyMilliseconds() - start);
    }
  }
  if (!request.isEncry) return request.Finish(std::move(content));

  try {
    Log::Warning("cost time,开始解文本数据");
    const uint64_t start = scenix::Time::SteadyMilliseconds();
    const DecryptorHandler decrypt = GetDecryptor();
    if (!content) throw scenix::Error("there is no content to decrypt");
    if (request.checkSum != 0 && request.checkSum != int64_t{Common::Crc32(*content)}) {
      throw scenix::Error("the file differs from its list");
    }
    request.Finish(decrypt(*content, request.assetBundleName));
    Log::Warning("cost time,解文本数据完成{0} ms", scenix::Time::SteadyMilliseconds() - start);
  } catch (const std::exception& error) {
    Log::Error("decrypt asset bundle {0} error! {1} |{2} |{3} |{4}", request.assetBundleName, path,
               scenix::Device::StreamingAssetsPath(), error.what(), "");
    ForgetServerInfos(path, "EncryptResourceWorker_Decrypt_AssetBundle_Error");
    Analytics::TrackEvent("EncryptResourceWorker_Decrypt_AssetBundle_Error",
                          {{"assetBundleName", request.assetBundleName},
                           {"assetBundlePath", path},
                           {"error", error.what()},
                           {"node_assetBundleName", request.assetBundleName},
                           {"node_assetBundlePath", request.assetBundlePath},
                           {"node_isEncry", KindOf(request)},
                           {"content_length", content ? scenix::ToText(content->size()) : "null"},
                           {"content_head30", HeadOf(content)}});
    request.Fail(error.what());
  }
}

std::optional<Bytes> EncryptResourceWorker::Read(const EncryptResourceLoader& request,
                                                 const std::string& path) const {
  const bool isShipped = path.starts_with(scenix::Device::StreamingAssetsPath());
  try {
    return isShipped ? shipped_.Read(path) : scenix::ReadFile(path);
  } catch (const std::exception& error) {
    ForgetServerInfos(path, "EncryptResourceWorker_Loading_AssetBundle_File_Error");
    Log::Error("Loading asset bundle at path[{0}] error! {1}", path, error.what());
    Analytics::TrackEvent(
        "EncryptResourceWorker_Loading_AssetBundle_File_Error",
        {{"assetBundlePath", path},
         {"error", error.what()},
         {"node_assetBundleName", request.assetBundleName},
         {"assetBundleSize", scenix::ToText(isShipped ? ShippedBundles::GetLength(path) : 0)},
         {"node_isEncry", KindOf(request)},
         {"node_assetBundlePath", request.assetBundlePath}});
    return std::nullopt;
  }
}

int EncryptResourceWorker::GetCleanupPriority() {
  return 200;
}

std::string EncryptResourceWorker::GetCleanupTargetName() {
  return "EncryptResourceWorker";
}

namespace {
const auto kWorkerRead = scenix::Register<EncryptResourceLoader>()
                             .Constructor<std::string, std::string, bool>()
                             .Field<&EncryptResourceLoader::assetBundleName>()
                             .Field<&EncryptResourceLoader::assetBundlePath>()
                             .Field<&EncryptResourceLoader::isEncry>()
                             .Field<&EncryptResourceLoader::assetBundleCachePath>()
                             .Property<&EncryptResourceLoader::IsDone>("isDone")
                             .Property<&EncryptResourceLoader::GetError>("error")
                             .Method<&EncryptResourceLoader::Dispose>();
}

const bool EncryptResourceWorker::kSteps =
    scenix::Register<EncryptResourceWorker, IStaticCleanup>()
        .Property<&EncryptResourceWorker::GetDecryptor, &EncryptResourceWorker::SetDecryptor>(
            "Decryptor")
        .Step<&EncryptResourceWorker::RequestLoad>()
        .Step<&EncryptResourceWorker::Close>()
        .Step<&EncryptResourceWorker::ResourceLoad>();

}  // namespace Druv::Base
