/*
 * Walks an archive twice, once to count its files and once to write them, so that progress can be
 * told against a known total. Start puts both walks on a worker thread, which queues callbacks
 * through Post and runs none itself. Deliver, a routine resumed once a frame, takes the queue and
 * runs it. The call that sets isDone_ is posted last, so the routine ends after all others were
 * delivered.
 */
#include "world/shell/unzip.h"

#include <utility>

#include "engine/base/file.h"
#include "engine/base/guard.h"
#include "engine/base/text.h"
#include "engine/frame/dispatcher.h"
#include "engine/object/register.h"
#include "platform/utility/zip_streams.h"

namespace Druv::Script {

namespace {

// Folder entries end in a slash and add 0: "a/", "a/b" and "c" count as 2.
int64_t CountFiles(const std::string& archive) {
  ZipInputStream reader{std::string(scenix::Trim(archive))};
  int64_t count = 0;
  while (const auto name = reader.GetNextEntry()) count += !name->ends_with('/');
  return count;
}

}  // namespace

void Unzip(const std::string& archive, const std::string& folder,
           const std::function<void(std::string)>& onFile, std::stop_token stop) {
  ZipInputStream reader{std::string(scenix::Trim(archive))};
  while (const auto name = reader.GetNextEntry()) {
    // Looked at between entries only. A stop returns without an error, so onError isn't called for
    // it.
    if (stop.stop_requested()) return;
    const std::filesystem::path target = scenix::JoinInside(folder, *name);
    std::filesystem::create_directories(name->ends_with('/') ? target : target.parent_path());
    if (name->ends_with('/')) continue;
    reader.ExtractTo(target);
    if (onFile) onFile(target);
  }
}

scenix::SharedRef<UnzipTask> UnzipTask::Start(std::string archive, std::string folder,
                                              Callbacks callbacks) {
  auto task = std::make_shared<UnzipTask>();
  task->callbacks_ = std::move(callbacks);
  // The worker has a plain pointer; the reference that Deliver holds keeps the task alive until
  // isDone_ is set.
  task->worker_ = Base::WorkerThread([self = task.get(), archive, folder](std::stop_token stop) {
    self->Work(archive, folder, stop);
    self->Post([self] { self->isDone_ = true; });
  });
  scenix::Dispatcher::StartRoutine(Deliver(task));
  return task;
}

void UnzipTask::Work(const std::string& archive, const std::string& folder, std::stop_token stop) {
  const auto fail = [this] {
    if (callbacks_.onError) Post([this] { callbacks_.onError(); });
  };
  int64_t total = 0;
  try {
    total = CountFiles(archive);
  } catch (const std::exception&) {
    return fail();
  }
  if (callbacks_.onTotalFileCount) Post([this, total] { callbacks_.onTotalFileCount(total); });

  int64_t written = 0;
  const auto onFile = [&](std::string path) {
    if (!callbacks_.onProgress) return;
    // The number is taken here on the worker, so each queued call carries its own count and path.
    Post([this, count = ++written, total, path] { callbacks_.onProgress(count, total, path); });
  };
  if (!scenix::Guard([&] { Unzip(archive, folder, onFile, stop); })) fail();
}

void UnzipTask::Post(std::function<void()> call) {
  const std::lock_guard lock(mutex_);
  posted_.push_back(std::move(call));
}

scenix::Routine UnzipTask::Deliver(scenix::SharedRef<UnzipTask> task) {
  while (!task->isDone_) {
    co_await scenix::NextFrame();
    std::unique_lock lock(task->mutex_);
    const auto calls = std::exchange(task->posted_, {});
    // Released before the calls, so the worker can go on posting while callbacks run.
    lock.unlock();
    // Guarded one by one: a callback that throws doesn't keep the later ones, or the one that sets
    // isDone_, from running.
    for (const auto& call : calls) scenix::Guard(call);
  }
}

namespace {
const auto kTask =
    scenix::Register<UnzipTask, scenix::AsyncOperation>().Property<&UnzipTask::IsDone>(
        "IsCompleted");
}

}  // namespace Druv::Script
