/*
 * Turns requests for files into resumable transfers, writes the arriving bytes to disk, checks the
 * result and tells listeners how it ended. A request opens the file, is entered into `taskList`
 * and `taskIDList` by Prepare and reaches the transfer queue through DownloadData::Start. The
 * transfer's thread then calls OnDataStream for the pieces and OnFinished or OnError at the end.
 * Those two raise no event themselves but post a closure to `endings`, which the frame loop runs
 * on the main thread. There End takes the download out of `taskList`, and the event goes out only
 * if it was still listed, so a cancelled download isn't reported twice.
 */
#include "assets/download/bg_download_mgr.h"

#include <algorithm>
#include <chrono>
#include <cstdint>
#include <string_view>

#include "assets/download/bg_download_file_mgr.h"
#include "assets/download/fs_mgr.h"
#include "assets/download/http_download.h"
#include "assets/download/http_socket.h"
#include "core/crypto/crc32.h"
#include "core/logging/trace_log.h"
#include "engine/base/file.h"
#include "engine/base/limits.h"
#include "engine/base/log.h"
#include "engine/frame/frame_loop.h"
#include "engine/frame/frame_queue.h"
#include "engine/frame/time.h"
#include "engine/object/register.h"

namespace Druv::Base {

using scenix::Format;
using scenix::Log;
using scenix::LogLevel;

namespace {

// What the error event tells besides the codes of the transfers.
constexpr int kBadFile = -11;
constexpr int kCancelled = -121;
// RequestWithSavePath sends this whenever FSMgr gives no stream, so it covers more than a file in
// use: a path that leaves the cache folder gets it too.
constexpr int kFileInUse = -212;

// The ends of downloads, on their way to the main thread.
scenix::FrameQueue endings;
// A limit by time and not by count: many quick endings share one frame, while slow listeners
// spread over several. At 60 frames a second this is 5 of about 16.7 ms.
constexpr std::chrono::milliseconds kShareOfFrame(5);
// The constant exists so that its initializer runs before main and adds the two steps. `endings`
// is defined above it in the same file and is therefore constructed first.
const bool kEndingsArrive = [] {
  using enum scenix::FrameLoop::Phase;
  scenix::FrameLoop::AddStep(Input, [] { endings.RunSome(kShareOfFrame); });
  // Closures still waiting hold the manager and their downloads by shared reference. Dropping them
  // at a reset lets go of both and keeps old endings from reaching listeners after it.
  scenix::FrameLoop::AddStep(Reset, [] { endings.Clear(); });
  return true;
}();

std::string ToBundleAddress(const std::string& url) {
  constexpr std::string_view kSafe = "https://";
  return BgDownloadMgr::useHttp && url.starts_with(kSafe) ? "http://" + url.substr(kSafe.size())
                                                          : url;
}

// Goes through the file in blocks of 256 KiB and feeds each result into the next call, so memory
// use doesn't grow with the file. `position` moves by what was really read, so a short read does
// no harm; a read of 0 bytes ends the loop. A file of 600 KiB takes reads of 256, 256 and 88 KiB
// if they come back full.
uint32_t GetCheckSum(const FileStream& stream) {
  scenix::Bytes block(256 * 1024);
  uint32_t crc = 0;
  int64_t position = 0;
  while (const int size = stream.Read(position, block.data(), static_cast<int>(block.size()))) {
    crc = Common::Crc32({block.data(), static_cast<size_t>(size)}, crc);
    position += size;
  }
  return crc;
}

}  // namespace

bool BgDownloadMgr::useHttp = false;
scenix::SharedRef<BgDownloadMgr> BgDownloadMgr::instance;
scenix::Event<int, int> BgDownloadMgr::OnDownloadProgressChanged;
scenix::Event<const std::string&, const std::string&, int, const std::string&>
    BgDownloadMgr::OnDownloadTaskError;
scenix::Event<const std::string&> BgDownloadMgr::OnDownloadTaskFinish;
scenix::Event<const std::string&> BgDownloadMgr::OnDownloadTaskCancle;

// Creates the manager on first use and again after Withdraw has reset `instance`, so callers
// shouldn't keep the reference across a clean-up. It has to be made as a shared object because
// Prepare and the endings call shared_from_this. There is no lock here: the first call belongs to
// the main thread.
scenix::SharedRef<BgDownloadMgr> BgDownloadMgr::Instance() {
  if (!instance) {
    instance = std::make_shared<BgDownloadMgr>();
    StaticVariableCleanupManager::RegisterCleanupTarget(instance);
  }
  return instance;
}

void BgDownloadMgr::Start() {
  BgDownloadFileMgr::InitCachingFileMgr();
}

// Prepare has already entered the download into the lists, but nothing is transferred before this
// call. Whoever gets a download from RequestObj or RequestUrl must start it or cancel it by name,
// or its file stays taken until the manager is disposed of or cleaned up.
void BgDownloadMgr::DownloadData::Start() {
  if (mTask) DownloadMgr::Instance()->Request(mTask);
}

int64_t BgDownloadMgr::DownloadData::GetLength() const {
  return Length;
}

int64_t BgDownloadMgr::DownloadData::GetOffset() const {
  return Offset;
}

// Without a catalog or a remote list this returns null and raises no event. The refusals after
// that log a line and raise the cancel event before the call returns, so a listener can run inside
// Request.
scenix::SharedRef<BgDownloadMgr::DownloadData> BgDownloadMgr::RequestObj(
    const std::string& assetbundleName, bool forceRemote) {
  const auto catalog = BundleCatalog::Get();
  const auto remote = catalog ? catalog->GetRemoteList() : nullptr;
  if (!remote) return nullptr;
  const auto refuse = [&](LogLevel level, const std::string& line) {
    Log::WriteLine(level, line);
    OnDownloadTaskCancle(assetbundleName);
    return nullptr;
  };
  if (assetbundleName.empty()) return refuse(LogLevel::Log, "Request assetbundleName is Null");
  // `forceRemote` skips just this test, to fetch a bundle again that the catalog already has. The
  // name must still be in the remote list.
  if (!forceRemote && catalog->IsLocalFile(assetbundleName)) {
    return refuse(LogLevel::Log, "Request file is Exit:" + assetbundleName);
  }
  if (!catalog->IsInRemote(assetbundleName)) {
    return refuse(LogLevel::Warning,
                  "Request BackgroundDownload IsNotInHashRemote" + assetbundleName);
  }
  const std::string path = BgDownloadFileMgr::GetNewCachingDataPath(assetbundleName);
  const std::string url = ToBundleAddress(catalog->GetResUrlOffset(assetbundleName));
  scenix::MakeRoomForFile(path);
  const auto stream = FSMgr::Instance()->Get(path);
  // Null also when the file can't be opened, for instance in a folder without write permission, or
  // when the name leads out of the cache.
  if (!stream) {
    return refuse(LogLevel::Warning, "Request BackgroundDownload fs == null" + assetbundleName);
  }

  const Data data = Prepare(assetbundleName, assetbundleName, url, path, stream,
                            remote->GetCheckSum(assetbundleName));
  // Has to be set before Start: BeginFile and FindFault read it on the transfer's thread.
  data->recLength = remote->GetSize(assetbundleName);
  return data;
}

// A second request for a running name is just logged and raises no event of its own; its caller
// hears the end of the first. RequestObj doesn't make this test, so direct callers must ask
// GetTask themselves.
void BgDownloadMgr::Request(const std::string& assetbundleName) {
  if (const uint32_t running = GetTask(assetbundleName)) {
    TraceLog::PrintLog(Format("Double Request Download ttid:{0}, {1}", running, assetbundleName));
  } else if (const Data data = RequestObj(assetbundleName, false)) {
    data->Start();
  }
}

// `savePath` is the key in the lists, so one bundle can be on its way to two places at once. The
// catalog isn't asked whether the file is there already. Unlike in RequestObj, a file that can't
// be had raises the error event and not the cancel event.
void BgDownloadMgr::RequestWithSavePath(const std::string& savePath, const std::string& abName,
                                        const std::string& downloadUrl,
                                        const scenix::SharedRef<BundleList>& hashRemote,
                                        bool isSaveCachingHash) {
  if (savePath.empty()) {
    Log::Info("Request assetbundleName is Null");
    OnDownloadTaskCancle(savePath);
    return;
  }
  if (const uint32_t running = GetTask(savePath)) {
    Log::Info("Double Request Download taskId:{0}, abName:{1}, downloadUrl:{2},{3}", running,
              abName, downloadUrl, savePath);
    return;
  }
  const std::string url = ToBundleAddress(downloadUrl);
  const auto stream = FSMgr::Instance()->Get(savePath);
  if (!stream) {
    Log::Warning("Request BackgroundDownload fs == null, abName:{0}, downloadUrl:{1}", abName, url);
    OnDownloadTaskError(savePath, url, kFileInUse, "文件被占用，" + savePath);
    return;
  }
  const std::string label = Format("{0}, abName:{1}, downloadUrl:{2}", savePath, abName, url);
  const Data data = Prepare(savePath, label, url, savePath, stream,
                            hashRemote ? hashRemote->GetCheckSum(abName) : 0);
  // Without a list Crc is 0 and recLength is -1, which turns off both checks. Prepare then ties a
  // stored part to the server's change time instead.
  data->recLength = hashRemote ? hashRemote->GetSize(abName) : -1;
  data->IsSaveCachingHash = isSaveCachingHash;
  data->Start();
}

// The address is used as it stands; `useHttp` doesn't change it. The CRC of 0 passed on marks the
// file as unchecked.
scenix::SharedRef<BgDownloadMgr::DownloadData> BgDownloadMgr::RequestUrl(
    const std::string& url, const std::string& fullPath) {
  const auto stream = FSMgr::Instance()->Get(fullPath);
  if (!stream) {
    Log::Warning("Request BackgroundDownload fs == null{0}", fullPath);
    OnDownloadTaskCancle(url);
    return nullptr;
  }
  return Prepare(url, url, url, fullPath, stream, 0);
}

// A stored part is asked for again from its last byte on, so that a whole file isn't asked for what
// lies behind its end.
BgDownloadMgr::Data BgDownloadMgr::Prepare(const std::string& name, const std::string& label,
                                           const std::string& url, const std::string& path,
                                           const scenix::SharedRef<FileStream>& stream,
                                           int64_t crc) {
  // This flag blocks nothing, it just brings a warning. OnError and CancleTask unset it, but a
  // good finish leaves it set, so asking again for a finished name warns as well.
  bool isKnown = false;
  if (downloadList.TryGetValue(name, isKnown) && isKnown) {
    Log::Warning("downloadList ContainsKey:{0}", label);
  }
  downloadList.Set(name, true);
  const int64_t length = stream->GetLength();
  const auto data = std::make_shared<DownloadData>();
  // With 100,000 bytes stored the transfer starts at 99,999; with 0 or 1 stored it starts at 0. A
  // complete file of 250,000 bytes thus asks for one byte, which the server has, instead of for a
  // range behind the end, which it would refuse with 416.
  data->mTask = DownloadMgr::Instance()->ReqTask(url, "", shared_from_this(),
                                                 std::max<int64_t>(length - 1, 0), -1);
  // An unchecked file has the time of the server's, so that parts of two editions never mix.
  if (crc == 0 && length > 0) data->mTask->WantedChangeTime = stream->GetChangeTime();
  data->Taskid = data->mTask->ID;
  data->Crc = crc;
  data->Url = url;
  data->FullPath = path;
  data->DataFs = stream;
  data->AbName = name;
  // The stored length, not the start of the transfer, which lies one byte before it. A resumed
  // file therefore ends with an Offset one above its length, which OnFinished allows for.
  data->Offset = length;
  // Must happen before Start: the callbacks drop whatever carries an ID that isn't in this list.
  taskList.Set(data->Taskid, data);
  taskIDList.Set(name, data->Taskid);
  return data;
}

// The ID stays 0 for an unknown name. Callers take 0 for "none", so no task may have that ID.
uint32_t BgDownloadMgr::GetTask(const std::string& abName) const {
  uint32_t id = 0;
  taskIDList.TryGetValue(abName, id);
  return id;
}

scenix::SharedRef<Task> BgDownloadMgr::FindTask(uint32_t id) const {
  Data data;
  return taskList.TryGetValue(id, data) ? data->mTask : nullptr;
}

// Raises its event directly, before it returns. An unknown name gives ID 0, which isn't in
// `taskList`, and nothing happens. An ending that was posted before finds the ID gone and stays
// silent. The stored part is kept, so a later request resumes it.
void BgDownloadMgr::CancleTask(const std::string& abName) {
  Data data;
  if (!taskList.TryGetValue(GetTask(abName), data)) return;
  DownloadMgr::Instance()->CancelRequest(data->Taskid);
  DownloadMgr::Instance()->RemoveTask(data->Taskid);
  End(*data, Ending::Keep);
  if (downloadList.ContainsKey(abName)) downloadList.Set(abName, false);
  OnDownloadTaskError(data->AbName, data->Url, kCancelled, "检测超时，主动取消任务");
}

void BgDownloadMgr::OnDataStream(const scenix::SharedRef<Task>& task, const scenix::Bytes& bytes,
                                 int length) {
  Data data;
  if (!taskList.TryGetValue(task->ID, data)) return;
  try {
    // The buffer may be larger than the piece; `length` says how much of it counts and must not
    // exceed its size.
    scenix::CheckedCount(length, "bytes of the piece", std::ssize(bytes));
    // A Length of 0 marks the first piece. BeginFile has to come before the write because it may
    // empty the file or refuse the transfer.
    if (data->Length == 0) BeginFile(*task, *data);
    // The task's Length already includes this piece, so its own length is taken off again. From a
    // start of 99,999, a first piece of 1,000 bytes goes to 99,999 + 1,000 - 1,000 = 99,999, and a
    // second one of 500 to 99,999 + 1,500 - 500 = 100,999.
    data->DataFs->Write(task->StartPos + task->Length - length, bytes.data(), length);
    data->Offset += length;
    // Comes after the write, which itself moves the file's change time. Prepare reads this stamp
    // when the part is resumed.
    if (data->Crc == 0 && task->ChangeTime != 0) data->DataFs->SetChangeTime(task->ChangeTime);
  } catch (const std::exception& error) {
    Log::Error("BackgroundHttpError OnDataStream:taskid:{0},url:{1},mOffset:{2},length:{3},e:{4}",
               task->ID, data->Url, data->GetOffset(), length, error.what());
    throw;  // what comes next would leave a gap
  }
}

// Size counts from StartPos: 150,001 bytes from 99,999 on make a file of 250,000.
void BgDownloadMgr::BeginFile(const Task& task, DownloadData& data) {
  data.Length = task.Size + task.StartPos;
  // Throwing here, before the first write, leaves the stored part as it was. A file that is too
  // short passes and is caught by FindFault.
  if (data.recLength > 0 && data.Length > data.recLength) {
    // It can't be the right file, and it may be long enough to fill the disk.
    throw scenix::Error(Format("the server has {0} bytes where {1} are expected", data.GetLength(),
                               data.recLength));
  }
  // For a true rest, Offset is one above the start: 100,000 <= 99,999 + 1. If the whole file comes
  // instead, StartPos is 0 and 100,000 <= 1 fails. With 0 or 1 byte stored the transfer starts at
  // 0 anyway, and there is nothing to reset.
  const bool isRest = data.Offset <= task.StartPos + 1;
  if (isRest) return;
  // The whole file comes although only its rest was asked for. A checked one may keep the old part
  // until it is overwritten; of an unchecked one, old and new parts must never mix.
  data.Offset = 0;
  // What a checked file has left over behind the new end is cut off later, in FindFault.
  if (data.Crc == 0) data.DataFs->SetLength(0);
}

// Runs on the transfer's thread, so reading the whole file for its CRC doesn't hold up a frame.
// Just the release of the file and the event wait for the main thread.
void BgDownloadMgr::OnFinished(const scenix::SharedRef<Task>& task) {
  Data data;
  if (!taskList.TryGetValue(task->ID, data)) return;
  const std::string fault = FindFault(*task, *data);
  if (!fault.empty()) {
    endings.Post([self = shared_from_this(), data, fault] {
      if (self->End(*data, Ending::DeleteFile)) {
        OnDownloadTaskError(data->AbName, data->Url, kBadFile, fault);
      }
    });
    return;
  }
  const auto catalog = BundleCatalog::Get();
  // Comes before the event, so a listener already finds the file in the catalog. The CRC saved is
  // the one expected when the download was asked for: if the remote list has changed since, the
  // catalog doesn't count the file as present.
  if (data->IsSaveCachingHash && catalog) catalog->SaveCachingHash(data->AbName, data->Crc);
  // The length is read now because a cancel may have given the stream back by the time the closure
  // runs.
  endings.Post([self = shared_from_this(), data, length = data->DataFs->GetLength()] {
    // A file fetched from the start ends with Offset equal to its length; a resumed one has its
    // last stored byte counted twice and ends one above, as 250,001 for 250,000. Any other sum is
    // logged, but the finish event still goes out.
    if (data->Offset != length && data->Offset != length + 1) {
      Log::Error("BackgroundHttpFinish:id:{0},url:{1},Length:{2},Offset:{3},fsLength:{4}",
                 data->Taskid, data->Url, data->GetLength(), data->GetOffset(), length);
    }
    if (self->End(*data, Ending::Keep)) OnDownloadTaskFinish(data->AbName);
  });
}

// Checks the whole file against its list. Empty when it is good.
std::string BgDownloadMgr::FindFault(const Task& task, DownloadData& data) {
  int64_t length = 0;
  uint32_t crc = 0;
  std::string reason;
  try {
    const int64_t end = task.StartPos + task.Size;
    // Removes the tail of a longer old file that was overwritten from the start: 250,004 stored
    // bytes under a new file of 250,000 lose their last 4. It also empties the file when the
    // answer was empty.
    if (data.DataFs->GetLength() > end) data.DataFs->SetLength(end);
    length = data.DataFs->GetLength();
    // A wrong length skips the costly CRC, so the message then shows a CRC of 0.
    if (data.recLength < 1 || length == data.recLength) {
      if (data.Crc == 0) return "";
      crc = GetCheckSum(*data.DataFs);
      // The computed value is unsigned and is widened for the comparison, so a list has to hold
      // its CRCs as numbers from 0 to 4294967295. A negative one would match nothing.
      if (crc == data.Crc) return "";
    }
  } catch (const std::exception& error) {
    // A file that can't be read or cut counts as a bad one: OnFinished has it deleted and reports
    // it with kBadFile.
    reason = error.what();
  }
  return Format("crc校验不通过{0}|{1}|{2} recLength:{3} flen:{4} {5}", data.FullPath, data.Crc, crc,
                data.recLength, length, reason);
}

void BgDownloadMgr::OnError(const scenix::SharedRef<Task>& task, int errorcode,
                            const std::string& errordesc) {
  Data data;
  if (!taskList.TryGetValue(task->ID, data)) return;
  if (downloadList.ContainsKey(data->AbName)) downloadList.Set(data->AbName, false);
  // Put together here and not in the closure, so that the time in it is that of the failure and
  // not of the frame that logs it.
  const std::string line = Format(
      "{0}-BackgroundHttpError:id:{1},url:{2},errorcode:{3},errordesc:{4}",
      static_cast<float>(scenix::Time::SinceStartup()), task->ID, data->Url, errorcode, errordesc);
  // When the server has nothing where the stored part ends, that part is no good.
  const Ending ending =
      task->Status == Task::kRangeNotSatisfiable ? Ending::DeleteFile : Ending::Keep;
  // A kept part is resumed by the next request, while a deleted one makes it start from byte 0.
  // The warning is logged even if the download was cancelled meanwhile; just the event depends on
  // End.
  endings.Post([self = shared_from_this(), data, line, errorcode, errordesc, ending] {
    if (data->isFailureLogged) Log::Warning("{0}", line);
    if (self->End(*data, ending)) {
      OnDownloadTaskError(data->AbName, data->Url, errorcode, errordesc);
    }
  });
}

// Lets go of the file and forgets the download, before anybody hears of its end: a listener may ask
// for the same file again. False when it was cancelled meanwhile.
bool BgDownloadMgr::End(const DownloadData& data, Ending ending) {
  // Being in `taskList` is what makes a download live. A cancel and a posted ending may both get
  // here, and the first one takes the entry out. Both run on the main thread, so nothing comes
  // between this test and the removal.
  if (!taskList.ContainsKey(data.Taskid)) return false;
  taskList.Remove(data.Taskid);
  // A later request may have put its own ID under this name; that entry must stay.
  if (GetTask(data.AbName) == data.Taskid) taskIDList.Remove(data.AbName);
  // Trouble with giving the file back is logged and goes no further, so the event is still raised.
  try {
    if (ending == Ending::DeleteFile) {
      FSMgr::Instance()->ReturnAndDelete(data.FullPath, data.DataFs);
    } else {
      FSMgr::Instance()->Return(data.FullPath, data.DataFs);
    }
  } catch (const std::exception& error) {
    Log::Error("BackgroundHttpError: {0}", error.what());
  }
  return true;
}

// The local reference keeps the object alive after Withdraw has reset `instance`. The files are
// returned first, because Withdraw empties the list that knows them. Listeners get no event for
// the downloads dropped here.
void BgDownloadMgr::Dispose() {
  const auto self = shared_from_this();
  taskList.IterExe(
      [](uint32_t, const Data& data) { FSMgr::Instance()->Return(data->FullPath, data->DataFs); });
  Withdraw();
  StaticVariableCleanupManager::UnregisterCleanupTarget(this);
}

// The listeners stay registered: the events are static and aren't cleared here, so they hear the
// next manager as well.
void BgDownloadMgr::CleanupStaticVariables() {
  BgDownloadFileMgr::DisposeBgDownloadFile();
  Withdraw();  // the files are closed by their registry's own clean-up
  totalNum = 0;
  useHttp = false;
  StaticVariableCleanupManager::UnregisterCleanupTarget(this);  // the next start has its own
}

// Forgets every download and this object itself.
void BgDownloadMgr::Withdraw() {
  // The transfers are cancelled while the list still has their IDs. A callback that comes later
  // finds no entry and returns.
  taskList.IterExe([](uint32_t id, const Data&) {
    DownloadMgr::Instance()->CancelRequest(id);
    DownloadMgr::Instance()->RemoveTask(id);
  });
  taskList.Clear();
  downloadList.Clear();
  taskIDList.Clear();
  endings.Clear();
  ClearHttpSocketRepeatPool();
  // Stands last because it may let go of the last reference to this object.
  instance.reset();
}

void BgDownloadMgr::ClearHttpSocketRepeatPool() {
  if (HttpDownload::isHttpRepeatUse) HttpSocket::ClearAllAvaliableSocket();
}

// The events belong to the class and not to the instance, so a handler stays until it is
// unregistered, even when the manager is replaced.
void BgDownloadMgr::RegisterLoadingProgressChangedHandler(const ProgressHandler& handler) {
  OnDownloadProgressChanged.Add(handler);
}

void BgDownloadMgr::UnRegisterLoadingProgressChangedHandler(const ProgressHandler& handler) {
  OnDownloadProgressChanged.Remove(handler);
}

void BgDownloadMgr::RegisterDownloadErrorHandler(const ErrorHandler& handler) {
  OnDownloadTaskError.Add(handler);
}

void BgDownloadMgr::UnRegisterDownloadErrorHandler(const ErrorHandler& handler) {
  OnDownloadTaskError.Remove(handler);
}

void BgDownloadMgr::RegisterDownloadFinishHandler(const NameHandler& handler) {
  OnDownloadTaskFinish.Add(handler);
}

void BgDownloadMgr::UnRegisterDownloadFinishHandler(const NameHandler& handler) {
  OnDownloadTaskFinish.Remove(handler);
}

// These handlers hear of requests that were refused before a transfer began. A download stopped by
// CancleTask goes to the error handlers instead, with kCancelled.
void BgDownloadMgr::RegisterDownloadCancleHandler(const NameHandler& handler) {
  OnDownloadTaskCancle.Add(handler);
}

void BgDownloadMgr::UnRegisterDownloadCancleHandler(const NameHandler& handler) {
  OnDownloadTaskCancle.Remove(handler);
}

int BgDownloadMgr::GetCleanupPriority() {
  return 300;
}

std::string BgDownloadMgr::GetCleanupTargetName() {
  return "BgDownloadMgr";
}

namespace {

using Mgr = BgDownloadMgr;
// Lua scripts use these names, as in CS.Druv.Base.BgDownloadMgr.Instance. Renaming or dropping one
// breaks scripts without any error from the C++ compiler.
const auto kBgDownloadMgr = scenix::Register<Mgr, DownloadHandler>()
                                .Property<&Mgr::Instance>("Instance")
                                .Field<&Mgr::useHttp>()
                                .Field<&Mgr::totalNum>()
                                .Method<&Mgr::Start>()
                                .Method<&Mgr::RequestObj>()
                                .Method<&Mgr::Request>()
                                .Method<&Mgr::RequestWithSavePath>()
                                .Method<&Mgr::RequestUrl>()
                                .Method<&Mgr::GetTask>()
                                .Method<&Mgr::CancleTask>()
                                .Method<&Mgr::Dispose>()
                                .Method<&Mgr::ClearHttpSocketRepeatPool>()
                                .Method<&Mgr::OnDataStream>()
                                .Method<&Mgr::OnFinished>()
                                .Method<&Mgr::OnError>()
                                .Method<&Mgr::RegisterLoadingProgressChangedHandler>()
                                .Method<&Mgr::UnRegisterLoadingProgressChangedHandler>()
                                .Method<&Mgr::RegisterDownloadErrorHandler>()
                                .Method<&Mgr::UnRegisterDownloadErrorHandler>()
                                .Method<&Mgr::RegisterDownloadFinishHandler>()
                                .Method<&Mgr::UnRegisterDownloadFinishHandler>()
                                .Method<&Mgr::RegisterDownloadCancleHandler>()
                                .Method<&Mgr::UnRegisterDownloadCancleHandler>();

using Data = BgDownloadMgr::DownloadData;
// Length and Offset are atomics written by the transfer's thread, so scripts get them through
// their getters and not as fields.
const auto kDownloadData = scenix::Register<Data>()
                               .Field<&Data::Taskid>()
                               .Field<&Data::Crc>()
                               .Field<&Data::Url>()
                               .Field<&Data::FullPath>()
                               .Field<&Data::InfoPath>()
                               .Property<&Data::GetLength>("Length")
                               .Field<&Data::recLength>()
                               .Property<&Data::GetOffset>("Offset")
                               .Field<&Data::AbName>()
                               .Field<&Data::DataFs>()
                               .Field<&Data::mTask>()
                               .Field<&Data::IsSaveCachingHash>()
                               .Method<&Data::Start>();

}  // namespace

}  // namespace Druv::Base
