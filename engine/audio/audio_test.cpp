/*
 * Steps the frame loop by hand and checks the clocks of sounds and videos, and the order in which
 * a mixer finds its groups. The clip lasts 0.25 s and the steps are 0.2 s, so a sound outlasts the
 * first step and ends in the second.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "engine/audio/audio_source.h"
#include "engine/audio/video_player.h"
#include "engine/frame/frame_loop.h"
#include "engine/frame/time.h"
#include "engine/scene/scene_object.h"

namespace scenix {
namespace {

class AudioTest : public testing::Test {
 protected:
  AudioTest() { clip_->length = 0.25f; }
  ~AudioTest() override { FrameLoop::Reset(); }

  const Ref<AudioClip> clip_ = Create<AudioClip>();
  const Ref<SceneObject> object_ = SceneObject::Create("speaker");
};

TEST_F(AudioTest, ASoundEndsInRealTimeUnlessItLoops) {
  // A scale of 0 stops scaled time, so the sound can only move by real time.
  Time::SetScale(0);
  const Ref<AudioSource> source = object_->AddComponent<AudioSource>();
  source->SetClip(clip_);
  for (const bool loop : {false, true}) {
    source->loop = loop;
    source->Play();
    FrameLoop::Step(0.2);
    EXPECT_TRUE(source->IsPlaying());
    FrameLoop::Step(0.2);
    EXPECT_EQ(source->IsPlaying(), loop);
  }
  // The source still loops after the last round, yet must stop without its clip.
  DestroyImmediate(clip_);  // as when its bundle is unloaded
  FrameLoop::Step(0.2);
  EXPECT_FALSE(source->IsPlaying());
}

TEST_F(AudioTest, ASoundAtAPointTakesItsObjectAway) {
  AudioSource::PlayAt(clip_, Vector3(1));
  FrameLoop::Step(0.2);
  EXPECT_TRUE(SceneObject::FindComponent<AudioSource>());
  FrameLoop::Step(0.2);
  EXPECT_FALSE(SceneObject::Find("Sound"));
}

TEST_F(AudioTest, TheGroupOfExactlyAPathIsFoundFirst) {
  const Ref<AudioMixer> mixer = Create<AudioMixer>();
  // The exact path stands second here, so finding it first isn't owed to the list's order.
  mixer->groups = {"Master/SFX/CV", "Master/SFX", "Master/UI"};
  EXPECT_THAT(mixer->FindGroups("Master/SFX"), testing::SizeIs(2));
  EXPECT_EQ(mixer->FindGroup("Master/SFX")->GetName(), "Master/SFX");
  EXPECT_FALSE(mixer->FindGroup("Master/BGM"));
}

TEST_F(AudioTest, AVideoTellsOfItsFailureStartAndEnd) {
  std::string told;
  const Ref<VideoPlayer> player = object_->AddComponent<VideoPlayer>();
  player->failed.Add([&](Ref<VideoPlayer>, std::string) { told += "failed "; });
  player->started.Add([&](Ref<VideoPlayer>) { told += "started "; });
  player->reachedEnd.Add([&](Ref<VideoPlayer>) { told += "ended"; });
  // The player wants to play as soon as it is enabled, but has no clip yet.
  FrameLoop::Step(0.2);
  player->clip = Create<VideoClip>();
  player->clip->length = 0.3;
  player->Play();
  // The first step only starts the film; the clock then reaches 0.2 and 0.4, which is held at 0.3.
  // The last two steps do nothing.
  for (int i = 0; i < 5; ++i) FrameLoop::Step(0.2);
  EXPECT_EQ(told, "failed started ended");
  EXPECT_EQ(player->time, 0.3);
}

}  // namespace
}  // namespace scenix
