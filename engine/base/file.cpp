/*
 * Reads and writes whole files through POSIX descriptors, with errno as the channel between the
 * layers: the helpers return false or a negative value and leave the reason there, and the
 * throwing functions turn it into an Error. Atomic writing goes in a fixed order: make the folder,
 * write a temporary file, flush it, name it, rename it over the target. The path functions at the
 * end decide what may stand in a file's way and which outside names may be joined to a root.
 */
#include "engine/base/file.h"

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <cstring>
#include <utility>

#include <fcntl.h>
#include <fmt/core.h>
#include <sys/stat.h>
#include <unistd.h>

#include "engine/base/error.h"

namespace scenix {

namespace {

// Takes errno before anything else, since building the message allocates and may change it. Call
// it directly after the failure, with no other system call between.
[[noreturn]] void ThrowSystemError(std::string_view tried, const std::filesystem::path& path) {
  const int reason = errno;
  throw Error(fmt::format("can't {} {}: {}", tried, path.string(), std::strerror(reason)));
}

// Closes its descriptor at the end of the scope, on a throw too. A negative one stands for a
// failed or skipped open and is left alone.
class Descriptor {
 public:
  explicit Descriptor(int fd) noexcept : fd_(fd) {}
  Descriptor(const Descriptor&) = delete;
  ~Descriptor() {
    if (fd_ >= 0) close(fd_);
  }
  int Get() const noexcept { return fd_; }

