/*
 * Tests the managers mostly as scripts use them: a small scene is built from JSON, Lua calls the
 * managers in it, and frames of chosen length let time pass. Lua checks much by itself with Same,
 * Fails and assert, while values passed to Note are compared here through TakeNotes. TakeProblems
 * gives the logged warnings and errors, so a test that expects an exact list also proves that
 * nothing else was logged.
 */
#include <gmock/gmock.h>

#include "engine/device/device.h"
#include "engine/device/haptics.h"
#include "engine/device/preferences.h"
#include "engine/frame/frame_loop.h"
#include "engine/ui/immediate.h"
#include "minigames/casualgame/managers/fps_mgr.h"
#include "minigames/casualgame/managers/mathf_helper.h"
#include "minigames/test_mini_scene.h"

namespace CasualGame::lib_Pelvar {
namespace {

using namespace scenix;
using testing::ElementsAre;
using testing::IsEmpty;

// The units begin above 1000 and 1'000'000, not at them, so 1'000'000 is still "1000K". Digits are
// cut and not rounded: 2590 gives 2,5 and not 2,6.
TEST(MathfHelperTest, ShortTextsAndRoundNumbers) {
  EXPECT_EQ(MathfHelper::KMFormart2(2'500'000), "2,5M");
  EXPECT_EQ(MathfHelper::KMFormart2(1'234'567), "1,23M");
  EXPECT_EQ(MathfHelper::KMFormart2(1000), "1000");
  EXPECT_EQ(MathfHelper::KMFormart1(2590), "2,5K");
  EXPECT_EQ(MathfHelper::KMFormart0(1'000'000), "1000K");
  EXPECT_EQ(MathfHelper::KMFormart0(1'000'001), "1M");
  EXPECT_EQ(MathfHelper::KMFormart2Vriant(12'345), "12,34 K");
  EXPECT_EQ(MathfHelper::NumFormat(1299, 1, 100), 1200);
  EXPECT_FLOAT_EQ(MathfHelper::Root(-8, 3), -2);
}

class CasualManagersTest : public zerk::MiniScene {
 protected:
  // Puts the default profile back, so that a language set by one test doesn't reach the next.
  ~CasualManagersTest() override { Device::SetProfile({}); }

  // The profile is set before the scene is placed, so that the manager finds the language when it
  // starts. In the texts, "^" stands where the shown text has a comma, and "short" lacks its
  // second language on purpose.
  void StartWithTexts(const std::string& deviceLanguage) {
    DeviceProfile profile;
    profile.language = deviceLanguage;
    Device::SetProfile(profile);
    AddText("texts",
            "title\r\nkey,en,zh\r\nhello,Hi^ there,你好\r\nshort,x\r\nscore,{0} of {1},{0}\r\n");
    // Begins with the quote that closes an object's name, so it completes both objects below.
    const std::string label = R"(", "components": [{"class": "UIText", "fields": {"text": "hello"}},
                                                   {"class": "TulmLocalizer", "fields": {"key": "hello"}}]})";
    PlaceGame(R"({"class": "TulmLocalizeMgr", "fields": {"LanguageCsv": "texts"}})",
              R"({"name": "Gone)" + label + R"(, {"name": "Label)" + label);
    Lua("mgr, label = Find('Game', 'TulmLocalizeMgr'), Find('Label', 'UIText')");
  }
  // With pools that take their copies out of the scene.
  void StartWithPools(const std::string& manager) {
    PlaceGame(R"({"class": "TulmPoolMgr", "fields": {"poolDefaultParent": "#back"}}, )" + manager,
              R"({"name": "Back", "id": "back", "active": false})");
    // Gives the managers time to start before a test uses their pools.
    Frames(2);
  }
};

// The device's language has no column here, and the label shows English. The unknown "fr" changes
// nothing. One of the two labels is destroyed before the language changes, and the list of
// problems shows that this passes without a message. "short" is asked for in Chinese, where it has
// no text, and gives "Error".
TEST_F(CasualManagersTest, LabelsFollowTheLanguage) {
  StartWithTexts("ChineseTraditional");
  Frames(2);
  Lua(R"(Same(label.text, "Hi, there")
         Same(mgr:GetTranslateFormat("score", 3, "five"), "3 of five")
         CS.scenix.Object.DestroyImmediate(Find("Gone"))
         mgr:ChangeLanguage("fr"); Same(TulmG.TulmGame.Instance.Language, "en")
         mgr:ChangeLanguage("zh"); Same(label.text, "你好")
         mgr:RewriteFromLua("hello", "嗨"); Same(mgr.languageDic.zh.hello, "嗨")
         Same(mgr:GetTranslate("short"), "Error")
         mgr:AddLanguage("en"); mgr:AddTextToDic("hello", {"x"}))");
  EXPECT_THAT(TakeProblems(),
              ElementsAre("Error: get not exist key :short", "Error: add exist language to dic：en",
                          "Warning: en language exist key :hello",
                          "Warning: csv数据与字典不匹配,语言数据数量大于字典数量"));
}

// The copy is made before any frame has run, so both labels start with no key. Neither may replace
// its "0" or log a missing key.
TEST_F(CasualManagersTest, ALabelWithoutAKeyKeepsItsTextAndSoDoesItsCopy) {
  StartWithTexts("English");
  Place(R"({"name": "Score", "components": [{"class": "UIText", "fields": {"text": "0"}},
                                            {"class": "TulmLocalizer"}]})");
  Lua("copy = CS.scenix.SceneObject.Instantiate(Find('Score'))");
  Frames(3);
  Lua("Same(Find('Score', 'UIText').text, '0'); Same(copy:GetComponent('UIText').text, '0')");
  EXPECT_THAT(TakeProblems(), IsEmpty());
}

// The rewritten text shows on the label while the English dictionary still holds the old one, so
// the rewrite went into a separate copy.
TEST_F(CasualManagersTest, ScriptsThatLoadTheTextsGetACopyOfTheFirstLanguage) {
  StartWithTexts("ChineseSimplified");
  Lua("mgr:InitFromLua(); mgr:RewriteFromLua('hello', 'Yo')");
  Frames(2);
  Lua("Same(label.text, 'Yo'); Same(mgr.languageDic.en.hello, 'Hi, there')");
}

// The line "skipped" has one cell instead of five and is left out, so "6,x,,," is row 2 and row 3
// doesn't exist. Row 2 fails at its second cell, when `a` is already 6. It never gets to the
// column of type "date", which is why that error is logged once, for row 1.
TEST_F(CasualManagersTest, ARowOfSettingsIsReadByItsTypes) {
  PlaceGame(R"({"class": "ConfigMgr"})");
  Lua(R"(local mgr, t = Pelvar.ConfigMgr._Instance, {}
         local data = mgr:ConvertCSVtoDataTable("\r\na,b,c,d,e\r\nint,float,bool,int[],date\r\n" ..
                                                "5,1.5,True,1;2;3,x\r\nskipped\r\n6,x,,,\r\n")
         mgr:SetLuaValue(data, 0, t); Same(next(t), nil)
         mgr:SetLuaValue(data, 1, t); Note(t.a, t.b, t.c, t.d, t.e)
         Fails(function() mgr:SetLuaValue(data, 2, t) end, "no float"); Same(t.a, 6)
         Fails(function() mgr:SetLuaValue(data, 3, t) end, "no row")
         Fails(function() mgr:ConvertCSVtoDataTable("\na,a") end, "two columns"))");
  EXPECT_EQ(TakeNotes(), "5:1.5:true:1;2;3:nil");
  EXPECT_THAT(TakeProblems(), ElementsAre("Error: not supported type : date"));
}

// The canvas is given no camera of its own, yet ends up with the one that CameraMgr names. initPos
// is that camera's starting position.
TEST_F(CasualManagersTest, CanvasesGetTheScenesCamera) {
  PlaceGame(
      R"({"class": "CameraMgr", "fields": {"mainCam": "#eye"}},
               {"class": "UIMgr", "fields": {"screenCanvas": "#canvas"}})",
      R"({"name": "Eye", "id": "eye", "position": [0, 3, 0], "components": [{"class": "Camera"}]},
               {"name": "Canvas", "id": "canvas", "components": [{"class": "UIRectangle"}, {"class": "UICanvas"}]})");
  Frames(2);
  Lua("Same(Find('Canvas', 'UICanvas').camera.name, 'Eye'); "
      "Same(Pelvar.CameraMgr._Instance.initPos.y, 3)");
}

