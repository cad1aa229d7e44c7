#include "launch/updater/patch_unpacker.h"

#include <filesystem>

#include "core/runtime/worker_tasks.h"
#include "engine/base/file.h"
#include "engine/base/guard.h"
#include "platform/utility/utility.h"
#include "platform/utility/zip_streams.h"

namespace global {

namespace {

void Unpack(const ZipData& archive, const std::string& root) {
  const std::string file = std::filesystem::path(root) / "patch.unpacking";
  scenix::WriteFileAtomic(file, archive.Data);
  const bool isUnpacked = Druv::Script::Utility::DecompressFile(
      std::make_shared<Druv::Script::ZipInputStream>(file), file, root);
  std::filesystem::remove(file);
  if (!isUnpacked) throw scenix::Error("can't unpack a patch into " + root);
  if (archive.callBack) archive.callBack();
}

}  // namespace

scenix::SharedRef<PatchUnpacker> PatchUnpacker::Start(const std::string& root) {
  const auto unpacker = std::make_shared<PatchUnpacker>();
  Druv::Base::WorkerTasks::Run([=](std::stop_token stop) { unpacker->Work(root, stop); });
  return unpacker;
}

void PatchUnpacker::Work(const std::string& root, const std::stop_token& stop) {
  std::unique_lock lock(mutex_);
  while (changed_.wait(lock, stop, [this] { return isStopped_ || !queue_.empty(); }) &&
         !isStopped_) {
    ZipData archive = std::move(queue_.front());
    queue_.pop_front();
    isBusy_ = true;
    lock.unlock();
    const bool isUnpacked = scenix::Guard([&] { Unpack(archive, root); });
    lock.lock();
    isBusy_ = false;
    hasFailed_ = hasFailed_ || !isUnpacked;
  }
}

void PatchUnpacker::Add(ZipData archive) {
  std::lock_guard lock(mutex_);
  queue_.push_back(std::move(archive));
  changed_.notify_one();
}

bool PatchUnpacker::IsIdle() const {
  std::lock_guard lock(mutex_);
  return queue_.empty() && !isBusy_;
}

bool PatchUnpacker::TakeFailure() {
  std::lock_guard lock(mutex_);
  return std::exchange(hasFailed_, false);
}

void PatchUnpacker::Stop() {
  std::lock_guard lock(mutex_);
  isStopped_ = true;
  changed_.notify_one();
}

}  // namespace global
