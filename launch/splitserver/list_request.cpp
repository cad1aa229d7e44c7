/*
 * Gets the file list of a server's version as an archive or, failing that, as text, then sends an
 * event and answers the callback. FetchUntilAnswered does it all: archives go to TakeArchive, and
 * FetchText with TakeText takes over after too many failures or an exception. Callers with a fetch
 * of their own use Unpack, ReadList, Parse and Finish instead. Both ways share list_, keys_ and
 * isText_, and TurnToText must come before the text is tried, so that errors land under the right
 * form.
 */
#include "launch/splitserver/list_request.h"

#include <filesystem>

#include "assets/download/proven_server.h"
#include "assets/selection/split_server_res_ver_mgr.h"
#include "assets/versions/hash_check.h"
#include "engine/base/file.h"
#include "engine/base/text.h"
#include "engine/frame/time.h"
#include "engine/object/value_cast.h"
#include "launch/fetch/documents.h"
#include "launch/splitserver/background_result.h"
#include "launch/splitserver/log_helper.h"
#include "launch/splitserver/path_mgr.h"
#include "launch/splitserver/version_event.h"

namespace Druv::Res {

using Launch::FetchedFile;
using Launch::kListArchiveName;
using Launch::kListTextName;
using Paths = SplitServerPathMgr;
using Launch::ReadText;
using scenix::Replace;
using scenix::Value;

namespace {

constexpr char kFetchKey[] = "files";
constexpr char kParseError[] = "hashRemote parse error";

}  // namespace

ListRequest::ListRequest(const std::string& url, int32_t version, int32_t timeout,
                         const Callback& onResult, EventSender send)
    : url_(url),
      version_(version),
      timeout_(timeout),
      onResult_(onResult),
      send_(send),
      startTime_(scenix::Time::SinceStartup()),
      keys_(Base::SplitServerResVerMgr::ApkUpdateConfig) {}

bool ListRequest::IsOverdue() const {
  return scenix::Time::SinceStartup() - startTime_ > timeout_;
}

std::string ListRequest::GetListPath() const {
  return Paths::GetFilesTxtSavePath(version_);
}

// Each form keeps its own last message, so a failed text leaves the archive's reason in place for
// Report.
void ListRequest::Fail(const std::string& message) {
  (isText_ ? textError_ : bytesError_) = message;
}

void ListRequest::Fail(const std::exception& error) {
  Fail(error.what());
  SplitLog::LogWarning(0, "request [{0}] failed! error:{1}", url_, error.what());
}

bool ListRequest::Unpack(const std::string& archive) {
  if (!Launch::UnpackFileList(archive, Paths::FilesCacheDir())) {
    Fail("decompress files fail");
    return false;
  }
  // The archive unpacks to a name without a version, so the list is moved at once: for version 12,
  // files2.txt becomes files2_12.txt. An older file of that name is replaced.
  std::filesystem::rename(Paths::GetDecompressFilesTxtPath(), GetListPath());
  return true;
}

// The routine holds a plain this pointer, so the caller must keep the request alive until it ends.
// Without isAsync it ends in one go, and an exception from ReadText leaves the routine instead of
// going to Fail.
scenix::Routine ListRequest::ReadList(bool isAsync) {
  const std::string path = GetListPath();
  if (!isAsync) {
    Parse(ReadText(path));
    co_return;
  }
  BackgroundResult<std::string> reading([path] { return ReadText(path); });
  while (!reading.IsReady()) {
    // Counts from the constructor, so the time spent on fetching has already used up a part of the
    // timeout.
    if (IsOverdue()) {
      Fail("read timeout");
      SplitLog::LogWarning(0, "ReadAllTextAsync error: {0}", "read timeout");
      co_return;
    }
    co_await scenix::NextFrame();
  }
  std::string text;
  try {
    text = reading.Take();
  } catch (const std::exception& error) {
    Fail(error.what());
    SplitLog::LogWarning(0, "ReadAllTextAsync {0}, task exception: {1}", path, error.what());
    co_return;
  }
  SplitLog::LogWarning(2, "ReadAllTextAsync finish {0}", path);
  // Parse runs in this routine and not in the background, so it starts on a fresh frame.
  co_await scenix::NextFrame();
  Parse(text);
}

// Has to run before keys_.Parse, so that the list is parsed with the collection's key. Report then
// sends that key as res_key.
void ListRequest::UseCollectionKey(const char* logged) {
  if (!keys_.HasCollection()) return;
  keys_.resource = keys_.collection;
  SplitLog::LogWarning(0, logged, keys_.collection);
}

void ListRequest::Parse(const std::string& text) try {
  UseCollectionKey("keyInKey2mark: {0}");
  list_ = keys_.Parse(text);
  if (!list_) Fail(kParseError);
} catch (const std::exception& error) {
  Fail(error.what());
  SplitLog::LogWarning(0, "ReadAllTextAsync {0}, error: {1}", GetListPath(), error.what());
}

void ListRequest::Report() {
  // Without a list the length is an empty value, since 0 would mean a list with nothing in it.
  const Value length = list_ ? Value(static_cast<int32_t>(list_->Count())) : Value();
  send_("split_ser_req_files_url_result", std::make_shared<scenix::ValueMap>(WithVersionTail(
                                              {{"version", version_},
                                               {"files_url", url_},
                                               {"result", HasList()},
                                               {"type", isText_ ? kListTextName : kListArchiveName},
                                               {"list_len", length},
                                               {"res_key", keys_.resource},
                                               {"ch_res_key", keys_.channel},
                                               {"bytes_error_msg", bytesError_},
                                               {"txt_error_msg", textError_}},
                                              startTime_)));
}

void ListRequest::Finish() {
  Report();
  Answer(onResult_, scenix::ToValue(list_));
}

void ListRequest::FetchUntilAnswered(int32_t tryUnpackAndDownloadTime) {
  try {
    Base::RequireProvenServer(url_);
  } catch (const scenix::Error& error) {
    Fail(error);
    return Finish();
  }
  const auto take = [self = shared_from_this(), tryUnpackAndDownloadTime](const FetchedFile& file) {
    // Example with a limit of 2: an archive that doesn't unpack adds 2, so a second one is still
    // tried (2 <= 2) and brings the count to 4. The third to arrive isn't opened; the text is
    // fetched instead.
    if (self->failTime_ <= tryUnpackAndDownloadTime) return self->TakeArchive(file);
    self->FetchText();
    return true;
  };
  Launch::FetchFromAny(kFetchKey, {Replace(url_, kListTextName, kListArchiveName)}, timeout_, take);
}

// False when another archive is wanted.
bool ListRequest::TakeArchive(const FetchedFile& file) {
  try {
    const std::string archive = Paths::GetFilesBytesSavePath(version_);
    scenix::WriteFileAtomic(archive, file.content);
    if (Launch::UnpackFileList(archive, Paths::FilesCacheDir())) {
      const std::string text = ReadText(Paths::GetDecompressFilesTxtPath());
      UseCollectionKey("keyInKey2mark: {0}");
      SplitLog::LogWarning(1, "request [{0}] finish, type: files2.bytes", url_);
      list_ = keys_.Parse(text);
    } else {
      SplitLog::LogWarning(0, "Decompress Files2.bytes error, url:{0}", archive);
      ++failTime_;
    }
  } catch (const std::exception& error) {
    Fail(error.what());
    SplitLog::LogWarning(0, "Decompress Files2.bytes error {0}", error.what());
    // An exception isn't counted: it leads straight to the text, and true ends the fetch of
    // archives.
    FetchText();
    return true;
  }
  // Also reached when the archive didn't unpack, which has added 1 already; that is why it counts
  // twice.
  if (!list_) {
    Fail(kParseError);
    SplitLog::LogWarning(0, kParseError);
    ++failTime_;
    return false;
  }
  Finish();
  return true;
}

void ListRequest::FetchText() {
  TurnToText();
  // True even for a text that doesn't parse, so the first one fetched settles the request.
  const auto take = [self = shared_from_this()](const FetchedFile& file) {
    self->TakeText(file);
    return true;
  };
  Launch::FetchFromAny(kFetchKey, {Replace(url_, kListArchiveName, kListTextName)}, timeout_, take);
}

void ListRequest::TakeText(const FetchedFile& file) {
  try {
    UseCollectionKey("hashRemoteParseJson_2, {0}");
    SplitLog::LogWarning(1, "request [{0}] finish, type: files2.txt", url_);
    list_ = keys_.Parse(scenix::DecodeText(file.content), false);
    if (!list_) {
      Fail(kParseError);
      SplitLog::LogWarning(0, kParseError);
    }
  } catch (const std::exception& error) {
    Fail(error.what());
    SplitLog::LogWarning(0, "hashCheck.Parse error {0}", error.what());
  }
  // A failure goes through Finish, event first. On success the callback comes before the event.
  if (!list_) return Finish();
  Answer(onResult_, scenix::ToValue(list_));
  Report();
}

}  // namespace Druv::Res
