#include "assets/bundles/encrypt_resource_worker.h"

#include <atomic>
#include <chrono>
#include <memory>
#include <string>
#include <thread>
#include <vector>

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "core/runtime/static_cleanup.h"
#include "engine/base/file.h"
#include "engine/base/log_recorder.h"
#include "engine/base/test_folder.h"
#include "engine/device/device.h"

namespace Druv::Base {
namespace {

using scenix::Bytes;
using testing::HasSubstr;

class ResourceWorker : public testing::Test {
 protected:
  ResourceWorker() {
    scenix::WriteFileAtomic(folder_ / "package/ten", kTen);
    scenix::WriteFileAtomic(folder_ / "saved", kTen);
    scenix::Device::SetFolders(folder_ / "data", folder_ / "package");
  }
  ~ResourceWorker() override {
    EncryptResourceWorker::SetDecryptor(nullptr);
    for (const auto& worker : workers_) {
      worker->Close();
      StaticVariableCleanupManager::UnregisterCleanupTarget(worker.get());
    }
  }

  scenix::SharedRef<EncryptResourceLoader> Read(int32_t bitX, const std::string& path,
                                                bool isProtected, const Bytes& given = {}) {
    workers_.push_back(EncryptResourceWorker::Start({bitX, 0, 0}));
    auto request = std::make_shared<EncryptResourceLoader>("bundle", path, isProtected);
    if (!given.empty()) request->SetBytes(given);
    workers_.back()->RequestLoad(request);
    while (!request->IsDone() && !request->GetError()) {
      std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    return request;
  }

  const Bytes kTen{0, 1, 2, 3, 4, 5, 6, 7, 8, 9};
  const scenix::TestFolder folder_;
  scenix::LogRecorder log_;
  std::vector<scenix::SharedRef<EncryptResourceWorker>> workers_;
};

TEST_F(ResourceWorker, TurnsTheBytesOfPackagedFilesBack) {
  const std::string packaged = scenix::Device::StreamingAssetsPath() + "/ten";
  EXPECT_EQ(Read(3, packaged, false)->TakeBytes(), (Bytes{255, 1, 2, 252, 4, 5, 249, 7, 8, 246}));
  EXPECT_EQ(Read(0, packaged, false)->TakeBytes(), kTen);
  EXPECT_EQ(Read(3, (folder_ / "saved").string(), false)->TakeBytes(), kTen);
}

TEST_F(ResourceWorker, DecryptsWhatItReadsOrIsGiven) {
  EncryptResourceWorker::SetDecryptor([](const Bytes& content, const std::string& name) {
    Bytes plain(name.begin(), name.end());
    plain.push_back(content.front());
    return plain;
  });
  EXPECT_EQ(Read(0, (folder_ / "saved").string(), true)->TakeBytes(),
            (Bytes{'b', 'u', 'n', 'd', 'l', 'e', 0}));
  EXPECT_EQ(Read(0, "no file", true, {7})->TakeBytes().back(), 7);
}

// Else a bundle that is just being read fails for want of the decryptor.
TEST_F(ResourceWorker, EndsWithTheGameBeforeItsDecryptor) {
  std::atomic<bool> hasBegun = false;
  EncryptResourceWorker::SetDecryptor([&](const Bytes& content, const std::string&) {
    hasBegun = true;
    hasBegun.notify_one();
    std::this_thread::sleep_for(std::chrono::milliseconds(20));
    return content;
  });
  const auto worker = workers_.emplace_back(EncryptResourceWorker::Start({0, 0, 0}));
  const auto request = std::make_shared<EncryptResourceLoader>("bundle", "", true);
  request->SetBytes(kTen);
  worker->RequestLoad(request);
  hasBegun.wait(false);
  worker->CleanupStaticVariables();
  EXPECT_TRUE(request->IsDone());
}

TEST_F(ResourceWorker, TellsWhatFailed) {
  const auto lost = Read(0, "/no/such/luascript", false);
  EXPECT_TRUE(lost->IsDone());
  EXPECT_FALSE(lost->HasBytes());
  EXPECT_THAT(*Read(0, "/no/such/luascript", true)->GetError(), HasSubstr("no content"));
  EXPECT_THAT(*Read(0, (folder_ / "saved").string(), true)->GetError(), HasSubstr("callback"));
  int files = 0;
  int decryptions = 0;
  for (const std::string& line : log_.Take()) {
    files += line.starts_with("Error: Loading asset bundle at path[/no/such/luascript]") ? 1 : 0;
    decryptions += line.starts_with("Error: decrypt asset bundle bundle error!") ? 1 : 0;
  }
  EXPECT_EQ(files, 2);
  EXPECT_EQ(decryptions, 2);
}

}  // namespace
}  // namespace Druv::Base
