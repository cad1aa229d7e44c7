/*
 * Checks cinematics and skill banners on a test stage, with one outside scene shared by an older
 * and a newer manager. The fixture builds films and banners from JSON templates with known
 * durations, so that the tests can let time pass and compare alpha, position and greyness with
 * worked values. Errors are part of what is expected: several tests take the log and compare it in
 * order, so an additional message fails them. TearDown clears the battle, which matters because
 * the banner data is static and would outlive a test.
 */
#include "battle/playback/loading/background_loader.h"
#include "battle/presentation/cinematic/outside_scene.h"
#include "battle/presentation/cinematic/outside_skill_manager.h"
#include "battle/presentation/hud/battle_hud.h"
#include "battle/presentation/test_stage.h"
#include "battle/presentation/tracks/outside_skill_track.h"
#include "battle/presentation/tracks/particle_attack_track.h"
#include "core/runtime/static_cleanup.h"
#include "engine/audio/audio_source.h"
#include "engine/draw/camera.h"
#include "engine/draw/material.h"
#include "engine/draw/sprite_renderer.h"
#include "engine/math/color.h"
#include "engine/ui/canvas.h"
#include "engine/ui/graphics/image.h"
#include "engine/ui/text/text.h"
#include "pools/asset_loader_loader.h"
#include "ui/images/gradient.h"
#include "ui/sprites/prefab_assets.h"

namespace Druv::Battle {
namespace {

using scenix::Ref;
using PlayState = CinematicPlayer::PlayState;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

// The camera's object starts inactive and carries an AudioListener, so the tests can see that the
// scene turns the camera on and removes the listener. `playOnAwake` is set although the player is
// to decide when the film starts.
constexpr const char* kFilm = R"({"name": "Film", "components": [
    {"class": "Director", "fields": {"timeline": "opening", "playOnAwake": true}}],
  "children": [{"name": "Eye", "active": false, "components": [{"class": "Camera"}, {"class": "AudioListener"}]}]})";

class CinematicTest : public TestStage {
 protected:
  CinematicTest() : TestStage({{"bundles/film.prefab.template.json", kFilm}}) {}

  void SetUp() override {
    TestStage::SetUp();
    scene = scenix::SceneObject::Create("Outside")->AddComponent<BattleOutsideScene>();
    older = player->hub->outsideManager = AddManager<BattleOutsideSkillManager>();
    newer = player->hub->outsideManagerNew = AddManager<BattleOutsideSkillManagerNew>();
    // Called once both managers are in the hub.
    player->hub->IniatilaizeBattlePlayer();
  }
  void TearDown() override { player->ClearBattle(); }

  template <class Manager>
  Ref<Manager> AddManager() {
    const Object object = player->hub->GetSceneObject();
    const auto manager = object->AddComponent<Manager>();
    const Object picture = scenix::SceneObject::Create("Picture");
    manager->image = picture->AddComponent<scenix::UIRawImage>();
    manager->_canvasGroup = picture->AddComponent<scenix::UICanvasGroup>();
    manager->skillNamePrefabs = scenix::Create<UI::PrefabAssets>();
    manager->skillNamePrefabs->m_PrefabList = {Banner("skillinfo_small"), Banner("large")};
    // The asset is created here instead of being loaded, so this is called by hand, after the list
    // is filled.
    manager->skillNamePrefabs->OnLoaded();
    return manager;
  }
  // Text, gradient and BattleSkillName share one object, which is why both references point to
  // `#it`. The banner runs for 0.5 s and moves to a height of 8 along a curve from 0 to 1.
  static Object Banner(const std::string& name) {
    return Template(R"({"name": ")" + name + R"(", "id": "it", "components": [
        {"class": "UIRectangle"}, {"class": "scenix.UIText"}, {"class": "Druv.UI.Gradient"},
        {"class": "BattleSkillName", "fields": {"text_Name": "#it", "gradient_Name": "#it",
          "showDuring": 0.5, "endPos": [0, 8, 0], "moveCurve": {"keys": [{"time": 0}, {"time": 1, "value": 1}]}}}]})");
  }
  static Object Film(const std::string& name, double seconds) {
    const Object film = Template(kFilm);
    film->SetName(name);
    // A timeline with a fixed length replaces the `opening` of the template, so each film can last
    // as long as its test needs.
    auto* timeline = scenix::Create<scenix::Timeline>();
    timeline->fixedDuration = seconds;
    film->GetComponent<scenix::Director>()->SetTimeline(timeline);
    return film;
  }
  float GraynessOf(uint32_t id) const {
    return CardOf(id)
        ->GetSceneObject()
        ->GetComponentInChildren<scenix::Renderer>()
        ->GetMaterial()
        ->GetFloat("_Grayness");
  }

  // The second colour, red, is the one expected at the top of the banner's gradient.
  const std::vector<scenix::Color> colors = {scenix::kBlack, {1, 0, 0, 1}, {0, 1, 0, 1}};
  Ref<BattleOutsideScene> scene;
  Ref<BattleOutsideSkillManager> older;
  Ref<BattleOutsideSkillManagerNew> newer;
};

