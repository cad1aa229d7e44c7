#include "core/logging/thread_log_operator.h"

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include <fmt/core.h>

#include "core/util/platform_folder.h"
#include "engine/device/device.h"

namespace Druv::Base {

void BaseLogOperator::CompressMultiLogFile(int32_t, const LogDebug::FileList&) {}

void ThreadLogOperator::Destroy() {
  Finish();
}

void ThreadLogOperator::Finish() noexcept {
  LogReader::Destroy();
  LogWriter::Destroy();
}

void ThreadLogOperator::Restart() {
  LogReader::Restart();
  LogWriter::Restart();
}

std::string ThreadLogOperator::GetRootPath() const {
  return fmt::format("{}/AssetBundles/{}//Log/", scenix::Device::PersistentDataPath(),
                     GetPlatformFolder(scenix::Device::Profile().platform));
}

void ThreadLogOperator::ReadFile(const std::string& filePath,
                                 const LogDebug::FileInfo::Callback& callback,
                                 bool shouldCompressZip) {
  LogReader::ReadFile(filePath, callback, shouldCompressZip);
}

void ThreadLogOperator::HandleLog(std::string_view logString, std::string_view stackTrace,
                                  scenix::LogLevel type) {
  if (LogDebug::Instance()->GetEnableLogFile()) LogWriter::PushLog(logString, stackTrace, type);
}

std::optional<std::string> ThreadLogOperator::GetCurrentLogFilePath() const {
  return LogWriter::GetFilePath();
}

}  // namespace Druv::Base
