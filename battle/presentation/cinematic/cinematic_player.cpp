/*
 * Plays one loaded cinematic through an off-screen texture and fades it out at its end.
 * TryLoadSkill hands the work to the BattleOutsideScene, which answers through LoadComplite with a
 * director and a camera; the caller's callback then decides when BegainPlay starts the Show
 * routine. The routine's end, a new load and Clear come back to StopPlay, which can be called in
 * each state and leaves `state` at `unloaded`. The scene is shared through its static `instance`,
 * while the texture belongs to the player and serves later cinematics too.
 */
#include "battle/presentation/cinematic/cinematic_player.h"

#include <utility>

#include "battle/playback/player/battle_player.h"
#include "battle/presentation/cinematic/outside_scene.h"
#include "battle/presentation/stage/light_controller.h"
#include "engine/base/log.h"
#include "engine/draw/camera.h"
#include "engine/math/scalar.h"
#include "engine/object/register.h"
#include "engine/timeline/director.h"
#include "engine/ui/canvas.h"
#include "engine/ui/graphics/image.h"

namespace Druv::Battle {

using scenix::Log;
using scenix::Ref;
using scenix::RenderTarget;

namespace {

constexpr int kDepthBits = 24;
constexpr int32_t kLightGroup = 0;
// The fade spans the last 0.1 s of the timeline. Below 0.001 s the cinematic counts as over, so
// its end doesn't hang on the time meeting the duration exactly.
constexpr double kFadeSeconds = 0.1;
constexpr double kEndSeconds = 0.001;

Ref<BattleOutsideScene> FindScene() {
  if (!BattleOutsideScene::instance) Log::Error("there is no BattleOutsideScene for a cinematic");
  return BattleOutsideScene::instance;
}

}  // namespace

void CinematicPlayer::TryLoadSkill(const std::string& path, const ResLoadedCallback& func) {
  const auto scene = FindScene();
  if (!scene) return;
  if (!_sceneTexture) {
    MakeTexture();
    Log::Error("Screen >>>> {0}/{1}", _sceneTexture->GetWidth(), _sceneTexture->GetHeight());
  }
  // This has to come before LoadSkill: it calls UnloadSkill, which marks a load under way as
  // unwanted and would cancel the new one as well.
  StopPlay();
  callback = func;
  scene->LoadSkill(path, scenix::Bind<&CinematicPlayer::LoadComplite>(Ref(this)));
  state = PlayState::loading;
}

void CinematicPlayer::TryLoadSkill(Ref<scenix::SceneObject> obj, const ResLoadedCallback& func) {
  const auto scene = FindScene();
  if (!scene) return;
  if (!_sceneTexture) MakeTexture();
  if (state != PlayState::unloaded) StopPlay();
  callback = func;
  scene->SetInfo(obj, scenix::Bind<&CinematicPlayer::LoadComplite>(Ref(this)));
  state = PlayState::loading;
  // StopPlay turns the same group off, so the light is switched only after it.
  if (player && player->lightController) player->lightController->SwitchLight(kLightGroup);
}

void CinematicPlayer::MakeTexture() {
  const RenderTarget& screen = RenderTarget::GetScreen();
  _sceneTexture =
      RenderTarget::GetTemporary(screen.GetWidth(), screen.GetHeight(), kDepthBits, RTFormat);
  _sceneTexture->graphicsFormat = graphicsFormat;
  _sceneTexture->stencilFormat = stencilFormat;
  if (image) image->SetTexture(_sceneTexture);
}

void CinematicPlayer::LoadComplite(Ref<scenix::Director> dir, Ref<scenix::Camera> cam) {
  if (cam) cam->target = _sceneTexture;  // also of a broken one, which would cover the battle
  if (!dir || !cam) {
    return Log::Error("[Outside Skill] Load faild!!!! camer=[{0}]，dir=[{1}]",
                      static_cast<bool>(cam), static_cast<bool>(dir));
  }
  // Set before the callback runs, since the callback may call BegainPlay at once and that refuses
  // to start without a director.
  director = dir;
  if (callback) return callback(dir->GetTimeline());
  Log::Error("回调参数缺失。");
  StopPlay();
}

void CinematicPlayer::BegainPlay() {
  if (!director) {
    Log::Error("没有文件，停止播放");
    return StopPlay();
  }
  director->wrapMode = scenix::Director::WrapMode::Hold;
  state = PlayState::playing;
  // A second call would otherwise leave two Show routines changing the same alpha.
  StopAllRoutines();
  targetColor.a = 1;
  StartRoutine(Show());
}

// Follows the time left in two loops: full alpha down to 0.1 s, then the fade. Each loop asks
// before it yields, so the value it tests is one frame old. StopPlay also stops the routines, this
// one included, and therefore comes last.
scenix::Routine CinematicPlayer::Show() {
  co_await scenix::NextFrame();
  // The time that is left. It is none when the cinematic is taken away meanwhile.
  const auto ask = [this] {
    return director && director->IsPlaying() ? director->GetDuration() - director->GetTime() : 0;
  };
  if (director) {
    director->SetEnabled(true);
    director->Play();
  }
  SetAlpha(1);
  double left = ask();
  while (left > kFadeSeconds) {
    left = ask();
    co_await scenix::NextFrame();
  }
  state = PlayState::exiting;
  while (left > kEndSeconds) {
    // With 0.05 s left the alpha is 0.05 / 0.1 = 0.5.
    SetAlpha(scenix::Clamp01(static_cast<float>(left / kFadeSeconds)));
    left = ask();
    co_await scenix::NextFrame();
  }
  StopPlay();
}

bool CinematicPlayer::IsPlaying() const {
  if (!director) Log::Error("找不到Director，跳过动画");
  // A director is there from LoadComplite on, so a loaded cinematic that waits for BegainPlay can
  // count as playing, and so does one that fades.
  return director && state != PlayState::unloaded;
}

void CinematicPlayer::StopPlay() {
  StopAllRoutines();
  // The director is stopped before UnloadSkill gives its object back to the pool.
  if (const auto playing = std::exchange(director, nullptr)) playing->Stop();
  if (BattleOutsideScene::instance) BattleOutsideScene::instance->UnloadSkill();
  SetAlpha(0);
  state = PlayState::unloaded;
  // Just the contents are dropped. The texture stays on the image for the next cinematic, until
  // Clear or OnDestroy gives it back.
  if (_sceneTexture) _sceneTexture->Discard();
  if (player && player->lightController) player->lightController->TurnOffLight(kLightGroup);
}

void CinematicPlayer::SetAlpha(float alpha) const {
  if (_canvasGroup) _canvasGroup->alpha = alpha;
}

void CinematicPlayer::Clear() {
  StopPlay();
  // The exchange leaves null behind, so an OnDestroy after Clear doesn't release the same texture
  // twice and the next TryLoadSkill makes a new one.
  RenderTarget::ReleaseTemporary(std::exchange(_sceneTexture, nullptr));
}

void CinematicPlayer::OnDestroy() {
  if (director) StopPlay();
  RenderTarget::ReleaseTemporary(std::exchange(_sceneTexture, nullptr));
}

namespace {
using Player = CinematicPlayer;
using Loaded = const Player::ResLoadedCallback&;
using enum Player::PlayState;
// The enum is registered under the name of BattleOutsideSkillManager though CinematicPlayer
// declares it; a lookup by name needs the registered one.
const bool kStates = scenix::RegisterEnum<Player::PlayState, loading, playing, exiting, unloaded>(
    "Druv.Battle.BattleOutsideSkillManager.PlayState");
const auto kPlayer =
    scenix::Register<Player, BattleComponent>()
        .Field<&Player::image>()
        .Field<&Player::_canvasGroup>()
        .Field<&Player::RTFormat>()
        .Field<&Player::graphicsFormat>()
        .Field<&Player::stencilFormat>()
        .Field<&Player::director>()
        .Field<&Player::callback>()
        .Field<&Player::_sceneTexture>()
        .NotStored()
        .Field<&Player::state>()
        .Field<&Player::alphaSmooth>()
        .Field<&Player::targetColor>()
        .Field<&Player::pretemp>()
        .Method<scenix::Overload<void(const std::string&, Loaded)>(&Player::TryLoadSkill)>()
        .Method<scenix::Overload<void(Ref<scenix::SceneObject>, Loaded)>(&Player::TryLoadSkill)>()
        .Method<&Player::LoadComplite>()
        .Method<&Player::BegainPlay>()
        .Method<&Player::IsPlaying>()
        .Method<&Player::StopPlay>()
        .Method<&Player::Clear>();
}  // namespace

}  // namespace Druv::Battle
