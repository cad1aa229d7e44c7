#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "core/util/file_modes.h"
#include "engine/base/bytes.h"
#include "engine/base/delegate.h"
#include "engine/base/log.h"
#include "engine/object/shared_ref.h"

namespace scenix {
class WebRequest;
}

namespace Druv::Base {

class ILogOperator;

// The game's log: lines with a tag and the time, and the files that a player's run leaves behind.
//
//   LogDebug.LogError("Connected error:" .. reason, "Net Debug")       -- in Lua
//   LogDebug.Instance:SetEnableLog(true, 3000)       -- from now on every engine log line is kept
//
// Lines may come from any thread and never wait for the disk. Everything else is for the main
// thread.
class LogDebug {
 public:
  using FileList = scenix::Delegate<void(std::vector<std::string> paths)>;
  using Answer = scenix::Delegate<void(scenix::SharedRef<scenix::WebRequest> request)>;

  // One captured line.
  struct LogInfo {
    std::string logString;
    std::string stackTrace;
    scenix::LogLevel type = scenix::LogLevel::Log;
  };

  // A request to read a file, and its result.
  struct FileInfo {
    using Callback = scenix::Delegate<void(scenix::SharedRef<FileInfo>)>;
    static constexpr int32_t kReadFailed = 1;
    static constexpr int32_t kNotFound = 1901;

    int32_t errCode = 0;  // 0: `content` holds the file
    std::string filePath;
    int32_t size = 0;
    scenix::Bytes content;  // on error a single zero byte
    std::string errorDes;
    bool shouldCompressZip = true;
    Callback callback;
  };

  // Of the times in log lines and of the names of log files.
  static constexpr std::string_view kTimePicture = "yyyy-MM-dd.HH-mm-ss-ff";

  // A new file begins once the present one has grown past this many bytes.
  static inline std::atomic<int64_t> MAX_SIZE = 0x500000;
  // With this many files the next prune acts, and leaves DELETE_FILE_COUNT fewer. One comes with
  // each new file, and whenever DeleteOldLogFiles is called.
  static inline std::atomic<uint32_t> MAX_FILE_COUNT = 50;
  static inline std::atomic<uint32_t> DELETE_FILE_COUNT = 20;

  bool isPaused = false;  // as last told
  bool IsEditor() const;

  static void LogError(std::string_view message,
                       const std::optional<std::string>& tag = std::nullopt);
  static void LogWarning(std::string_view message,
                         const std::optional<std::string>& tag = std::nullopt);
  // Starts the watch of that name anew, or stops it and logs its milliseconds.
  static void StopwatchTime(const std::string& key, bool start);

  // There is one for the process. Destroy puts it back to how it began.
  static const scenix::SharedRef<LogDebug>& Instance();
  // What does the work behind it.
  static const scenix::SharedRef<ILogOperator>& LogOpreator();

  // Hands all engine log lines to HandleLog, once however often this is called; or no more.
  static void Subscribe();
  static void Unsubscribe();

  // Subscribes or unsubscribes, and opens or closes the gate.
  void SetEnableLog(bool bEnabled, int32_t limitCount);
  // The gate alone. Opening it makes a destroyed log work again.
  bool GetEnableLogFile() const noexcept { return enableLogFile_; }
  void SetEnableLogFile(bool enabled);

  // Lines that may wait for the disk; further ones are dropped. 0 and less change nothing.
  int32_t GetMaxCachedCount() const noexcept { return maxCachedCount_; }
  void SetMaxCachedCount(int32_t limitCount);
  // How long the writer rests when nothing waits, in milliseconds.
  int32_t GetCheckLogIntervalTime() const noexcept { return checkLogIntervalTime_; }
  void SetCheckLogIntervalTime(int32_t milliseconds) noexcept;

  std::string GetLogFileRootPath() const;                    // ends in "/"
  std::string GetLogFilePath() const;                        // for a file that begins now
  std::optional<std::string> GetCurrentLogFilePath() const;  // nothing before the first line

  void HandleLog(std::string_view logString, std::string_view stackTrace, scenix::LogLevel type);
  void DeleteOldLogFiles();
  void OnApplicationPause(bool pauseStatus) noexcept;

  // Reads a whole file in the background, compressed as gzip or as it is, and calls back on the
  // main thread, also after a failure. The same request twice while it waits is answered once.
  void ReadFile(const std::string& filePath, const FileInfo::Callback& callback,
                bool shouldCompressZip);

  // The files directly inside a folder. Throws Error when there is no such folder.
  void GetFiles(const std::string& path, const FileList& callback);

  // Whole files, at once; also the one being written. These throw Error.
  std::string ReadAllText2(const std::string& filePath, FileAccess fileAccess, FileShare shareMode);
  scenix::Bytes ReadAllBytes2(const std::string& filePath, FileAccess fileAccess,
                              FileShare shareMode);  // the text in UTF-8
  // Nothing and a log line on any error.
  static std::optional<scenix::Bytes> GetBinaryBytes(const std::string& filePath,
                                                     FileAccess fileAccess, FileShare shareMode);
  static scenix::Bytes GetBytes(std::string_view contents);

  // Gzip. A file that can't be opened throws Error; a later failure is logged and gives a single
  // zero byte, or false.
  static scenix::Bytes Compress(const std::string& filePath);
  static bool CompressFile(const std::string& srcFilePath, const std::string& zipFilePath);
  static bool Decompress(const std::string& zipFilePath, const std::string& unzipFilePath);
  static void DecompressFile(const std::string& zipFilePath, const std::string& saveFilePath);
  void CompressMultiLogFile(int32_t fileCount, const FileList& completeHandler);  // does nothing

  // Sends a file to an FTP server and tries a second time past any proxy. Blocks; the log tells how
  // it went.
  void SendFileToFtp(const std::string& filePath, const std::string& url,
                     const std::string& ftpUserName, const std::string& ftpPassworld);
  // Sends `data` as a file of a form, named "file" or `filedName`, and calls back with the finished
  // request. `size` counts for nothing.
  static void ScenixWebReqPostBytes(const std::string& uri, const std::string& fileName,
                                    const scenix::Bytes& data, int32_t size,
                                    const Answer& callback);
  static void ScenixWebReqPostBytesWithFiled(const std::string& uri, const std::string& fileName,
                                             const scenix::Bytes& data, int32_t size,
                                             const Answer& callback, const std::string& filedName);

  // A value out of the packaged text "serverMarkConfig", which has one "key = value" a line; "#"
  // begins a comment.
  std::optional<std::string> GetServerMarkConfigByKey(std::string_view serverKey);

  // Writes what waits, ends the threads and closes the file. Lines after it are dropped until
  // EnableLogFile is set again.
  void Destroy();
  // For the end of the process: all lines reach the disk, whatever scripts have replaced.
  static void WriteOut() noexcept;

 private:
  static constexpr int32_t kMaxCachedCount = 3000;
  static constexpr int32_t kCheckLogIntervalTime = 2000;

  std::atomic<bool> enableLogFile_ = false;
  std::atomic<int32_t> maxCachedCount_ = kMaxCachedCount;
  std::atomic<int32_t> checkLogIntervalTime_ = kCheckLogIntervalTime;
};

}  // namespace Druv::Base
