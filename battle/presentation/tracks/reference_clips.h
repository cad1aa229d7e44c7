#pragma once

#include <string>

#include "battle/presentation/tracks/battle_track.h"
#include "engine/draw/property_block.h"
#include "engine/math/curve.h"

namespace scenix {
class Material;
}
namespace GenericObjectPool {
class GameObjectInfo;
}

// Clips that lie on any track and name their object among the references of the director.
namespace Druv::Battle {

// Fades a card's colour. In a preview the alpha of its particles follows.
class PlayableColorBehaviour : public BattleBehaviour {
 public:
  void OnGraphStart(const Playable& playable) override;
  void PrepareFrame(const Playable& playable, const FrameData& frame) override;
  void OnGraphStop(const Playable& playable) override;

  scenix::Color sourceColor{1, 1, 1, 1};
  scenix::Color destColor{1, 1, 1, 0};
  scenix::Curve curve = scenix::Curve::EaseInOut(0, 0, 1, 1);

  scenix::Ref<scenix::SceneObject> go;
  scenix::Ref<Card> card;
  std::vector<scenix::Ref<scenix::Material>> psMat;
  int32_t proprty_color = scenix::ShaderProperty("_Color").id;
  int32_t property_tint = scenix::ShaderProperty("_TintColor").id;

 private:
  void SetParticleAlpha(float alpha) const;
};

class PlayableColorAsset : public BattleClip<PlayableColorBehaviour> {
 public:
  std::string card;

 protected:
  void Fill(PlayableColorBehaviour& behaviour, const scenix::Director& director) const override;
};

// Shows a pooled object from its clip's start to the end of the play.
class PlayablePrefabBehaviour : public BattleBehaviour {
 public:
  void OnClipStart(const Playable& playable, const FrameData& frame) override;
  void OnGraphStop(const Playable& playable) override;

  scenix::Ref<scenix::SceneObject> prefab;
  scenix::Ref<scenix::SceneObject> source;  // its parent, if any
  scenix::SharedRef<GenericObjectPool::GameObjectInfo> instance;

 private:
  void GiveBack();
};

class PlayablePrefabAsset : public BattleClip<PlayablePrefabBehaviour> {
 public:
  std::string source;

 protected:
  void Fill(PlayablePrefabBehaviour& behaviour, const scenix::Director& director) const override;
};

}  // namespace Druv::Battle
