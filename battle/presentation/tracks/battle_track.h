#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <vector>

#include "engine/object/replaceable.h"
#include "engine/timeline/director.h"

// What all kinds of tracks in a skill's timeline have in common. A kind is three classes:
//
//   the track      is bound to the actors of one play, and hands them to its clips when that begins
//   the clip       has the authored settings as a template behaviour, and copies it for each play
//   the behaviour  does the work
//
// Tracks and clips are shared by all who play the timeline, and hold the actors of the latest
// binding only. A behaviour has its own copy of all that it needs, lists included. Main thread.
namespace Druv::Battle {

class BattleActorNode;
class Card;

// Where an effect track places its effects: at the caster or at the targets.
enum class TrackBindingStamp {
  Binding_Default = 0,
  Binding_Src = 1,
  Binding_Dest = 2,
  Binding_SrcArea = 3,
  Binding_DestArea = 4
};

// The hit of the skill that a track serves; none for the kinds that serve all.
std::optional<int32_t> SegmentOf(scenix::Ref<scenix::Track> track);

void UnbindTrack(scenix::Ref<scenix::Track> track);  // nothing for the engine's kinds

class BattleBehaviour : public scenix::PlayableBehaviour {
 public:
  using Playable = scenix::Playable;
  using FrameData = scenix::FrameData;
  using Bound = scenix::Ref<scenix::Object>;
  using Node = scenix::Ref<BattleActorNode>;

 protected:
  // Whether a clip pauses because playback has reached its end.
  static bool HasRunOut(const FrameData& frame);
  static float InverseDuration(const Playable& playable);  // 0 for a clip without length
  static Node AsNode(Bound bound);
  static scenix::Ref<Card> CardOf(Node node);  // absent without a node, too
};

// Nothing is mixed: each clip acts on its own.
class DefaultMixerBehaviour : public scenix::PlayableBehaviour {};

class BattleTrack : public scenix::Track {
 public:
  using Node = scenix::Ref<BattleActorNode>;

  scenix::Playable CreateMixer(scenix::Ref<scenix::Director> director, int inputCount) override;

  // Drops the actors that it and its clips have of the play before. Each binding begins with this,
  // so a kind that has fields for actors overrides it.
  virtual void Unbind() {}

 protected:
  virtual void FillClips(const scenix::Director&) {}
  Node GetBoundNode(const scenix::Director& director) const;
};

template <class Behaviour>
class BattleClip : public scenix::ClipAsset {
 public:
  using Node = scenix::Ref<BattleActorNode>;

  SCENIX_REPLACEABLE scenix::Playable CreatePlayable(scenix::Ref<scenix::Director> director,
                                                     double duration) override {
    const auto behaviour = std::make_shared<Behaviour>(*template_);
    Fill(*behaviour, *director);
    return {behaviour, duration};
  }

  scenix::SharedRef<Behaviour> template_ = std::make_shared<Behaviour>();  // "template"

 protected:
  virtual void Fill(Behaviour&, const scenix::Director&) const {}
};

// For the kinds that act on one node, which their track is bound to.
template <class Behaviour>
class NodeClip : public BattleClip<Behaviour> {
 public:
  scenix::Ref<BattleActorNode> node;

 protected:
  void Fill(Behaviour& behaviour, const scenix::Director&) const override { behaviour.node = node; }
};

template <class Clip>
class NodeTrack : public BattleTrack {
 protected:
  void FillClips(const scenix::Director& director) override {
    for (const auto& clip : GetClipAssets<Clip>()) clip->node = GetBoundNode(director);
  }
};

}  // namespace Druv::Battle