// The first use would end after 1 second, but the effect is returned at once and lent again for 3.
// After 2 seconds the first timer has run out and must not have taken the effect away; after 4 the
// second has, and it lies under "Back".
TEST_F(CasualManagersTest, AnEffectThatCameBackEarlyIsNotTakenFromItsNextUser) {
  AddTemplate("spark", R"({"name": "Spark", "components": [{"class": "ParticleSystem"}]})");
  StartWithPools(R"({"class": "TulmVfxMgr"})");
  Lua(R"(local effects = Pelvar.TulmVfxMgr._Instance
         TulmG.TulmGame.AddNewObjectPool("spark", spark)
         local first = effects:PlayVfxForAWhile("spark", 1, {0, 0, 0})
         TulmG.TulmGame.ReturnObject(first)
         second = effects:PlayVfxForAWhile("spark", 3, {0, 4, 0}, nil, {2, 2, 2})
         Same(second, first); Same(second.transform.localScale.x, 2))");
  Frames(4, 0.5);
  Lua("assert(second.sceneObject.activeInHierarchy)");
  Frames(4, 0.5);
  Lua("Same(second.sceneObject.parent.name, 'Back')");
}

// The dictionary's lists are uneven on purpose. Of the two "pop" keys the later one counts, which
// has the clip, and "surplus" has no value and so isn't found.
TEST_F(CasualManagersTest, SoundsComeOutOfAPool) {
  AddTemplate("voice", R"({"name": "Voice", "components": [{"class": "AudioSource"}]})");
  AddAsset("pop", R"({"class": "AudioClip", "fields": {"length": 9}})");
  StartWithPools(R"({"class": "TulmSfxMgr", "fields": {"prefab": "voice",
    "dict": {"keyData": ["pop", "pop", "surplus"], "valueData": [null, "pop"]}}})");
  Lua(R"(sounds = Pelvar.UI.TulmSfxMgr._Instance
         timed = sounds:PlaySfxForAWhile("pop", 2, 1.5)
         Note(timed.name, timed.loop, timed.pitch, timed.isPlaying, sounds:PlaySfx("surplus")))");
  EXPECT_EQ(TakeNotes(), "as:pop:false:1.5:true:nil");
  EXPECT_THAT(TakeProblems(), ElementsAre("Error: Sound not found: surplus"));
  // These 2.5 seconds outlast the 2 that were asked for, though not the clip's 9, so it is the
  // timer that stops the sound. Sources played afterwards must have pitch 1 again, not the 1.5 set
  // before.
  Frames(5, 0.5);
  Lua(R"(assert(not timed.isPlaying)
         for _ = 1, 6 do local source = sounds:PlaySfx("pop"); Same(source.pitch, 1); assert(source.loop) end
         sounds:BackSfx(timed); assert(not timed.isPlaying))");
}

