/*
 * Reads the shipped files that describe a store's packs and answers from them which packs are
 * wanted, which version a season has and which file list applies. Each loader sends a request,
 * awaits it and hands it to TakeVersions or TakeList, which log and report a failure and return
 * false or null. LoadSeasonHashCheck needs the versions and fetches them through
 * GetSeasonPackVersion first. The table of packs is filled by the catalog's owner, not here.
 */
#include "assets/delivery/pack_catalog.h"

#include <algorithm>
#include <exception>

#include "assets/bundles/base_loader.h"
#include "assets/bundles/hash_lists.h"
#include "assets/bundles/track_events.h"
#include "core/logging/log_help_base.h"
#include "engine/base/guard.h"
#include "engine/base/text.h"
#include "engine/web/web_request.h"

namespace com::assetdelivery {

using Druv::Base::Analytics;
using Druv::Base::HashLists;
using global::LogHelpBase;
using scenix::Routine;

// append adds no separator, so this relies on the folder's path ending in one.
std::string ShippedPath(std::string_view name) {
  return Druv::Base::BaseLoader::GetStreamingAssetsPath().append(name);
}

scenix::SharedRef<scenix::WebRequest> RequestShipped(const std::string& path) {
  return scenix::WebRequest::Send({.url = path});
}

// Tests each pair of neighbours: "pack_s12" matches at 's' and '1', "base" has no such pair. Only
// a lower-case 's' counts, so callers lower the name first; an empty name gives false.
bool NamesASeason(std::string_view pack) {
  return std::ranges::adjacent_find(
             pack, [](char a, char b) { return a == 's' && b >= '0' && b <= '9'; }) != pack.end();
}

std::string PackCatalog::GetPackMateDataPath() {
  return ShippedPath("filesPackMetaData.json");
}

std::string PackCatalog::GetBaseFiles2Path() {
  return ShippedPath("files2.txt");
}

std::string PackCatalog::GetSeasonFiles2Path(int32_t version) {
  return ShippedPath(scenix::Format("VC/files2_{0}.txt", version));
}

PackTable PackCatalog::GetBaseResDic() const {
  PackTable base;
  for (const auto& [name, bundles] : packs) {
    if (!NamesASeason(scenix::ToLower(name))) base.Set(name, bundles);
  }
  return base;
}

// With packs "core", "s1" and "s2", the id "s2" gives "core" and "s2". An id that isn't in the
// table gives the base packs alone.
PackTable PackCatalog::GetSeasonResDic(const std::string& seasonID) const {
  PackTable wanted = GetBaseResDic();
  if (const auto* bundles = packs.Find(seasonID)) wanted.Set(seasonID, *bundles);
  return wanted;
}

// 0 covers three cases: versions not loaded, season not listed, and season listed with 0.
int32_t PackCatalog::VersionOf(const std::string& seasonId) const {
  const int32_t* version = SeasonPackVersionDic ? SeasonPackVersionDic->Find(seasonId) : nullptr;
  return version == nullptr ? 0 : *version;
}

Routine PackCatalog::GetSeasonPackVersion(std::string seasonId, VersionCallback onComplete) {
  // True just for the call that has read the file, so the success event isn't sent again when the
  // versions are already there.
  bool isNew = false;
  if (!SeasonPackVersionDic) {
    const auto request = RequestShipped(GetPackMateDataPath());
    co_await request;
    isNew = TakeVersions(*request);
  }
  // Reached after a failed read as well: the dictionary is still unset then, and VersionOf gives
  // 0.
  if (onComplete) scenix::Guard([&] { onComplete(VersionOf(seasonId)); });
  if (!isNew) co_return;
  ReportSetUp(words_.versionsEvent + "_Success", words_.versionsSender +
                                                     " Download GetPackMateDataPath list " +
                                                     GetPackMateDataPath() + " Successful!");
}

// Returns true only if the dictionary was filled. It is assigned after ToObj has returned, so a
// throw leaves it unset and the next GetSeasonPackVersion asks for the file again.
bool PackCatalog::TakeVersions(const scenix::WebRequest& request) {
  const std::string subject = words_.versionsSender + " Download GetPackMateDataPath ";
  const std::string failure = subject + "list " + GetPackMateDataPath() + " failed!";
  if (request.GetError()) {
    LogHelpBase::LogError(words_.versionsLog + failure);
    ReportSetUp(words_.versionsEvent + "_Failed", failure);
    return false;
  }
  try {
    SeasonPackVersionDic =
        Analytics::ToObj<scenix::OrderedMap<std::string, int32_t>>(request.GetText());
    return true;
  } catch (const std::exception& error) {
    LogHelpBase::LogError(words_.versionsLog + subject + "Error: " + error.what());
    ReportSetUp(words_.versionsEvent + "_Failed", failure + " Error:" + error.what());
    return false;
  }
}

Routine PackCatalog::LoadBaseHashCheck() {
  // A list that HashLists already holds is shared without a request; the file is read only when
  // there is none.
  baseHashCheck = HashLists::hashStreamingAssetsFiles2;
  if (baseHashCheck) co_return;
  const auto request = RequestShipped(GetBaseFiles2Path());
  co_await request;
  const std::string subject = words_.listsSender + " Load Base Hash Check ";
  baseHashCheck = TakeList(*request, "base", words_.baseFailedEvent, subject + "Failed");
  if (baseHashCheck && !words_.baseLoadedEvent.empty())
    ReportStep(words_.baseLoadedEvent, subject + "Success");
}

// Goes from season to version to file name, so the version must be known before the list can be
// requested.
Routine PackCatalog::LoadSeasonHashCheck(std::string seasonId) {
  if (seasonHashCheckDic.contains(seasonId)) co_return;
  // An empty callback: the version is read through VersionOf once the await has ended.
  const VersionCallback nobody;
  co_await GetSeasonPackVersion(seasonId, nobody);

  const std::string subject = words_.listsSender + " Load season Hash Check ";
  // VersionOf would give 0 here too; testing the dictionary first lets the log tell unreadable
  // versions from a season without one.
  if (!SeasonPackVersionDic) {
    LogHelpBase::LogError("SeasonPackVersionDic is null");
    co_return ReportStep(words_.seasonFailedEvent,
                         subject + "SeasonPackVersionDic is null Failed!");
  }
  if (VersionOf(seasonId) == 0) {
    LogHelpBase::LogError(words_.listsLog + "Season pack version is empty");
    co_return ReportStep(words_.seasonFailedEvent, subject + " Version is emp Failed!");
  }
  // Version 12 leads to "VC/files2_12.txt".
  const auto request = RequestShipped(GetSeasonFiles2Path(VersionOf(seasonId)));
  co_await request;
  // A null list isn't stored, so contains() stays false and a later call tries again.
  if (FileList list = TakeList(*request, "season", words_.seasonFailedEvent, subject + "Failed")) {
    seasonHashCheckDic[seasonId] = list;
  }
}

// Stores nothing itself; the caller decides where the list goes. Parse signals bad text by
// returning null, which is reported like a failed request but with the URL added.
FileList PackCatalog::TakeList(const scenix::WebRequest& request, const std::string& kind,
                               const std::string& failedEvent, const std::string& failure) const {
  const std::string line = words_.listsLog + kind + " hash check ";
  if (request.GetError()) {
    LogHelpBase::LogError(line + "failed");
    ReportStep(failedEvent, failure);
    return nullptr;
  }
  const FileList list = Druv::Base::hashCheck::Parse(request.GetText(), "", "");
  if (list == nullptr) {
    const std::string reason = request.GetUrl() + " is no file list";
    LogHelpBase::LogError(line + "failed! error: " + reason);
    ReportStep(failedEvent, failure + " error:" + reason);
    return nullptr;
  }
  LogHelpBase::LogMessage(line + "successful");
  return list;
}

// Leaves only the words, so each later load starts from the beginning.
void PackCatalog::Forget() {
  packs.Clear();
  SeasonPackVersionDic.reset();
  baseHashCheck = nullptr;
  seasonHashCheckDic.clear();
}

}  // namespace com::assetdelivery
