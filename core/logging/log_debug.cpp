/*
 * Takes the calls for the log, keeps its switches and limits, and leaves the work on files to one
 * worker object. An engine log line enters at OnLogLine, goes to HandleLog of the single LogDebug
 * and from there through the ILogOperator interface to the worker. SetEnableLog is the usual
 * start: it subscribes, restarts the worker, opens the gate and sets the limit. Destroy ends the
 * work but leaves the subscription in place, so setting EnableLogFile is enough to go on.
 */
#include "core/logging/log_debug.h"

#include "core/logging/thread_log_operator.h"
#include "engine/device/device.h"
#include "engine/frame/time.h"
#include "engine/object/register.h"

namespace Druv::Base {

namespace {

// Both live as long as the process: any thread may log until its very end.
struct Parts {
  scenix::SharedRef<LogDebug> front = std::make_shared<LogDebug>();
  scenix::SharedRef<ThreadLogOperator> worker = std::make_shared<ThreadLogOperator>();
  // The same object as `worker`, converted once and stored. LogOpreator() returns a reference, and
  // a conversion made on the spot would leave it pointing to a temporary.
  scenix::SharedRef<ILogOperator> workerAsInterface = worker;
};

const Parts& TheParts() {
  // Two threads that log first at the same moment still get one Parts, since a local static is
  // initialised once. The object is never deleted, so no destructor at exit takes it from a thread
  // that still logs.
  static const auto* parts = new Parts;
  return *parts;
}

void OnLogLine(const scenix::LogLine& line) {
  LogDebug::Instance()->HandleLog(line.text, line.stack, line.level);
}

}  // namespace

const scenix::SharedRef<LogDebug>& LogDebug::Instance() {
  return TheParts().front;
}

const scenix::SharedRef<ILogOperator>& LogDebug::LogOpreator() {
  return TheParts().workerAsInterface;
}

void LogDebug::Subscribe() {
  // Removing first keeps a second call from adding the listener twice, which would store each line
  // twice.
  Unsubscribe();
  scenix::Log::Listeners().Add(&OnLogLine);
}

void LogDebug::Unsubscribe() {
  scenix::Log::Listeners().Remove(&OnLogLine);
}

void LogDebug::SetEnableLog(bool bEnabled, int32_t limitCount) {
  bEnabled ? Subscribe() : Unsubscribe();
  SetEnableLogFile(bEnabled);
  // Applies when switching off as well. SetEnableLog(false, 0) leaves the limit as it was, because
  // SetMaxCachedCount ignores 0 and less.
  SetMaxCachedCount(limitCount);
}

void LogDebug::SetEnableLogFile(bool enabled) {
  // Comes before the flag, so that the worker is ready again by the time the gate is seen open. It
  // runs on each true, also when the gate was open already.
  if (enabled) TheParts().worker->Restart();
  enableLogFile_ = enabled;
}

void LogDebug::SetMaxCachedCount(int32_t limitCount) {
  if (limitCount > 0) maxCachedCount_ = limitCount;
}

void LogDebug::SetCheckLogIntervalTime(int32_t milliseconds) noexcept {
  checkLogIntervalTime_ = milliseconds;
}

bool LogDebug::IsEditor() const {
  return scenix::Device::Profile().isEditor;
}

std::string LogDebug::GetLogFileRootPath() const {
  if (!IsEditor()) return LogOpreator()->GetRootPath();
  // Two folders up from the streaming assets: "/p/Assets/StreamingAssets" leads to "/p/Log/". The
  // dots stay in the returned text.
  return scenix::Device::StreamingAssetsPath() + "/../../Log/";
}

std::string LogDebug::GetLogFilePath() const {
  // The fields run from the year down to the fraction of a second at fixed widths, so names sorted
  // as text are also in order of time while the local clock isn't set back.
  return GetLogFileRootPath() + scenix::Time::LocalTimeText(kTimePicture) + ".log";
}

std::optional<std::string> LogDebug::GetCurrentLogFilePath() const {
  return LogOpreator()->GetCurrentLogFilePath();
}

void LogDebug::HandleLog(std::string_view logString, std::string_view stackTrace,
                         scenix::LogLevel type) {
  LogOpreator()->HandleLog(logString, stackTrace, type);
}

void LogDebug::DeleteOldLogFiles() {
  LogOpreator()->DeleteOldLogFiles();
}

void LogDebug::ReadFile(const std::string& filePath, const FileInfo::Callback& callback,
                        bool shouldCompressZip) {
  LogOpreator()->ReadFile(filePath, callback, shouldCompressZip);
}

void LogDebug::GetFiles(const std::string& path, const FileList& callback) {
  LogOpreator()->GetFiles(path, callback);
}

std::string LogDebug::ReadAllText2(const std::string& filePath, FileAccess fileAccess,
                                   FileShare shareMode) {
  return LogOpreator()->ReadAllText2(filePath, fileAccess, shareMode);
}

scenix::Bytes LogDebug::ReadAllBytes2(const std::string& filePath, FileAccess fileAccess,
                                      FileShare shareMode) {
  // Goes by way of the decoded text, so the bytes can differ from those on disk; GetBinaryBytes
  // returns them unchanged.
  return GetBytes(ReadAllText2(filePath, fileAccess, shareMode));
}

void LogDebug::DecompressFile(const std::string& zipFilePath, const std::string& saveFilePath) {
  LogOpreator()->DecompressFile(zipFilePath, saveFilePath);
}

void LogDebug::CompressMultiLogFile(int32_t fileCount, const FileList& completeHandler) {
  LogOpreator()->CompressMultiLogFile(fileCount, completeHandler);
}

void LogDebug::ScenixWebReqPostBytes(const std::string& uri, const std::string& fileName,
                                     const scenix::Bytes& data, int32_t size,
                                     const Answer& callback) {
  LogOpreator()->ScenixWebReqPostBytes(uri, fileName, data, size, callback);
}

void LogDebug::ScenixWebReqPostBytesWithFiled(const std::string& uri, const std::string& fileName,
                                              const scenix::Bytes& data, int32_t size,
                                              const Answer& callback,
                                              const std::string& filedName) {
  LogOpreator()->ScenixWebReqPostBytesWithFiled(uri, fileName, data, size, callback, filedName);
}

void LogDebug::Destroy() {
  // The gate closes before the worker stops, so that new lines don't keep arriving while it writes
  // out the rest. The limits go back to their defaults only afterwards.
  enableLogFile_ = false;
  LogOpreator()->Destroy();
  maxCachedCount_ = kMaxCachedCount;
  checkLogIntervalTime_ = kCheckLogIntervalTime;
  isPaused = false;
}

void LogDebug::WriteOut() noexcept {
  TheParts().worker->Finish();
}

void LogDebug::OnApplicationPause(bool pauseStatus) noexcept {
  isPaused = pauseStatus;
}

}  // namespace Druv::Base
