#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "core/logging/log_debug.h"

namespace Druv::Base {

// What stands behind LogDebug, which describes the operations.
class ILogOperator {
 public:
  virtual ~ILogOperator() = default;

  virtual void Destroy() = 0;
  virtual void DeleteOldLogFiles() = 0;
  virtual std::string GetRootPath() const = 0;
  virtual void ReadFile(const std::string& filePath, const LogDebug::FileInfo::Callback& callback,
                        bool shouldCompressZip) = 0;
  virtual void HandleLog(std::string_view logString, std::string_view stackTrace,
                         scenix::LogLevel type) = 0;
  virtual std::optional<std::string> GetCurrentLogFilePath() const = 0;
  virtual void DecompressFile(const std::string& zipFilePath, const std::string& saveFilePath) = 0;
  virtual std::string ReadAllText2(const std::string& filePath, FileAccess fileAccess,
                                   FileShare shareMode) = 0;
  // One attempt. Throws Error for a file that can't be read; what fails after that is logged.
  virtual void SendFileToFtp(const std::string& filePath, const std::string& url,
                             const std::string& ftpUserName, const std::string& ftpPassworld) = 0;
  virtual void GetFiles(const std::string& path, const LogDebug::FileList& callback) = 0;
  virtual void ScenixWebReqPostBytes(const std::string& uri, const std::string& fileName,
                                     const scenix::Bytes& data, int32_t size,
                                     const LogDebug::Answer& callback) = 0;
  virtual void ScenixWebReqPostBytesWithFiled(const std::string& uri, const std::string& fileName,
                                              const scenix::Bytes& data, int32_t size,
                                              const LogDebug::Answer& callback,
                                              const std::string& filedName) = 0;
  virtual void CompressMultiLogFile(int32_t fileCount,
                                    const LogDebug::FileList& completeHandler) = 0;
};

class BaseLogOperator : public ILogOperator {
 public:
  void CompressMultiLogFile(int32_t fileCount, const LogDebug::FileList& completeHandler) override;
};

}  // namespace Druv::Base
