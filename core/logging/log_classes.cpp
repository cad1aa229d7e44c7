// What scripts see of the log.
#include <cstdint>
#include <optional>
#include <string>

#include "core/logging/thread_log_operator.h"
#include "engine/object/register.h"
#include "engine/web/web_request.h"

namespace Druv::Base {

using scenix::LogLevel;
using scenix::Register;

// The constants in this file exist for what their initialisers do: they run during static
// initialisation, top to bottom within the file but in no fixed order against other files. Nothing
// here may therefore lean on a global from elsewhere. The enumerators are listed by hand, so a new
// level needs its own entry here as well.
const bool kLogLevel =
    scenix::RegisterEnum<LogLevel, LogLevel::Log, LogLevel::Warning, LogLevel::Error,
                         LogLevel::Exception, LogLevel::Assert>();

const auto kLogInfo = Register<LogDebug::LogInfo>()
                          .Field<&LogDebug::LogInfo::logString>()
                          .Field<&LogDebug::LogInfo::stackTrace>()
                          .Field<&LogDebug::LogInfo::type>();

// Holds both the request and the answer, so a callback that receives this object finds the path it
// asked for next to the error code and the content.
const auto kFileInfo = Register<LogDebug::FileInfo>()
                           .Field<&LogDebug::FileInfo::errCode>()
                           .Field<&LogDebug::FileInfo::filePath>()
                           .Field<&LogDebug::FileInfo::size>()
                           .Field<&LogDebug::FileInfo::content>()
                           .Field<&LogDebug::FileInfo::errorDes>()
                           .Field<&LogDebug::FileInfo::shouldCompressZip>()
                           .Field<&LogDebug::FileInfo::callback>();

// The three limits are atomics, which can't be copied, so small lambdas load and store plain
// numbers for them; a lambda has no name, hence the string. The other strings stand where the
// accessor is called something else, as GetEnableLogFile is for "EnableLogFile". A member pointer
// carries no default arguments, so the missing tag of LogError and LogWarning is stated again
// here. Only these two may be called off the main thread, and the names given to AnyThread must
// match the methods above. StopwatchTime can't join them, because its map has no lock.
const auto kLogDebug =
    Register<LogDebug>()
        .Property<&LogDebug::Instance>()
        .Property<&LogDebug::LogOpreator>()
        .Property<+[] { return LogDebug::MAX_SIZE.load(); },
                  +[](int64_t size) { LogDebug::MAX_SIZE = size; }>("MAX_SIZE")
        .Property<+[] { return LogDebug::MAX_FILE_COUNT.load(); },
                  +[](uint32_t count) { LogDebug::MAX_FILE_COUNT = count; }>("MAX_FILE_COUNT")
        .Property<+[] { return LogDebug::DELETE_FILE_COUNT.load(); },
                  +[](uint32_t count) { LogDebug::DELETE_FILE_COUNT = count; }>("DELETE_FILE_COUNT")
        .Field<&LogDebug::isPaused>()
        .Property<&LogDebug::IsEditor>("isEditor")
        .Property<&LogDebug::GetEnableLogFile, &LogDebug::SetEnableLogFile>("EnableLogFile")
        .Property<&LogDebug::GetMaxCachedCount, &LogDebug::SetMaxCachedCount>("MAX_CACHED_COUNT")
        .Property<&LogDebug::GetCheckLogIntervalTime, &LogDebug::SetCheckLogIntervalTime>(
            "CHECK_LOG_INTERVAL_TIME")
        .Method<&LogDebug::LogError>(std::optional<std::string>())
        .Method<&LogDebug::LogWarning>(std::optional<std::string>())
        .AnyThread({"LogError", "LogWarning"})
        .Method<&LogDebug::StopwatchTime>()
        .Method<&LogDebug::SetEnableLog>()
        .Method<&LogDebug::SetMaxCachedCount>()
        .Method<&LogDebug::GetLogFileRootPath>()
        .Method<&LogDebug::GetLogFilePath>()
        .Method<&LogDebug::GetCurrentLogFilePath>()
        .Method<&LogDebug::HandleLog>()
        .Method<&LogDebug::DeleteOldLogFiles>()
        .Method<&LogDebug::OnApplicationPause>()
        .Method<&LogDebug::Destroy>()
        .Method<&LogDebug::ReadFile>()
        .Method<&LogDebug::GetFiles>()
        .Method<&LogDebug::ReadAllText2>()
        .Method<&LogDebug::ReadAllBytes2>()
        .Method<&LogDebug::GetBinaryBytes>()
        .Method<&LogDebug::GetBytes>()
        .Method<&LogDebug::Compress>()
        .Method<&LogDebug::CompressFile>()
        .Method<&LogDebug::Decompress>()
        .Method<&LogDebug::DecompressFile>()
        .Method<&LogDebug::CompressMultiLogFile>()
        .Method<&LogDebug::SendFileToFtp>()
        .Method<&LogDebug::ScenixWebReqPostBytes>()
        .Method<&LogDebug::ScenixWebReqPostBytesWithFiled>();

// Each call that LogDebug passes on through LogOpreator() has its entry here, so a new forwarded
// call needs a line in this table too. Restart and Finish are called on the concrete worker
// instead and stay out of it.
const auto kILogOperator = Register<ILogOperator>()
                               .Method<&ILogOperator::Destroy>()
                               .Method<&ILogOperator::DeleteOldLogFiles>()
                               .Method<&ILogOperator::GetRootPath>()
                               .Method<&ILogOperator::ReadFile>()
                               .Method<&ILogOperator::HandleLog>()
                               .Method<&ILogOperator::GetCurrentLogFilePath>()
                               .Method<&ILogOperator::DecompressFile>()
                               .Method<&ILogOperator::ReadAllText2>()
                               .Method<&ILogOperator::SendFileToFtp>()
                               .Method<&ILogOperator::GetFiles>()
                               .Method<&ILogOperator::ScenixWebReqPostBytes>()
                               .Method<&ILogOperator::ScenixWebReqPostBytesWithFiled>()
                               .Method<&ILogOperator::CompressMultiLogFile>();
// Has to stay between its neighbours: constants in one file are initialised in the order they are
// written, so each base is registered before the class that names it as its base.
const auto kBaseLogOperator = Register<BaseLogOperator, ILogOperator>();
// Adds what the interface doesn't list. DecompressFile and ReadAllText2 are already in the table
// of ILogOperator and aren't repeated. CheckValidPath is a static function of LogFile, yet it is
// entered under this class.
const auto kThreadLogOperator = Register<ThreadLogOperator, BaseLogOperator>()
                                    .Method<&ThreadLogOperator::ReadAllBytes2>()
                                    .Method<&ThreadLogOperator::GetBinaryBytes>()
                                    .Method<&ThreadLogOperator::Compress>()
                                    .Method<&ThreadLogOperator::CompressFile>()
                                    .Method<&ThreadLogOperator::Decompress>()
                                    .Step<&LogFile::CheckValidPath>();

// Adds the writer's functions to the entry of ThreadLogOperator and so stays below
// kThreadLogOperator. As the initialiser of a static member it has the access rights of LogWriter
// itself, which a free constant like those above would lack.
const bool LogWriter::kSteps = scenix::Extend<ThreadLogOperator>()
                                   .Step<&LogWriter::PushLog>()
                                   .Step<&LogWriter::ThreadWriteFile>()
                                   .Step<&LogWriter::WriteFile>();

// The same for the reader, with the part that runs in the background and the part that calls back
// on the main thread; it too must follow kThreadLogOperator.
const bool LogReader::kSteps = scenix::Extend<ThreadLogOperator>()
                                   .Step<&LogReader::ThreadReadingFile>()
                                   .Step<&LogReader::MainThreadReadCallBack>();

}  // namespace Druv::Base
