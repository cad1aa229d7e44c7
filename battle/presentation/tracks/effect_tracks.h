#pragma once

#include "battle/presentation/tracks/battle_track.h"

// Tracks that show effect objects.
namespace Druv::Battle {

class ParticleSystemDriver;

// Its effects are taken from the pool when the play begins, whether or not the clip's time comes,
// and go back when the play ends. They run from the clip's start to its pause.
class EffectBehaviour : public BattleBehaviour {
 public:
  using Driver = scenix::SharedRef<ParticleSystemDriver>;

  void ProcessFrame(const Playable& playable, const FrameData& frame, Bound bound) override;
  void OnClipPause(const Playable& playable, const FrameData& frame) override;
  void OnGraphStop(const Playable& playable) override;

  scenix::Ref<scenix::SceneObject> prefab;
  scenix::Ref<scenix::Transform> parent;  // where it is shown when there is no better place
  std::vector<Driver> drivers;

 protected:
  // A further effect that lasts as long as the clip; under `place` when there is one.
  void AddDriver(const Playable& playable, scenix::Ref<scenix::Transform> place = {},
                 const scenix::Vector3& offset = scenix::Vector3(0));
  void Keep(const Driver& driver, const Playable& playable);
  // Calls `visit` with each driver and its index. What it calls may end the play.
  template <class Visit>
  void ForEachDriver(const Visit& visit) {
    for (size_t i = 0; i < drivers.size(); ++i) {
      if (const Driver driver = drivers[i]) visit(driver, i);
    }
  }
};

// An effect at each of some transforms.
class ParticleSpawnBehaviour : public EffectBehaviour {
 public:
  void OnGraphStart(const Playable& playable) override;
  void OnClipStart(const Playable& playable, const FrameData& frame) override;

  std::vector<scenix::Ref<scenix::Transform>> parents;
  scenix::Vector3 offset{0};
};

class ParticleSpawnClip : public BattleClip<ParticleSpawnBehaviour> {
 public:
  scenix::Ref<scenix::Transform> parent;
  std::vector<scenix::Ref<scenix::Transform>> parents;

 protected:
  void Fill(ParticleSpawnBehaviour& behaviour, const scenix::Director& director) const override;
};

// With neither a bound transform nor `parents` its clips stay as they are.
class ParticleSpawnTrack : public BattleTrack {
 public:
  Drives GetDrives() const override { return Drives::Transform; }
  void Unbind() override;

  TrackBindingStamp bindingStamp = TrackBindingStamp::Binding_Default;
  int32_t segment = 0;
  std::vector<scenix::Ref<scenix::Transform>> parents;

 protected:
  void FillClips(const scenix::Director& director) override;
};

// An effect on each of some nodes.
class FlashBehaviour : public EffectBehaviour {
 public:
  void OnGraphStart(const Playable& playable) override;
  void OnClipStart(const Playable& playable, const FrameData& frame) override;

  bool flashed = false;  // only kept
  std::vector<Node> nodes;
};

class FlashClip : public BattleClip<FlashBehaviour> {
 public:
  scenix::Ref<scenix::Transform> parent;
  std::vector<Node> nodes;

 protected:
  void Fill(FlashBehaviour& behaviour, const scenix::Director& director) const override;
};

class FlashTrack : public BattleTrack {
 public:
  void Unbind() override;
  void SetClipNodes(const std::vector<Node>& flashed);
  bool IsAtCaster() const;

  TrackBindingStamp bindingStamp = TrackBindingStamp::Binding_Default;
  int32_t segment = 0;
  std::vector<Node> nodes;  // only kept
};

// Cracks on the caster, from the clip's start to the end of the play. Needs the switch
// EnableCrazingBehaviour.
class CrazingBehaviour : public EffectBehaviour {
 public:
  void OnGraphStart(const Playable& playable) override;
  void OnClipStart(const Playable& playable, const FrameData& frame) override;
  void OnClipPause(const Playable& playable, const FrameData& frame) override;

  Node source;
};

class CrazingClip : public BattleClip<CrazingBehaviour> {
 public:
  Node source;

 protected:
  void Fill(CrazingBehaviour& behaviour, const scenix::Director& director) const override;
};

class CrazingTrack : public BattleTrack {
 public:
  void Unbind() override;

  int32_t segment = 0;
  Node source;

 protected:
  void FillClips(const scenix::Director& director) override;
};

}  // namespace Druv::Battle
