/*
 * Checks what the updater brings into the log. One test feeds lines through the Java callback of
 * the logcat reader, shuts down the reader and LogDebug, and then searches the log files; the
 * other waits for the addresses of a host. The reader is a single instance for the process, so the
 * first test clears its pattern and handlers again.
 */
#include <unistd.h>

#include "core/logging/log_debug.h"
#include "engine/device/scripted_java.h"
#include "launch/updater/test_updater.h"
#include "platform/services/logcat_manager.h"

namespace Launch {
namespace {

using Druv::Base::LogDebug;
using testing::AllOf;
using testing::HasSubstr;
using testing::Not;

using Reporting = UpdaterTest;

TEST_F(Reporting, TheLogFilesCanTakeTheDevicesLinesOfThisProcessInPlaceOfTheEngines) {
  Idle();
  U::InitLogCat({});
  scenix::Log::Warning("from the engine");
  // Only the first line carries this process's id and so passes the pattern set by InitLogCat.
  for (const std::string& line :
       {scenix::ToText(getpid()) + " from Java", std::string("foreign")}) {
    scenix::ScriptedJava::Get().CallProxy("com.kelvo.sample.logcat.ILogcatCallback", "onReceiveLog",
                                          {line});
  }
  // Both lines must have been handled before the pattern is cleared, or "foreign" could get
  // through.
  scenix::ScriptedJava::Get().Wait();
  auto& reader = *com::vuro::logcat::LogcatManager::Instance();
  reader.ClearPattern();
  reader.Destroy();
  reader.logMessageReceivedThreaded.Clear();

  const std::string folder = LogDebug::Instance()->GetLogFileRootPath();
  LogDebug::Instance()->Destroy();
  std::string kept;
  for (const auto& file : std::filesystem::directory_iterator(folder)) kept += Read(file.path());
  EXPECT_THAT(kept, AllOf(HasSubstr("from Java"), Not(HasSubstr("from the engine")),
                          Not(HasSubstr("foreign"))));
}

TEST_F(Reporting, TheAddressesOfAHostAreLogged) {
  U::PrintDns("http://localhost:8080/update.json");
  EXPECT_TRUE(RunUntil([&] { return Log().find("dns:localhost|") != std::string::npos; }));
  EXPECT_THAT(Log(), HasSubstr("dns:http://localhost:8080/update.json|localhost"));
}

}  // namespace
}  // namespace Launch
