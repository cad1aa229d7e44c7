/*
 * Times how long two web addresses take to answer and keeps the samples for later questions.
 * SendRequest checks the switch and the cool-down, stores the time of this run and starts one
 * Series for each address. A Series spreads its requests over worker tasks, which write into
 * separate slots of one array under a mutex. The last task to end sorts that array, turns failures
 * in its middle into time-outs and logs the average. The getters forward to the current Series and
 * may be called before, during or after a run.
 */
#include "platform/device/connection_timing.h"

#include <algorithm>
#include <atomic>
#include <chrono>
#include <ctime>
#include <exception>
#include <mutex>
#include <numeric>
#include <span>

#include "core/runtime/worker_tasks.h"
#include "engine/base/log.h"
#include "engine/device/preferences.h"
#include "engine/frame/time.h"
#include "engine/math/chance.h"
#include "engine/object/register.h"
#include "engine/scene/scene_object.h"
#include "engine/web/web_stream.h"

namespace Druv::Script {

using scenix::Log;
using scenix::Preferences;
using scenix::Time;

namespace {

constexpr std::string_view kLastTime = "ConnectTest_lastTime";
constexpr int32_t kThreeDays = 259200;
constexpr int32_t kMostRequests = 1000;

// Missing or unreadable text leaves `last` at 0, the Unix epoch, so a first run is due under the
// default cool-down.
bool IsDue() {
  if (Preferences::GetInt("ConnectTest_switch", 1) == 0) return false;
  std::tm local{};
  // With -1 mktime works out whether summer time applied. A 0 would claim standard time and shift
  // a summer stamp by an hour.
  local.tm_isdst = -1;
  const bool isKnown =
      strptime(Preferences::GetText(kLastTime).c_str(), "%Y-%m-%d %H:%M:%S", &local) != nullptr;
  const int64_t last = isKnown ? std::mktime(&local) : 0;
  return Time::UnixSeconds() - last >= Preferences::GetInt("ConnectTest_coolDown", kThreeDays);
}

// Until the head of the answer is there. Throws Error.
double TimeRequest(const std::string& url, int32_t timeOut, std::stop_token stop) {
  const auto begun = std::chrono::steady_clock::now();
  const scenix::WebStream answer({.url = url}, std::chrono::milliseconds(timeOut), stop);
  if (answer.GetStatus() >= 400)
    throw scenix::Error(scenix::Format("the server answered {0}", answer.GetStatus()));
  return std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - begun)
      .count();
}

}  // namespace

// The samples of one address. Any thread.
class ConnectTest::Series : public std::enable_shared_from_this<Series> {
 public:
  // The slots start at 0, which stands for a request without an answer.
  Series(CONNECT_TYPE type, const Settings& settings)
      : type_(type), settings_(settings), samples_(settings.m_totalNum) {}

  // The series must be owned by a shared_ptr: the tasks hold it through shared_from_this, which
  // keeps it alive until they end.
  void Measure(const std::string& url) {
    const int32_t tasks = settings_.m_parallelismNum;
    if (tasks < 1 || tasks > settings_.m_totalNum) return Complete();  // none has a request to make
    // Set before the first Run, because a quick task may count down while the others are still
    // being started.
    running_ = tasks;
    for (int32_t index = 0; index < tasks; ++index) {
      Base::WorkerTasks::Run([self = shared_from_this(), index, own = AppendTime(url)](
                                 std::stop_token stop) { self->RunTask(index, own, stop); });
    }
  }

  bool IsComplete() const {
    std::lock_guard lock(mutex_);
    return isComplete_;
  }
  std::vector<double> GetAll() const {
    std::lock_guard lock(mutex_);
    return samples_;
  }
  std::vector<double> GetValid() const {
    // Works on a copy. Until the series is complete this is the middle of the unsorted slots,
    // zeros included.
    std::vector<double> samples = GetAll();
    const std::span middle = MiddleOf(samples);
    return {middle.begin(), middle.end()};
  }
  // Before the end it is that of the samples so far, which stay in their tasks' slots.
  double GetAverage() const {
    std::lock_guard lock(mutex_);
    std::vector<double> samples = samples_;
    // A finished series must not be settled again: {0, 60000, 60000, 5, 7} would sort to {0, 5, 7,
    // 60000, 60000} and have another middle.
    if (!isComplete_) Settle(samples);
    const std::span middle = MiddleOf(samples);
    return std::accumulate(middle.begin(), middle.end(), 0.0) / settings_.m_validNum;
  }

 private:
  void RunTask(int32_t index, const std::string& url, std::stop_token stop) {
    // The division drops the remainder. With 5 samples and 2 tasks the count is 2: task 0 fills
    // slots 0 and 1, task 1 fills 2 and 3, and slot 4 stays 0.
    const int32_t count = settings_.m_totalNum / settings_.m_parallelismNum;
    for (int32_t i = 0; i < count; ++i) {
      try {
        // The request runs before the lock is taken, so a slow answer holds up neither the other
        // tasks nor the readers.
        const double time = TimeRequest(url, settings_.m_timeOut, stop);
        std::lock_guard lock(mutex_);
        samples_[index * count + i] = time;
      } catch (const std::exception& error) {
        // Leaving without the countdown keeps a stopped series from being reported as complete.
        if (stop.stop_requested()) return;
        Log::Info("{0} url:{1}", error.what(), url);
      }
    }
    // The atomic countdown lets just one task see 0, after the others have stored their samples.
    if (--running_ == 0) Complete();
  }