 private:
  int fd_;
};

// Appends the rest of the file to `content`. False with errno set when reading fails.
template <class Buffer>
bool ReadAll(int fd, Buffer& content) {
  struct stat info {};
  if (fstat(fd, &info) != 0) return false;
  // A folder can be opened for reading, so it is refused here, before its size is taken for a
  // content length.
  if (S_ISDIR(info.st_mode)) return errno = EISDIR, false;
  size_t used = 0;
  // The size is only a first guess, as the file may grow meanwhile or report 0. For 10 bytes the
  // buffer gets 11: one read gives 10, the next gives 0 and ends the loop.
  content.resize(static_cast<size_t>(info.st_size) +
                 1);  // one more, to see the end without growing
  for (;;) {
    const ssize_t got = read(fd, content.data() + used, content.size() - used);
    if (got < 0 && errno == EINTR) continue;
    if (got < 0) return false;
    if (got == 0) break;
    used += static_cast<size_t>(got);
    // A full buffer must grow before the next read, because a read into no space gives 0 and would
    // pass for the end of the file.
    if (used == content.size()) content.resize(used * 2);
  }
  content.resize(used);
  return true;
}

template <class Buffer>
std::optional<Buffer> TryRead(const std::filesystem::path& path) {
  const Descriptor file(open(path.c_str(), O_RDONLY | O_CLOEXEC));
  Buffer content;
  if (file.Get() < 0 || !ReadAll(file.Get(), content)) return std::nullopt;
  return content;
}

// One write may take only part of the content, so each round cuts off what was taken and goes on
// with the rest.
void WriteAll(int fd, std::span<const uint8_t> content, const std::filesystem::path& path) {
  while (!content.empty()) {
    const ssize_t done = write(fd, content.data(), content.size());
    if (done < 0 && errno == EINTR) continue;
    if (done < 0) ThrowSystemError("write", path);
    content = content.subspan(static_cast<size_t>(done));
  }
}

// False with errno set when the folder that the file belongs in can't be made.
bool MakeFolderOf(const std::filesystem::path& file) {
  std::error_code error;
  if (file.has_parent_path()) std::filesystem::create_directories(file.parent_path(), error);
  // Puts the library's error where a failed system call would leave it, so callers handle both
  // alike. A bare file name has no parent and succeeds without making anything.
  if (error) errno = error.value();
  return !error;
}

// A new file that gets its name when it is complete, so that a killed process leaves no part of it
// behind. Negative where the file system can't do that.
int OpenNameless(const std::filesystem::path& folder) {
  // The folder must be the target's own, since a nameless file can only be linked within its file
  // system. An empty path is the parent of a bare file name and means the current folder.
  return open(folder.empty() ? "." : folder.c_str(), O_WRONLY | O_TMPFILE | O_CLOEXEC, 0644);
}

bool GiveName(int file, const std::filesystem::path& name) {
  const std::string link = fmt::format("/proc/self/fd/{}", file);
  // linkat never replaces an existing name, so a leftover under this one has to go first.
  unlink(name.c_str());
  return linkat(AT_FDCWD, link.c_str(), AT_FDCWD, name.c_str(), AT_SYMLINK_FOLLOW) == 0;
}

}  // namespace

std::optional<Bytes> TryReadFile(const std::filesystem::path& path) {
  return TryRead<Bytes>(path);
}

std::optional<std::string> TryReadText(const std::filesystem::path& path) {
  return TryRead<std::string>(path);
}

Bytes ReadFile(const std::filesystem::path& path) {
  auto content = TryReadFile(path);
  if (!content) ThrowSystemError("read", path);
  return std::move(*content);
}

FileReader::FileReader(const std::filesystem::path& path)
    : path_(path), fd_(open(path.c_str(), O_RDONLY | O_CLOEXEC)) {
  if (fd_ < 0) ThrowSystemError("read", path_);
}

FileReader::~FileReader() {
  close(fd_);
}

uint64_t FileReader::GetSize() const {
  struct stat info {};
  if (fstat(fd_, &info) != 0) ThrowSystemError("read", path_);
  return static_cast<uint64_t>(info.st_size);
}

// Keeps its own offset and moves it with every piece, so Seek needs no system call and a failure
// leaves the offset behind the bytes already read. A 10-byte file read into 8 bytes gives 8, then
// 2, then 0.
size_t FileReader::Read(std::span<uint8_t> buffer) {
  size_t used = 0;
  while (used < buffer.size()) {
    const ssize_t got = pread(fd_, buffer.data() + used, buffer.size() - used, offset_);
    if (got < 0 && errno == EINTR) continue;
    if (got < 0) ThrowSystemError("read", path_);
    if (got == 0) break;
    used += static_cast<size_t>(got);
    offset_ += got;
  }
  return used;
}

void WriteFileAtomic(const std::filesystem::path& path, std::span<const uint8_t> content) {
  if (!MakeFolderOf(path)) ThrowSystemError("write", path);
  static std::atomic<uint32_t> counter{0};
  // Lies in the target's folder because rename can't cross file systems. The process id and the
  // counter keep writers of one path, in this process or another, from sharing a temporary file.
  const std::filesystem::path beside =
      path.string() + fmt::format(".{}-{}.tmp", getpid(), counter.fetch_add(1));
  try {
    const Descriptor nameless(OpenNameless(path.parent_path()));
    const Descriptor named(
        nameless.Get() >= 0 ? -1
                            : open(beside.c_str(), O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC, 0644));
    // At most one of the two is open, as the named file is tried only when the nameless one
    // failed; the larger number is that one, or -1 when both failed.
    const int file = std::max(nameless.Get(), named.Get());
    if (file < 0) ThrowSystemError("write", path);
    WriteAll(file, content, path);
    // The data must reach the disk before the rename, or a crash could leave the target's name on
    // a file without its content.
    if (fdatasync(file) != 0) ThrowSystemError("write", path);
    if (file == nameless.Get() && !GiveName(file, beside)) ThrowSystemError("write", path);
    if (rename(beside.c_str(), path.c_str()) != 0) ThrowSystemError("replace", path);
  } catch (...) {
    // The temporary name may not exist yet, in which case this does nothing. The message already
    // holds its reason, so a changed errno doesn't matter.
    unlink(beside.c_str());
    throw;
  }
}

void WriteFileAtomic(const std::filesystem::path& path, std::string_view content) {
  WriteFileAtomic(path,
                  std::span(reinterpret_cast<const uint8_t*>(content.data()), content.size()));
}

// The descriptor belongs to the caller, who closes it. `flags` must bring the access mode, such as
// O_WRONLY.
int OpenToWrite(const std::filesystem::path& path, int flags) {
  return MakeFolderOf(path) ? open(path.c_str(), flags | O_CREAT | O_CLOEXEC, 0644) : -1;
}

void MakeRoomForFile(const std::filesystem::path& path) {
  std::error_code ignored;  // writing tells the reason
  // Looks at the path itself and not at what a link points to, so a link to a folder is not taken
  // for one and its target keeps its content.
  if (std::filesystem::symlink_status(path, ignored).type() ==
      std::filesystem::file_type::directory) {
    std::filesystem::remove_all(path, ignored);
  }
  // Climbs until it meets a folder or has removed one file. With a file at /r/f and the path
  // /r/f/new/x, unlinking /r/f/new fails, then /r/f goes and the walk ends.
  for (auto folder = path.parent_path(); folder != folder.parent_path();
       folder = folder.parent_path()) {
    if (std::filesystem::is_directory(folder, ignored)) return;
    if (unlink(folder.c_str()) == 0) return;  // never a folder, which another thread may just make
  }
}

std::string_view WhyOutside(std::string_view name) noexcept {
  if (name.empty()) return "it is empty";
  if (name.find('\0') != std::string_view::npos) return "it has a zero byte";
  if (name.front() == '/' || name.front() == '\\') return "it is absolute";
  // Only a whole step of two dots counts, with either slash as its border: "a/b..c" passes,
  // "a\..\b" doesn't. The result is a literal or empty, so it outlives `name`.
  for (size_t at = name.find(".."); at != std::string_view::npos; at = name.find("..", at + 1)) {
    const bool begins = at == 0 || name[at - 1] == '/' || name[at - 1] == '\\';
    const bool ends = at + 2 == name.size() || name[at + 2] == '/' || name[at + 2] == '\\';
    if (begins && ends) return "it leads outside";
  }
  return {};
}

std::filesystem::path JoinInside(const std::filesystem::path& root, std::string_view name) {
  const std::string_view why = WhyOutside(name);
  if (!why.empty()) {
    throw Error(fmt::format("name \"{}\" is refused below {}: {}", name, root.string(), why));
  }
  // Joining an absolute name would drop the root altogether, which is one reason the check comes
  // first.
  return root / name;
}

}  // namespace scenix
