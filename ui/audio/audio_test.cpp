/*
 * Runs the sound engine and the music controller in a small game with bundles of its own, and
 * checks levels, which music follows which, and that bundles are let go. Open builds the sound
 * object and DestroyImmediate ends it, so a test can restart the engine while static state lives
 * on. Sounds take a while to load, so tests wait with RunUntil.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "assets/bundles/asset_bundle_manager.h"
#include "assets/bundles/test_game.h"
#include "core/config/game_config.h"
#include "engine/frame/frame_loop.h"
#include "engine/frame/time.h"
#include "engine/scene/scene_object.h"
#include "engine/ui/widgets/button.h"
#include "ui/audio/music_controller.h"
#include "ui/audio/sound_engine.h"
#include "ui/audio/ui_sound.h"

namespace Druv::Script {
namespace {

using namespace scenix;
using Base::TestGame;
using Music = MusicController;

std::vector<TestGame::File> Sounds() {
  std::vector<TestGame::File> files = {
      {"resources/game_config.json", R"({"ENABLE_IN_BLUETOOTHPERMISSION": true})"}};
  // Each sound is a bundle of its own, so that its references can be counted singly.
  for (const std::string name :
       {"bgm/1.mp3", "bgm/2.mp3", "bgm/3.mp3", "bgm/4.ogg", "ui/300001.mp3"}) {
    files.push_back({"bundles/art/sound/" + name + "/bundle.json", "{}"});
    files.push_back({"bundles/art/sound/" + name + "/sound.data.json",
                     R"({"class": "scenix.AudioClip", "fields": {"length": 600}})"});
  }
  return files;
}

class SoundTest : public testing::Test {
 protected:
  void SetUp() override {
    ASSERT_TRUE(game_.Start());
    mixer_ = Create<AudioMixer>();
    mixer_->groups = {"Master/SFX/CV", "Master/SFX/BGS", "Master/SFX", "Master/UI", "Master/BGM"};
    mixer_->levels = {{"VolumeMaster", 0}, {"VolumeUI", 0}, {"VolumeSFX", 0}, {"VolumeBGM", 0}};
    Open();
  }
  void TearDown() override {
    // Volumes and mutes are static and would carry over into the next test.
    for (const auto group : {ChannelGroup::SFX, ChannelGroup::BGM}) {
      SoundEngine::SetVolume(group, 0);
      SoundEngine::SetMute(group, false);
    }
  }
  void Open() {
    object_ = SceneObject::Create("Sound");
    // Kept inactive until the engine has its mixer and the controller is there too.
    object_->SetActive(false);
    object_->AddComponent<SoundEngine>()->mixer = mixer_;
    object_->AddComponent<Music>();
    object_->SetActive(true);
    FrameLoop::Step(0);
  }
  static int References(const std::string& name) {
    std::string error;
    const auto bundle =
        Base::AssetBundleManager::GetLoadedAssetBundle("art/sound/" + name, error, false);
    return bundle ? bundle->m_ReferencedCount : 0;
  }
  static bool Reaches(int32_t id, eMusicState state) {
    return TestGame::RunUntil([&] { return Music::PlayingID == id && Music::musicState == state; });
  }

  TestGame game_{Sounds()};
  Ref<AudioMixer> mixer_;
  Ref<SceneObject> object_;
};

TEST_F(SoundTest, LevelsStayWithinTheirLimitsAndOutlastTheEngine) {
  SoundEngine::SetVolume(ChannelGroup::SFX, 30);
  // There is no such group, and the values of SFX must stay as they are.
  SoundEngine::SetVolume(static_cast<ChannelGroup>(-1), 30);
  // The 30 is remembered as asked, but the level stops at 20.
  EXPECT_EQ(SoundEngine::volumeSFXDB, 20);
  EXPECT_EQ(SoundEngine::GetVolume(ChannelGroup::SFX), 30);
  SoundEngine::SetMute(ChannelGroup::SFX, true);
  EXPECT_EQ(mixer_->GetLevel("VolumeSFX"), -80);
  SoundEngine::SetMute(ChannelGroup::SFX, false);
  EXPECT_EQ(mixer_->GetLevel("VolumeSFX"), 20);

  DestroyImmediate(object_);
  // Set while no engine exists; the next one has to pick it up.
  SoundEngine::SetMute(ChannelGroup::BGM, true);
  Open();
  EXPECT_EQ(mixer_->GetLevel("VolumeBGM"), -80);
  mixer_->SetLevel("VolumeBGM", 0);  // as new earphones do
  AudioMixer::OutputChanged()(true);
  EXPECT_EQ(mixer_->GetLevel("VolumeBGM"), -80);
}

TEST_F(SoundTest, OnlyTheLastMusicAskedForFollowsTheFadeOut) {
  int started = 0;
  // Counts only calls that bring 600, the length given to the clips in Sounds.
  const Music::MusicCallback count = [&](float length) { started += length == 600; };
  Music::SetBackgroundMusic(1, true, true, count);
  ASSERT_TRUE(Reaches(1, eMusicState::isPlaying));
  EXPECT_EQ(Music::AS->volume, 1);

  // With time stopped the fade of 1 can't end, so 2 is still waiting when 3 takes its place.
  Time::SetScale(0);  // the fade stands still
  for (const int32_t id : {2, 3}) {
    Music::SetBackgroundMusic(id, true, true, count);
    ASSERT_TRUE(TestGame::RunUntil([&] { return Music::nextMusicID == id; }));
  }
  Time::SetScale(1);
  ASSERT_TRUE(Reaches(3, eMusicState::isPlaying));
  Music::SetBackgroundMusic(3, true, true, count);
  // One call each for 1 and 3, and one for asking for 3 again while it plays; 2 was replaced
  // before it could start.
  ASSERT_TRUE(TestGame::RunUntil([&] { return started == 3; }));
  EXPECT_EQ(References("bgm/1.mp3"), 0);
  EXPECT_EQ(References("bgm/2.mp3"), 0);
  // Asked for twice, but held by a single reference.
  EXPECT_EQ(References("bgm/3.mp3"), 1);
}

TEST_F(SoundTest, TheAmbientSoundPlaysAgainAfterARestart) {
  // The second pass meets the static state of the first, whose object is gone.
  for (int start = 0; start < 2; ++start) {
    Music::PlayBGSAudio(4);
    ASSERT_TRUE(TestGame::RunUntil([] { return Music::BGS->IsPlaying(); }));
    EXPECT_EQ(References("bgm/4.ogg"), 1);
    DestroyImmediate(object_);
    EXPECT_EQ(References("bgm/4.ogg"), 0);
    Open();
  }
}

TEST_F(SoundTest, AToggleThatIsOnStaysSilent) {
  const Ref<SceneObject> tab = SceneObject::Create("Tab");
  const Ref<UIToggle> toggle = tab->AddComponent<UIToggle>();
  const Ref<UISound> sound = tab->AddComponent<UISound>();
  toggle->SetOn(false);
  sound->OnPointerUp({});
  // The first sound has to load; afterwards it is at hand, so the loop below checks without
  // waiting.
  ASSERT_TRUE(TestGame::RunUntil([] { return Music::uiAudio->IsPlaying(); }));
  for (const bool isOn : {true, false}) {
    Music::uiAudio->Stop();
    toggle->SetOn(isOn);
    sound->OnPointerUp({});
    EXPECT_EQ(Music::uiAudio->IsPlaying(), !isOn);
  }
  EXPECT_EQ(References("ui/300001.mp3"), 1);
}

}  // namespace
}  // namespace Druv::Script
