// Updating by patches: each version's archives are unpacked over the persistent bundles.
#include "assets/download/proven_server.h"
#include "assets/versions/hash_check.h"
#include "engine/base/guard.h"
#include "engine/device/java_world.h"
#include "engine/object/json.h"
#include "engine/web/web_request.h"
#include "launch/fetch/documents.h"
#include "launch/update/i18n.h"
#include "launch/updater/assets_sync.h"
#include "launch/updater/assets_updator.h"
#include "launch/updater/patch_unpacker.h"

namespace global {

using Druv::Base::hashCheck;
using scenix::Format;
using scenix::RaiseGuarded;
using scenix::Routine;
using scenix::Value;
using U = AssetsUpdator;

namespace {

constexpr int32_t kPercent = 100;  // the total of a patch that doesn't tell its size

// "12/art" of ".../12/art.zip"; empty for an address of another form.
std::string ArchiveNameOf(const std::string& url) {
  constexpr std::string_view kEnd = ".zip";
  const size_t slash = url.rfind('/');
  if (!url.ends_with(kEnd) || slash == std::string::npos || slash == 0) return {};
  // Steps back over the digits before the last slash. In ".../v12/art.zip" begin lands on the 1,
  // so "12/art" remains without the v. If the address itself starts with the digits,
  // find_last_not_of gives npos, and adding 1 wraps that to 0.
  const size_t begin = url.find_last_not_of("0123456789", slash - 1) + 1;
  return begin == slash ? "" : url.substr(begin, url.size() - kEnd.size() - begin);
}

int32_t TotalSizeOf(const Value& patch) {
  // OnProgress is raised with 32-bit numbers, so a larger size is cut rather than wrapped:
  // 3000000000 becomes 2147483647.
  return static_cast<int32_t>(std::min<int64_t>(Launch::NumberOf(patch["total_size"]), INT32_MAX));
}

void RestartApplication() {
  const auto activity = scenix::JavaWorld::Get().GetActivity();
  activity->Call("toastMessage", I18NManager::GetText("reboot_app"));
  activity->Call("reboot");
}

}  // namespace

// What the steps of one update by patches share.
struct U::PatchRun {
  // Ordered by version, so walking it applies the oldest patch first, although FindPatches fills
  // it from the newest.
  std::map<int64_t, std::string> patches;  // the texts of those that are needed, by version
  scenix::ValueMap totalSet;               // the newest entry of each of their files
  bool hasFailed = false;

