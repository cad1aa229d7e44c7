#include "tools/ftp/ftp_web.h"

#include <algorithm>
#include <filesystem>
#include <functional>
#include <utility>

#include "core/util/ftp_listings.h"
#include "engine/base/file.h"
#include "engine/base/log.h"
#include "engine/base/text.h"
#include "engine/object/register.h"
#include "engine/web/web_address.h"

namespace FtpTest1 {

using namespace scenix;
using namespace Druv::Base::FtpListings;
using Text = FtpWeb::Text;
using Texts = FtpWeb::Texts;

namespace {

constexpr int kNotAvailable = 550;
constexpr char kNotAvailableText[] =
    "远程服务器返回错误: (550) 文件不可用(例如，未找到文件，无法访问文件)。";

// The message of the failure, if there is one.
std::optional<std::string> FailureOf(const std::function<void()>& work) try {
  work();
  return std::nullopt;
} catch (const FtpError& error) {
  return error.GetReply() == kNotAvailable ? kNotAvailableText : error.what();
} catch (const std::exception& error) {
  return error.what();
}

void Report(Text operation, Text message) {
  Insert_Standard_ErrorLog::Insert("FtpWeb", operation + " Error --> " + message);
}

void Attempt(Text operation, const std::function<void()>& work) {
  if (const auto failure = FailureOf(work)) Report(operation, *failure);
}

Text Checked(Text name) {
  if (!WhyOutside(name).empty() || name.find_first_of("/\\\r\n") != std::string::npos) {
    throw Error("that is no name of a file in the folder");
  }
  return name;
}

}  // namespace

void Insert_Standard_ErrorLog::Insert(const std::string& x, const std::string& y) {
  Log::Error("{0}: {1}", x, y);
}

FtpWeb::FtpWeb(std::string FtpServerIP, std::string FtpRemotePath, std::string FtpUserID,
               std::string FtpPassword)
    : ftpServerIP(std::move(FtpServerIP)),
      ftpRemotePath(std::move(FtpRemotePath)),
      ftpUserID(std::move(FtpUserID)),
      ftpPassword(std::move(FtpPassword)) {}

void FtpWeb::Upload(Text filename) {
  Attempt("Upload", [&] {
    StoreByFtp(File(std::filesystem::path(filename).filename()), ReadFile(filename));
  });
}

void FtpWeb::Upload(Text filename, const Bytes& buff) {
  Attempt("Upload", [&] { StoreByFtp(File(filename), buff); });
}

void FtpWeb::Download(Text filePath, Text fileName) {
  Attempt("Download",
          [&] { WriteFileAtomic(filePath + "//" + fileName, FetchByFtp(File(fileName))); });
}

void FtpWeb::Delete(Text fileName) {
  const auto failure = FailureOf([&] { CommandByFtp(Folder(), {"DELE " + Checked(fileName)}); });
  if (failure) Report("Delete", *failure + "  文件名:" + fileName);
}

void FtpWeb::MakeDir(Text dirName) {
  Attempt("MakeDir", [&] { CommandByFtp(Folder(), {"MKD " + Checked(dirName)}); });
}

int64_t FtpWeb::GetFileSize(Text filename) {
  int64_t size = 0;
  Attempt("GetFileSize", [&] { size = MeasureByFtp(File(filename)); });
  return size;
}

void FtpWeb::ReName(Text currentFilename, Text newFilename) {
  Attempt("ReName", [&] {
    CommandByFtp(Folder(), {"RNFR " + Checked(currentFilename), "RNTO " + newFilename});
  });
}

void FtpWeb::MovieFile(Text currentFilename, Text newDirectory) {
  ReName(currentFilename, newDirectory);
}

std::optional<Texts> FtpWeb::GetFilesDetailList() {
  std::optional<Texts> details;
  Attempt("GetFilesDetailList", [&] {
    const Texts lines = SplitListing(ListByFtp(Folder(), FtpListing::Details));
    details = NotEmpty({lines.begin() + std::min<ptrdiff_t>(2, std::ssize(lines)), lines.end()});
  });
  return details;
}

std::optional<Texts> FtpWeb::GetFileList(Text mask) {
  std::optional<Texts> names;
  const auto failure = FailureOf([&] {
    Texts lines = SplitListing(ListByFtp(Folder(), FtpListing::Names));
    KeepMatching(lines, mask);
    names = NotEmpty(std::move(lines));
  });
  if (failure && *failure != kNotAvailableText) Report("GetFileList", *failure);
  return names;
}

bool FtpWeb::FileExist(Text RemoteFileName) {
  return Holds(GetFileList("*.*").value_or(Texts()), RemoteFileName);
}

Texts FtpWeb::GetDirectoryList() {
  Texts names;
  for (Text line : GetFilesDetailList().value_or(Texts())) {
    if (ToLower(Trim(line)).starts_with('d') && line.size() >= kNameColumn) {
      names.emplace_back(NameIn(line));
    }
  }
  names.emplace_back();
  return names;
}

bool FtpWeb::DirectoryExist(Text RemoteDirectoryName) {
  return Holds(GetDirectoryList(), RemoteDirectoryName);
}

void FtpWeb::GotoDirectory(Text DirectoryName, bool IsRoot) {
  if (IsRoot) {
    ftpRemotePath = DirectoryName;
    return;
  }
  if (!ftpRemotePath.empty() && !ftpRemotePath.ends_with('/')) ftpRemotePath += '/';
  ftpRemotePath += DirectoryName + "/";
}

std::string FtpWeb::GetUri() const {
  return "ftp://" + ftpServerIP + "/" + ftpRemotePath + "/";
}

FtpTarget FtpWeb::Folder() const {
  return {"ftp://" + ftpServerIP + "/" + PercentEncode(ftpRemotePath, "/") + "/", ftpUserID,
          ftpPassword};
}

FtpTarget FtpWeb::File(Text name) const {
  FtpTarget target = Folder();
  target.url += PercentEncode(Checked(name), "");
  return target;
}

namespace {
const auto kInsert_Standard_ErrorLog =
    Register<Insert_Standard_ErrorLog>().Method<&Insert_Standard_ErrorLog::Insert>();
const auto kFtpWeb = Register<FtpWeb>()
                         .Constructor<std::string, std::string, std::string, std::string>()
                         .Method<Overload<void(Text)>(&FtpWeb::Upload)>()
                         .Method<Overload<void(Text, const Bytes&)>(&FtpWeb::Upload)>()
                         .Method<&FtpWeb::Download>()
                         .Method<&FtpWeb::Delete>()
                         .Method<&FtpWeb::MakeDir>()
                         .Method<&FtpWeb::GetFileSize>()
                         .Method<&FtpWeb::ReName>()
                         .Method<&FtpWeb::MovieFile>()
                         .Method<&FtpWeb::GetFilesDetailList>()
                         .Method<&FtpWeb::GetFileList>()
                         .Method<&FtpWeb::FileExist>()
                         .Method<&FtpWeb::GetDirectoryList>()
                         .Method<&FtpWeb::DirectoryExist>()
                         .Method<&FtpWeb::GotoDirectory>()
                         .Property<&FtpWeb::GetUri>("ftpURI");
}  // namespace

}  // namespace FtpTest1
