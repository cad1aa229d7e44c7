/*
 * Runs blocking FTP exchanges on one remote folder, whose address is kept in ftpURI. An operation
 * has TargetOf build the address, calls the FTP library and turns its Error into a report to
 * Insert_Standard_ErrorLog. Listings pass through FtpListings, and the questions about folders and
 * files are answered from them. Those throw when there is no listing, since "no" would be a wrong
 * answer then. GotoDirectory sends nothing and only changes the address that later operations use.
 */
#include "core/util/ftp_proxy.h"

#include <algorithm>
#include <functional>

#include "core/logging/string_ex.h"
#include "core/util/ftp_listings.h"
#include "engine/base/file.h"
#include "engine/base/text.h"
#include "engine/object/register.h"
#include "engine/web/web_address.h"

namespace Druv::Base {

using namespace FtpListings;
using scenix::Error;
using scenix::Trim;

namespace {

// The FTP reply for a file that isn't available. Some servers also give it to a listing of names
// when there are none, so GetFileList doesn't report it.
constexpr long kNoSuchFile = 550;

void Report(const std::string& operation, const std::string& reason) {
  Insert_Standard_ErrorLog::Insert("FtpWeb", operation + " Error --> " + reason);
}

// Only Error is caught; other exceptions reach the caller. After a failure the caller's result
// keeps the value it had before, such as 0 in GetFileSize.
void Try(const char* operation, const std::function<void()>& exchange,
         const std::string& note = {}) {
  try {
    exchange();
  } catch (const Error& error) {
    Report(operation, error.what() + note);
  }
}

}  // namespace

void Insert_Standard_ErrorLog::Insert(const std::string&, const std::string&) {}

FtpProxy::FtpProxy(std::string FtpServerIP, std::string FtpRemotePath, std::string FtpUserID,
                   std::string FtpPassword)
    : ftpServerIP(std::move(FtpServerIP)),
      ftpRemotePath(std::move(FtpRemotePath)),
      ftpUserID(std::move(FtpUserID)),
      ftpPassword(std::move(FtpPassword)),
      ftpURI((ftpServerIP.starts_with("ftp") ? "" : "ftp://") + ftpServerIP + "/" +
             (ftpRemotePath.empty() ? "" : ftpRemotePath + "/")) {}

void FtpProxy::GotoDirectory(const std::string& DirectoryName, bool IsRoot) {
  ftpRemotePath = IsRoot ? DirectoryName : ftpRemotePath + DirectoryName + "/";
  ftpURI = "ftp://" + ftpServerIP + "/" + ftpRemotePath + "/";
}

// The library refuses a name with a line break, escaped or not.
scenix::FtpTarget FtpProxy::TargetOf(const std::string& name) const {
  // In the folder's address only blanks are escaped, as its ":" and "/" must stay. The name is
  // encoded except for "/", so "abc #1.txt" becomes "abc%20%231.txt" and isn't cut off at the "#".
  // Without a name the target is the folder itself, which commands and listings use.
  return {scenix::Replace(ftpURI, " ", "%20") + scenix::PercentEncode(name, "/"), ftpUserID,
          ftpPassword};
}

void FtpProxy::Upload(const std::string& filename) {
  // The local file is read outside Try, so a missing one throws to the caller instead of being
  // reported. The remote file gets the bare name, without the local folders.
  Upload(std::filesystem::path(filename).filename(), scenix::ReadFile(filename));
}

void FtpProxy::Upload(const std::string& filename, const scenix::Bytes& buff) {
  const scenix::FtpTarget target = TargetOf(filename);
  // Called only for its throw: a malformed address goes to the caller, while Try below would
  // merely report it.
  scenix::WebAddress::Parse(target.url);
  Try("Upload", [&] { scenix::StoreByFtp(target, buff); });
}

void FtpProxy::Download(const std::string& filePath, const std::string& fileName) {
  try {
    // The fetch is finished before the write begins, so a broken transfer never touches the local
    // file.
    scenix::WriteFileAtomic(filePath, scenix::FetchByFtp(TargetOf(fileName)));
  } catch (const Error& error) {
    // ftpURI may carry an account in front of the host, which must not get into the log.
    StringEx::PrintThread(
        "", {"ftp Download", scenix::WithoutAccount(ftpURI) + fileName, error.what()});
    Report("Download", error.what());
  }
}

void FtpProxy::Delete(const std::string& fileName) {
  // The command goes to the server as it is, outside the address, so the name isn't
  // percent-encoded here.
  Try(
      "Delete", [&] { scenix::CommandByFtp(TargetOf(), {"DELE " + fileName}); },
      "  文件名:" + fileName);
}

void FtpProxy::MakeDir(const std::string& dirName) {
  Try("MakeDir", [&] { scenix::CommandByFtp(TargetOf(), {"MKD " + dirName}); });
}

void FtpProxy::ReName(const std::string& currentFilename, const std::string& newFilename) {
  Try("ReName", [&] {
    // Both commands belong in one exchange, because a server accepts RNTO only right after its
    // RNFR.
    scenix::CommandByFtp(TargetOf(), {"RNFR " + currentFilename, "RNTO " + newFilename});
  });
}

void FtpProxy::MovieFile(const std::string& currentFilename, const std::string& newDirectory) {
  // An FTP rename can also move a file. `newDirectory` is therefore the whole new name, such as
  // "old/moved.txt", and not just the folder.
  ReName(currentFilename, newDirectory);
}

int64_t FtpProxy::GetFileSize(const std::string& filename) {
  // A result of 0 stands for an empty file as well as for a failure; only the report tells them
  // apart.
  int64_t size = 0;
  Try("GetFileSize", [&] { size = scenix::MeasureByFtp(TargetOf(filename)); });
  return size;
}

std::optional<Lines> FtpProxy::GetFilesDetailList() {
  std::optional<Lines> details;
  Try("GetFilesDetailList", [&] {
    Lines lines = SplitListing(scenix::ListByFtp(TargetOf(), scenix::FtpListing::Details));
    std::erase_if(lines, IsNoEntry);
    // NotEmpty throws inside Try, so a folder without entries is reported and gives nothing, and
    // GetDirectoryList throws for it.
    details = NotEmpty(std::move(lines));
  });
  return details;
}

std::optional<Lines> FtpProxy::GetFileList(const std::string& mask) {
  try {
    Lines names = SplitListing(scenix::ListByFtp(TargetOf(), scenix::FtpListing::Names));
    KeepMatching(names, mask);
    return NotEmpty(std::move(names));
  } catch (const Error& error) {
    // Errors that aren't a server's reply, such as a mask without "*" or an empty result, leave
    // `refusal` null and are reported.
    const auto* refusal = dynamic_cast<const scenix::FtpError*>(&error);
    if (refusal == nullptr || refusal->GetReply() != kNoSuchFile)
      Report("GetFileList", error.what());
    return std::nullopt;
  }
}

Lines FtpProxy::GetDirectoryList() {
  const auto details = GetFilesDetailList();
  if (!details) throw Error("can't list the folders of " + ftpRemotePath);
  Lines names;
  for (const std::string& line : *details) {
    const bool isFolder = scenix::ToUpper(Trim(line)).starts_with('D');
    // Only folders need the full width, since only their names are cut out by NameIn. A blank line
    // means the listing has a form that can't be relied on.
    if (Trim(line).empty() || (isFolder && line.size() < kNameColumn)) {
      throw Error("can't read the line \"" + line + "\" of a listing");
    }
    if (isFolder) names.emplace_back(NameIn(line));
  }
  names.emplace_back();
  return names;
}

bool FtpProxy::DirectoryExist(const std::string& RemoteDirectoryName) {
  return Holds(GetDirectoryList(), RemoteDirectoryName);
}

bool FtpProxy::FileExist(const std::string& RemoteFileName) {
  // This mask keeps all names. Nothing comes back for a refused listing either, so this throws
  // even where GetFileList reports nothing.
  const auto names = GetFileList("*.*");
  if (!names) throw Error("can't list the files of " + ftpRemotePath);
  return Holds(*names, RemoteFileName);
}

namespace {
using F = FtpProxy;
using Text = std::string;
const auto kErrors =
    scenix::Register<Insert_Standard_ErrorLog>().Method<&Insert_Standard_ErrorLog::Insert>();
// The two Upload methods share a name, so Overload has to pick each by its parameters. ftpURI is
// registered with a getter only.
const auto kProxy =
    scenix::Register<F>()
        .Constructor<Text, Text, Text, Text>()
        .Property<&F::GetUri>("ftpURI")
        .Method<scenix::Overload<void(const Text&)>(&F::Upload)>()
        .Method<scenix::Overload<void(const Text&, const scenix::Bytes&)>(&F::Upload)>()
        .Method<&F::Download>()
        .Method<&F::Delete>()
        .Method<&F::MakeDir>()
        .Method<&F::ReName>()
        .Method<&F::MovieFile>()
        .Method<&F::GetFileSize>()
        .Method<&F::GetFilesDetailList>()
        .Method<&F::GetFileList>()
        .Method<&F::GetDirectoryList>()
        .Method<&F::DirectoryExist>()
        .Method<&F::FileExist>()
        .Method<&F::GotoDirectory>();
}  // namespace

}  // namespace Druv::Base
