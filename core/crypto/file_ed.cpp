/*
 * Reads whole files into one static buffer and offers a running XOR over bytes. Both read methods
 * ask IsFile first, then ReadShared, which sizes the buffer through GetBytes and fills its front.
 * The buffer is never shrunk and is reused by the next read, so the byte count has to travel with
 * it. The transforms don't touch that state.
 */
#include "core/crypto/file_ed.h"

#include <filesystem>
#include <utility>

#include <fmt/core.h>

#include "engine/base/error.h"
#include "engine/base/file.h"
#include "engine/base/limits.h"
#include "engine/base/log.h"
#include "engine/object/register.h"

namespace Druv::Common {

namespace {

bool IsFile(const std::string& path, const char* reader) {
  try {
    // A missing path or a directory gives false without a log line; this throws for other
    // failures, such as a name that is too long.
    return std::filesystem::is_regular_file(path);
  } catch (const std::filesystem::filesystem_error& error) {
    scenix::Log::Error(fmt::format("{}:{}", reader, error.what()));
    return false;
  }
}

// Gives the number of bytes.
int32_t ReadShared(const std::string& path) {
  scenix::FileReader file(path);
  const uint64_t size = file.GetSize();
  // The count is handed out as int32_t, so a larger size must be refused before the cast.
  if (size > INT32_MAX) {
    throw scenix::Error(fmt::format("can't read {} at once: it has {} bytes", path, size));
  }
  scenix::Bytes& buffer = FileEd::GetBytes(static_cast<int32_t>(size));
  return static_cast<int32_t>(file.Read({buffer.data(), size}));
}

}  // namespace

scenix::Bytes& FileEd::GetBytes(int32_t size) {
  const size_t wanted = scenix::CheckedCount(size, "bytes of a buffer", scenix::kMostBytesAtOnce);
  if (fileBuff && fileBuff->size() >= wanted) return *fileBuff;
  // Rounds up to whole steps: 2000000 bytes give 2 steps, 2097152 bytes.
  const size_t rounded = (wanted + MIN_BUFF_SIZE - 1) / MIN_BUFF_SIZE * MIN_BUFF_SIZE;
  // The old content is dropped, not copied, and pointers into it become invalid.
  fileBuff = scenix::Bytes(rounded);
  Print("fileBuff size:" + std::to_string(rounded));
  return *fileBuff;
}

const std::optional<scenix::Bytes>& FileEd::ReadAllBytes(const std::string& path, int32_t& size) {
  static const std::optional<scenix::Bytes> kNone;
  size = 0;
  if (!IsFile(path, "ReadAllBytes")) return kNone;
  size = ReadShared(path);
  return fileBuff;
}

std::optional<std::string> FileEd::ReadAllText(const std::string& path) {
  if (!IsFile(path, "ReadAllText")) return std::nullopt;
  const int32_t size = ReadShared(path);
  // Just the first `size` bytes belong to this file; the rest of the buffer may hold an earlier
  // one.
  return std::string(fileBuff->begin(), fileBuff->begin() + size);
}

scenix::Bytes FileEd::Encryptor(scenix::Bytes bs, std::string_view key, std::string_view) {
  if (bs.empty()) return bs;
  if (key.empty()) throw scenix::Error("bytes can't be transformed with an empty key");
  auto last = static_cast<uint8_t>(key.front());
  // Updates `last` first, then stores it. With the key "k" (0x6B), the bytes 1, 2 become 0x6A,
  // 0x68.
  for (uint8_t& byte : bs) byte = last ^= byte;
  return bs;
}

scenix::Bytes FileEd::Decryptor(scenix::Bytes bs, std::string_view key, std::string_view iv) {
  return Encryptor(std::move(bs), key, iv);
}

void FileEd::Print(std::string_view s) {
  scenix::Log::Info(s);
}

static const auto kFileEd = scenix::Register<FileEd>()
                                .Constant<&FileEd::MIN_BUFF_SIZE>()
                                .Method<&FileEd::GetBytes>()
                                .Method<&FileEd::ReadAllBytes>()
                                .Method<&FileEd::ReadAllText>()
                                .Method<&FileEd::Encryptor>()
                                .Method<&FileEd::Decryptor>()
                                .Method<&FileEd::Print>();

}  // namespace Druv::Common
