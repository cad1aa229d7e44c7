#pragma once

#include <vector>

#include <gmock/gmock.h>

#include "battle/playback/episodes/episode_action.h"
#include "battle/playback/test_battle.h"
#include "engine/animation/animator.h"
#include "engine/math/test_near.h"
#include "engine/timeline/director.h"

namespace Druv::Battle {

// A loaded battle in which a test puts a skill together and plays it. Heroes stand at 0, 1, 2
// (x = -2, 0, 2; y = -1.5) and at 6, 7, 8 (y = 1.5); `caster` is the one at 1.
class TestStage : public TestBattle {
 protected:
  using Object = scenix::Ref<scenix::SceneObject>;

  static constexpr uint32_t kCaster = 1;

  using TestBattle::TestBattle;
  void SetUp() override;

  // A track of its own with one clip.
  template <class TrackKind, class Clip>
  struct Added {
    scenix::Ref<TrackKind> track;
    scenix::Ref<Clip> clip;
    auto* operator->() const { return clip->template_.get(); }
  };
  template <class TrackKind, class Clip>
  Added<TrackKind, Clip> Add(double start, double duration) {
    const auto track = skill->AddTrack<TrackKind>();
    return {track, skill->AddClip<Clip>(track, start, duration)};
  }

  // Binds `skill` as a battle does, plays it, and shows its first frame.
  scenix::SharedRef<EpisodeAction> Cast(const std::vector<RoleIds>& targets, uint32_t by = kCaster);

  scenix::Ref<BattleActorNode> NodeOf(uint32_t id) const { return RoleOf(id)->node; }
  scenix::Ref<Card> CardOf(uint32_t id) const { return NodeOf(id)->card; }
  scenix::Vector3 PlaceOf(uint32_t id) const { return NodeOf(id)->GetTransform()->GetPosition(); }

  static Object Template(std::string_view text);
  // The instances of a template that are in use, by its name.
  static std::vector<Object> Instances(const std::string& name);

  scenix::Ref<scenix::Timeline> skill;
  scenix::SharedRef<Role> caster;
};

}  // namespace Druv::Battle
