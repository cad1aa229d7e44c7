#pragma once

#include <memory>
#include <string>
#include <vector>

#include "engine/base/event.h"
#include "engine/base/ordered_map.h"
#include "engine/scene/scene_object.h"

namespace scenix {
class Renderer;
class SpriteRenderer;
}  // namespace scenix

namespace Druv::Battle {

class BattlePlayer;

// On the plane's object.
class DimPlaneConfig : public scenix::Component {
 public:
  scenix::Color initColor{0, 0, 0, 0};
  float maxAlpha = 0.75f;  // dimmed
  float minAlpha = 0;
  float fadeDuration = 0.2f;
  float deltaTime = 1.0f / 60;  // what a frame counts for at time scale 1, however long it takes
};

// How the plane stands; there is one for all renderers.
struct DimPlaneInfo {
  float costTime = 0;  // of the running fade
  float duration = 0.2f;
  float deltaTime = 1.0f / 60;
  float targetAlpha = 0;
  float orgAlpha = 0;
  scenix::RoutineHandle animationRoutine;
  bool bEnabled = false;  // as last asked for
  scenix::Ref<DimPlaneConfig> dimPlaneConfig;
};

// Darkens the battle behind those who are lit: fades the sprite on the player's child "DimPlane",
// and moves their renderers in front of it. The scripts drive it. While the switch EnableDimEffect
// is off it changes nothing. Main thread.
class DimPlaneRenderer : public scenix::Component {
 public:
  using Action = scenix::Delegate<void()>;

  // An object that is in front while its role is among the player's light targets.
  struct DimRendererInfo {
    void InitRendererData();  // takes the active renderers with their layers, once
    // One that is in front stays there while the plane fades, unless `forceDim` is set.
    void ResetSortingLayer(bool forceDim, scenix::Ref<BattlePlayer> player);

    uint32_t roleId = 0;
    scenix::Ref<scenix::SceneObject> rootObj;
    std::string dimSortingLayerName = "Default";  // the layer in front
    scenix::Ref<DimPlaneRenderer> dimPlaneRenderer;
    std::vector<std::string> sortingLayerNameSet;  // each renderer's own
    std::vector<scenix::Ref<scenix::Renderer>> renderers;
    bool isLight = false;
  };

  void SetBattlePlayer(scenix::Ref<BattlePlayer> player);
  void AddDimObject(const scenix::SharedRef<DimRendererInfo>& dimRendererInfo);
  void RemoveDimObject(scenix::Ref<scenix::SceneObject> obj);  // its layers are not forced back
  void ResetSortingLayer(bool foceDim);

  // False when there is no plane. The callback waits for the next end of a fade, so also beyond a
  // request that starts none.
  bool SetDimPlaneActive(bool bEnabled, bool bImmediately, const Action& fadeCallback);
  scenix::Ref<scenix::Renderer> GetDimPlaneRenderer();
  bool IsDim() const;  // as asked for, also while it fades
  bool IsFading() const;
  scenix::Routine UpdateDimPlane(scenix::Ref<scenix::SpriteRenderer> spriteRenderer);

  void AddAnimationCompleteAction(const Action& callback);  // each is held once
  void RemoveAnimationCompleteAction(const Action& callback);
  void Clear();  // layers stay as they are, and no callback is called

  static inline scenix::SharedRef<DimPlaneInfo> dimPlaneInfo = std::make_shared<DimPlaneInfo>();

  scenix::Ref<BattlePlayer> player;  // runs the fade
  scenix::Ref<scenix::Renderer> dimPlaneRenderer;
  scenix::Event<> animationCompleteAction;
  scenix::OrderedMap<scenix::Ref<scenix::SceneObject>, scenix::SharedRef<DimRendererInfo>>
      dimRendererSet;

 private:
  const DimPlaneConfig& TakeConfig(const scenix::Renderer& plane);
  void StartFade(scenix::Ref<scenix::SpriteRenderer> sprite);

  scenix::EndOfFrame waitForEndOfFrame;
};

}  // namespace Druv::Battle
