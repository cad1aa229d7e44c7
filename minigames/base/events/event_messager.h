#pragma once

#include <concepts>
#include <cstdint>
#include <memory>
#include <unordered_map>

#include "engine/object/replaceable.h"
#include "engine/object/value.h"
#include "minigames/base/containers/object_pool.h"
#include "minigames/base/containers/singleton.h"

namespace zerk::MiniGameBase {

using OnEvent = scenix::Delegate<void(int32_t key, const scenix::Value& param)>;

// It may be a table of a script.
class IEventSink {
 public:
  virtual ~IEventSink() = default;
  virtual void OnExcute(int32_t code, const scenix::Value& context) = 0;
};

// The mini-games' events, by number. Listeners are called inside Send in the order of registering,
// and may register, unregister and send meanwhile; one that is added then runs in the same Send.
// An error in one reaches the sender; one whose script environment has ended is dropped. Main
// thread.
class EventMessager : public Singleton<EventMessager> {
 public:
  // The listeners of one key.
  class ListenerWrap : public IPoolable {
   public:
    bool Add(const OnEvent& listener);  // false when an equal one is there
    void Remove(const OnEvent& listener);
    void RemoveAll();
    bool IsEmpty() const noexcept;
    bool Fire(int32_t key, const scenix::Value& param);

    void Init() override;
    void Reset() override;

   private:
    scenix::SharedRef<LinkedList<OnEvent>> mEventList;
  };

  EventMessager();

  bool Register(int32_t key, const OnEvent& fun);
  void UnRegister(int32_t key, const OnEvent& fun);
  void UnRegister(int32_t key);
  bool Send(int32_t key, const scenix::Value& param);  // false when nobody listens
  void OnRecycled();

  // On the instance. A sink is kept alive while it is registered.
  static bool SendEvent(int32_t key, const scenix::Value& param);
  static bool RegisterEvent(int32_t key, const scenix::SharedRef<IEventSink>& sink);
  static void UnRegisterEvent(int32_t key, const scenix::SharedRef<IEventSink>& sink);

 private:
  std::unordered_map<int32_t, scenix::SharedRef<ListenerWrap>> mAllListenerMap;
};

// A pooled message to send as an event's parameter; the base of others.
class MsgBody : public IPoolable, public std::enable_shared_from_this<MsgBody> {
 public:
  int32_t EventID = 0;
  bool Processed = false;  // for receivers to mark it
  bool ReuseAble = false;

  template <std::derived_from<MsgBody> T = MsgBody, class Id = int32_t>
  SCENIX_REPLACEABLE static scenix::SharedRef<T> Allocate(Id eventId) {
    scenix::SharedRef<T> message = ObjectPool::Acquire<T>();
    message->EventID = static_cast<int32_t>(eventId);
    message->ReuseAble = true;
    message->MsgBody::release_ = &ReleaseAs<T>;
    return message;
  }
  virtual void Recycle();  // to the pool of its own type

  void Init() override;
  void Reset() override;

 private:
  template <class T>
  static void ReleaseAs(const scenix::SharedRef<MsgBody>& message) {
    ObjectPool::Release(std::static_pointer_cast<T>(message));
  }

  void (*release_)(const scenix::SharedRef<MsgBody>&) = nullptr;  // while it is handed out
};

}  // namespace zerk::MiniGameBase