TEST_F(CinematicTest, AnAttackLoadsItsFilmWhichShowsFadesAndGoes) {
  Add<ParticleAttackTrack, ParticleAttackClip>(0, 0.1)->outsideSkillPrefabAbName = "film.prefab";
  Cast({{7}});
  // The load is answered at a later time, so the test waits for the state and not for a number of
  // frames.
  ASSERT_TRUE(game.RunUntil([&] { return older->state == PlayState::playing; }));
  Pass(0.5);
  EXPECT_TRUE(older->IsPlaying());
  EXPECT_EQ(older->_canvasGroup->alpha, 1);
  EXPECT_EQ(scene->m_camera->target, older->image->GetTexture());
  EXPECT_TRUE(scene->m_camera->beforeOpaque && scene->m_camera->IsActiveAndEnabled());
  EXPECT_FALSE(scene->targetObject->GetComponentInChildren<scenix::AudioListener>());

  while (older->director->GetTime() < 1 - 2 * kFrame) Pass(kFrame);
  // At most about two frames are left here, which lies within the 0.1 s of the fade.
  EXPECT_EQ(older->state, PlayState::exiting);
  EXPECT_NEAR(older->_canvasGroup->alpha, 0.5, 0.2);
  Pass(0.1);
  EXPECT_EQ(older->_canvasGroup->alpha, 0);
  EXPECT_FALSE(older->IsPlaying() || scene->_Loader);
  EXPECT_THAT(Instances("Film"), IsEmpty());
  // The second message comes from the IsPlaying call above, which logs when there is no director.
  // The size is logged as an error too, once, when the texture is made.
  EXPECT_THAT(TakeErrors(),
              ElementsAre(HasSubstr("Screen >>>> 1080/2340"), "Error: 找不到Director，跳过动画"));

  // The end of the film kept the texture; Clear gives it back, and then this reference reads as
  // empty as well.
  const auto texture = older->_sceneTexture;
  older->Clear();
  EXPECT_FALSE(texture);
}

TEST_F(CinematicTest, AClipShowsTheFilmForTheBattlesSpeedNoLongerThanItself) {
  const auto clip = Add<OutsideSkillTrack, OutsideSkillClip>(0, 0.5).clip;
  clip->SkillObjectNormal = Film("Slow", 3);
  // The quick film is shown only if the clip has one and the battle runs fast. The case without
  // one comes first because SkillObjectQuick, once set, stays set for the later turns.
  for (const auto& [hasQuick, isFast, shown] :
       {std::tuple(false, true, "Slow"), {true, false, "Slow"}, {true, true, "Quick"}}) {
    if (hasQuick) clip->SkillObjectQuick = Film("Quick", 2);
    player->isMaxSpeed = isFast;
    Cast({{7}});
    // The films last 3 and 2 s but the clip 0.5 s: after 0.25 s the film still plays, and after
    // 0.5 s it is gone.
    Pass(0.25);
    EXPECT_TRUE(Instances(shown).at(0)->GetComponent<scenix::Director>()->IsPlaying());
    Pass(0.25);
    EXPECT_THAT(Instances(shown), IsEmpty());
  }
  // The numbers are the length of the clip and that of the quick film.
  EXPECT_THAT(log.Take(), testing::Contains("Log: CurDuration=0.5，NewDuration=2"));
}

TEST_F(CinematicTest, WhatCantBeShownIsReportedAndNothingStays) {
  bool isAnswered = false;
  const auto note = [&](auto) { isAnswered = true; };
  newer->TryLoadSkill("film.prefab", note);
  // Stopped while it still loads: the answer that comes later drops the loader and calls nobody.
  // Taking the log then removes the message about the texture's size.
  newer->StopPlay();
  ASSERT_TRUE(game.RunUntil([&] { return !scene->_Loader; }));
  log.Take();
  newer->TryLoadSkill("opening", note);
  // This asset can be loaded but is no scene object, so the load ends with an error and the loader
  // is still there to be asked.
  ASSERT_TRUE(game.RunUntil([&] { return scene->_Loader->HasReady(); }));
  // A director without a camera is refused, so the BegainPlay after it finds no director and
  // reports that in turn.
  newer->TryLoadSkill(Template(R"({"name": "Blind", "components": [{"class": "Director"}]})"),
                      note);
  newer->BegainPlay();
  newer->TryLoadSkill(Film("Film", 1), nullptr);
  // From here on the static `instance` reads as empty, which gives the last of the five errors.
  scenix::DestroyImmediate(scene);
  newer->TryLoadSkill("film.prefab", note);
  EXPECT_FALSE(isAnswered);
  EXPECT_THAT(Instances("Film"), IsEmpty());
  EXPECT_THAT(TakeErrors(),
              ElementsAre("Error: 场外大招资源加载失败！res=opening",
                          "Error: [Outside Skill] Load faild!!!! camer=[False]，dir=[True]",
                          "Error: 没有文件，停止播放", "Error: 回调参数缺失。",
                          HasSubstr("no BattleOutsideScene")));
}

