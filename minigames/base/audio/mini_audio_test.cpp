/*
 * Drives the mini-games' sound components from Lua in a small scene and compares notes, clips and
 * logged problems with what is expected. Two tests place music controllers, with and without the
 * main game's mixer and music; the last one uses an AudioPlayer.
 */
#include <gmock/gmock.h>

#include "engine/audio/audio_source.h"
#include "minigames/test_mini_scene.h"
#include "ui/audio/music_controller.h"

namespace zerk::MiniGameBase {
namespace {

using namespace scenix;
using testing::ElementsAre;

class MiniAudioTest : public MiniScene {
 protected:
  // The length of 2 is what the PlayFX callback reports further down.
  MiniAudioTest() {
    for (const char* name : {"tune", "ding"}) {
      AddAsset(name, R"({"class": "AudioClip", "fields": {"length": 2}})");
    }
  }
  // The first "a" has no clip, so a look-up has to go on to the second. "x" and "y" share a clip,
  // which shows that sources are found by clip.
  void PlaceController(const std::string& name) {
    Place(R"({"name": ")" + name +
          R"(", "components": [{"class": "zerk.MiniGameBase.MusicController", "fields": {
      "BGM": [{"Name": "a"}, {"Name": "a", "audioClip": "tune"}], "UI": [{"Name": "tap", "audioClip": "ding"}],
      "FX": [{"Name": "x", "audioClip": "ding"}, {"Name": "y", "audioClip": "ding"}]}}]})");
    // Lets the controller's Start run, which makes the sources that the scripts use.
    Frames();
    Lua("music = Base.MusicController.Instance");
  }
};

TEST_F(MiniAudioTest, TheMainMusicIsUnheardUntilTheLastControllerHasGone) {
  AddAsset(
      "mixer",
      R"({"class": "AudioMixer", "fields": {"groups": ["Master", "Master/BGM", "Master/UI", "Master/SFX"]}})");
  Place(R"({"name": "Main", "components": [{"class": "SoundEngine", "fields": {"mixer": "mixer"}},
                                           {"class": "AudioSource"}, {"class": "AudioListener"}]})");
  // The static that the controllers silence is set before the first of them starts.
  const auto main = Druv::Script::MusicController::AS = Find<AudioSource>("Main");
  const auto isHeard = [&] { return !main->mute && Find<AudioListener>("Main")->IsEnabled(); };
  PlaceController("Old");
  PlaceController("New");
  // Lua counts from 1, so this is the source of the second effect, "y".
  Lua("Same(music.FX_AS[2].group.name, 'Master/SFX'); Same(music.BGM_AS.group, "
      "music:GetBGMAudioMixer())");
  // Two controllers hold the music silent. The first to go leaves one, the second leaves none, and
  // only then is it heard.
  DestroyImmediate(SceneObject::Find("Old"));
  EXPECT_FALSE(isHeard());
  DestroyImmediate(SceneObject::Find("New"));
  EXPECT_TRUE(isHeard());
}

TEST_F(MiniAudioTest, SoundsAreFoundByKeyAlsoWithoutTheMainGames) {
  PlaceController("Music");
  // "a" is set without playing, hence `tune:false`. "y" has the clip of "x" and so plays through
  // the first source, hence `true:false`. "tap" is listed under UI, but PlayUI searches FX, so it
  // is logged as absent.
  Lua(R"(music:SetBackgroundMusic("a", false, true); Note(music.BGM_AS.clip.name, music.BGM_AS.isPlaying)
         music:PlayFX("y"); Note(music.FX_AS[1].isPlaying, music.FX_AS[2].isPlaying)
         music:PlayFX("x", {0, 0, 0}, Note)
         Fails(function() music:PlayFX("none") end, "none")
         music:PlayUI("tap"); music:SetBackgroundMusic("b", true, true))");
  EXPECT_EQ(TakeNotes(), "tune:false true:false 2");
  EXPECT_THAT(TakeProblems(), ElementsAre("Error: FX -- tap == null", "Error: bgm -- b == null"));
}

TEST_F(MiniAudioTest, APlayerTakesTheNamesOfItsClipsOnce) {
  Place(
      R"({"name": "Player", "components": [{"class": "AudioPlayer", "fields": {"clipList": ["ding", "ding"]}}]})");
  // Stop fails on the doubled name and takes no names, so the list can still be replaced. After
  // {ding} was taken, "tune" stays unknown by name and `ding` remains set, yet index 1 finds it.
  // Index 2 is past the end and clears the clip.
  Lua(R"(local player = Find("Player", "AudioPlayer")
         Fails(function() player:Stop() end, "ding")
         player.clipList = {ding}
         player:PlayByName("ding"); assert(player.audoiSource.isPlaying)
         player.clipList = {ding, tune}
         player:PlayByName("tune"); Same(player.audoiSource.clip, ding)
         player:SwitchByIndex(1); Same(player.audoiSource.clip, tune)
         player:SwitchByIndex(2); Same(player.audoiSource.clip, nil))");
  EXPECT_THAT(TakeProblems(),
              ElementsAre("Error: 找不到对应名字的Audio: tune", "Error: 索引值不正确: 2"));
}

}  // namespace
}  // namespace zerk::MiniGameBase
