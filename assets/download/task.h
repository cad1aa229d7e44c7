#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <string>

#include "engine/base/bytes.h"
#include "engine/object/shared_ref.h"

namespace Druv::Base {

struct Task;

enum class TASK_STATE {
  Ready = 0,
  Downloading = 1,
  Finished = 2,
  Canceling = 3,
  Canceled = 4,
  Error = 5
};

// Receives what becomes of a task, on the thread that carries it. Every started task ends with
// exactly one OnFinished or OnError.
class DownloadHandler {
 public:
  virtual ~DownloadHandler() = default;
  // A piece of the body: the first `length` bytes of `data`. task->Length already counts it. A
  // failure thrown here ends the task.
  virtual void OnDataStream(const scenix::SharedRef<Task>& task, const scenix::Bytes& data,
                            int length) = 0;
  virtual void OnFinished(const scenix::SharedRef<Task>& task) = 0;
  virtual void OnError(const scenix::SharedRef<Task>& task, int errorcode,
                       const std::string& errordesc) = 0;
};

// One download. The thread that carries it writes the counts and the state; anybody may read them.
struct Task {
  static constexpr int64_t kRangeNotSatisfiable = 416;

  uint32_t ID = 0;
  std::string Url;
  std::string Path;                   // for the handler; the transfer doesn't use it
  std::atomic<int64_t> Size = 0;      // of the answer's body; 0 until its head has been read
  std::atomic<int64_t> Length = 0;    // body bytes received
  std::atomic<int64_t> StartPos = 0;  // first byte asked for; 0 when the server sent the whole file
  int64_t EndPos = -1;                // last byte asked for; below StartPos: all that follow
  scenix::SharedRef<DownloadHandler> Handler;
  std::atomic<TASK_STATE> State = TASK_STATE::Ready;
  std::atomic<int64_t> Status = 0;  // the HTTP status of the answer; 0 until its head has been read
  // When the server's file was last changed, in seconds since 1970; 0 when it doesn't tell.
  std::atomic<int64_t> ChangeTime = 0;
  int64_t WantedChangeTime = 0;  // a file of any other time is sent whole; 0: it doesn't matter

  int64_t GetSize() const;
  int64_t GetLength() const;
  int64_t GetStartPos() const;
  TASK_STATE GetState() const;
  scenix::SharedRef<DownloadHandler> GetHandler() const;
};

}  // namespace Druv::Base
