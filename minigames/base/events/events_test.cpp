/*
 * Checks timers, events, contacts and taps mostly through Lua scripts run in a small scene.
 * Scripts write words with Note, Frames advances the scene, and TakeNotes returns the words
 * gathered since it was last called, so an expected string fixes both what ran and in which order.
 * TakeProblems does the same for logged warnings and errors. The fixture puts the timer and the
 * event singleton into Lua globals that the test bodies share.
 */
#include <gmock/gmock.h>

#include "engine/device/input.h"
#include "engine/frame/time.h"
#include "engine/object/value_cast.h"
#include "minigames/base/events/event_messager.h"
#include "minigames/test_mini_scene.h"

namespace zerk::MiniGameBase {
namespace {

using namespace scenix;
using testing::AllOf;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::StartsWith;

class MiniEventsTest : public MiniScene {
 protected:
  // Saying returns a new function at each call, so a test that wants to unregister or compare a
  // listener has to keep the value.
  MiniEventsTest() {
    Frames(1, 0.25);  // for a reading of the real clock
    Lua(R"(timer, events = Base.Timer.Instance, Base.EventMessager.Instance
           function Saying(word) return function() Note(word) end end)");
  }
  // Disposing the singleton drops the listeners a test left behind, so the next test starts with
  // an empty map.
  ~MiniEventsTest() override { EventMessager::Dispose(); }
};

TEST_F(MiniEventsTest, TimersRunByTheirClocksAndThenByTheHeapsOrder) {
  Lua(R"(for _, word in ipairs{"A", "B", "C", "D"} do timer:Post2Scale(Saying(word), 0.25) end
         timer:Post2Really(Saying("real"), 0.25))");
  // An item posted at clock t is due at t + 0.25. This frame brings the clock exactly there, which
  // is not yet past it; the next one, at t + 0.5, runs it.
  Frames(1, 0.25);
  EXPECT_EQ(TakeNotes(), "");  // not before it is past
  Frames(1, 0.25);
  // The real clock's heap is run first. Among equal times the order is the heap's and not that of
  // posting: taking out A moves the last item, D, to the top, then C, then B.
  EXPECT_EQ(TakeNotes(), "real A D C B");

  // With the scale at zero the scaled clock stands still, so even a delay of 0 does not become
  // past, while the real clock moves on.
  Time::SetScale(0);
  Lua("timer:Post2Scale(Saying('scaled'), 0); timer:Post2Really(Saying('real'), 0)");
  Frames(2);
  EXPECT_EQ(TakeNotes(), "real");
}

TEST_F(MiniEventsTest, RepeatsEndByTheirCountOrWhenCancelled) {
  // A count of 0 runs once, a count of 3 three times, and -1 goes on until it is cancelled. Its
  // delay of -1 would be due again at once, so this also shows that a repeat waits for the next
  // update.
  Lua(R"(timer:Post2Scale(Saying("zero"), 0, 0)
         timer:Post2Scale(Saying("three"), 0.001, 3)
         timer:Post2Scale(Saying("never"), 0):Cancel()
         endless = timer:Post2Really(function()
           Note(endless.Ticks); if endless.Ticks == 2 then endless:Cancel() end
         end, -1, -1))");
  Frames(5);
  // The first frame gives "1 zero three", the second "2 three" and the third "three". The endless
  // item reads Ticks as 1 in its first call because the number is raised before the callback.
  EXPECT_EQ(TakeNotes(), "1 zero three 2 three three");
  // A cancelled item is recycled by the update that meets it, whereas ResetMgr just drops its
  // items, which leaves IsRecycled false.
  Lua(R"(assert(endless.IsRecycled)
         local dropped = timer:Post2Scale(Saying("dropped"), 0)
         timer:ResetMgr()
         assert(not dropped.IsRecycled))");
  Frames(2);
  EXPECT_EQ(TakeNotes(), "");
}

TEST_F(MiniEventsTest, ATimeOfDayCountsInWholeSeconds) {
  Lua(R"(for _, seconds in ipairs{2.7, -0.5, -1} do
           Note(timer:Post2Really(print, Base.LocalTime.Now:AddSeconds(seconds)):DelayTime())
         end)");
  // 2.7 is cut to 2 and -0.5 to 0, neither with a warning. Only -1 is a whole second in the past,
  // so it gives the single warning and is raised to 0.
  EXPECT_EQ(TakeNotes(), "2 0 0");
  EXPECT_THAT(TakeProblems(), ElementsAre("Warning: Timer Set Pass Time..."));
}

TEST_F(MiniEventsTest, ATimeBeyondTheCalendarIsAnErrorOrLongPast) {
  // 0 / 0 is NaN, which has to be refused as well. The final tick lies so far below zero that
  // subtracting the present from it would overflow, so the timer must raise it to 0 first.
  Lua(R"(local time = Base.LocalTime.Now
         for _, seconds in ipairs{1e300, -1e300, 3e11, -7e10, 0 / 0} do
           Fails(function() time:AddSeconds(seconds) end, "there is no date")
         end
         time.Ticks = -9223372036854775807LL
         Fails(function() time:AddSeconds(-1) end, "there is no date")
         Same(timer:Post2Really(print, time):DelayTime(), 0))");
}

TEST_F(MiniEventsTest, ListenersMayChangeTheirListDuringASend) {
  // Each round starts with key 5 empty and with new functions, sends twice and puts a bar between
  // the sends, so the right half shows what the change made by g left behind.
  const auto sendTwice = [&](const std::string& whatGDoes) {
    Lua("events:UnRegister(5); f, h, k, new = Saying('f'), Saying('h'), Saying('k'), Saying('new')"
        "function g() Note('g'); " +
        whatGDoes +
        " end "
        "for _, listener in ipairs{f, g, h, k} do events:Register(5, listener) end "
        "events:Send(5); Note('|'); events:Send(5)");
    return TakeNotes();
  };
  EXPECT_EQ(sendTwice("events:UnRegister(5, g)"), "f g h k | f h k");
  EXPECT_EQ(sendTwice("events:UnRegister(5, h)"), "f g k | f g k");
  // h still runs, as the walk had it in hand before g cleared the list, but k does not. The second
  // send finds no listeners at all.
  EXPECT_EQ(sendTwice("events:UnRegister(5); events:Register(6, new)"), "f g h |");
  // The first send reaches the newcomer at the end of the list. In the second, g tries to add it
  // again and is refused, which accounts for the one warning below.
  EXPECT_EQ(sendTwice("events:Register(5, new)"), "f g h k new | f g h k new");
  EXPECT_THAT(TakeProblems(), ElementsAre("Warning: Already Register Same Event:5"));
  Lua("assert(events:Send(6)); events:UnRegister(6); assert(not events:Send(6))");
}

TEST_F(MiniEventsTest, SinksGetMessagesOutOfTheirOwnPools) {
  struct Hit : MsgBody {};
  struct Sink : IEventSink {
    void OnExcute(int32_t, const Value& context) override {
      FromValue<SharedRef<MsgBody>>(context)->Processed = true;
    }
  };
  const auto sink = std::make_shared<Sink>();
  EXPECT_TRUE(EventMessager::RegisterEvent(7, sink));
  // The second delegate is built anew but equals the first, so it is refused.
  EXPECT_FALSE(EventMessager::RegisterEvent(7, sink));
  const SharedRef<MsgBody> hit = MsgBody::Allocate<Hit>(7);
  EventMessager::SendEvent(hit->EventID, ToValue(hit));
  EXPECT_TRUE(hit->Processed && hit->ReuseAble);
  // Called through the base type, yet the message returns to the pool of Hit, which the next
  // Allocate<Hit> shows by handing out the same object.
  hit->Recycle();
  EXPECT_FALSE(hit->Processed);
  EXPECT_EQ(MsgBody::Allocate<Hit>(8), hit);
  EventMessager::UnRegisterEvent(7, sink);
  EXPECT_FALSE(EventMessager::SendEvent(7, {}));
}

TEST_F(MiniEventsTest, EachListenerHearsItsOwnKindOfContact) {
  Place(R"({"name": "Ball", "position": [0, 2.2, 0], "components": [{"class": "SphereCollider"},
             {"class": "Body", "fields": {"velocity": [0, -20, 0]}}]},
           {"name": "Net", "position": [0, 0.8, 0], "components": [{"class": "BoxCollider", "fields": {"isTrigger": true}}]},
           {"name": "Floor", "position": [0, -1.5, 0], "components": [{"class": "BoxCollider"}]})");
  // Handlers that must stay silent are set beside those that must speak: one unregistered under
  // the other method name, one for the 2D kind and one replaced before the fall. The ray ignores
  // triggers, so it passes the Net and reports the Floor.
  Lua(R"(local ball = Find("Ball")
         Same(Base.TriggerEnterListener.Get(ball), Base.TriggerEnterListener.Get(ball))
         local gone = Saying("gone")
         Base.TriggerExitListener.Get(ball):s_Register(gone)
         Base.TriggerExitListener.Get(ball):UnRegister(gone)
         Base.TriggerEnter2DListener.Get(ball):Register(Saying("flat"))
         Base.TriggerEnterListener.Get(ball):Register(function(other) Note(other.name) end)
         Base.CollisionEnterListener.Get(ball):Register(function(collision)
           Note(collision.sceneObject.name, collision.contacts[1].normal.y) end)
         local guarded = Base.CollisionTriggerListener.Get(ball)
         guarded:RegisterTriggerEnter(Saying("replaced"))
         guarded:RegisterTriggerEnter(function() error("torn") end)
         local isHit, hit = ball:AddComponent(Base.PhysicsRaycast):Raycast(
           {0, 2.2, 0}, {0, -1, 0}, 10, -1, CS.scenix.Triggers.Ignore)
         Same(hit.collider.name, "Floor"))");
  Frames(10);
  EXPECT_EQ(TakeNotes(), "Net Floor:1");
  // The error thrown by the script's callback is logged once and does not keep the other listeners
  // from being told.
  EXPECT_THAT(TakeProblems(),
              ElementsAre(AllOf(
                  StartsWith("Error: CollisionTriggerListener OnTriggerEnter Lua callback error: "),
                  HasSubstr("torn\nStackTrace: "))));
}

TEST_F(MiniEventsTest, ATapOnAColliderIsToldByName) {
  Place(R"({"name": "Eye", "tag": "MainCamera", "components": [{"class": "Camera"}]},
           {"name": "Wall", "position": [0, 0, 5], "scale": [99, 99, 1],
            "components": [{"class": "BoxCollider"}, {"class": "MouseEventBehavior"}]})");
  Lua("Find('Wall', 'MouseEventBehavior').onMouseEvent:AddListener(Note)");
  // Press and release both come before the next frame, so this checks that a tap that short still
  // yields its four events.
  Input::PressTouch(0, {100, 100});
  Input::ReleaseTouch(0);
  Frames(3);
  EXPECT_EQ(TakeNotes(), "OnMouseDown OnMouseEnter OnMouseUp OnMouseExit");
}

}  // namespace
}  // namespace zerk::MiniGameBase