TEST_F(CinematicTest, WhileABannerRunsAllButItsCasterAreGrey) {
  player->InsertNormalSkillDetail(7, "slash", "Slash", colors, "");
  // The first data for a key stays, so the banner is expected to say "Slash".
  player->InsertNormalSkillDetail(7, "slash", "Too late", colors, "");
  newer->ShowSkillInfo(7, "unknown", "");
  // The next call shows the same data again with the small banner, which replaces this one.
  newer->ShowSkillInfo(7, "slash", "large");
  newer->ShowSkillInfo(7, "slash", "");
  EXPECT_THAT(Instances("large"), IsEmpty());
  const Object banner = Instances("skillinfo_small").at(0);
  EXPECT_EQ(banner->GetParent(), NodeOf(7)->Hud->GetSceneObject());
  EXPECT_EQ(banner->GetComponent<scenix::UIText>()->GetText(), "Slash");
  EXPECT_EQ(banner->GetComponent<UI::Gradient>()->GetTopColor(), (scenix::Pixel{255, 0, 0, 255}));
  Pass(0.25);
  // Half of the 0.5 s has passed, so the banner is half way to 8.
  EXPECT_NEAR(banner->GetTransform()->GetLocalPosition().y, 4, 0.5);
  EXPECT_EQ(GraynessOf(6), 1);
  EXPECT_EQ(GraynessOf(7), 0);
  EXPECT_EQ(player->backgroundLoader->renderer->color.r, 0.5f);
  // That makes 0.75 s in all, past the banner's end, so the greyness and the dimmed background
  // must be gone too.
  Pass(0.5);
  EXPECT_FALSE(banner);
  EXPECT_EQ(GraynessOf(6), 0);
  EXPECT_EQ(player->backgroundLoader->renderer->color.r, 1);
  EXPECT_THAT(TakeErrors(), IsEmpty());
}

TEST_F(CinematicTest, TheOlderManagerWantsDataUnlessSkillsAreBeingTried) {
  older->ShowSkillInfo(7, "large");
  EXPECT_THAT(TakeErrors(), ElementsAre(HasSubstr("Can't find id=7 cache SkillInfo")));
  // With an editor caster set, missing data is made up for caster 2 instead of being reported, and
  // the others don't turn grey.
  older->skillEditorCaster = 2;
  older->ShowSkillInfo(7, "large");
  EXPECT_EQ(Instances("large").at(0)->GetComponent<scenix::UIText>()->GetText(), "测试技能名");
  EXPECT_EQ(GraynessOf(6), 0);
  Pass(1);
  EXPECT_THAT(Instances("large"), IsEmpty());
  // Made-up data is erased when its banner ends, so the next try starts afresh.
  EXPECT_EQ(BattleOutsideSkillManager::skillInfoCache.Size(), 0u);
}

TEST_F(CinematicTest, BannersAndTheirDataGoWithTheBattle) {
  player->InsertSkillDetail(7, "Slash", colors, "");
  older->ShowSkillInfo(7, "large");
  EXPECT_EQ(GraynessOf(6), 1);
  older->Clear();
  EXPECT_THAT(Instances("large"), IsEmpty());
  // Data without colours is refused, and the cache must not keep an entry for it.
  EXPECT_THROW(player->InsertSkillDetail(7, "Slash", {}, ""), scenix::Error);
  EXPECT_EQ(BattleOutsideSkillManager::skillInfoCache.Size(), 0u);
}

TEST_F(CinematicTest, ABannerThatIsCutShortTakesItsDarknessAlong) {
  player->InsertNormalSkillDetail(7, "slash", "Slash", colors, "");
  const auto sky = player->backgroundLoader->renderer;
  // Replay comes first since it keeps the banner data, which the second turn shows again without
  // inserting it anew.
  for (const auto end : {&BattlePlayer::Replay, &BattlePlayer::ClearBattle}) {
    newer->ShowSkillInfo(7, "slash", "large");
    EXPECT_EQ(sky->color.r, 0.5f);
    ((*player).*end)();
    EXPECT_EQ(sky->color.r, 1);
    EXPECT_THAT(Instances("large"), IsEmpty());
  }
}

TEST_F(CinematicTest, TheNextBattleFindsTheBackgroundAsItWasMade) {
  // A script may leave the background in a colour of its own; the next battle must not inherit it.
  RunScript("player.backgroundLoader:SetColor({0.2, 0.2, 0.2, 1})");
  player->ClearBattle();
  Describe({0});
  Load();
  EXPECT_EQ(player->backgroundLoader->renderer->color.r, 1);
}

TEST_F(CinematicTest, ARestartForgetsWhatBannersShow) {
  // Both caches are filled directly, without a banner, since making the data is what registers the
  // cleanup.
  BattleOutsideSkillManager::SetSkillInfoData(7, "Slash", colors, "");
  BattleOutsideSkillManagerNew::SetSkillInfoData(7, "slash", "Slash", colors, "");
  Base::StaticVariableCleanupManager::CleanupAll();
  EXPECT_EQ(BattleOutsideSkillManager::skillInfoCache.Size(), 0u);
  EXPECT_EQ(BattleOutsideSkillManagerNew::skillInfoCache.Size(), 0u);
}

}  // namespace
}  // namespace Druv::Battle
