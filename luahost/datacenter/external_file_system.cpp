/*
 * Serves data set files from the local disk and turns a read error that was thrown into an empty
 * result, with its text kept for GetLastError.
 */
#include "luahost/datacenter/external_file_system.h"

#include <filesystem>
#include <system_error>

#include "engine/base/error.h"
#include "engine/base/file.h"
#include "engine/base/format.h"

namespace basetools {

std::optional<scenix::Bytes> CDefaultFileSystem::ReadAllBytes(const std::string& strFilePath) {
  try {
    return scenix::ReadFile(strFilePath);
  } catch (const scenix::Error& error) {
    m_strLastError =
        scenix::Format("读取文件时发生异常({0}) .  File:{1}", error.what(), strFilePath);
    return std::nullopt;
  }
}

bool CDefaultFileSystem::IsFileExist(const std::string& strFilePath) {
  // With an error code given, a lookup that fails counts as no file instead of throwing.
  std::error_code ignored;
  return std::filesystem::is_regular_file(strFilePath, ignored);
}

std::string CDefaultFileSystem::GetLastError() {
  return m_strLastError;
}

}  // namespace basetools
