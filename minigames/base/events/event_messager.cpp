/*
 * Keeps listeners by event number and calls them synchronously when that number is sent. Register
 * puts a delegate into the key's pooled wrapper, Send looks the wrapper up and Fire walks its
 * linked list, which listeners may change during the walk. The static functions do the same on the
 * singleton for sink objects, wrapped as delegates that compare equal for one sink. Pooled
 * messages can travel as the parameter and go back to their pool through Recycle.
 */
#include "minigames/base/events/event_messager.h"

#include <utility>

#include "engine/base/log.h"
#include "engine/lua/lua_env.h"
#include "engine/lua/script_table.h"
#include "engine/object/register.h"

namespace zerk::MiniGameBase {

using scenix::Overload;
using scenix::Value;

namespace {

// Sizes the map's buckets in advance; more keys than this still fit, at the price of a rehash.
constexpr size_t kExpectedKeys = 50;

class TableEventSink final : public IEventSink, scenix::ScriptTable {
 public:
  using ScriptTable::ScriptTable;
  void OnExcute(int32_t code, const Value& context) override { Call("OnExcute", code, context); }
};

// Equal for the same sink.
OnEvent ListenerOf(const scenix::SharedRef<IEventSink>& sink) {
  // The lambda captures nothing and finds the sink through Target(), so registering and
  // unregistering build matching delegates. The last member shares ownership, which keeps the raw
  // target pointer valid.
  return {[](const OnEvent& self, int32_t key, const Value& param) {
            static_cast<IEventSink*>(self.Target())->OnExcute(key, param);
          },
          &*sink, sink};
}

}  // namespace

bool EventMessager::ListenerWrap::Add(const OnEvent& listener) {
  if (mEventList == nullptr) mEventList = ObjectPool::AcquireLinkedList<OnEvent>();
  if (mEventList->Contains(listener)) return false;
  mEventList->AddLast(listener);
  return true;
}

void EventMessager::ListenerWrap::Remove(const OnEvent& listener) {
  if (mEventList != nullptr) mEventList->Remove(listener);
}

void EventMessager::ListenerWrap::RemoveAll() {
  if (mEventList != nullptr) mEventList->Clear();
}

bool EventMessager::ListenerWrap::IsEmpty() const noexcept {
  return mEventList == nullptr || mEventList->IsEmpty();
}

// An exception other than ScriptEnded leaves the loop at once, so the listeners after the failing
// one are not called.
bool EventMessager::ListenerWrap::Fire(int32_t key, const Value& param) {
  if (mEventList == nullptr) return false;
  bool isHeard = false;
  for (auto node = mEventList->First(); node != nullptr;) {
    // Taken before the call, since a removed node loses its link. If g clears the list f g h k,
    // the walk still goes on to h through this, but h's own link is cut by then, so k is not
    // reached.
    auto fallback = node->next;  // for a listener that takes itself out
    try {
      node->value(key, param);
      // Set after the call has returned, so a listener whose script has ended does not count as
      // having heard.
      isHeard = true;
    } catch (const scenix::ScriptEnded&) {
      // Remove takes a reference and destroys the matching entry, so it gets a copy rather than
      // the value inside that very node.
      Remove(OnEvent(node->value));
    }
    // The link is read again after the call, so a listener appended by the last node is found and
    // one removed just ahead is skipped.
    node = node->next != nullptr ? node->next : std::move(fallback);
  }
  return isHeard;
}

void EventMessager::ListenerWrap::Init() {
  RemoveAll();
}

void EventMessager::ListenerWrap::Reset() {
  ObjectPool::Release(&mEventList);
}

EventMessager::EventMessager() : mAllListenerMap(kExpectedKeys) {}

bool EventMessager::Register(int32_t key, const OnEvent& fun) {
  // Checked before the map is touched, so a refused listener leaves no empty entry for its key.
  if (!fun) throw scenix::NullReference(scenix::Format("no listener given for event {0}", key));
  scenix::SharedRef<ListenerWrap>& listeners = mAllListenerMap[key];
  if (listeners == nullptr) listeners = ObjectPool::Acquire<ListenerWrap>();
  if (listeners->Add(fun)) return true;
  scenix::Log::Warning("Already Register Same Event:{0}", key);
  return false;
}

void EventMessager::UnRegister(int32_t key, const OnEvent& fun) {
  const auto found = mAllListenerMap.find(key);
  if (found == mAllListenerMap.end()) return;
  found->second->Remove(fun);
  // A key without listeners does not stay in the map; the overload for the whole key gives its
  // wrapper back.
  if (found->second->IsEmpty()) UnRegister(key);
}

void EventMessager::UnRegister(int32_t key) {
  // extract removes the key before the release, and yields an empty handle when the key is
  // unknown, which makes a repeated call harmless.
  if (auto entry = mAllListenerMap.extract(key)) ObjectPool::Release(std::move(entry.mapped()));
}

bool EventMessager::Send(int32_t key, const Value& param) {
  const auto found = mAllListenerMap.find(key);
  // The temporary shared pointer holds the wrapper until Fire returns, as a listener may
  // unregister the key and so remove the map's reference in mid-walk.
  return found != mAllListenerMap.end() && std::shared_ptr(found->second)->Fire(key, param);
}

void EventMessager::OnRecycled() {
  mAllListenerMap.clear();
}

bool EventMessager::SendEvent(int32_t key, const Value& param) {
  return Instance()->Send(key, param);
}

bool EventMessager::RegisterEvent(int32_t key, const scenix::SharedRef<IEventSink>& sink) {
  return Instance()->Register(key, ListenerOf(sink));
}

void EventMessager::UnRegisterEvent(int32_t key, const scenix::SharedRef<IEventSink>& sink) {
  Instance()->UnRegister(key, ListenerOf(sink));
}

void MsgBody::Recycle() {
  // Clearing the pointer first makes a second Recycle do nothing, so a message is not pooled
  // twice. A message that did not come from Allocate has no pointer and stays out of the pools.
  if (const auto release = std::exchange(release_, nullptr)) release(shared_from_this());
}

void MsgBody::Init() {
  Processed = false;
}

void MsgBody::Reset() {
  Processed = false;
}

namespace {

const auto kSink = scenix::Register<IEventSink>()
                       .NoHotfix()
                       .Method<&IEventSink::OnExcute>()
                       .TakesTable<TableEventSink>();

const auto kMessager =
    scenix::Register<EventMessager>()
        .Property<&EventMessager::Instance>()
        .Method<&EventMessager::Dispose>()
        .Method<&EventMessager::StartUp>()
        .Method<&EventMessager::Register>()
        .Method<Overload<void(int32_t, const OnEvent&)>(&EventMessager::UnRegister)>()
        .Method<Overload<void(int32_t)>(&EventMessager::UnRegister)>()
        .Method<&EventMessager::Send>()
        .Method<&EventMessager::OnRecycled>()
        .Method<&EventMessager::SendEvent>()
        .Method<&EventMessager::RegisterEvent>()
        .Method<&EventMessager::UnRegisterEvent>()
        .Step<&EventMessager::OnSingletonInit>()
        .Step<&EventMessager::OnDispose>();

using Wrap = EventMessager::ListenerWrap;
const auto kWrap = scenix::Register<Wrap>()
                       .Step<&Wrap::Add>()
                       .Step<&Wrap::Remove>()
                       .Step<&Wrap::RemoveAll>()
                       .Step<&Wrap::IsEmpty>()
                       .Step<&Wrap::Fire>()
                       .Step<&Wrap::Init>()
                       .Step<&Wrap::Reset>();

// Allocate<> fixes the default template arguments, so scripts get a plain MsgBody with an integer
// id.
const auto kBody = scenix::Register<MsgBody>()
                       .Field<&MsgBody::EventID>()
                       .Field<&MsgBody::Processed>()
                       .Field<&MsgBody::ReuseAble>()
                       .MethodNamed<&MsgBody::Allocate<>>("Allocate")
                       .Method<&MsgBody::Recycle>()
                       .Method<&MsgBody::Init>()
                       .Method<&MsgBody::Reset>();

}  // namespace

}  // namespace zerk::MiniGameBase
