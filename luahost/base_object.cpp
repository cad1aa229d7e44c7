/*
 * Runs the update functions and timers that scripts attach to an object, by putting the object on
 * the trigger lists of ObjectManager. m_UpdateFlag records which lists it is on; setting a
 * function or adding a timer joins one, and the object leaves when nothing there needs it. Update
 * alone advances the object's clock and walks the timers. While a callback runs, m_IsUpdating is
 * set, so clearing only marks timers as dead and disposal is completed in a later round.
 */
#include "luahost/base_object.h"

#include <utility>

#include "engine/base/dense_memory.h"
#include "engine/lua/function_address.h"
#include "engine/lua/lua_env.h"
#include "engine/object/register.h"

namespace Druv::Script {

namespace {

// Marks a call of the object's own functions, also when one of them fails.
class Updating {
 public:
  explicit Updating(bool& flag) noexcept : flag_(flag) { flag_ = true; }
  // Resets to false, not to the earlier value, so two guards on one flag must not nest: the inner
  // one would end the mark too soon.
  ~Updating() { flag_ = false; }

 private:
  bool& flag_;
};

}  // namespace

scenix::SharedRef<BaseObject> BaseObject::MakeShared() {
  return scenix::MakeDense<BaseObject>();
}

// The flags and the lists pair up: bit i belongs to list i.
void BaseObject::RegisterUpdateEvent(int32_t flag, int32_t type) {
  // The bit prevents a second registration. Without a manager it stays unset, so a later call can
  // still register.
  if ((m_UpdateFlag & flag) != 0 || ObjectManager::Instance == nullptr) return;
  ObjectManager::Instance->RegisterTrigger(static_cast<TRIGGER_TYPE>(type), shared_from_this());
  m_UpdateFlag |= flag;
}

void BaseObject::UnregisterUpdateEvent(int32_t flag, int32_t type) {
  if ((m_UpdateFlag & flag) == 0) return;
  // The bit is cleared even if the manager has gone, so that it doesn't claim a list that no
  // longer exists.
  if (ObjectManager::Instance != nullptr) {
    ObjectManager::Instance->UnregisterTrigger(static_cast<TRIGGER_TYPE>(type), shared_from_this());
  }
  m_UpdateFlag &= ~flag;
}

// The list number gives the bit: list 2 has flag 4.
void BaseObject::Join(TRIGGER_TYPE type) {
  const int list = static_cast<int>(type);
  RegisterUpdateEvent(1 << list, list);
}
void BaseObject::Leave(TRIGGER_TYPE type) {
  const int list = static_cast<int>(type);
  UnregisterUpdateEvent(1 << list, list);
}

void BaseObject::SetUpdateTimer(const FrameFunction& func) {
  if (m_UpdateTimer) Leave(TRIGGER_TYPE::TRIGGER_TYPE_UPDATE);
  m_UpdateTimer = func;
  updateInScripts_ = scenix::AddressInScripts(func);
  // Timers and StartFrameUpdate share this list with the function, so removing the function must
  // not take the object off while either still needs it.
  if (func || !m_TimerQueue.empty() || m_IsNeedFrameUpdate) {
    Join(TRIGGER_TYPE::TRIGGER_TYPE_UPDATE);
  }
}

void BaseObject::SetFixedUpdateTimer(const FrameFunction& func) {
  if (m_FixedUpdateTimer) Leave(TRIGGER_TYPE::TRIGGER_TYPE_FIXEDUPDATE);
  m_FixedUpdateTimer = func;
  if (func) Join(TRIGGER_TYPE::TRIGGER_TYPE_FIXEDUPDATE);
}

void BaseObject::SetLateUpdateTimer(const scenix::Delegate<void()>& func) {
  if (m_LateUpdateTimer) Leave(TRIGGER_TYPE::TRIGGER_TYPE_LATEDUPDATE);
  m_LateUpdateTimer = func;
  if (func) Join(TRIGGER_TYPE::TRIGGER_TYPE_LATEDUPDATE);
}

// Returns 0 when nothing was added; 0 also marks a dead timer. Added at time 10 with a cycle of
// 0.5, a timer is due at 10.5; if the next Update brings the clock to 10.6, func is given 0.6.
int32_t BaseObject::AddTimer(float cycle, const TimerCallback& func) {
  if (!func || m_IsDestroyed) return 0;
  m_TimerQueue.push_back({m_LastTime + cycle, m_LastTime, ++maxTimerID, func});
  Join(TRIGGER_TYPE::TRIGGER_TYPE_UPDATE);
  return maxTimerID;
}

void BaseObject::RemoveTimer(int32_t nTimerID) {
  if (nTimerID == 0) return;
  for (Timer& timer : m_TimerQueue) {
    if (timer.timerID != nTimerID) continue;
    // Only marks the timer, since this may be called from a callback while RunTimers walks the
    // queue by index. RunTimers drops the entry later.
    timer.timerID = 0;
    return;
  }
}

void BaseObject::StartFrameUpdate() {
  m_IsNeedFrameUpdate = true;
  Join(TRIGGER_TYPE::TRIGGER_TYPE_UPDATE);
}

// Called from within a callback, it leaves the clearing to the next update of whichever kind,
// which finds m_IsDestroyed set.
void BaseObject::Dispose() {
  if (!m_IsUpdating) ClearAllUpdateTimers();
  m_IsDestroyed = true;
}

void BaseObject::ClearAllUpdateTimers() {
  // Must come before SetUpdateTimer(nullptr), which would otherwise join the update list again on
  // account of this flag.
  m_IsNeedFrameUpdate = false;
  SetLateUpdateTimer(nullptr);
  SetUpdateTimer(nullptr);
  SetFixedUpdateTimer(nullptr);
  if (m_IsUpdating) {
    // The timers are being walked: they leave at the end of this or at the next update.
    for (Timer& timer : m_TimerQueue) timer.timerID = 0;
    return;
  }
  m_TimerQueue.clear();
  // Needed although SetUpdateTimer has run: with timers still queued, that call joined the list
  // again.
  Leave(TRIGGER_TYPE::TRIGGER_TYPE_UPDATE);
}

void BaseObject::Update(float deltaTime) try {
  if (m_IsDestroyed) return ClearAllUpdateTimers();
  {
    const Updating updating(m_IsUpdating);
    // The clock moves before the callbacks, so timers that fall due within this frame run in it.
    m_LastTime += deltaTime;
    if (m_UpdateTimer) m_UpdateTimer(deltaTime);
    if (!m_TimerQueue.empty()) RunTimers();
  }
  // Checked after the callbacks, as they may add or remove work. A timer that ended in this round
  // is still queued, so the object stays on the list until the next Update has dropped it.
  if (!m_UpdateTimer && m_TimerQueue.empty() && !m_IsNeedFrameUpdate) {
    Leave(TRIGGER_TYPE::TRIGGER_TYPE_UPDATE);
  }
} catch (const scenix::ScriptEnded&) {
  DropEndedFunctions();
}

// Or they would end the round of all objects, in every frame.
void BaseObject::DropEndedFunctions() {
  // The exception has cut the round short. Timers behind the failed one keep their due times and
  // get their turn in a later Update.
  if (m_UpdateTimer.HasEnded()) SetUpdateTimer(nullptr);
  if (m_FixedUpdateTimer.HasEnded()) SetFixedUpdateTimer(nullptr);
  if (m_LateUpdateTimer.HasEnded()) SetLateUpdateTimer(nullptr);
  for (Timer& timer : m_TimerQueue) {
    if (timer.func.HasEnded()) timer.timerID = 0;
  }
}

void BaseObject::RunTimers() {
  size_t count = m_TimerQueue.size();  // callbacks may add more, which wait
  for (size_t i = 0; i < count;) {
    if (m_TimerQueue[i].timerID == 0) {
      // Fills the gap with the last timer instead of shifting the rest, so order isn't kept. With
      // index 1 dead among four, the fourth moves to 1, the count falls to 3 and index 1 is looked
      // at again. The test avoids moving the last entry onto itself.
      if (i + 1 < m_TimerQueue.size()) m_TimerQueue[i] = std::move(m_TimerQueue.back());
      m_TimerQueue.pop_back();
      --count;
      continue;
    }
    if (m_LastTime >= m_TimerQueue[i].triggerTime) {
      const float next =
          m_TimerQueue[i].func(static_cast<float>(m_LastTime - m_TimerQueue[i].lastUpdateTime));
      // Fetched only after the call, because a callback that adds a timer may reallocate the
      // queue.
      Timer& timer = m_TimerQueue[i];
      // A negative result ends the timer; otherwise it is the wait from now, not from the missed
      // due time: due at 10.5, run at 10.6 and returning 0.5, it is next due at 11.1. A timer that
      // removed itself keeps its id of 0 and is still dropped.
      if (next < 0) {
        timer.timerID = 0;
      } else {
        timer.triggerTime = m_LastTime + next;
        timer.lastUpdateTime = m_LastTime;
      }
    }
    ++i;
  }
}

// Neither moves the clock nor runs timers, so a timer's wait is measured in Update time only.
void BaseObject::FixedUpdate(float fixedDeltaTime) try {
  if (m_IsDestroyed) return ClearAllUpdateTimers();
  const Updating updating(m_IsUpdating);
  if (m_FixedUpdateTimer)
    m_FixedUpdateTimer(fixedDeltaTime);
  else
    Leave(TRIGGER_TYPE::TRIGGER_TYPE_FIXEDUPDATE);
} catch (const scenix::ScriptEnded&) {
  DropEndedFunctions();
}

void BaseObject::LateUpdate() try {
  // Here the clearing that Dispose put off is done if this is the first round after it. The guard
  // isn't set yet, so the queue is really emptied.
  if (m_IsDestroyed) return ClearAllUpdateTimers();
  const Updating updating(m_IsUpdating);
  if (m_LateUpdateTimer)
    m_LateUpdateTimer();
  else
    Leave(TRIGGER_TYPE::TRIGGER_TYPE_LATEDUPDATE);
} catch (const scenix::ScriptEnded&) {
  DropEndedFunctions();
}

namespace {
const bool kUpdateFlag =
    scenix::RegisterEnum<UPDATE_FLAG, UPDATE_FLAG::UPDATE_FLAG_NON, UPDATE_FLAG::UPDATE_FLAG_UPDATE,
                         UPDATE_FLAG::UPDATE_FLAG_FIXEDUPDATE, UPDATE_FLAG::UPDATE_FLAG_LATEDUPDATE,
                         UPDATE_FLAG::UPDATE_FLAG_TYPE_MAX>();
// The constant exists for its initialiser, which registers these methods during static
// initialisation, before the object is used.
const auto kBaseObject = scenix::Register<BaseObject>()
                             .Method<&BaseObject::SetUpdateTimer>()
                             .Method<&BaseObject::SetFixedUpdateTimer>()
                             .Method<&BaseObject::SetLateUpdateTimer>()
                             .Method<&BaseObject::AddTimer>()
                             .Method<&BaseObject::RemoveTimer>()
                             .Method<&BaseObject::StartFrameUpdate>()
                             .Method<&BaseObject::ClearAllUpdateTimers>()
                             .Method<&BaseObject::Dispose>()
                             .Method<&BaseObject::Update>()
                             .Method<&BaseObject::FixedUpdate>()
                             .Method<&BaseObject::LateUpdate>()
                             .Method<&BaseObject::RegisterUpdateEvent>()
                             .Method<&BaseObject::UnregisterUpdateEvent>();
}  // namespace

}  // namespace Druv::Script
