/*
 * Runs callbacks after a delay on two clocks, one scaled and one real, each with its own heap
 * ordered by due time. Posting takes a pooled item, gives it a score of now plus delay and inserts
 * it. UpdateMgr reads both clocks and lets RunDue take out what is past, call it, and then recycle
 * it or post it again. The clock values stay fixed between updates, so StartMgr must have run
 * before the first item is posted; OnSingletonInit sees to that.
 */
#include "minigames/base/events/timer.h"

#include <algorithm>
#include <cmath>
#include <ctime>
#include <utility>

#include "engine/base/log.h"
#include "engine/frame/time.h"
#include "engine/object/register.h"

namespace zerk::MiniGameBase {

using namespace scenix;

LocalTime LocalTime::Now() {
  const std::time_t now = Time::UnixSeconds();
  std::tm local{};
  // Asked for the offset in force at this moment, so daylight saving is included. A zone one hour
  // ahead adds 3600 * kTicksPerSecond ticks.
  localtime_r(&now, &local);
  return {Time::UtcTicks() + local.tm_gmtoff * kTicksPerSecond};
}

LocalTime LocalTime::AddSeconds(double seconds) const {
  const double ticks = seconds * kTicksPerSecond;
  const auto isTime = [](int64_t time) { return time >= 0 && time <= kLastTick; };
  // The size is tested as a double before the cast, since converting a value that int64_t cannot
  // hold is undefined. The comparison is negated so that NaN, for which it is false, is refused
  // too.
  if (!isTime(Ticks) || !(std::abs(ticks) <= static_cast<double>(kLastTick)) ||
      !isTime(Ticks + static_cast<int64_t>(ticks))) {
    throw Error(Format("there is no date {0} seconds after the tick {1}", seconds, Ticks));
  }
  return {Ticks + static_cast<int64_t>(ticks)};
}

SharedRef<TimeItem> TimeItem::Acquire(Action callback, float delayTime, int32_t repeatCount) {
  SharedRef<TimeItem> item = ObjectPool::Acquire<TimeItem>();
  item->Set(std::move(callback), delayTime, repeatCount);
  return item;
}

// mIsEnable is left as it is, so setting a cancelled item anew does not revive it; Init does that
// when the pool hands it out.
void TimeItem::Set(Action callback, float delayTime, int32_t repeatCount) {
  mCallbackTick = 0;
  mCallback = std::move(callback);
  mDelayTime = delayTime;
  mRepeatCount = repeatCount;
}

void TimeItem::Recycle() {
  // The flag keeps an item from entering the pool twice, after which two owners could be given the
  // same one.
  if (!IsRecycled) ObjectPool::Release(shared_from_this());
}

float TimeItem::DelayTime() const {
  return mDelayTime;
}

bool TimeItem::NeedRepeat() const {
  // A negative count stays negative in OnTimeTick, so it repeats without end.
  return mRepeatCount != 0;
}

// The item remains in its heap until it comes to the top, where RunDue removes it. What the
// callback holds is let go at once.
void TimeItem::Cancel() {
  mIsEnable = false;
  mCallback = nullptr;
}

void TimeItem::OnTimeTick() {
  // A callback whose script has ended cancels the item, so RunDue recycles it instead of repeating
  // it.
  if (mCallback.HasEnded()) Cancel();
  // A copy is called, because the callback may cancel its own item and so clear mCallback while it
  // is running.
  if (const Action callback = mCallback) {
    ++mCallbackTick;
    callback();
  }
  // Counted after the run: 3 goes to 2, 1 and 0 and gives three runs, while 0 and 1 both give one.
  if (mRepeatCount > 0) --mRepeatCount;
}

void TimeItem::Init() {
  IsRecycled = false;
  mIsEnable = true;
  mCallbackTick = 0;
  mHeapIndex = 0;
}

void TimeItem::Reset() {
  IsRecycled = true;
  mCallback = nullptr;
}

void Timer::Clock::Post(const Item& item) {
  // now is the value from the last StartMgr, so items posted between two updates are measured from
  // the same moment.
  item->SetSortScore(now + item->DelayTime());
  heap.Insert(item);
}

void Timer::RunDue(Clock& clock, void (Timer::*post)(const Item&)) {
  while (const Item item = clock.heap.Top()) {
    // The due time must be strictly past: an item due at 1.25 waits while now is 1.25. A cancelled
    // one is taken out whatever its time.
    if (item->isEnable() && item->SortScore() >= clock.now) return;
    // Removed before the callback runs, so a callback that posts or clears items does not meet
    // this one in the heap.
    clock.heap.Pop();
    if (item->isEnable()) item->OnTimeTick();
    // Asked again because the callback may just have cancelled the item.
    if (!item->isEnable() || !item->NeedRepeat()) {
      item->Recycle();
      continue;
    }
    (this->*post)(item);
    // With now at 10 and a delay of -1 the new score is 9, which would be due again in this very
    // loop, without end. Raised to 10, it is no longer below now and waits.
    if (item->SortScore() >= clock.now) continue;
    // A repeat is for a later update, whatever its delay.
    item->SetSortScore(clock.now);
    // The score was changed while the item was already in the heap, so its place has to be worked
    // out again.
    item->RebuildHeap(clock.heap);
  }
}

Timer::Item Timer::Post2Scale(Action callback, float delay, int32_t repeat) {
  Item item = TimeItem::Acquire(std::move(callback), delay, repeat);
  Post2Scale(item);
  return item;
}

Timer::Item Timer::Post2Really(Action callback, float delay, int32_t repeat) {
  Item item = TimeItem::Acquire(std::move(callback), delay, repeat);
  Post2Really(item);
  return item;
}

Timer::Item Timer::Post2Really(Action callback, LocalTime toTime) {
  const int64_t due = std::max<int64_t>(toTime.Ticks, 0);
  // Integer division cuts toward zero, so a time less than one second ago gives 0 and no warning.
  const int64_t seconds = (due - LocalTime::Now().Ticks) / LocalTime::kTicksPerSecond;
  if (seconds < 0) Log::Warning("Timer Set Pass Time...");
  return Post2Really(std::move(callback), static_cast<float>(std::max<int64_t>(seconds, 0)));
}

void Timer::Post2Scale(const Item& item) {
  scaled_.Post(item);
}

void Timer::Post2Really(const Item& item) {
  real_.Post(item);
}

void Timer::StartMgr() {
  real_.now = Time::UnscaledNow();
  scaled_.now = Time::Now();
}

void Timer::ResetMgr() {
  // The items are dropped without Recycle, so a holder still sees IsRecycled as false and the pool
  // does not get them back.
  real_.heap.Clear();
  scaled_.heap.Clear();
}

void Timer::UpdateMgr() {
  StartMgr();
  // Real items run before scaled ones in an update. The pointer tells RunDue which clock a repeat
  // is posted to, and it must match the clock passed beside it.
  RunDue(real_, &Timer::Post2Really);
  RunDue(scaled_, &Timer::Post2Scale);
}

void Timer::Dump() {}

void Timer::OnSingletonInit() {
  ResetMgr();
  StartMgr();
}

void Timer::Update() {
  UpdateMgr();
}

namespace {

const auto kLocalTime = Register<LocalTime>()
                            .Field<&LocalTime::Ticks>()
                            .Property<&LocalTime::Now>()
                            .Method<&LocalTime::AddSeconds>();

const auto kItem = Register<TimeItem>()
                       .Method<&TimeItem::Acquire>()
                       .Method<&TimeItem::Set>()
                       .Method<&TimeItem::Recycle>()
                       .Method<&TimeItem::Cancel>()
                       .Method<&TimeItem::OnTimeTick>()
                       .Method<&TimeItem::DelayTime>()
                       .Method<&TimeItem::NeedRepeat>()
                       .Field<&TimeItem::IsRecycled>()
                       .Property<&TimeItem::callback>()
                       .Property<&TimeItem::isEnable>()
                       .Property<&TimeItem::Ticks>()
                       .Property<&TimeItem::SortScore, &TimeItem::SetSortScore>()
                       .Property<&TimeItem::HeapIndex, &TimeItem::SetHeapIndex>()
                       .Step<&TimeItem::Init>()
                       .Step<&TimeItem::Reset>();

using AfterDelay = Timer::Item(Timer::Action, float, int32_t);

// The posting functions are overloaded, so their signatures are spelled out to pick one; the bare
// name would be ambiguous.
const auto kTimer =
    Register<Timer, Component>()
        .Property<&Timer::Instance>()
        .Property<&Timer::IsApplicationQuit>()
        .Method<&Timer::Dispose>()
        .Method<&Timer::StartUp>()
        .Method<Overload<AfterDelay>(&Timer::Post2Scale)>(1)
        .Method<Overload<void(const Timer::Item&)>(&Timer::Post2Scale)>()
        .Method<Overload<AfterDelay>(&Timer::Post2Really)>(1)
        .Method<Overload<Timer::Item(Timer::Action, LocalTime)>(&Timer::Post2Really)>()
        .Method<Overload<void(const Timer::Item&)>(&Timer::Post2Really)>()
        .Property<&Timer::currentScaleTime>()
        .Property<&Timer::currentUnScaleTime>()
        .Method<&Timer::StartMgr>()
        .Method<&Timer::ResetMgr>()
        .Method<&Timer::UpdateMgr>()
        .Method<&Timer::Dump>()
        .Step<&Timer::OnSingletonInit>()
        .Step<&Timer::OnDispose>();

}  // namespace

}  // namespace zerk::MiniGameBase