  // The routines hand back no result, so callers look at hasFailed after awaiting a step and stop
  // there.
  void Fail(ErrCode code, const std::string& message) {
    hasFailed = true;
    RaiseError(code, message);
  }
};

// Picks the needed patches above minVersion, applies them in rising order and then restarts the
// application. A failed patch ends the run before the restart; what ApplyPatch has recorded for
// the versions before it stays.
Routine U::HandlePatchsFromServer(std::string patchUrl, int64_t minVersion, int64_t maxVersion) {
  RaiseGuarded(IsUpdateDll, true);
  if (!Druv::Base::CheckProvenServer(patchUrl)) {
    co_return RaiseError(ErrCode::ERequestPatchList, patchUrl + " isn't a proven server");
  }
  const auto run = std::make_shared<PatchRun>();
  co_await FindPatches(patchUrl, minVersion, maxVersion, run);

  int32_t totalSize = 0;
  for (const auto& [version, text] : run->patches) {
    // Overwritten on each pass: the closing progress shows the size of the newest patch, not a
    // sum.
    totalSize = TotalSizeOf(Launch::ParseMap(text));
    co_await ApplyPatch(version, text, run);
    if (run->hasFailed) co_return;
  }
  const int32_t total = totalSize > 0 ? totalSize : kPercent;
  RaiseGuarded(OnProgress, total, total);
  SetStatus(Status::WaitingForExtraction);
  while (unpacker_ && !unpacker_->IsIdle()) co_await scenix::NextFrame();

  Log("Updator:PatchZipFinish");
  Log(scenix::WriteJson(run->totalSet));
  scenix::Guard(&RestartApplication, this);
  co_await OnUpdateCompleted();
}

// From the newest version down: one that only has files which a newer one has too isn't needed.
Routine U::FindPatches(std::string patchUrl, int64_t minVersion, int64_t maxVersion,
                       scenix::SharedRef<PatchRun> run) {
  // minVersion itself is left out: with 3 and 6 the loop asks for 6, 5 and 4.
  for (int64_t version = maxVersion; version > minVersion; --version) {
    SetStatus(Status::RequestingPatchInfo);
    const std::string url = GetUrlByPlatform(patchUrl, version);
    const Request request = WWWFromServer(url);
    co_await request;
    const Value patch = request->GetError() ? nullptr : Launch::ParseMap(request->GetText());
    const scenix::ValueMap* files = patch["list"].AsMap();
    if (files == nullptr) {
      RaiseError(ErrCode::ERequestPatchList, url + request->GetError().value_or(" has no list"));
      continue;
    }
    const size_t known = run->totalSet.Size();
    for (const auto& [name, entry] : *files) {
      // Newer versions come first, so an entry that is already present is the newer one and must
      // not be replaced.
      if (!run->totalSet.Contains(name)) run->totalSet.Set(name, entry);
    }
    // Growth of totalSet means that this version brings a file no newer one has. If 6 lists a and
    // b, 5 only b, and 4 b and c, then 6 and 4 are kept and 5 is dropped. The first version with a
    // list is kept even if that list is empty.
    if (run->patches.empty() || run->totalSet.Size() > known)
      run->patches[version] = request->GetText();
  }
}

// The persistent list gets the version's entries only when all of its archives are unpacked.
Routine U::ApplyPatch(int64_t version, std::string text, scenix::SharedRef<PatchRun> run) {
  const Value patch = Launch::ParseMap(text);
  // The same text is read twice: here as hash entries for the persistent list, above as a plain
  // map for the archive addresses and the total size.
  const List files = hashCheck::Parse(text, "", "");
  if (!files)
    co_return run->Fail(ErrCode::ERequestPatchList, Format("patch {0} has no list", version));
  Log(files->ToJson());
  const std::vector<std::string> archives = Launch::TextsOf(patch["patch_list"]);
  for (const std::string& archive : archives) {
    RaiseGuarded(StartDownloadApk, ArchiveNameOf(archive));
    SetStatus(Status::DownloadingPatch);
    co_await DownloadPatch(GetUrlByPlatform(archive, version), TotalSizeOf(patch), run);
    if (run->hasFailed) co_return;
  }
  while (unpacker_ && !unpacker_->IsIdle()) co_await scenix::NextFrame();
  // Asked only once the unpacker is idle, because DownloadPatch returns as soon as an archive is
  // queued.
  if (unpacker_ && unpacker_->TakeFailure()) {
    co_return run->Fail(ErrCode::EDownloadPatch, Format("patch {0} can't be unpacked", version));
  }
  if (!archives.empty()) RecordPatch(*files);
}

// Written at once: the application is restarted next.
void U::RecordPatch(const hashCheck& files) {
  // The stored list has to be in memory first, so that the patch is merged into it and the entries
  // of other files stay.
  if (!hashPersistent) ReadPersistentList();
  for (const std::string& name : files.GetListKeys()) hashPersistent->Update(name, files.Get(name));
  AssetsSync::Instance()->m_BaseDownloadingPath = PersistentFolder();
  AssetsSync::Instance()->UpdateFileTxt(hashPersistent);
}

// Hands the archive to the unpacker.
Routine U::DownloadPatch(std::string url, int32_t totalSize, scenix::SharedRef<PatchRun> run) {
  // Checked for each archive, because these addresses come from the patch's text and may name
  // another server than patchUrl.
  if (!Druv::Base::CheckProvenServer(url)) {
    co_return run->Fail(ErrCode::EDownloadPatch, url + " isn't a proven server");
  }
  Log(Format("Downloading patch from [{0}]", url));
  // One first try and DOWNLOAD_RETRY_TIMES more: with 3 the counter runs 3, 2, 1, 0, and the
  // fourth failure ends the run. The counter is checked before the wait, so the last failure is
  // reported without a delay.
  for (int32_t retryTimes = DOWNLOAD_RETRY_TIMES;; --retryTimes) {
    RaiseGuarded(OnProgress, 0, totalSize > 0 ? totalSize : kPercent);
    const Request request = WWWFromServer(url);
    const UpdateProgress report = [request, totalSize](int32_t percent, int32_t) {
      if (totalSize > 0)
        RaiseGuarded(OnProgress, static_cast<int32_t>(request->GetDownloadedBytes()), totalSize);
      else
        RaiseGuarded(OnProgress, percent, kPercent);
    };
    co_await WatchProgress(request, report);
    if (!Launch::WhyNoFile(*request)) {
      Log(Format("Download url[{0}] success!", url));
      co_return UnpackResToPersistentDataPath(request->GetBody(), nullptr);
    }
    if (retryTimes == 0) {
      co_return run->Fail(ErrCode::EDownloadPatch,
                          Format("Retry download path from [{0}] failed", url));
    }
    Log(Format("Retry downloading patch from [{0}]", url));
    co_await scenix::Seconds(DOWNLOAD_RETRY_INTERVAL);
  }
}

void U::StartUnpackToPersistent(const std::string& root) {
  if (unpacker_) unpacker_->Stop();
  unpacker_ = PatchUnpacker::Start(root);
}

void U::UnpackResToPersistentDataPath(const scenix::Bytes& data,
                                      const scenix::Delegate<void()>& callBack) {
  // Started with the first archive and then kept for the following ones. A run whose patches have
  // no archives may have no unpacker, which is why the waiting loops test the pointer.
  if (!unpacker_) StartUnpackToPersistent(PersistentFolder());
  unpacker_->Add({data, callBack});
}

}  // namespace global
