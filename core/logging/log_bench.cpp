/*
 * Measures what a captured log line costs beside the formatting it includes. Both sides of the row
 * run the same 1000 lines, one through the log with a capture running, the other through the
 * formatter alone.
 */
#include <cstdint>
#include <filesystem>
#include <memory>
#include <string>

#include <fmt/core.h>
#include <unistd.h>

#include "benchmark/compare.h"
#include "core/logging/log_debug.h"
#include "engine/device/device.h"

namespace Druv::Base {
namespace {

// Captures for as long as the measurement holds it; no line is dropped.
struct Capture {
  Capture() {
    scenix::Device::SetFolders(folder, folder);
    scenix::Log::SetTerminal(false);
    LogDebug::Instance()->SetEnableLog(true, INT32_MAX);
    LogDebug::Instance()->SetCheckLogIntervalTime(1);
  }
  ~Capture() {
    // New lines are cut off first, then the capture ends, and the folder goes last, when nothing
    // writes into it.
    LogDebug::Unsubscribe();
    LogDebug::Instance()->Destroy();
    scenix::Log::SetTerminal(true);
    std::filesystem::remove_all(folder);
  }
  const std::filesystem::path folder =
      std::filesystem::temp_directory_path() / fmt::format("log_bench_{}", getpid());
};

const scenix::bench::Row kLogCall{
    "a log line that is captured into a file", "formatting the line alone", 3, [] {
      constexpr int kLines = 1000;
      const std::string name = "assetbundle/ui/main.ab";
      // The capture is shared, so copies of the first function use one, and it ends with the last
      // of them.
      return scenix::bench::Pair{
          [=, capture = std::make_shared<Capture>()] {
            for (int i = 0; i < kLines; ++i) {
              scenix::Log::Info("pool {0} holds {1} objects", name, i);
            }
          },
          [=] {
            for (int i = 0; i < kLines; ++i) {
              scenix::bench::Use(scenix::Format("pool {0} holds {1} objects", name, i));
            }
          }};
    }};

}  // namespace
}  // namespace Druv::Base
