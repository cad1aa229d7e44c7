/*
 * Appends lines to files from a worker, so that callers don't wait for the disk. WriteLine queues
 * a line and starts the worker if there is none; Run takes the queue in batches through Exchange,
 * writes them with Process and flushes at intervals. Stop turns new lines away and waits a limited
 * time for the worker to write the rest and close the files. syncRoot_ guards the queue, the pool
 * and the two flags, fileAccessLock_ guards the open files, and no step here holds both.
 */
#include "launch/splitserver/record_writer.h"

#include <algorithm>
#include <cerrno>
#include <chrono>
#include <filesystem>
#include <list>
#include <system_error>

#include <sys/resource.h>
#include <unistd.h>

#include "core/runtime/worker_tasks.h"
#include "engine/frame/time.h"
#include "engine/object/register.h"
#include "launch/splitserver/log_helper.h"

namespace Druv::Res {

using scenix::Format;
using scenix::Time;
namespace fs = std::filesystem;

namespace {

constexpr std::chrono::milliseconds kStopPatience{2000};
constexpr int kBelowNormalPriority = 5;

std::string LastError() {
  return std::generic_category().message(errno);
}

// What goes before the next line of a file: the mark of a new one, or the end of a line that a
// crash has cut.
std::string_view OpeningFor(const std::string& path) {
  // The seek fails for a missing or empty file, which then gets the mark. A file that ends in ab
  // gets a line break first, so that the cut line doesn't run into the new one.
  std::ifstream file(path, std::ios::binary);
  if (!file.seekg(-1, std::ios::end)) return "\xEF\xBB\xBF";
  return file.get() == '\n' ? "" : "\n";
}

}  // namespace

void SplitServerRecordWriter::WriteLine(const std::string& filePath, const std::string& data) {
  if (filePath.empty()) {
    SplitLog::LogWarning(0, "WriteLine skipped: filePath is null or empty");
    return;
  }
  std::lock_guard lock(syncRoot_);
  if (!isRunning_) return;
  WriteTask& task = writeQueue_.emplace_back();
  if (!taskPool_.empty()) {
    // A used task brings the memory of its strings along, so the copies below may need no
    // allocation.
    task = std::move(taskPool_.back());
    taskPool_.pop_back();
  }
  task.FilePath = filePath;
  task.Data = data;
  if (hasThread_) return;
  Base::WorkerTasks::Run([self = shared_from_this()](std::stop_token stop) { self->Run(stop); });
  // Set after the start, so if that throws, the next line tries again. The new worker can't clear
  // it too early, as that needs the lock held here.
  hasThread_ = true;
}

void SplitServerRecordWriter::Run(const std::stop_token& stop) {
  // On Linux a thread id here changes the priority of this one thread, not of the whole process.
  setpriority(PRIO_PROCESS, static_cast<id_t>(gettid()), kBelowNormalPriority);
  try {
    double lastFlushTime = Time::SinceStartup();
    for (std::vector<WriteTask> tasks; Exchange(tasks, stop);) {
      for (const WriteTask& task : tasks) Process(task);
      // Reached after empty batches too, so written lines get flushed even while no new ones
      // arrive.
      if (Time::SinceStartup() - lastFlushTime < flushInterval_) continue;
      FlushAllWriters();
      lastFlushTime = Time::SinceStartup();
      SplitLog::CacheLog(3, "FlushAllWriters");
    }
  } catch (const std::exception& error) {
    SplitLog::CacheError(Format("[FileWriterThread] Critical error: {0}", error.what()));
  }
  // The files are closed before hasThread_ is cleared, so a next worker doesn't start while this
  // one still has them open.
  CloseAllWriters();
  std::lock_guard lock(syncRoot_);
  hasThread_ = false;
  changed_.notify_all();
}

bool SplitServerRecordWriter::Exchange(std::vector<WriteTask>& tasks, const std::stop_token& stop) {
  std::unique_lock lock(syncRoot_);
  for (WriteTask& task : tasks) {
    if (std::ssize(taskPool_) < maxTaskPoolSize_) taskPool_.push_back(std::move(task));
  }
  tasks.clear();
  if (writeQueue_.empty()) {
    // WriteLine doesn't wake this wait, so lines gather for up to threadSleepTime_ and go out as
    // one batch. Stop does wake it.
    changed_.wait_for(lock, stop, std::chrono::milliseconds(std::max(threadSleepTime_.load(), 1)),
                      [this] { return !isRunning_; });
  }
  tasks.swap(writeQueue_);
  // Lines in hand keep the worker going even after a stop, so the queue is written out before it
  // ends.
  return !tasks.empty() || (isRunning_ && !stop.stop_requested());
}

void SplitServerRecordWriter::Process(const WriteTask& task) {
  std::lock_guard lock(fileAccessLock_);
  std::ofstream* const stream = GetOrCreateWriter(task.FilePath);
  if (stream == nullptr) return;
  if (*stream << task.Data << '\n') {
    SplitLog::CacheLog(3, "RecordWriter,WriteLine, {0}, {1}", task.Data, task.FilePath);
  } else {
    SplitLog::CacheError("[FileWriter] Error: " + LastError());
    // GetOrCreateWriter has put this file at the front. A stream stays failed after an error, so
    // it can't be kept.
    fileWriters_.pop_front();  // the next line opens it anew
  }
}

std::ofstream* SplitServerRecordWriter::GetOrCreateWriter(const std::string& filePath) {
  const auto open = std::ranges::find(fileWriters_, filePath, &OpenFile::path);
  if (open != fileWriters_.end()) {
    // The front is the file used last. The splice moves the entry without copying it, so the
    // iterator stays valid.
    fileWriters_.splice(fileWriters_.begin(), fileWriters_, open);
    return &open->stream;
  }
  std::error_code error;
  const fs::path folder = fs::path(filePath).parent_path();
  if (!folder.empty()) fs::create_directories(folder, error);
  if (error) {
    SplitLog::CacheError("Failed to create directory " + folder.string() + ": " + error.message());
    return nullptr;
  }
  const std::string_view opening = OpeningFor(filePath);
  std::ofstream stream(filePath, std::ios::binary | std::ios::app);
  if (!(stream << opening)) {
    SplitLog::CacheError("Failed to create writer for " + filePath + ": " + LastError());
    return nullptr;
  }
  fileWriters_.push_front({filePath, std::move(stream)});
  // The last entry has been unused the longest: with a limit of 2 and b, a open, opening c gives
  // c, b, a and closes a. The lower bound of 1 keeps the new file from being closed itself.
  if (std::ssize(fileWriters_) > std::max(maxOpenFiles_.load(), 1)) Close(--fileWriters_.end());
  return &fileWriters_.front().stream;
}

void SplitServerRecordWriter::FlushAllWriters() {
  std::lock_guard lock(fileAccessLock_);
  for (OpenFile& file : fileWriters_) {
    if (!file.stream.flush()) SplitLog::CacheError("Failed to flush writer: " + LastError());
  }
}

void SplitServerRecordWriter::CloseWriter(const std::string& filePath) {
  std::lock_guard lock(fileAccessLock_);
  const auto open = std::ranges::find(fileWriters_, filePath, &OpenFile::path);
  if (open != fileWriters_.end()) Close(open);
}

// The caller must hold fileAccessLock_. Closing writes out what is still buffered, so a full disk
// may first show here.
void SplitServerRecordWriter::Close(std::list<OpenFile>::iterator file) {
  file->stream.close();
  if (!file->stream) {
    SplitLog::CacheError("Failed to close writer for " + file->path + ": " + LastError());
  }
  fileWriters_.erase(file);
}

void SplitServerRecordWriter::CloseAllWriters() {
  std::lock_guard lock(fileAccessLock_);
  for (OpenFile& file : fileWriters_) {
    file.stream.close();
    if (!file.stream) SplitLog::CacheError("CloseAllWriters fail");
  }
  fileWriters_.clear();
}

// A thread that hangs on the disk holds the files; it closes them when it comes back.
void SplitServerRecordWriter::Stop() {
  {
    std::unique_lock lock(syncRoot_);
    isRunning_ = false;
    changed_.notify_all();
    // The wait gives up the lock, which the worker needs to clear hasThread_. Without a worker it
    // returns at once.
    if (!changed_.wait_for(lock, kStopPatience, [this] { return !hasThread_; })) {
      SplitLog::CacheError("File writer thread did not exit gracefully");
    }
  }
  SplitLog::PrintCacheMsg();
}

namespace {

using W = SplitServerRecordWriter;

const auto kWriter =
    scenix::Register<W>()
        .Property<&W::GetMaxOpenFiles, &W::SetMaxOpenFiles>("maxOpenFiles")
        .Property<&W::GetFlushInterval, &W::SetFlushInterval>("flushInterval")
        .Property<&W::GetThreadSleepTime, &W::SetThreadSleepTime>("threadSleepTime")
        .Property<&W::GetMaxTaskPoolSize, &W::SetMaxTaskPoolSize>("maxTaskPoolSize")
        .Method<&W::WriteLine>()
        .Method<&W::CloseWriter>()
        .Method<&W::Stop>();

}  // namespace

// The initialiser of a static member may name CloseAllWriters even where that is private.
const bool SplitServerRecordWriter::kSteps =
    scenix::Extend<SplitServerRecordWriter>().Step<&SplitServerRecordWriter::CloseAllWriters>();

}  // namespace Druv::Res