TEST_F(CasualManagersTest, TheFrameRateIsMeasuredToldAndKept) {
  PlaceGame(R"({"class": "FpsMgr", "fields": {"tarFps": 45, "showFps": true}})");
  const auto meter = Find<TulmG::FpsMgr>("Game");
  std::vector<int> told;
  meter->onLastFps = [&](int fps) { told.push_back(fps); };
  // Frames of 1 / (rate + 0.5) seconds put the measured rate midway between two whole numbers, so
  // small errors in time can't change the floor: at 8 it is 9 frames in about 1.06 seconds, or
  // 8.5.
  const auto measure = [&](size_t count, int rate) {
    while (meter->fpsList.size() < count) Frames(1, 1 / (rate + 0.5));
  };
  measure(1, 4);
  measure(5, 8);
  // Five measurements aren't enough for a mean of five, since there must be more than `count`.
  EXPECT_EQ(meter->lastFps(5, -1), -1);
  measure(12, 8);
  // Told at the sixth and the twelfth measurement. The first rate, 4, is already outside the last
  // five at the sixth; with it the mean would be 7.
  EXPECT_THAT(told, ElementsAre(8, 8));
  EXPECT_EQ(FrameLoop::GetTargetRate(), 45);
  EXPECT_EQ(Immediate::GetLabels()[0].text, "FPS: 8");

  measure(30, 8);
  // With 30 measurements nothing is saved and the list is kept, so one more makes it 31.
  meter->OnApplicationQuit();
  EXPECT_FALSE(Preferences::Has("tulmgame_Fps"));
  measure(31, 8);
  meter->OnApplicationQuit();
  // (4 + 30 * 8) / 31 is 7.87, cut to 7.
  EXPECT_EQ(Preferences::GetInt("tulmgame_Fps"), 7);
  Preferences::Delete("tulmgame_Fps");
  // Two frames of 0.51 seconds make one measurement, so about 750 are taken and the list stops at
  // its limit.
  Frames(1500, 0.51);
  EXPECT_EQ(meter->fpsList.size(), 601u);
}

