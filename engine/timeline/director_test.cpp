/*
 * Plays timelines in frames of 0.25 s and compares what the behaviours heard, in order. A Witness
 * writes a line to `heard` for each call that it gets, and Step hands over the lines gathered so
 * far and empties the list. Through `onHeard` a test acts on the director from inside such a call,
 * which is how stopping, pausing and seeking in the middle of a frame are tried. The last tests
 * use real audio, animation, particle and marker tracks.
 */
#include "engine/timeline/director.h"

#include <functional>

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "engine/animation/animation_clip.h"
#include "engine/audio/audio_source.h"
#include "engine/base/log_recorder.h"
#include "engine/effects/particle_system.h"
#include "engine/frame/frame_loop.h"
#include "engine/object/register.h"
#include "engine/timeline/tracks.h"

namespace TimelineSample {

using namespace scenix;

std::vector<std::string> heard;
std::function<void(const std::string&)> onHeard;

// The line is stored before the hook runs, so whatever the hook sets off is listed after its
// cause, and a hook that throws doesn't lose the line.
void Hear(const std::string& line) {
  heard.push_back(line);
  if (onHeard) onHeard(line);
}

struct Witness : PlayableBehaviour {
  explicit Witness(std::string name) : name(std::move(name)) {}
  void OnClipStart(const Playable&, const FrameData&) override { Hear("start " + name); }
  void ProcessFrame(const Playable& playable, const FrameData&, Ref<Object>) override {
    Hear(fmt::format("{} {}", name, playable.GetProgress()));
  }
  void OnClipPause(const Playable&, const FrameData& frame) override {
    // A frame length of 0 tells a clip cut off by Stop or Pause ("halt") from one that playback
    // has carried past its end ("end").
    Hear((frame.deltaTime == 0 ? "halt " : "end ") + name);
  }
  void OnGraphStop(const Playable&) override { Hear("stop " + name); }
  std::string name;
};

struct WitnessClip : ClipAsset {
  Playable CreatePlayable(Ref<Director>, double duration) override {
    return {std::make_shared<Witness>(GetName()), duration};
  }
};

struct Ear : Component {
  void Say(const std::string& text) { Hear(text); }
};

// The class names must be registered: the stored template below names TimelineSample.Ear, and its
// timeline calls Say by name.
const auto kClip = Register<WitnessClip, ClipAsset>();
const auto kEar = Register<Ear, Component>().Method<&Ear::Say>();

}  // namespace TimelineSample

namespace scenix {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using TimelineSample::heard;
using TimelineSample::onHeard;

class DirectorTest : public testing::Test {
 protected:
  void SetUp() override { director_->SetTimeline(timeline_); }
  void TearDown() override {
    // A hook may refer to local variables of a test body that has already returned, so it must go
    // before Reset can cause another line.
    onHeard = nullptr;
    FrameLoop::Reset();
    heard.clear();
  }
  Ref<Track> Add(const char* name, double start, double duration) {
    const auto track = timeline_->AddTrack<Track>();
    timeline_->AddClip<TimelineSample::WitnessClip>(track, start, duration)->SetName(name);
    return track;
  }
  static std::vector<std::string> Step(int frames = 1) {
    while (frames-- > 0) FrameLoop::Step(0.25);
    // Also returns lines written before these frames, such as those of a Stop just before the
    // call.
    return std::exchange(heard, {});
  }

