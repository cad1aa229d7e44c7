#pragma once

#include <string>

#include "battle/playback/layout/battle_component.h"
#include "engine/base/delegate.h"
#include "engine/draw/render_target.h"

namespace scenix {
class Camera;
class Director;
class SceneObject;
class Timeline;
class UICanvasGroup;
class UIRawImage;
}  // namespace scenix

namespace Druv::Battle {

// Shows the cinematic of an ultimate skill over the battle: the outside scene holds it, its camera
// draws into a texture as large as the screen, and an image shows that.
//
//   TryLoadSkill -> the caller's callback -> BegainPlay -> it fades with its last moment ->
//   StopPlay
//
// Failures are logged and end the step. Main thread.
class CinematicPlayer : public BattleComponent {
 public:
  using ResLoadedCallback = scenix::Delegate<void(scenix::Ref<scenix::Timeline> skill)>;

  enum class PlayState { loading = 0, playing = 1, exiting = 2, unloaded = 3 };

  // Each ends the cinematic before it. With a template the callback runs inside the call, and
  // `state` is `loading` afterwards all the same.
  void TryLoadSkill(const std::string& path, const ResLoadedCallback& func);
  void TryLoadSkill(scenix::Ref<scenix::SceneObject> obj, const ResLoadedCallback& func);
  void LoadComplite(scenix::Ref<scenix::Director> dir, scenix::Ref<scenix::Camera> cam);
  void BegainPlay();  // it shows from the next frame on
  bool IsPlaying() const;
  void StopPlay();

  void Clear() override;
  void OnDestroy() override;

  scenix::Ref<scenix::UIRawImage> image;
  scenix::Ref<scenix::UICanvasGroup> _canvasGroup;  // fades the image
  scenix::RenderFormat RTFormat = scenix::RenderFormat::Default;
  scenix::GraphicsFormat graphicsFormat = scenix::GraphicsFormat::R16G16B16A16_SFloat;
  scenix::GraphicsFormat stencilFormat = scenix::GraphicsFormat::None;

  scenix::Ref<scenix::Director> director;
  ResLoadedCallback callback;
  scenix::Ref<scenix::RenderTarget> _sceneTexture;  // from the first cinematic to Clear
  PlayState state = PlayState::loading;

  // These three are only kept.
  float alphaSmooth = 10;
  scenix::Color targetColor{1, 1, 1, 1};
  float pretemp = 0.7f;

 private:
  void MakeTexture();
  void SetAlpha(float alpha) const;
  scenix::Routine Show();
};

}  // namespace Druv::Battle
