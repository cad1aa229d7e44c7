/*
 * Moves a card between two points on a curve and scales it along the way. The track's source,
 * targets and helpers are copied to its clips by FillClips, and from each clip to its behaviour by
 * Fill, which keeps just the first target. OnGraphStart then fixes both ends of the way, and
 * ProcessFrame places the card between them. OnClipPause and OnGraphStop share a flag, so that a
 * backward move is brought home by one of them and not by both.
 */
#include "battle/presentation/tracks/move_attack_track.h"

#include "battle/playback/actors/battle_actor_node.h"
#include "battle/playback/actors/card.h"
#include "battle/playback/actors/card_config.h"
#include "battle/presentation/tracks/register_track.h"
#include "core/config/config.h"
#include "engine/animation/animator.h"
#include "engine/base/log.h"
#include "engine/math/scalar.h"

namespace Druv::Battle {

void MoveAttackBehaviour::OnGraphStart(const Playable&) {
  // Direction and curve are read from this copy from here on, so a change to moveAttackConfig
  // during the play cannot turn a move around.
  realMoveAtkCfg = moveAttackConfig;
  hasPaused_ = false;
  orgPos = Vector3(0);
  if (!source) return;
  // Home is the position of the node, while SetTargetPosition moves just the card. The size, in
  // contrast, is taken from the card.
  orgPos = source->GetTransform()->GetPosition();
  if (const auto card = CardOf(source)) orgSize = card->GetTransform()->GetLocalScale();
  targetPos = dest ? dest->GetTransform()->GetPosition() : Vector3(0);
  if (!dest) return;
  const auto target = CardOf(dest);
  // Guards the division below: without a card, a config or a size other than zero, the caster
  // keeps its own size along the way.
  const bool hasSize = target && target->config && target->config->size != 0;
  // Dividing takes the target's configured size out of its scale. A target scaled to 3 with a size
  // of 1.5 gives 2.
  targeSize = hasSize ? target->GetTransform()->GetLocalScale() / target->config->size : orgSize;
}

void MoveAttackBehaviour::OnClipStart(const Playable&, const FrameData&) {
  if (cineControl && dest) cineControl->SetFocuse(dest, dest_camera);
  // A negative move type turns into a huge number in this cast, so the single upper bound check
  // below also rejects it.
  const auto kind = static_cast<size_t>(moveAttackConfig.moveType);
  if (!moveAttackConfig.AnimTrigger || !animator || kind >= moveAttackConfig.m_AnimStr.size())
    return;
  const std::string& trigger = moveAttackConfig.m_AnimStr[kind];
  animator->SetTrigger(trigger);
  scenix::Log::Error("AnimationTriggerBehaviour:{0} >>>> Tigger:{1}", animator->GetName(), trigger);
}

void MoveAttackBehaviour::ProcessFrame(const Playable& playable, const FrameData&, Bound) {
  if (!Moves()) return;
  // A backward move keeps the same two ends and walks the curve in reverse. At progress 0.25
  // percent is 0.75, and at the end it is 0, which is home if the curve starts at 0.
  percent = IsBackward() ? 1 - playable.GetProgress() : playable.GetProgress();
  const float way = realMoveAtkCfg.moveCurve.Evaluate(percent);
  // Unclamped, so the curve may overshoot: a value of 1.1 carries the card a tenth of the way past
  // the target, and its size likewise.
  SetTargetPosition(scenix::LerpUnclamped(orgPos, targetPos, way),
                    scenix::LerpUnclamped(orgSize, targeSize, way));
}

void MoveAttackBehaviour::OnClipPause(const Playable&, const FrameData&) {
  // Set before the check below, so OnGraphStop knows of the pause even if nothing was moved.
  hasPaused_ = true;
  if (!Moves()) return;
  // The last frame may stop short of home, so the exact place and size are written. A forward move
  // stays where its last frame put it.
  if (IsBackward()) SetTargetPosition(orgPos, orgSize);
  // A framing with both values zero is replaced by the default one, which a later OnClipStart
  // passes on as the focus.
  if (dest_camera.weight == 0 && dest_camera.radius == 0) dest_camera = {1, 0.5f};
}

// A skip, or the caster's next skill, may cut the play before the way back has begun.
void MoveAttackBehaviour::OnGraphStop(const Playable&) {
  // After a pause the card is already home, and placing it again could undo what a later clip did
  // with it.
  if (!hasPaused_ && IsBackward()) SetTargetPosition(orgPos, orgSize);
}

void MoveAttackBehaviour::SetTargetPosition(const Vector3& curPos, const Vector3& curSize) {
  const auto card = CardOf(source);
  // Checked here too, because this method is also registered and can be called without going
  // through ProcessFrame.
  if (!card || !Moves()) return;
  card->GetTransform()->SetPosition(curPos);
  card->SetupShadow(-1, -1, 0);  // on the ground again, at the same angle and length
  card->GetTransform()->SetLocalScale(curSize);
}

// The switch is read on each call. Turning it off during a play stops further placing, the return
// home included.
bool MoveAttackBehaviour::Moves() const {
  return source && dest && Base::Config::EnableMoveAttackBehaviour;
}

bool MoveAttackBehaviour::IsBackward() const {
  return realMoveAtkCfg.moveType == MoveAttackConfig::MoveType::Backward;
}

void MoveAttackClip::Fill(MoveAttackBehaviour& behaviour, const scenix::Director&) const {
  behaviour.parent = parent;
  behaviour.source = source;
  behaviour.dest = dest.empty() ? nullptr : dest.front();
  // Targets and positions run in parallel, so the first of each belong together. Without a target,
  // or without positions, the value is -1.
  behaviour.destPosition = dest.empty() || targetPosSet.empty() ? -1 : targetPosSet.front();
  behaviour.cineControl = cineControl;
  behaviour.animator = animator;
}

void MoveAttackTrack::Unbind() {
  source = nullptr;
  dest.clear();
  targetPosSet.clear();
  cineControl = nullptr;
  animator = nullptr;
  // The clips hold copies of their own, so clearing the track alone would leave them with the old
  // battle's objects.
  for (const auto& clip : GetClipAssets<MoveAttackClip>()) {
    clip->parent = nullptr;
    clip->source = nullptr;
    clip->dest.clear();
    clip->targetPosSet.clear();
    clip->cineControl = nullptr;
    clip->animator = nullptr;
  }
}

// The track's members have to be set before this runs, as the lists are copied and later changes
// do not reach the clips.
void MoveAttackTrack::FillClips(const scenix::Director& director) {
  const auto parent = director.GetBindingAs<scenix::Transform>(this);
  if (!parent) return;
  for (const auto& clip : GetClipAssets<MoveAttackClip>()) {
    clip->parent = parent;
    clip->source = source;
    clip->dest = dest;
    clip->targetPosSet = targetPosSet;
    clip->cineControl = cineControl;
    clip->animator = animator;
  }
}

namespace {
using Move = MoveAttackBehaviour;
// orgPos and targetPos are each registered twice, so a lookup by either spelling reaches the same
// member.
const auto kMoveAttackBehaviour = RegisterBehaviour<Move>()
                                      .Field<&Move::moveAttackConfig>()
                                      .Field<&Move::dest_camera>()
                                      .Field<&Move::parent>()
                                      .Field<&Move::source>()
                                      .Field<&Move::dest>()
                                      .Field<&Move::destPosition>()
                                      .Field<&Move::cineControl>()
                                      .Field<&Move::animator>()
                                      .Field<&Move::orgPos>()
                                      .Field<&Move::orgPos>("OrgPos")
                                      .Field<&Move::targetPos>()
                                      .Field<&Move::targetPos>("TargetPos")
                                      .Field<&Move::orgSize>()
                                      .Field<&Move::targeSize>()
                                      .Field<&Move::percent>()
                                      .Field<&Move::realMoveAtkCfg>()
                                      .Method<&Move::SetTargetPosition>();
const auto kMoveAttackClip = RegisterClip<MoveAttackClip>()
                                 .Field<&MoveAttackClip::parent>()
                                 .Field<&MoveAttackClip::source>()
                                 .Field<&MoveAttackClip::dest>()
                                 .Field<&MoveAttackClip::targetPosSet>()
                                 .Field<&MoveAttackClip::cineControl>()
                                 .Field<&MoveAttackClip::animator>();
const auto kMoveAttackTrack = RegisterTrack<MoveAttackTrack>()
                                  .Field<&MoveAttackTrack::segment>()
                                  .Field<&MoveAttackTrack::source>()
                                  .Field<&MoveAttackTrack::dest>()
                                  .Field<&MoveAttackTrack::targetPosSet>()
                                  .Field<&MoveAttackTrack::cineControl>()
                                  .Field<&MoveAttackTrack::animator>();
}  // namespace

}  // namespace Druv::Battle
