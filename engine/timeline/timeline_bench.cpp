/*
 * Compares two engine paths with plain loops that do the same work: a frame of many directors on
 * one timeline, and a clip sampled onto an object. Each setup function resets the frame loop,
 * builds its objects and returns two closures, the engine's way first and the bare way second.
 * What the closures need is captured by value or shared, as they run after the setup has returned.
 */
#include <memory>
#include <vector>

#include "benchmark/compare.h"
#include "engine/animation/animation_clip.h"
#include "engine/frame/frame_loop.h"
#include "engine/object/register.h"
#include "engine/timeline/director.h"

namespace scenix {
namespace {

const Curve kCurve = Curve::EaseInOut(0, 0, 1, 1);

// One curve evaluation is all its work, the same on both sides, so the difference is what
// directors and graphs add.
struct Fader : PlayableBehaviour {
  void ProcessFrame(const Playable& playable, const FrameData&, Ref<Object>) override {
    bench::Use(kCurve.Evaluate(playable.GetProgress()));
  }
};

struct FaderClip : ClipAsset {
  Playable CreatePlayable(Ref<Director>, double duration) override {
    return {std::make_shared<Fader>(), duration};
  }
};
const auto kFaderClip = Register<FaderClip, ClipAsset>();

constexpr int kDirectors = 200;
constexpr int kClips = 10;
// Long enough that no clip ends while it is measured: at 0.01 a step it takes 1e11 steps.
constexpr double kEndless = 1e9;

bench::Pair PlayTimelines() {
  FrameLoop::Reset();
  auto* timeline = Create<Timeline>();
  // Each clip gets a track of its own, so a director walks 10 tracks, and all of them together
  // play 2000 clips.
  for (int i = 0; i < kClips; ++i)
    timeline->AddClip<FaderClip>(timeline->AddTrack<Track>(), 0, kEndless);
  auto playables = std::make_shared<std::vector<Playable>>();
  for (int i = 0; i < kDirectors; ++i) {
    const auto director = SceneObject::Create("actor")->AddComponent<Director>();
    director->SetTimeline(timeline);
    director->Play();
    for (int clip = 0; clip < kClips; ++clip)
      playables->emplace_back(std::make_shared<Fader>(), kEndless);
  }
  auto behaviours = std::make_shared<std::vector<PlayableBehaviour*>>();
  // These pointers own nothing. The second closure holds the playables too, and they keep the
  // behaviours alive.
  for (const Playable& playable : *playables) behaviours->push_back(playable.GetBehaviour().get());
  return {[] { FrameLoop::Step(0.01); },
          [=, time = 0.0]() mutable {
            // The same step as the frame's. As the clips start at 0 and run at speed 1, this is
            // also their own time.
            time += 0.01;
            for (size_t i = 0; i < playables->size(); ++i) {
              (*playables)[i].SetTime(time);
              (*behaviours)[i]->ProcessFrame((*playables)[i], {}, nullptr);
            }
          }};
}

constexpr int kSamples = 1000;

bench::Pair SampleClip() {
  FrameLoop::Reset();
  auto* clip = Create<AnimationClip>();
  // The order counts: the loop by hand below takes channel 0 for the position and channel 1 for
  // the scale.
  clip->channels = {{"", "", "localPosition", {kCurve, kCurve, kCurve}},
                    {"", "", "localScale", {kCurve, kCurve, kCurve}}};
  const auto object = SceneObject::Create("text");
  return {[=] {
            // From 0 to 0.999, the same times as in the loop by hand.
            for (int i = 0; i < kSamples; ++i)
              clip->Sample(object, static_cast<float>(i) / kSamples);
          },
          [=] {
            for (int i = 0; i < kSamples; ++i) {
              const auto at = [&](size_t channel) {
                const std::vector<Curve>& curves = clip->channels[channel].curves;
                const float time = static_cast<float>(i) / kSamples;
                return Vector3(curves[0].Evaluate(time), curves[1].Evaluate(time),
                               curves[2].Evaluate(time));
              };
              object->GetTransform()->SetLocalPosition(at(0));
              object->GetTransform()->SetLocalScale(at(1));
            }
          }};
}

// The text repeats kDirectors and kClips, so it has to change with them.
const bench::Row kPlay{"a frame of 200 directors with 10 clips each",
                       "their bare behaviours in a loop", 2, PlayTimelines};
const bench::Row kSample{"a clip sampled onto an object", "the same curves and setters by hand", 2,
                         SampleClip};

}  // namespace
}  // namespace scenix
