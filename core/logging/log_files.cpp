/*
 * Reads, packs, unpacks and lists whole files on the calling thread. For bytes and gzip the static
 * functions of LogDebug do the work and those of ThreadLogOperator hand on to them; for text and
 * folder lists ThreadLogOperator does it and LogDebug forwards. Packing and unpacking fail in two
 * ways: what goes wrong while files are opened is thrown, and what goes wrong later is logged by
 * TryAndLog and shows in the result.
 */
#include <algorithm>
#include <array>
#include <cerrno>
#include <cstring>
#include <exception>
#include <filesystem>
#include <fstream>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include <fmt/core.h>
#include <zlib.h>

#include "core/logging/thread_log_operator.h"
#include "engine/base/error.h"
#include "engine/base/file.h"
#include "engine/base/gzip.h"
#include "engine/base/text.h"

namespace Druv::Base {

namespace {

using scenix::Bytes;
using scenix::Error;

// Empties a file that already exists, so callers open or read their source first.
std::ofstream CreateFile(const std::string& path) {
  std::ofstream file(path, std::ios::binary | std::ios::trunc);
  if (!file) throw Error(fmt::format("can't write {}: {}", path, std::strerror(errno)));
  return file;
}

// The last step of each written file. The stream holds data back, and a full disk may show only
// when close flushes it; the destructor would swallow that error. Earlier failed writes are caught
// here too, since the stream keeps its error state.
void Finish(std::ofstream& file, const std::string& path) {
  file.close();
  if (!file) throw Error(fmt::format("can't write {}: {}", path, std::strerror(errno)));
}

using GzipReader = std::unique_ptr<gzFile_s, decltype(&gzclose_r)>;

void Unpack(const GzipReader& packed, std::ofstream& plain) {
  // Needed because gzread hands through data that isn't gzip unchanged, which would make a plain
  // copy look like a success.
  if (gzdirect(packed.get())) throw Error("it is no gzip file");
  std::array<char, 2048> piece;
  int got;
  // Content of 5000 bytes arrives as 2048, 2048 and 904. The loop ends on 0 at the end and on -1
  // after an error, and gzerror below tells the two apart.
  while ((got = gzread(packed.get(), piece.data(), piece.size())) > 0) {
    plain.write(piece.data(), got);
  }
  int code = Z_OK;
  const char* reason = gzerror(packed.get(), &code);  // also for a file that ends too soon
  // Z_ERRNO means that a system call failed, and then errno has the reason rather than zlib.
  if (code != Z_OK) throw Error(code == Z_ERRNO ? std::strerror(errno) : reason);
}

// Runs what comes after both files are open: its failure is logged.
template <class Work>
bool TryAndLog(const std::string& file, const Work& work) {
  try {
    work();
    return true;
  } catch (const std::exception& error) {
    scenix::Log::Error("{0}: {1}", file, error.what());
    return false;
  }
}

}  // namespace

Bytes LogDebug::GetBytes(std::string_view contents) {
  return Bytes(contents.begin(), contents.end());
}

// The two modes have no effect here. Unlike Compress, this also catches a file that can't be
// opened, so the caller checks for an empty optional instead of an exception.
std::optional<Bytes> LogDebug::GetBinaryBytes(const std::string& filePath, FileAccess, FileShare) {
  try {
    return scenix::ReadFile(filePath);
  } catch (const std::exception& error) {
    scenix::Log::Error(std::string_view(error.what()));
    return std::nullopt;
  }
}

Bytes LogDebug::Compress(const std::string& filePath) {
  const Bytes content = scenix::ReadFile(filePath);
  // Stands as the result if Gzip throws, because the assignment below is then never reached. The
  // read above is outside TryAndLog, so a missing file throws.
  Bytes packed = {0};
  TryAndLog(filePath, [&] { packed = scenix::Gzip(content); });
  return packed;
}

bool LogDebug::CompressFile(const std::string& srcFilePath, const std::string& zipFilePath) {
  // The source is in memory before the target is created. An unreadable source therefore leaves an
  // existing target untouched, and both paths may even name the same file.
  const Bytes content = scenix::ReadFile(srcFilePath);
  std::ofstream packed = CreateFile(zipFilePath);
  return TryAndLog(srcFilePath, [&] {
    const Bytes bytes = scenix::Gzip(content);
    packed.write(reinterpret_cast<const char*>(bytes.data()), std::ssize(bytes));
    Finish(packed, zipFilePath);
  });
}

bool LogDebug::Decompress(const std::string& zipFilePath, const std::string& unzipFilePath) {
  // Opened before the target is created, so a missing archive doesn't empty an existing file. The
  // pointer closes it on each way out and does nothing for null.
  const GzipReader packed(gzopen(zipFilePath.c_str(), "rb"), &gzclose_r);
  if (!packed) throw Error(fmt::format("can't read {}: {}", zipFilePath, std::strerror(errno)));
  std::ofstream plain = CreateFile(unzipFilePath);
  return TryAndLog(zipFilePath, [&] {
    Unpack(packed, plain);
    Finish(plain, unzipFilePath);
  });
}

Bytes ThreadLogOperator::ReadAllBytes2(const std::string& filePath, FileAccess fileAccess,
                                       FileShare shareMode) {
  return LogDebug::GetBytes(ReadAllText2(filePath, fileAccess, shareMode));
}

std::optional<Bytes> ThreadLogOperator::GetBinaryBytes(const std::string& filePath,
                                                       FileAccess fileAccess, FileShare shareMode) {
  return LogDebug::GetBinaryBytes(filePath, fileAccess, shareMode);
}

Bytes ThreadLogOperator::Compress(const std::string& filePath) {
  return LogDebug::Compress(filePath);
}

bool ThreadLogOperator::CompressFile(const std::string& srcFilePath,
                                     const std::string& zipFilePath) {
  return LogDebug::CompressFile(srcFilePath, zipFilePath);
}

bool ThreadLogOperator::Decompress(const std::string& zipFilePath,
                                   const std::string& unzipFilePath) {
  return LogDebug::Decompress(zipFilePath, unzipFilePath);
}

void ThreadLogOperator::DecompressFile(const std::string& zipFilePath,
                                       const std::string& saveFilePath) {
  // The result is dropped: a failure while unpacking shows only in the log, while a file that
  // can't be opened still throws.
  LogDebug::Decompress(zipFilePath, saveFilePath);
}

std::string ThreadLogOperator::ReadAllText2(const std::string& filePath, FileAccess, FileShare) {
  return scenix::DecodeText(scenix::ReadFile(filePath));
}

void ThreadLogOperator::GetFiles(const std::string& path, const LogDebug::FileList& callback) {
  std::vector<std::string> files;
  try {
    for (const auto& entry : std::filesystem::directory_iterator(path)) {
      // Links to folders are left out as well, since is_directory follows them.
      if (!entry.is_directory()) files.push_back(std::filesystem::absolute(entry.path()).string());
    }
  } catch (const std::filesystem::filesystem_error& error) {
    throw Error(fmt::format("can't list {}: {}", path, error.code().message()));
  }
  // The iterator promises no order. Sorted, log files named by their time come oldest first.
  std::ranges::sort(files);
  // Runs before GetFiles returns, and outside the try block, so an exception from the callback
  // isn't taken for a listing error.
  if (callback) callback(files);
}

}  // namespace Druv::Base
