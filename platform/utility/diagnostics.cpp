// Aids for finding out what the scripts do, and when.

#include "core/logging/trace_log.h"
#include "engine/device/device.h"
#include "engine/frame/time.h"
#include "engine/object/register.h"
#include "platform/utility/utility.h"

namespace Druv::Script {

namespace {

// A name's index is the number scripts hold. Names are added at the end and not removed, so a
// number stays good for the whole run.
std::vector<std::string> listProfilerString;

float Now() {
  return static_cast<float>(scenix::Time::SinceStartup());
}

}  // namespace

// Set once as the program starts, so reports from the same run can be matched by it.
std::string Utility::OpenGameId = scenix::ToText(static_cast<int64_t>(GetNowMiliseconds()));

// Logs and returns the scripts' call stack. The time given is the moment after the stack was
// fetched, and blockingTime is how long the fetching took, in the unit of SinceStartup.
std::string Utility::GetGameStackInfo() {
  const float begun = Now();
  const auto& traceBack = Base::TraceLog::PrintTraceBack;
  // Without a function to print the stack, the report is still made, with an empty stack.
  const std::string stack = traceBack ? traceBack() : "";
  const float ended = Now();
  std::string report = scenix::Format("openGameId={0};time={1};\nLuaStack={2};\nblockingTime={3}",
                                      OpenGameId, ended, stack, ended - begun);
  scenix::Log::Warning("GetGameStackInfo:" + report);
  return report;
}

// Returns the number to pass to BeginSample. A name added twice gets two numbers, so scripts
// should add it once and keep the number.
int32_t Utility::AppendProfilerString(const std::string& str) {
  listProfilerString.push_back(str);
  return static_cast<int32_t>(listProfilerString.size()) - 1;
}

void Utility::BeginSample(int32_t idx) {
  // Checked before the listeners are, so a negative number throws even when nobody listens. One
  // that is too high is reported as "Unknown" instead.
  if (idx < 0) throw scenix::Error(scenix::Format("no sample has the number {0}", idx));
  if (OnBeginSample.Empty()) return;
  // A copy: a listener may add names.
  const std::string name =
      idx < std::ssize(listProfilerString) ? listProfilerString[idx] : "Unknown";
  OnBeginSample(name);
}

void Utility::EndSample() {
  OnEndSample();
}

void Utility::CallLowMemory() {
  scenix::Device::RaiseLowMemory();
}

namespace {

// To scripts a hook is one function, which takes the place of all others.
template <auto* kEvent>
struct Hook {
  using Listener = typename std::remove_pointer_t<decltype(kEvent)>::Listener;

  // If several listeners were added, the script sees the last one. An empty event must be caught
  // first, since it has no last listener.
  static Listener Get() { return kEvent->Empty() ? Listener() : kEvent->Listeners()->back(); }
  static void Set(const Listener& listener) {
    kEvent->Clear();
    kEvent->Add(listener);
  }
};
using BeginHook = Hook<&Utility::OnBeginSample>;
using EndHook = Hook<&Utility::OnEndSample>;

const auto kDiagnostics = scenix::Extend<Utility>()
                              .Field<&Utility::OpenGameId>()
                              .Property<&BeginHook::Get, &BeginHook::Set>("OnBeginSample")
                              .Property<&EndHook::Get, &EndHook::Set>("OnEndSample")
                              .Method<&Utility::GetGameStackInfo>()
                              .Method<&Utility::AppendProfilerString>()
                              .Method<&Utility::BeginSample>()
                              .Method<&Utility::EndSample>()
                              .Method<&Utility::CallLowMemory>();
}  // namespace

}  // namespace Druv::Script
