#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "core/logging/log_operator.h"
#include "core/logging/log_reader.h"
#include "core/logging/log_writer.h"

namespace Druv::Base {

// The operator of the device: one thread writes the log files, another reads files while there are
// some to read. Writer and reader are bases so that scripts replace their steps on this class.
class ThreadLogOperator final : public BaseLogOperator, LogWriter, LogReader {
 public:
  void Destroy() override;
  void Finish() noexcept;  // the same, but no script can stand in for it
  // Takes lines and requests again after Destroy.
  void Restart();

  void DeleteOldLogFiles() override;
  std::string GetRootPath() const override;
  void ReadFile(const std::string& filePath, const LogDebug::FileInfo::Callback& callback,
                bool shouldCompressZip) override;
  void HandleLog(std::string_view logString, std::string_view stackTrace,
                 scenix::LogLevel type) override;
  std::optional<std::string> GetCurrentLogFilePath() const override;
  void DecompressFile(const std::string& zipFilePath, const std::string& saveFilePath) override;
  std::string ReadAllText2(const std::string& filePath, FileAccess fileAccess,
                           FileShare shareMode) override;
  void SendFileToFtp(const std::string& filePath, const std::string& url,
                     const std::string& ftpUserName, const std::string& ftpPassworld) override;
  void GetFiles(const std::string& path, const LogDebug::FileList& callback) override;
  void ScenixWebReqPostBytes(const std::string& uri, const std::string& fileName,
                             const scenix::Bytes& data, int32_t size,
                             const LogDebug::Answer& callback) override;
  void ScenixWebReqPostBytesWithFiled(const std::string& uri, const std::string& fileName,
                                      const scenix::Bytes& data, int32_t size,
                                      const LogDebug::Answer& callback,
                                      const std::string& filedName) override;

  // As LogDebug has them.
  scenix::Bytes ReadAllBytes2(const std::string& filePath, FileAccess fileAccess,
                              FileShare shareMode);
  std::optional<scenix::Bytes> GetBinaryBytes(const std::string& filePath, FileAccess fileAccess,
                                              FileShare shareMode);
  scenix::Bytes Compress(const std::string& filePath);
  bool CompressFile(const std::string& srcFilePath, const std::string& zipFilePath);
  bool Decompress(const std::string& zipFilePath, const std::string& unzipFilePath);
};

}  // namespace Druv::Base
