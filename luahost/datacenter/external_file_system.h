#pragma once

#include <optional>
#include <string>

#include "engine/base/bytes.h"

namespace basetools {

// Where the files of a data set come from.
class IExternalFileSystem {
 public:
  virtual ~IExternalFileSystem() = default;
  virtual std::optional<scenix::Bytes> ReadAllBytes(const std::string& strFilePath) = 0;
  virtual bool IsFileExist(const std::string& strFilePath) = 0;
  virtual std::string GetLastError() = 0;
};

// The local files.
class CDefaultFileSystem final : public IExternalFileSystem {
 public:
  std::optional<scenix::Bytes> ReadAllBytes(const std::string& strFilePath) override;
  bool IsFileExist(const std::string& strFilePath) override;
  std::string GetLastError() override;

 private:
  std::string m_strLastError;
};

}  // namespace basetools