  Ref<Timeline> timeline_ = Create<Timeline>();
  Ref<SceneObject> object_ = SceneObject::Create("stage");
  Ref<Director> director_ = object_->AddComponent<Director>();
};

// The clips are added latest first, yet heard by their start. The frames show 0, 0.25 and 0.5 s; b
// lies wholly between the first two and is still played, straight at progress 1. The muted clip of
// 9 s neither sounds nor lengthens the play, which ends at 0.5.
TEST_F(DirectorTest, AClipEndsBeforeTheNextBeginsAndNoneIsPassedOver) {
  Add("c", 0.25, 0.25);
  Add("b", 0.1, 0.05);
  Add("a", 0, 0.25);
  Add("muted", 0, 9)->muted = true;
  director_->Play();
  EXPECT_TRUE(director_->IsPlaying());
  EXPECT_THAT(Step(), ElementsAre("start a", "a 0"));
  EXPECT_THAT(Step(), ElementsAre("a 1", "end a", "start b", "b 1", "end b", "start c", "c 0"));
  EXPECT_THAT(Step(), ElementsAre("c 1", "end c", "stop a", "stop b", "stop c"));
  EXPECT_FALSE(director_->IsPlaying());
}

TEST_F(DirectorTest, EveryWayToEndAPlayReachesAllItsClipsOnce) {
  Add("a", 0, 1);
  Add("b", 0.5, 1);
  // The last of these destroys the director's object, so it has to stay last.
  const std::function<void()> endings[] = {[&] { director_->Stop(); },
                                           [&] { director_->SetTimeline(timeline_); },
                                           [&] { DestroyImmediate(object_); }};
  for (const auto& end : endings) {
    director_->Play();
    Step();
    end();
    // Only the frame at 0 was shown, so b never began: it hears of the graph's end but has no clip
    // to halt.
    EXPECT_THAT(Step(), ElementsAre("halt a", "stop a", "stop b"));
  }
}

// The hook stops the play while its first frame is being evaluated, and begins a new one while the
// old graph is still telling its behaviours. The old graph must finish with "stop b", and the new
// play must wait for the next frame.
TEST_F(DirectorTest, ABehaviourMayStopItsDirectorAndPlayItAgain) {
  Add("a", 0, 1);
  Add("b", 0, 1);
  int restarts = 1;
  onHeard = [&](const std::string& line) {
    if (line == "start a" && restarts > 0) director_->Stop();
    // The count drops to 0 with the first restart, so the second play runs undisturbed.
    if (line == "stop a" && restarts-- > 0) director_->Play();
  };
  director_->Play();
  EXPECT_THAT(Step(), ElementsAre("start a", "halt a", "stop a", "stop b"));
  EXPECT_THAT(Step(), ElementsAre("start a", "start b", "a 0", "b 0"));
  onHeard = nullptr;
}

// Both clips lie between the frames at 0 and 0.25, and 0.25 is also the timeline's end. The pause
// after a holds back b and the stop at the end alike; the two frames after it do nothing. Once
// resumed, the time is again cut to 0.25, and b is made up for.
TEST_F(DirectorTest, NoClipBeginsAfterABehaviourHasPausedThePlayNotEvenInItsLastFrame) {
  Add("a", 0.1, 0.05);
  Add("b", 0.2, 0.05);
  onHeard = [&](const std::string& line) {
    if (line == "end a") director_->Pause();
  };
  director_->Play();
  EXPECT_THAT(Step(4), ElementsAre("start a", "a 1", "end a"));
  EXPECT_EQ(director_->GetState(), Director::State::Paused);
  director_->Play();
  EXPECT_THAT(Step(), ElementsAre("start b", "b 1", "end b", "stop a", "stop b"));
}

// At 0.25 b would be due, but the hook has moved the time to 0. The third frame shows that 0
// instead of adding 0.25 to it, so the time is still 0 at the end.
TEST_F(DirectorTest, NoLaterClipBeginsAfterABehaviourHasSetTheTimeBack) {
  Add("a", 0.1, 0.05);
  Add("b", 0.2, 1);
  onHeard = [&](const std::string& line) {
    if (line == "end a") director_->SetTime(0);
  };
  director_->Play();
  EXPECT_THAT(Step(3), ElementsAre("start a", "a 1", "end a"));
  EXPECT_EQ(director_->GetTime(), 0);
}

TEST_F(DirectorTest, AFailingClipAndAnUnloadedTimelineDontEndThePlay) {
  Add("a", 0, 0.25);
  onHeard = [](const std::string& line) {
    if (line == "start a") throw Error("broken");
  };
  director_->Play();
  DestroyImmediate(timeline_);
  LogRecorder log;
  // The error at the start is logged, and the clip still gets its frames and its end. The graph
  // doesn't need the timeline any more once it has begun.
  EXPECT_THAT(Step(2), ElementsAre("start a", "a 0", "a 1", "end a", "stop a"));
  EXPECT_THAT(log.Take(), ElementsAre(HasSubstr("broken")));
}

TEST_F(DirectorTest, ItHoldsLoopsPausesAndSeeks) {
  Add("a", 0, 0.5);
  director_->wrapMode = Director::WrapMode::Hold;
  director_->Play();
  // Shows 0, 0.25 and 0.5, then 0.5 again: under Hold the clip stays at its end and hears no "end
  // a".
  EXPECT_THAT(Step(4), ElementsAre("start a", "a 0", "a 0.5", "a 1", "a 1"));
  director_->wrapMode = Director::WrapMode::Loop;
  director_->SetTime(0.25);
  // The seek shows 0.25 in the clip that is still running, so there is no new start. The next
  // frame reaches 0.5, ends the clip and, with nothing left over, begins again at 0 within the
  // same frame.
  EXPECT_THAT(Step(2), ElementsAre("a 0.5", "a 1", "end a", "start a", "a 0"));
  director_->Pause();
  EXPECT_THAT(Step(2), ElementsAre("halt a"));
  director_->Play();
  // The pause had halted the clip, so going on starts it again, at the next time and not at its
  // beginning.
  EXPECT_THAT(Step(), ElementsAre("start a", "a 0.5"));
}

TEST_F(DirectorTest, ATimelineWithoutLengthIsOverAtOnce) {
  Add("a", 0, 0);
  director_->Play();
  EXPECT_FALSE(director_->IsPlaying());
  // The play ends inside Play itself, without a frame, so `heard` is read directly. The graph has
  // started and stops, but no clip began.
  EXPECT_THAT(heard, ElementsAre("stop a"));
}

TEST_F(DirectorTest, ASoundPlaysAtTheSpeedOfItsClipAndEndsWithIt) {
  const auto track = timeline_->AddTrack<AudioTrack>();
  auto* sound = Create<AudioClip>();
  // Much longer than the clip, so that the sound can't end by itself in this test.
  sound->length = 10;
  timeline_->AddClip<AudioClipAsset>(track, 0, 0.5)->clip = sound;
  track->clips[0].timeScale = 2;
  const auto source = object_->AddComponent<AudioSource>();
  director_->SetBinding(track, source);
  director_->Play();
  Step(2);
  EXPECT_TRUE(source->IsPlaying());
  // Two frames bring the timeline to 0.25 s, which at double speed is 0.5 s into the sound.
  EXPECT_EQ(source->time, 0.5f);
  Step();
  EXPECT_FALSE(source->IsPlaying());
}

TEST_F(DirectorTest, AStoredTimelinePosesRunsAndSignalsWhatItsTemplateBinds) {
  const auto timeline = ReadDataAsset(R"({"class": "scenix.Timeline", "fields": {"tracks": [
    {"class": "scenix.MarkerTrack", "fields": {"signals": [
      {"time": 0.3, "functionName": "Say", "stringParameter": "now"}]}},
    {"class": "scenix.GroupTrack", "fields": {"children": [
      {"class": "scenix.AnimationTrack", "name": "Hero", "fields": {"clips": [
        {"duration": 1, "timeScale": 2, "asset": {"class": "scenix.AnimationClipAsset", "fields": {
          "clip": {"class": "scenix.AnimationClip", "fields": {"channels": [
            {"property": "localPosition",
             "curves": [{"keys": [{"time": 0}, {"time": 1, "value": 4}]}]}]}}}}}]}}]}},
    {"class": "scenix.ControlTrack", "name": "Fx", "fields": {"clips": [
      {"start": 0.5, "duration": 0.25,
       "asset": {"class": "scenix.ControlClipAsset", "fields": {"source": "sparks"}}}]}}]}})",
                                      "show", {});
  const auto stage = SceneObject::Instantiate(ReadTemplate(
      R"({"name": "Stage", "components": [{"class": "TimelineSample.Ear"},
        {"class": "scenix.Director", "fields": {"timeline": "show", "playOnAwake": true,
          "bindings": {"Hero": "#hero"}, "references": {"sparks": "#sparks"}}}],
      "children": [{"name": "Hero", "id": "hero"},
        {"name": "Sparks", "id": "sparks", "components": [{"class": "scenix.ParticleSystem"}]}]})",
      "stage", [&](std::string_view) { return timeline; }));
  const auto outputs = stage->GetComponent<Director>()->GetTimeline()->GetOutputs();
  // The group itself is no output; the animation track inside it is.
  ASSERT_EQ(outputs.size(), 3u);
  EXPECT_EQ(outputs[0].streamName, "Markers");
  EXPECT_EQ(outputs[1].drives, Track::Drives::Animator);

  const auto sparks = stage->GetComponentInChildren<ParticleSystem>(Include::Inactive);
  EXPECT_TRUE(Step(2).empty());
  // At 0.25 s and double speed the animation stands at 0.5 s, halfway from 0 to 4.
  EXPECT_EQ(stage->GetTransform()->Find("Hero")->GetLocalPosition().x, 2);
  EXPECT_FALSE(sparks->IsActiveAndEnabled());
  // The frame at 0.5 s passes the signal at 0.3 and begins the clip that switches the sparks on.
  // That clip ends at 0.75, within the next three frames.
  EXPECT_THAT(Step(), ElementsAre("now"));
  EXPECT_TRUE(sparks->IsPlaying());
  EXPECT_TRUE(Step(3).empty());
  EXPECT_FALSE(sparks->IsActiveAndEnabled());

  DestroyImmediate(timeline);
  // An output refers to its track without keeping it alive.
  EXPECT_FALSE(outputs[1].sourceObject);
}

}  // namespace
}  // namespace scenix
