#pragma once

#include <optional>
#include <string>
#include <vector>

#include "engine/web/ftp.h"

namespace FtpTest1 {

class Insert_Standard_ErrorLog {
 public:
  static void Insert(const std::string& x, const std::string& y);  // the source, and the text
};

// A developer's client for one folder of an FTP server. Every call waits for the server. None
// throws: a failure is logged, and the answer is then nothing, false or 0. Names of files and new
// folders are refused when they have a separator or a line break, or are "..".
class FtpWeb {
 public:
  using Text = const std::string&;
  using Texts = std::vector<std::string>;

  FtpWeb(std::string FtpServerIP, std::string FtpRemotePath, std::string FtpUserID,
         std::string FtpPassword);

  void Upload(Text filename);  // a local file, under its own name
  void Upload(Text filename, const scenix::Bytes& buff);
  void Download(Text filePath, Text fileName);  // a failure leaves the local folder as it was
  void Delete(Text fileName);
  void MakeDir(Text dirName);
  int64_t GetFileSize(Text filename);
  void ReName(Text currentFilename, Text newFilename);      // the new name may be a path
  void MovieFile(Text currentFilename, Text newDirectory);  // the same

  // An empty list counts as a failure.
  std::optional<Texts> GetFilesDetailList();    // without its first two lines, "." and ".."
  std::optional<Texts> GetFileList(Text mask);  // only what stands before the "*" counts
  bool FileExist(Text RemoteFileName);
  Texts GetDirectoryList();  // ends with an empty name
  bool DirectoryExist(Text RemoteDirectoryName);

  void GotoDirectory(Text DirectoryName, bool IsRoot);
  std::string GetUri() const;

 private:
  scenix::FtpTarget Folder() const;
  scenix::FtpTarget File(Text name) const;

  std::string ftpServerIP;  // perhaps with a port
  std::string ftpRemotePath;
  std::string ftpUserID;
  std::string ftpPassword;
};

}  // namespace FtpTest1