// Without an FpsMgr the first vibration plays. At 30 frames the next is dropped, at 35 it plays,
// and with isOn false nothing does. No frame runs in between, so the rates set by hand aren't
// measured anew.
TEST_F(CasualManagersTest, ASlowGameDoesNotVibrate) {
  std::vector<Vibration> played;
  Haptics::Played().Add([&](const Vibration& vibration) { played.push_back(vibration); });
  PlaceGame(R"({"class": "VibrationMgr"})");
  Lua(R"(local motor = Pelvar.VibrationMgr._Instance
         motor:PlayConstant(1, 0.25, 0.5)
         local meter = TulmG.TulmGame.AddMgr(TulmG.FpsMgr)
         meter.fps = 30; motor:PlayEmphasis(1, 1)
         meter.fps = 35; motor:PlayPreset(Pelvar.HapticType.SoftImpact)
         motor.isOn = false; motor:PlayEmphasis(1, 1))");
  // The listener refers to the local `played`, so it has to go before the test ends.
  Haptics::Played().Clear();
  EXPECT_THAT(played, ElementsAre(Vibration{Vibration::Pattern::Constant, 1, 0.25f, 0.5f},
                                  Vibration{.pattern = Vibration::Pattern::Preset, .preset = 8}));
}

// The first frame still runs at speed 1 and the mirror's speed of 2 counts from the second: 0.25 +
// 0.5 gives 0.75. The duration is the clip's 4 seconds at double speed. mirror.Time stays 0 until
// SyncFrom reads the state back, and paraFloat2 keeps its 9 because the transition has just one
// parameter.
TEST_F(CasualManagersTest, AMirrorPushesSpeedAndParametersAfterTheUpdates) {
  AddAsset("walk", R"({"class": "AnimationClip", "fields": {"duration": 4}})");
  AddAsset(
      "moves",
      R"({"class": "StateTransition", "fields": {"parameters": 1, "choices": [{"clip": "walk"}]}})");
  Place(R"({"name": "Hero", "components": [{"class": "StatePlayer"}, {"class": "SyncParameterBehv"},
    {"class": "TulmITransition", "fields": {"transition": "moves"}},
    {"class": "TulmClipTransition", "fields": {"clipDict": {"keyData": ["walk"],
      "valueData": [{"clip": {"clip": "walk"}, "localPosition": [0, 0, 2]}]}}}]})");
  Lua(R"(local clips = Find("Hero", "TulmClipTransition")
         Same(clips:GetByName("walk").localPosition.z, 2); Same(clips:GetByName("run"), nil)
         state = Find("Hero", "TulmITransition").transition:CreateState()
         Find("Hero", "StatePlayer"):Play(state)
         mirror = Pelvar.Helper.KinoraStateSync(state)
         mirror.Speed, mirror.paraFloat1, mirror.paraFloat2 = 2, 0.5, 9
         Find("Hero", "SyncParameterBehv").sync = mirror)");
  Frames(2, 0.25);
  Lua(R"(Same(state.parameter, 0.5); Same(mirror.Time, 0)
         mirror:SyncFrom()
         Note(mirror.Time, mirror.Duration, mirror.IsPlaying, mirror.paraFloat2))");
  EXPECT_EQ(TakeNotes(), "0.75:2:true:9");
  EXPECT_THAT(TakeProblems(), IsEmpty());
}

}  // namespace
}  // namespace CasualGame::lib_Pelvar
