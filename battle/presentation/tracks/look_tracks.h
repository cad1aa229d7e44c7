#pragma once

#include "battle/presentation/tracks/battle_track.h"
#include "engine/math/curve.h"
#include "engine/scene/layers.h"

// Tracks that change how a combatant looks. Their curves go over the clip, from 0 to 1. Dissolving
// and shrinking are undone afterwards; grayness, colour and light stay as the curve leaves them.
// Each does nothing without its node or that node's card.
namespace Druv::Battle {

class CardDissolveBehaviour : public BattleBehaviour {
 public:
  void OnClipStart(const Playable& playable, const FrameData& frame) override;
  void ProcessFrame(const Playable& playable, const FrameData& frame, Bound bound) override;
  void OnGraphStop(const Playable& playable) override;

  scenix::Curve dissolve = scenix::Curve::EaseInOut(0, 0, 1, 1);
  bool autoReset = true;  // else it stays until the card's own reset
  Node node;
};
class CardDissolveClip : public NodeClip<CardDissolveBehaviour> {};
class CardDissolveTrack : public NodeTrack<CardDissolveClip> {};

class GraynessBehaviour : public BattleBehaviour {
 public:
  void OnGraphStart(const Playable& playable) override;
  void ProcessFrame(const Playable& playable, const FrameData& frame, Bound bound) override;
  void OnClipPause(const Playable& playable, const FrameData& frame) override;
  void OnGraphStop(const Playable& playable) override;
  void UpdateGrayScale(float normalized);

  scenix::Curve curve = scenix::Curve::EaseInOut(0, 0, 1, 1);
  bool flashed = false;  // only kept
  Node node;             // the bound one, from the clip's first frame on
  float inverseDuration = 1;
};
class GraynessClip : public BattleClip<GraynessBehaviour> {};
class GraynessTrack : public BattleTrack {};

class SpriteColorBehaviour : public BattleBehaviour {
 public:
  void ProcessFrame(const Playable& playable, const FrameData& frame, Bound bound) override;
  void OnClipPause(const Playable& playable, const FrameData& frame) override;
  void OnGraphStop(const Playable& playable) override;
  void Cleanup();

  scenix::Color sourceColor{1, 1, 1, 1};
  scenix::Color destColor{1, 1, 1, 0};
  scenix::Curve curve = scenix::Curve::EaseInOut(0, 0, 1, 1);
  Node node;
  int32_t mask = scenix::Layers::kAll;

 private:
  void Show(float progress);
};
// This and the next lie on any track; their node is authored.
class SpriteColorClip : public NodeClip<SpriteColorBehaviour> {
 public:
  int32_t mask = scenix::Layers::kAll;

 protected:
  void Fill(SpriteColorBehaviour& behaviour, const scenix::Director& director) const override;
};

class SpriteSelfLightBehaviour : public BattleBehaviour {
 public:
  void ProcessFrame(const Playable& playable, const FrameData& frame, Bound bound) override;
  void OnClipPause(const Playable& playable, const FrameData& frame) override;
  void OnGraphStop(const Playable& playable) override;
  void Cleanup();

  float lightness = 0;  // only kept
  scenix::Curve curve = scenix::Curve::EaseInOut(0, 0, 1, 1);
  Node node;
};
class SpriteSelfLightClip : public NodeClip<SpriteSelfLightBehaviour> {};

enum class ShrinkType { custom = 0, attack = 1, suffer = 2 };

class ShrinkBehaviour : public BattleBehaviour {
 public:
  void OnGraphStart(const Playable& playable) override;  // throws Error for a clip without length
  void ProcessFrame(const Playable& playable, const FrameData& frame, Bound bound) override;
  void OnClipPause(const Playable& playable, const FrameData& frame) override;
  void OnGraphStop(const Playable& playable) override;

  static const scenix::Curve attackCurve;
  static const scenix::Curve sufferCurve;

  ShrinkType shrink = ShrinkType::custom;
  scenix::Curve animation;  // the scale; one of the two above takes its place
  Node node;                // the bound one, from the clip's first frame on
};
class ShrinkClip : public BattleClip<ShrinkBehaviour> {};
class ShrinkTrack : public BattleTrack {};

}  // namespace Druv::Battle
