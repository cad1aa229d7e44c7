#pragma once

#include <atomic>
#include <condition_variable>
#include <cstdint>
#include <fstream>
#include <list>
#include <memory>
#include <mutex>
#include <stop_token>
#include <string>
#include <vector>

namespace Druv::Res {

// Appends lines to files on a thread of its own, so that the main thread never waits for the disk.
// The files are UTF-8 and begin with its mark. No call throws; what fails on the thread goes to the
// log's cache, and its line is lost.
//
// It is held by a shared_ptr, and from the first line until Stop also by its thread.
class SplitServerRecordWriter : public std::enable_shared_from_this<SplitServerRecordWriter> {
 public:
  // The settings count from their next use on.
  int32_t GetMaxOpenFiles() const { return maxOpenFiles_; }
  void SetMaxOpenFiles(int32_t value) { maxOpenFiles_ = value; }
  float GetFlushInterval() const { return flushInterval_; }
  void SetFlushInterval(float value) { flushInterval_ = value; }
  int32_t GetThreadSleepTime() const { return threadSleepTime_; }
  void SetThreadSleepTime(int32_t value) { threadSleepTime_ = value; }
  int32_t GetMaxTaskPoolSize() const { return maxTaskPoolSize_; }
  void SetMaxTaskPoolSize(int32_t value) { maxTaskPoolSize_ = value; }

  void WriteLine(const std::string& filePath, const std::string& data);  // any thread
  void CloseWriter(const std::string& filePath);
  // Waits two seconds at most for the lines that are queued, and for the files to be closed. It
  // takes no further lines. Main thread.
  void Stop();

 private:
  static const bool kSteps;

  struct WriteTask {
    std::string FilePath;
    std::string Data;
  };
  struct OpenFile {
    std::string path;
    std::ofstream stream;
  };

  void Run(const std::stop_token& stop);
  // Gives the finished tasks back and takes the waiting ones. False at the end.
  bool Exchange(std::vector<WriteTask>& tasks, const std::stop_token& stop);
  void Process(const WriteTask& task);
  std::ofstream* GetOrCreateWriter(const std::string& filePath);
  void FlushAllWriters();
  void CloseAllWriters();
  void Close(std::list<OpenFile>::iterator file);

  std::atomic<int32_t> maxOpenFiles_ = 1;     // the one that was used longest ago makes room
  std::atomic<float> flushInterval_ = 3;      // seconds
  std::atomic<int32_t> threadSleepTime_ = 5;  // milliseconds, when there is nothing to write
  std::atomic<int32_t> maxTaskPoolSize_ = 100;

  std::mutex syncRoot_;  // guards what follows
  std::condition_variable_any changed_;
  std::vector<WriteTask> writeQueue_;
  std::vector<WriteTask> taskPool_;  // their texts keep their memory
  bool isRunning_ = true;
  bool hasThread_ = false;

  std::mutex fileAccessLock_;        // guards what follows
  std::list<OpenFile> fileWriters_;  // the latest used first
};

}  // namespace Druv::Res
