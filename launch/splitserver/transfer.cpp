#include "launch/splitserver/transfer.h"

#include <filesystem>

#include "engine/base/file.h"
#include "engine/frame/time.h"
#include "launch/fetch/documents.h"
#include "net/dns/dns_api.h"

namespace Druv::Res {

using scenix::Format;
namespace fs = std::filesystem;

namespace {

constexpr int64_t kPartialContent = 206;
constexpr int64_t kRangeNotSatisfiable = 416;

}  // namespace

Transfer::Transfer(const TaskFileInfo& wanted) : task(std::make_shared<TaskFileInfo>(wanted)) {
  std::error_code missing;
  const auto size = fs::file_size(task->savePath, missing);
  if (!missing) progress = length_ = static_cast<int64_t>(size);
}

scenix::WebRequestOptions Transfer::Prepare(const std::string& dnsUrl, int64_t useRangeMinSize) {
  scenix::WebRequestOptions options{.url = task->downloadUrl.value_or("")};
  if (!dnsUrl.empty()) {
    const std::string host =
        Kelvo::Network::DNS::KelvoScenixDNSApi::ExtractHostName(options.url).value_or("");
    options.url = dnsUrl;
    scenix::NameTheServer(options, host);
  }
  std::lock_guard lock(mutex_);
  if (length_ == 0) return options;
  const int64_t size = task->abSize;
  if (size < 1 || (length_ < size && size >= useRangeMinSize))
    options.headers.emplace_back("Range", Format("bytes={0}-", length_));
  else
    Delete();
  return options;
}

void Transfer::Open(int64_t status, const std::optional<std::string>& contentRange) {
  std::lock_guard lock(mutex_);
  const bool isPart = status == kPartialContent;
  const bool isOtherPart =
      isPart && !contentRange.value_or("").starts_with(Format("bytes {0}-", length_));
  // What is saved doesn't fit the server's file, and wouldn't at the next try.
  if (isOtherPart || status == kRangeNotSatisfiable) Delete();
  if (isOtherPart)
    throw scenix::Error("the server sent another part: " + contentRange.value_or(""));
  if (!Launch::IsFileStatus(status)) throw scenix::Error(Format("HTTP status {0}", status));
  if (IsCancelled()) return;
  file_ = std::make_unique<Base::FileStream>(task->savePath);
  if (!isPart) progress = length_ = 0;
  file_->SetLength(length_);
}

bool Transfer::IsOpen() const {
  std::lock_guard lock(mutex_);
  return file_ != nullptr;
}

bool Transfer::Write(std::span<const uint8_t> piece) {
  std::lock_guard lock(mutex_);
  isTooLong_ = isTooLong_ || (task->abSize > 0 && length_ + std::ssize(piece) > task->abSize);
  if (!file_ || isTooLong_) return false;
  file_->Write(length_, piece.data(), static_cast<int>(piece.size()));
  length_ += std::ssize(piece);
  return true;
}

void Transfer::Close() {
  std::lock_guard lock(mutex_);
  file_ = nullptr;
}

int64_t Transfer::GetLength() const {
  std::lock_guard lock(mutex_);
  return length_;
}

bool Transfer::Conclude(bool isGood) {
  std::lock_guard lock(mutex_);
  isGood = isGood && !isTooLong_;
  if (IsCancelled()) return isGood;
  if (!isGood) {
    fs::remove(task->savePath);
  } else if (!task->finalSavePath.empty()) {
    scenix::MakeRoomForFile(task->finalSavePath);
    fs::rename(task->savePath, task->finalSavePath);
  }
  return isGood;
}

void Transfer::Delete() {
  if (IsCancelled()) return;
  fs::remove(task->savePath);
  progress = length_ = 0;
}

void Transfer::Cancel(bool deleteFile) {
  std::lock_guard lock(mutex_);
  file_ = nullptr;
  std::error_code ignored;  // the next try finds what stays
  if (deleteFile) fs::remove(task->savePath, ignored);
  cancelled_.request_stop();
}

void Transfer::Start() {
  isPaused = false;
  startTime_ = scenix::Time::SinceStartup();
}

double Transfer::GetSeconds() const {
  return scenix::Time::SinceStartup() - startTime_;
}

}  // namespace Druv::Res
