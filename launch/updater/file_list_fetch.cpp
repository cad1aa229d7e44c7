// Fetching the remote list from the content servers.
#include <filesystem>
#include <functional>

#include "assets/versions/hash_check.h"
#include "assets/versions/list_seal.h"
#include "core/runtime/worker_tasks.h"
#include "engine/base/file.h"
#include "engine/base/text.h"
#include "engine/device/preferences.h"
#include "engine/web/host_lookup.h"
#include "engine/web/web_address.h"
#include "launch/fetch/documents.h"
#include "launch/fetch/file_list.h"
#include "launch/fetch/multi_fetch.h"
#include "launch/updater/assets_updator.h"

namespace global {

using Launch::FetchedFile;
using Launch::kListArchiveName;
using Launch::kListTextName;
using scenix::Format;
using scenix::Replace;
using scenix::ToText;
using scenix::Value;
using U = AssetsUpdator;

namespace {

constexpr int32_t kListTimeout = 20;
constexpr int32_t kTryUnpackAndDownloadTime = 5;  // with more failures the plain list is fetched

// With its port; empty for an address without a host.
std::string HostOf(const std::string& url) {
  const size_t slashes = url.find("//");
  if (slashes == std::string::npos) return {};
  const size_t begin = slashes + 2;
  return url.substr(begin, url.find('/', begin) - begin);
}

std::string OnHost(std::string url, const std::string& host) {
  const std::string own = HostOf(url);
  if (!own.empty() && !host.empty()) url.replace(url.find("//") + 2, own.size(), host);
  return url;
}

// The list's address on each host that serves the update file.
std::vector<std::string> ListUrls(const Value& updateFile) {
  std::vector<std::string> urls = Launch::TextsOf(updateFile["update_urls"]);
  if (urls.empty()) urls = {ToText(updateFile["update_url"])};
  const std::string filesUrl = ToText(updateFile["files_url"]);
  for (std::string& url : urls) url = OnHost(filesUrl, HostOf(url));
  return urls;
}

}  // namespace

// It goes on when the run no longer waits for it, so that the next start finds the list saved.
class U::ListFetch : public std::enable_shared_from_this<ListFetch> {
 public:
  ListFetch(U* updater, std::string url, std::string preference)
      : updater_(updater),
        url_(std::move(url)),
        preference_(std::move(preference)),
        urls_(ListUrls(UpdateConfig)),
        keys_(ApkUpdateConfig) {}

  void Start() { Fetch(&ListFetch::TakeArchive); }

 private:
  void Fetch(bool (ListFetch::*take)(const FetchedFile&)) {
    Launch::FetchFromAny("files", urls_, kListTimeout, std::bind_front(take, shared_from_this()));
  }

  bool TakeArchive(const FetchedFile& file) {
    if (failTime_ > kTryUnpackAndDownloadTime) {
      for (std::string& url : urls_) url = Replace(url, kListArchiveName, kListTextName);
      Fetch(&ListFetch::TakeText);
      return true;
    }
    const std::string archive = folder_ + kListArchiveName;
    try {
      scenix::WriteFileAtomic(archive, file.content);
      std::string text;
      if (Launch::UnpackFileList(archive, folder_)) {
        text = Launch::ReadText(folder_ + kListTextName);
      } else {
        LogError(Format(" 解压失败,路径= {0}", archive));
        ++failTime_;
      }
      if (Install(text, true, file.url)) return true;
    } catch (const std::exception& error) {
      LogError(Format(" 解压报错 {0}", error.what()));
      std::error_code ignored;
      std::filesystem::remove(archive, ignored);
    }
    ++failTime_;
    return false;
  }

  bool TakeText(const FetchedFile& file) {
    return Install(scenix::DecodeText(file.content), false, file.url);
  }

  bool Install(const std::string& text, bool isFromArchive, const std::string& answeredUrl) {
    const List list = text.empty() ? nullptr : keys_.Parse(text, isFromArchive);
    if (!list) {
      LogError("hashRemote parse error");
      return false;
    }
    Save(text);
    KeepWholeList(keys_, text, isFromArchive ? "hashRemoteParseJson_3" : "hashRemoteParseJson_2");
    List& present = updater_->hashRemote;
    const std::string name = present ? present->name : "";
    Log(Format("is use cdn hashRemote, isnull: {0}, name:{1}", present == nullptr, name));
    if (name.find("hashRemoteVirtual") == std::string::npos) present = list;
    updater_->iReportFilesFinish = kServer;
    Track("update_file_finish", {{"finish_id", int32_t{kServer}}, {"url", answeredUrl}});
    return true;
  }

  // A list that can't be saved is good for this run all the same.
  void Save(const std::string& text) const try {
    // A crash between the two must not leave the new list under the old address.
    scenix::Preferences::Delete(preference_);
    scenix::Preferences::Save();
    scenix::WriteFileAtomic(folder_ + kSavedListName, Druv::Base::SealList(text));
    scenix::Preferences::SetText(preference_, url_);
  } catch (const std::exception& error) {
    LogError(error.what());
  }

  const scenix::Keep<U> updater_;
  const std::string url_;
  const std::string preference_;
  const std::string folder_ = PersistentFolder();
  std::vector<std::string> urls_;
  const Launch::ResourceKeys keys_;
  int32_t failTime_ = 0;
};

void U::DownloadFiles2Txt(const std::string& currentPatchUrl, const std::string& filesVer) {
  if (hashRemote) return;
  Track("update_file_start", {{"start_id", "2"}});
  Log("www-" + currentPatchUrl);
  if (Value(UpdateConfig)["files_url"].IsNone()) return LogError("files_url can not found");
  std::make_shared<ListFetch>(this, currentPatchUrl, filesVer)->Start();
}

void U::PrintDns(const std::string& url) try {
  const std::string host = scenix::WebAddress::Parse(url).host;
  Log(host);
  const auto addresses = std::make_shared<std::vector<scenix::SocketAddress>>();
  Druv::Base::WorkerTasks::Run([=](std::stop_token) { *addresses = scenix::LookUpHost(host); },
                               [=] {
                                 Log("dns:" + url + "|" + host);
                                 for (const auto& address : *addresses) {
                                   Log("dns:" + host + "|" + address.GetHost());
                                 }
                               });
} catch (const std::exception& error) {
  LogError(error.what());
}

}  // namespace global
