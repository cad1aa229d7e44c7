#pragma once

#include <cstdint>
#include <memory>

#include "engine/base/delegate.h"
#include "minigames/base/containers/behv_singleton.h"
#include "minigames/base/containers/binary_heap.h"
#include "minigames/base/containers/object_pool.h"

namespace zerk::MiniGameBase {

// A date and time on the phone's own clock.
struct LocalTime {
  static constexpr int64_t kTicksPerSecond = 10'000'000;
  static constexpr int64_t kLastTick = 3'155'378'975'999'999'999;  // of the year 9999

  int64_t Ticks = 0;  // since the beginning of year 1

  static LocalTime Now();
  // Throws Error when that is no time of the years 1 to 9999.
  LocalTime AddSeconds(double seconds) const;
};

// A call that the Timer will make. Its holder may read and cancel it until its last run; then it
// goes back to its pool and becomes somebody else's.
class TimeItem : public IPoolable, public std::enable_shared_from_this<TimeItem> {
 public:
  using Action = scenix::Delegate<void()>;

  // `repeatCount`: the number of runs, at least one; negative: until it is cancelled.
  static scenix::SharedRef<TimeItem> Acquire(Action callback, float delayTime, int32_t repeatCount);
  void Set(Action callback, float delayTime, int32_t repeatCount);
  void Recycle();
  void Cancel();
  void OnTimeTick();  // one run

  const Action& callback() const noexcept { return mCallback; }
  bool isEnable() const noexcept { return mIsEnable; }
  float Ticks() const noexcept { return static_cast<float>(mCallbackTick); }
  float DelayTime() const;
  bool NeedRepeat() const;
  bool IsRecycled = false;

  double SortScore() const noexcept { return mSortScore; }  // when it is due
  void SetSortScore(double score) noexcept { mSortScore = score; }
  int32_t HeapIndex() const noexcept { return mHeapIndex; }
  void SetHeapIndex(int32_t index) noexcept { mHeapIndex = index; }
  template <class Heap>
  void RebuildHeap(Heap& heap) const {
    heap.RebuildAtIndex(mHeapIndex);
  }

  void Init() override;
  void Reset() override;

 private:
  float mDelayTime = 0;
  bool mIsEnable = true;
  int32_t mRepeatCount = 0;
  double mSortScore = 0;
  Action mCallback;
  int32_t mCallbackTick = 0;
  int32_t mHeapIndex = 0;
};

// Makes calls after a delay, on the game's scaled clock or on the real one. Delays count from the
// clock's reading in the last update, and a call is made in the first update after it is due. An
// error in one ends that update; the others wait for the next. The calls of an ended script
// environment are dropped.
class Timer : public BehvSingleton<Timer> {
 public:
  using Action = TimeItem::Action;
  using Item = scenix::SharedRef<TimeItem>;

  Item Post2Scale(Action callback, float delay, int32_t repeat = 1);
  Item Post2Really(Action callback, float delay, int32_t repeat = 1);
  // Only the whole seconds until then count.
  Item Post2Really(Action callback, LocalTime toTime);
  // For an item that isn't waiting already.
  void Post2Scale(const Item& item);
  void Post2Really(const Item& item);

  double currentScaleTime() const noexcept { return scaled_.now; }
  double currentUnScaleTime() const noexcept { return real_.now; }

  void StartMgr();  // reads the clocks
  void ResetMgr();  // drops what is waiting
  void UpdateMgr();
  void Dump();  // does nothing

  void OnSingletonInit() override;
  void Update() override;

 private:
  struct Clock {
    BinaryHeap<TimeItem> heap{128, BinaryHeapSortMode::kMin};
    double now = -1;

    void Post(const Item& item);
  };

  void RunDue(Clock& clock, void (Timer::*post)(const Item&));

  Clock real_;
  Clock scaled_;
};

}  // namespace zerk::MiniGameBase
