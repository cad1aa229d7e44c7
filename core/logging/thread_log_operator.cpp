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
  reader_.Destroy();
  writer_.Destroy();
}

void ThreadLogOperator::Restart() {
  reader_.Restart();
  writer_.Restart();
}

std::string ThreadLogOperator::GetRootPath() const {
  return fmt::format("{}/AssetBundles/{}//Log/", scenix::Device::PersistentDataPath(),
                     GetPlatformFolder(scenix::Device::Profile().platform));
}

void ThreadLogOperator::ReadFile(const std::string& filePath,
                                 const LogDebug::FileInfo::Callback& callback,
                                 bool shouldCompressZip) {
  reader_.ReadFile(filePath, callback, shouldCompressZip);
}

void ThreadLogOperator::HandleLog(std::string_view logString, std::string_view stackTrace,
                                  scenix::LogLevel type) {
  if (LogDebug::Instance()->GetEnableLogFile()) writer_.Push(logString, stackTrace, type);
}

std::optional<std::string> ThreadLogOperator::GetCurrentLogFilePath() const {
  return writer_.GetFilePath();
}

}  // namespace Druv::Base