  void Complete() {
    std::unique_lock lock(mutex_);
    Settle(samples_);
    isComplete_ = true;
    // GetAverage takes the same mutex, which is not recursive, so calling it under the lock would
    // deadlock.
    lock.unlock();
    const double average = GetAverage();
    if (type_ == CONNECT_TYPE::DIRECTLY)
      Log::Info("All directly complete , average cost :{0}", average);
    else
      Log::Info("All indirectly complete , average cost : {0}", average);
  }

  std::span<double> MiddleOf(std::span<double> samples) const {
    // With 5 samples of which 3 are valid, this skips (5 - 3) / 2 = 1 and takes slots 1 to 3. An
    // odd difference leaves the extra slot at the upper end.
    return samples.subspan((settings_.m_totalNum - settings_.m_validNum) / 2, settings_.m_validNum);
  }

  // Requests without an answer sort first, as 0; only those that reach the middle count as
  // time-outs.
  void Settle(std::span<double> samples) const {
    // Sorting has to come before the replacement, or failures would move to the upper end as large
    // numbers.
    std::ranges::sort(samples);
    for (double& sample : MiddleOf(samples)) {
      if (sample < 1) sample = settings_.m_timeOut;
    }
  }

  const CONNECT_TYPE type_;
  // A copy, since the tasks may still read it when the component is gone.
  const Settings settings_;
  std::atomic<int32_t> running_ = 0;

  mutable std::mutex mutex_;  // guards what follows
  std::vector<double> samples_;
  bool isComplete_ = false;
};

ConnectTest::Settings ConnectTest::ReadSettings() {
  const int32_t total =
      std::clamp(Preferences::GetInt("ConnectTest_totalNum", 5), 1, kMostRequests);
  // Keeps one sample free at either end: of 5, at most 3 are valid. A total of 2 gives 0 here,
  // which is raised to 1 below, so GetAverage has no division by zero.
  const int32_t valid = std::min(Preferences::GetInt("ConnectTest_validNum", 3), total - 2);
  return {.m_parallelismNum = Preferences::GetInt("ConnectTest_ParallelismNum", 1),
          .m_totalNum = total,
          .m_validNum = std::max(valid, 1),
          .m_timeOut = Preferences::GetInt("ConnectTest_timeOut", 10000)};
}

// These series have made no request. They give the getters something to read before SendRequest.
ConnectTest::ConnectTest()
    : settings_(ReadSettings()),
      directly_(std::make_shared<Series>(CONNECT_TYPE::DIRECTLY, settings_)),
      indirectly_(std::make_shared<Series>(CONNECT_TYPE::INDIRECTLY, settings_)) {}

void ConnectTest::SendRequest(const std::string& url1, const std::string& url2) {
  if (!IsDue()) return scenix::Destroy(GetSceneObject());
  // Stored before any request is made, so a run that fails also starts the cool-down. The format
  // must match the one IsDue parses.
  Preferences::SetText(kLastTime, Time::LocalTimeText("yyyy-MM-dd HH:mm:ss"));
  // Tasks of an earlier run keep writing to their own series, not to these.
  directly_ = std::make_shared<Series>(CONNECT_TYPE::DIRECTLY, settings_);
  indirectly_ = std::make_shared<Series>(CONNECT_TYPE::INDIRECTLY, settings_);
  indirectly_->Measure(url2);
  directly_->Measure(url1);
}

std::string ConnectTest::AppendTime(const std::string& path) {
  // A tick is 100 nanoseconds, so a minute has 60 times 10,000,000.
  constexpr int64_t kTicksPerMinute = 600'000'000;
  return scenix::Format("{0}?t={1}{2}", path, Time::UtcTicks() / kTicksPerMinute,
                        scenix::Chance::Integer(0, 10'000'000));
}

bool ConnectTest::GetDirectlyConnectComplete() const {
  return directly_->IsComplete();
}

bool ConnectTest::GetIndirectlyConnectComplete() const {
  return indirectly_->IsComplete();
}

std::vector<double> ConnectTest::GetDirectlyConnectTime() const {
  return directly_->GetAll();
}

std::vector<double> ConnectTest::GetIndirectlyConnectTime() const {
  return indirectly_->GetAll();
}

std::vector<double> ConnectTest::GetValidDirectlyConnectTime() const {
  return directly_->GetValid();
}

std::vector<double> ConnectTest::GetValidIndirectlyConnectTime() const {
  return indirectly_->GetValid();
}

double ConnectTest::GetDirectlyAverageConnectTime() {
  return directly_->GetAverage();
}

double ConnectTest::GetIndirectlyAverageConnectTime() {
  return indirectly_->GetAverage();
}

namespace {

using Type = ConnectTest::CONNECT_TYPE;
const bool kType = scenix::RegisterEnum<Type, Type::DIRECTLY, Type::INDIRECTLY>();

const auto kConnectTest = scenix::Register<ConnectTest, scenix::Component>()
                              .Method<&ConnectTest::SendRequest>()
                              .Method<&ConnectTest::AppendTime>()
                              .Method<&ConnectTest::GetDirectlyConnectComplete>()
                              .Method<&ConnectTest::GetIndirectlyConnectComplete>()
                              .Method<&ConnectTest::GetDirectlyConnectTime>()
                              .Method<&ConnectTest::GetIndirectlyConnectTime>()
                              .Method<&ConnectTest::GetValidDirectlyConnectTime>()
                              .Method<&ConnectTest::GetValidIndirectlyConnectTime>()
                              .Method<&ConnectTest::GetDirectlyAverageConnectTime>()
                              .Method<&ConnectTest::GetIndirectlyAverageConnectTime>();

}  // namespace

}  // namespace Druv::Script
