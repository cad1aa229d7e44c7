#pragma once

#include <condition_variable>
#include <cstdint>
#include <deque>
#include <memory>
#include <mutex>
#include <optional>
#include <string>

#include "assets/bundles/shipped_bundles.h"
#include "core/runtime/static_cleanup.h"
#include "core/runtime/worker_thread.h"
#include "engine/base/bytes.h"
#include "engine/base/delegate.h"

namespace Druv::Base {

// One file for the worker to read or decrypt. The main thread makes it, hands it over and then asks
// once a frame; what it finds is complete once IsDone or GetError tells so.
class EncryptResourceLoader {
 public:
  EncryptResourceLoader(std::string assetBundleName, std::string assetBundlePath, bool isEncry);

  const std::string assetBundleName;
  const std::string assetBundlePath;
  const bool isEncry;                // the content must be decrypted
  std::string assetBundleCachePath;  // load the bundle from there instead
  int64_t checkSum = 0;              // CRC-32 of the protected file; 0: unchecked

  // Downloaded content, in place of a file to read. Before the request is handed over.
  void SetBytes(scenix::Bytes bytes);

  bool IsDone() const;
  std::optional<std::string> GetError() const;
  bool HasBytes() const;
  scenix::Bytes TakeBytes();
  void Dispose();

 private:
  friend class EncryptResourceWorker;
  void Finish(std::optional<scenix::Bytes> bytes);
  void Fail(std::string error);

  mutable std::mutex lock_;
  std::optional<scenix::Bytes> bytes_;
  std::optional<std::string> error_;
  bool isDone_ = false;
};

// Reads and decrypts bundles on a thread of its own: protected ones, whose files are encrypted, and
// shipped ones in which every n-th byte is inverted. Ends with Close or its last owner.
class EncryptResourceWorker : public IStaticCleanup {
 public:
  using DecryptorHandler =
      scenix::Delegate<scenix::Bytes(const scenix::Bytes& content, const std::string& bundleName)>;

  static scenix::SharedRef<EncryptResourceWorker> Start(const ShippedBundles& shipped);

  void RequestLoad(scenix::SharedRef<EncryptResourceLoader> request);  // any thread
  void Close();  // requests that still wait are dropped

  // Called on the worker. The scripts' host sets it.
  static DecryptorHandler GetDecryptor();
  static void SetDecryptor(DecryptorHandler decryptor);

  void CleanupStaticVariables() override;
  int GetCleanupPriority() override;
  std::string GetCleanupTargetName() override;

 private:
  explicit EncryptResourceWorker(const ShippedBundles& shipped);

  void ResourceLoad();
  void Serve(EncryptResourceLoader& request) const;
  std::optional<scenix::Bytes> Read(const EncryptResourceLoader& request,
                                    const std::string& path) const;

  static const bool kSteps;
  const ShippedBundles shipped_;
  std::mutex lock_;
  std::condition_variable_any wake_;
  std::deque<scenix::SharedRef<EncryptResourceLoader>> m_QueueToLoad;
  WorkerThread thread_;  // last: it uses all of it
};

}  // namespace Druv::Base
