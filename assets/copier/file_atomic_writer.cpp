/*
 * Replaces a file in one step: the content goes to a temporary name, and a rename then puts it
 * over the target. Both public writers run through one template, which refuses an empty path or
 * absent content, holds the path's lock for the whole write and turns an exception into a logged
 * false. The table of locks has a mutex of its own, held only while the table is used.
 */
#include "assets/copier/file_atomic_writer.h"

#include <exception>
#include <filesystem>
#include <unordered_map>

#include "engine/base/file.h"
#include "engine/base/log.h"
#include "engine/object/register.h"

namespace Druv::Caching {

using scenix::Log;

namespace {

std::mutex locksLock;
// Keyed by the path's text, so two spellings of one file get different locks. Being recursive, a
// lock taken through `GetLock` doesn't block its holder's own writes.
std::unordered_map<std::string, scenix::SharedRef<std::recursive_mutex>> _fileLocks;

template <class Content>
bool Write(std::string_view operation, const std::string& path,
           const std::optional<Content>& content, std::string_view noContent,
           const std::string& suffix) {
  // Absent content is refused, but empty content isn't: an empty string writes an empty file.
  if (path.empty() || !content) {
    Log::Error("FileAtomicWriter.{0}: {1}", operation, path.empty() ? "文件路径为空" : noContent);
    return false;
  }
  const auto mutex = FileAtomicWriter::GetLock(path);
  std::lock_guard lock(*mutex);
  const std::string temp = path + suffix;
  try {
    scenix::WriteFileAtomic(temp, *content);
    std::filesystem::rename(temp, path);  // over the old file, which is never missing meanwhile
    return true;
  } catch (const std::exception& error) {
    Log::Error("FileAtomicWriter.{0} 写入失败: {1}, 错误: {2}", operation, path, error.what());
    // With an empty suffix both names are the same, and the cleanup would delete the target
    // itself.
    if (temp != path) FileAtomicWriter::CleanupTempFile(temp);
    return false;
  }
}

}  // namespace

bool FileAtomicWriter::WriteAllBytes(const std::string& filePath,
                                     const std::optional<scenix::Bytes>& data,
                                     const std::string& tempFileSuffix) {
  return Write("WriteAllBytes", filePath, data, "数据为空", tempFileSuffix);
}

bool FileAtomicWriter::WriteAllText(const std::string& filePath,
                                    const std::optional<std::string>& content,
                                    const std::string& tempFileSuffix) {
  return Write("WriteAllText", filePath, content, "内容为空", tempFileSuffix);
}

void FileAtomicWriter::CleanupTempFile(const std::string& tempPath) {
  std::error_code error;
  // A missing file or a directory is passed over without a log line.
  if (!std::filesystem::is_regular_file(tempPath, error)) return;
  if (std::filesystem::remove(tempPath, error))
    Log::Info("FileAtomicWriter: 已清理临时文件 " + tempPath);
  else
    Log::Warning("FileAtomicWriter: 清理临时文件失败 {0}, 错误: {1}", tempPath, error.message());
}

scenix::SharedRef<std::recursive_mutex> FileAtomicWriter::GetLock(const std::string& filePath) {
  std::lock_guard lock(locksLock);
  auto& mutex = _fileLocks[filePath];
  if (mutex == nullptr) mutex = std::make_shared<std::recursive_mutex>();
  return mutex;
}

// Threads that hold a lock share its ownership, so it outlives the table. The next `GetLock` makes
// a new one, though, which doesn't exclude them, so this belongs where no write is under way.
void FileAtomicWriter::ClearLocks() {
  std::lock_guard lock(locksLock);
  _fileLocks.clear();
}

namespace {
const auto kWriter = scenix::Register<FileAtomicWriter>()
                         .AnyThread()
                         .Method<&FileAtomicWriter::WriteAllBytes>()
                         .Method<&FileAtomicWriter::WriteAllText>()
                         .Method<&FileAtomicWriter::CleanupTempFile>()
                         .Method<&FileAtomicWriter::ClearLocks>();
}  // namespace

}  // namespace Druv::Caching
