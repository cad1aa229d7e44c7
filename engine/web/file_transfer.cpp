/*
 * Plays a web exchange from a local file or one in the package, so that its caller gets a head, a
 * body and an end as from a server. The constructor opens the source, and each Step reads one
 * piece and hands it on, until a read of 0 bytes ends the exchange. A file that can't be opened is
 * reported by Step and not by the constructor.
 */
#include "engine/web/file_transfer.h"

#include <algorithm>
#include <cerrno>
#include <cstdint>
#include <cstring>
#include <memory>
#include <string_view>
#include <utility>

#include <fcntl.h>
#include <fmt/core.h>
#include <sys/stat.h>
#include <unistd.h>

#include "engine/asset/package_reader.h"
#include "engine/base/text.h"

namespace scenix {

namespace {

constexpr std::string_view kFile = "file://";
constexpr std::string_view kArchive = "jar:";
// Large, because an archive has to unpack a file from its beginning for every piece.
constexpr int64_t kMostAtOnce = 1 << 20;

bool HasScheme(std::string_view url, std::string_view scheme) {
  return ToLower(url.substr(0, scheme.size())) == scheme;
}

}  // namespace

bool FileTransfer::Takes(std::string_view url) {
  return url.starts_with('/') || HasScheme(url, kFile) || HasScheme(url, kArchive);
}

FileTransfer::FileTransfer(SharedRef<WebExchange> exchange)
    : exchange_(std::move(exchange)), path_(exchange_->GetOptions().url) {
  if (HasScheme(path_, kArchive)) {
    packaged_ = PackageReader::NameOf(path_).value_or("");
    length_ = PackageReader::GetLength(*packaged_);
  } else {
    if (HasScheme(path_, kFile)) path_.erase(0, kFile.size());
    file_ = open(path_.c_str(), O_RDONLY | O_CLOEXEC);
    // Kept because other calls may change errno before the first Step reports it.
    openError_ = errno;
    struct stat info {};
    if (file_ >= 0 && fstat(file_, &info) == 0) length_ = info.st_size;
  }
  // At least one byte, even for an empty file or an unknown length of -1, since a read into an
  // empty buffer would look like the end. A file of 300 bytes gets 300, one of 3 MiB gets 1 MiB.
  buffer_.resize(static_cast<size_t>(std::clamp<int64_t>(length_, 1, kMostAtOnce)));
}

FileTransfer::~FileTransfer() {
  if (file_ >= 0) close(file_);
}

int64_t FileTransfer::Read() {
  if (file_ >= 0) return pread(file_, buffer_.data(), buffer_.size(), offset_);
  if (!packaged_) return errno = openError_, -1;
  const int64_t got = PackageReader::Read(*packaged_, buffer_, offset_);
  if (got < 0) errno = ENOENT;
  return got;
}

bool FileTransfer::Step() {
  if (!exchange_->HasRoom()) return false;
  const int64_t got = Read();
  if (got < 0) {
    // An interrupted read has changed nothing, so the next Step tries the same piece again.
    if (errno != EINTR) {
      exchange_->End(WebResult::ConnectionError,
                     fmt::format("can't read {}: {}", path_, std::strerror(errno)));
    }
    return true;
  }
  if (offset_ == 0) exchange_->SetHead(200, {}, length_);
  offset_ += got;
  exchange_->AddBody({buffer_.data(), static_cast<size_t>(got)});
  // A file of 300 bytes thus takes two Steps, one that reads 300 and one that reads 0.
  if (got == 0) exchange_->End(WebResult::Success, {});
  return true;
}

}  // namespace scenix
