#include "core/logging/trace_log.h"

#include <fmt/core.h>

#include "engine/base/error.h"
#include "engine/base/guard.h"
#include "engine/frame/dispatcher.h"

namespace Druv::Base {

namespace {

// A worker that went into the scripts for it could wait there for the thread that waits for it.
std::string WithTraceBack(std::string_view text) {
  std::string line = fmt::format("{}||", text);
  if (scenix::Dispatcher::IsMainThread() && TraceLog::PrintTraceBack) {
    scenix::Guard([&] { line += TraceLog::PrintTraceBack(); });
  }
  return line;
}

}  // namespace

std::string TraceLog::PrintError(std::string_view str) {
  std::string line = WithTraceBack(str);
  scenix::Log::Error(line);
  return line;
}

std::string TraceLog::TextOf(const std::exception& error) {
  const auto* own = dynamic_cast<const scenix::Error*>(&error);
  if (own == nullptr || own->Trace().empty()) return error.what();
  return fmt::format("{}\n{}", error.what(), own->Trace());
}

void TraceLog::PrintWarning(std::string_view str) {
  scenix::Log::Warning(WithTraceBack(str));
}

void TraceLog::PrintLog(std::string_view str) {
  scenix::Log::Info(WithTraceBack(str));
}

}  // namespace Druv::Base
