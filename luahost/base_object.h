#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "engine/base/delegate.h"
#include "engine/object/shared_ref.h"
#include "luahost/object_manager.h"

namespace Druv::Script {

enum class UPDATE_FLAG {
  UPDATE_FLAG_NON = 0,
  UPDATE_FLAG_UPDATE = 1,
  UPDATE_FLAG_FIXEDUPDATE = 2,
  UPDATE_FLAG_LATEDUPDATE = 4,
  UPDATE_FLAG_TYPE_MAX = 5
};

// An object of the scripts that wants to be called: each frame, each physics step, after each
// frame, or by timers. While it has nothing to do it costs nothing. Main thread.
//
// There are thousands of them: what each frame reads lies in as few cache lines as can be.
class alignas(64) BaseObject : public std::enable_shared_from_this<BaseObject> {
 public:
  using FrameFunction = scenix::Delegate<void(float deltaTime)>;
  using TimerCallback = scenix::Delegate<float(float deltaTime)>;

  // How scripts get one: close to the others.
  static scenix::SharedRef<BaseObject> MakeShared();

  void SetUpdateTimer(const FrameFunction& func);
  void SetFixedUpdateTimer(const FrameFunction& func);
  void SetLateUpdateTimer(const scenix::Delegate<void()>& func);

  // Calls `func` after `cycle` seconds, with the seconds since its last call. It answers after how
  // many it wants to be called again: 0, or nothing, is the next frame, -1 never. Gives the timer's
  // id; 0 when there is nothing to call. Times are on the object's own clock, which runs while it
  // is called each frame.
  int32_t AddTimer(float cycle, const TimerCallback& func);
  void RemoveTimer(int32_t nTimerID);

  void StartFrameUpdate();  // be called each frame, with or without something to do
  void ClearAllUpdateTimers();
  void Dispose();

  // Have the processor fetch what Update reads: the object, and then its function.
  void Prefetch() const noexcept {
    __builtin_prefetch(this);
    __builtin_prefetch(&m_TimerQueue);
  }
  void PrefetchUpdate() const noexcept {
    __builtin_prefetch(m_UpdateTimer.Target());
    __builtin_prefetch(updateInScripts_);
  }
  void Update(float deltaTime);
  void FixedUpdate(float fixedDeltaTime);
  void LateUpdate();

  void RegisterUpdateEvent(int32_t flag, int32_t type);
  void UnregisterUpdateEvent(int32_t flag, int32_t type);

 private:
  struct Timer {
    double triggerTime = 0;
    double lastUpdateTime = 0;
    int32_t timerID = 0;  // 0: it leaves at the next update
    TimerCallback func;
  };

  void Join(TRIGGER_TYPE type);
  void Leave(TRIGGER_TYPE type);
  void RunTimers();
  void DropEndedFunctions();

  bool m_IsDestroyed = false;
  bool m_IsUpdating = false;
  bool m_IsNeedFrameUpdate = false;
  int32_t m_UpdateFlag = 0;
  double m_LastTime = 0;
  FrameFunction m_UpdateTimer;
  std::vector<Timer> m_TimerQueue;
  const void* updateInScripts_ = nullptr;  // where the runtime has m_UpdateTimer; never read
  FrameFunction m_FixedUpdateTimer;
  scenix::Delegate<void()> m_LateUpdateTimer;

  static inline int32_t maxTimerID = 1;
};

}  // namespace Druv::Script
