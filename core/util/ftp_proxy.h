#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "engine/web/ftp.h"

namespace Druv::Base {

// Where failed FTP exchanges are told. It does nothing unless a script stands in for it.
class Insert_Standard_ErrorLog {
 public:
  static void Insert(const std::string& x, const std::string& y);
};

// One folder of an FTP server under one account. Each operation blocks for an exchange of its own;
// one that fails tells Insert_Standard_ErrorLog and gives nothing, or 0. One thread at a time.
class FtpProxy {
 public:
  using Lines = std::vector<std::string>;

  // `FtpServerIP`: "host", "host:port" or "ftp://host".
  FtpProxy(std::string FtpServerIP, std::string FtpRemotePath, std::string FtpUserID,
           std::string FtpPassword);

  // Both throw Error when the address is none, the first also when there is no such local file.
  void Upload(const std::string& filename);
  void Upload(const std::string& filename, const scenix::Bytes& buff);
  // The local file changes only when all of it has come.
  void Download(const std::string& filePath, const std::string& fileName);
  void Delete(const std::string& fileName);
  void MakeDir(const std::string& dirName);
  void ReName(const std::string& currentFilename, const std::string& newFilename);
  void MovieFile(const std::string& currentFilename, const std::string& newDirectory);
  int64_t GetFileSize(const std::string& filename);

  // An empty listing counts as a failure.
  std::optional<Lines> GetFilesDetailList();  // without its first two lines
  // The names that begin with what stands before the mask's "*". All for "" and "*.*".
  std::optional<Lines> GetFileList(const std::string& mask);

  // These throw Error when the listing fails or can't be read.
  Lines GetDirectoryList();  // ends with an empty name
  bool DirectoryExist(const std::string& RemoteDirectoryName);
  bool FileExist(const std::string& RemoteFileName);

  void GotoDirectory(const std::string& DirectoryName, bool IsRoot);
  const std::string& GetUri() const noexcept { return ftpURI; }

 private:
  scenix::FtpTarget TargetOf(const std::string& name = {}) const;

  std::string ftpServerIP;
  std::string ftpRemotePath;
  std::string ftpUserID;
  std::string ftpPassword;
  std::string ftpURI;
};

}  // namespace Druv::Base
