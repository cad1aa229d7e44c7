#pragma once

#include <memory>
#include <mutex>
#include <optional>
#include <string>

#include "engine/base/bytes.h"
#include "engine/object/shared_ref.h"

namespace Druv::Caching {

// Writes whole files by way of one named after the target with a suffix: readers and a crash see
// the old content or the new. Writers of one path take turns. Any thread; a failure is logged and
// gives false.
class FileAtomicWriter {
 public:
  static bool WriteAllBytes(const std::string& filePath, const std::optional<scenix::Bytes>& data,
                            const std::string& tempFileSuffix);
  static bool WriteAllText(const std::string& filePath, const std::optional<std::string>& content,
                           const std::string& tempFileSuffix);
  static void CleanupTempFile(const std::string& tempPath);

  static scenix::SharedRef<std::recursive_mutex> GetLock(const std::string& filePath);
  static void ClearLocks();
};

}  // namespace Druv::Caching
