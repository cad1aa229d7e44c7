#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <mutex>
#include <optional>
#include <span>
#include <stop_token>
#include <string>

#include "assets/download/file_stream.h"
#include "engine/web/web_request.h"
#include "launch/splitserver/file_task.h"

namespace Druv::Res {

// One try of one download, and its file. A request object begins a new one each time, so that what
// is left of an earlier one can't reach it. Any thread; once Cancel has returned, the file isn't
// touched any more. What fails with the file throws.
class Transfer {
 public:
  explicit Transfer(const TaskFileInfo& wanted);

  // What to ask for: the rest of a file that was begun, unless it is too small to be worth that or
  // too long already. `dnsUrl` is the task's address with its host resolved, or empty.
  scenix::WebRequestOptions Prepare(const std::string& dnsUrl, int64_t useRangeMinSize);
  // Takes the head of the answer. Only the part that was asked for is appended; a whole file begins
  // anew. Throws Error for a status that brings no file.
  void Open(int64_t status, const std::optional<std::string>& contentRange);
  bool IsOpen() const;
  // False when it is cancelled, and when the file would grow beyond the task's size.
  bool Write(std::span<const uint8_t> piece);
  void Close();
  int64_t GetLength() const;
  // Moves a good file to its final place and deletes a bad one, which one that was too long
  // always is. Tells which it was.
  bool Conclude(bool isGood);

  void Cancel(bool deleteFile);
  bool IsCancelled() const { return cancelled_.stop_requested(); }
  std::stop_token GetCancelToken() const { return cancelled_.get_token(); }
  double GetSeconds() const;  // since Start
  void Start();

  const FileTask task;  // a copy of its own
  std::atomic<int64_t> progress = 0;
  std::atomic<bool> isPaused = false;

 private:
  void Delete();

  std::stop_source cancelled_;
  std::atomic<double> startTime_ = 0;
  mutable std::mutex mutex_;  // guards what follows, and the file itself
  std::unique_ptr<Base::FileStream> file_;
  int64_t length_ = 0;
  bool isTooLong_ = false;
};

}  // namespace Druv::Res
