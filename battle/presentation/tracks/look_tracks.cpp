/*
 * Each behaviour here samples a curve at the clip's progress in ProcessFrame and writes the value
 * to the node's card, or to the node itself for shrinking. Values are written outright, not added
 * to what was there. The closing value is written apart from the frames, because the last frame
 * may fall short of progress 1 and a play can be cut at any point. It is a fixed value, so writing
 * it in OnClipPause and again in OnGraphStop does no harm. The constants at the end register the
 * types and their members.
 */
#include "battle/presentation/tracks/look_tracks.h"

#include "battle/playback/actors/battle_actor_node.h"
#include "battle/playback/actors/card.h"
#include "battle/presentation/tracks/register_track.h"
#include "engine/math/color.h"
#include "engine/math/scalar.h"

namespace Druv::Battle {

// The mark is set before the first dissolve value is written, so the card's own reset knows of the
// dissolve even when autoReset is off.
void CardDissolveBehaviour::OnClipStart(const Playable&, const FrameData&) {
  if (const auto card = CardOf(node)) card->MarkResetting(CardResetting::CardDisslove);
}

void CardDissolveBehaviour::ProcessFrame(const Playable& playable, const FrameData&, Bound) {
  if (const auto card = CardOf(node)) card->SetDissolve(dissolve.Evaluate(playable.GetProgress()));
}

// This waits for the end of the whole play, not of the clip. A card that has dissolved away stays
// so during later clips and comes back when the graph stops.
void CardDissolveBehaviour::OnGraphStop(const Playable&) {
  if (const auto card = CardOf(node); card && autoReset) card->SetDissolve(0);
}

// ProcessFrame multiplies by this factor, so it has to be set first. With the default of 1,
// seconds would be read as progress. In a clip of 2 seconds the factor is 0.5, and 0.5 seconds in
// gives 0.25.
void GraynessBehaviour::OnGraphStart(const Playable& playable) {
  inverseDuration = InverseDuration(playable);
}

void GraynessBehaviour::ProcessFrame(const Playable& playable, const FrameData&, Bound bound) {
  // The bound object is adopted once and then kept, since OnClipPause and OnGraphStop are not
  // given it. A node that is already set wins over the bound one.
  if (!node) node = AsNode(bound);
  UpdateGrayScale(static_cast<float>(playable.GetTime()) * inverseDuration);
}

void GraynessBehaviour::OnClipPause(const Playable&, const FrameData& frame) {
  // A pause for another reason than the clip's end leaves the grayness where it is.
  if (HasRunOut(frame)) UpdateGrayScale(1);
}

// A play cut halfway jumps to the curve's end value, so a skip and a full run finish with the same
// look.
void GraynessBehaviour::OnGraphStop(const Playable&) {
  UpdateGrayScale(1);
}

void GraynessBehaviour::UpdateGrayScale(float normalized) {
  if (const auto card = CardOf(node)) card->SetGrayness(curve.Evaluate(normalized));
}

void SpriteColorBehaviour::ProcessFrame(const Playable& playable, const FrameData&, Bound) {
  Show(playable.GetProgress());
}

void SpriteColorBehaviour::OnClipPause(const Playable&, const FrameData& frame) {
  if (HasRunOut(frame)) Cleanup();
}

void SpriteColorBehaviour::OnGraphStop(const Playable&) {
  Cleanup();
}

// The final colour is the curve's value at 1, not simply destColor. A curve that comes back to 0
// ends on sourceColor.
void SpriteColorBehaviour::Cleanup() {
  Show(1);
}

void SpriteColorBehaviour::Show(float progress) {
  if (const auto card = CardOf(node)) {
    // With the default colours a curve value of 0.25 keeps white and gives an alpha of 0.75.
    card->SetSpriteColor(scenix::Lerp(sourceColor, destColor, curve.Evaluate(progress)), mask);
  }
}

void SpriteColorClip::Fill(SpriteColorBehaviour& behaviour,
                           const scenix::Director& director) const {
  // The base class fills in its share first; without this call the behaviour would lack what
  // NodeClip hands over.
  NodeClip::Fill(behaviour, director);
  // The clip's mask replaces whatever mask the behaviour carried.
  behaviour.mask = mask;
}

void SpriteSelfLightBehaviour::ProcessFrame(const Playable& playable, const FrameData&, Bound) {
  if (const auto card = CardOf(node))
    card->SetSpriteSelfLight(curve.Evaluate(playable.GetProgress()));
}

void SpriteSelfLightBehaviour::OnClipPause(const Playable&, const FrameData& frame) {
  if (HasRunOut(frame)) Cleanup();
}

void SpriteSelfLightBehaviour::OnGraphStop(const Playable&) {
  Cleanup();
}

// The light ends at the curve's value at 1. To leave no light behind, the curve itself has to
// return to 0.
void SpriteSelfLightBehaviour::Cleanup() {
  if (const auto card = CardOf(node)) card->SetSpriteSelfLight(curve.Evaluate(1));
}

// Two quick dips and a late one.
const scenix::Curve ShrinkBehaviour::attackCurve{{{0, 1},
                                                  {0.078125f, 0.8925696f},
                                                  {0.15625f, 1},
                                                  {0.234375f, 0.8925696f},
                                                  {0.3125f, 1},
                                                  {0.6875f, 1},
                                                  {0.734375f, 0.862918f},
                                                  {1, 1}}};
// A squash, an overshoot, and a settling.
const scenix::Curve ShrinkBehaviour::sufferCurve{
    {{0, 1}, {0.12820514f, 0.77472f}, {0.33333334f, 1.08878f}, {0.5641026f, 0.85357f}, {1, 1}}};

void ShrinkBehaviour::OnGraphStart(const Playable& playable) {
  // The comparison is approximate, so a length that is merely close to zero is refused as well,
  // before a frame asks for progress.
  if (scenix::Approximately(static_cast<float>(playable.GetDuration()), 0)) {
    throw scenix::Error("A TransformTween cannot have a duration of zero.");
  }
  // A preset overwrites the authored curve, while custom leaves it alone. The choice is made once
  // per start, so changing shrink during the play has no effect on it. With attack, progress
  // 0.078125 gives a scale of 0.8925696.
  if (shrink == ShrinkType::attack) animation = attackCurve;
  if (shrink == ShrinkType::suffer) animation = sufferCurve;
}

void ShrinkBehaviour::ProcessFrame(const Playable& playable, const FrameData&, Bound bound) {
  if (!node) node = AsNode(bound);
  if (node) node->SetScale(animation.Evaluate(playable.GetProgress()));
}

void ShrinkBehaviour::OnClipPause(const Playable&, const FrameData& frame) {
  // The scale goes back to 1 rather than to the curve's last value. A custom curve ending at 1.2
  // therefore snaps to 1 here.
  if (node && HasRunOut(frame)) node->SetScale(1);
}

void ShrinkBehaviour::OnGraphStop(const Playable&) {
  // Covers a play that is cut in the middle of a dip, when the clip has not run out.
  if (node) node->SetScale(1);
}

namespace {

// These constants sit at namespace scope, so the registrations run during static initialisation
// without a call from elsewhere.
const auto kDissolve = RegisterBehaviour<CardDissolveBehaviour>()
                           .Field<&CardDissolveBehaviour::dissolve>()
                           .Field<&CardDissolveBehaviour::autoReset>()
                           .Field<&CardDissolveBehaviour::node>();
const auto kDissolveClip = RegisterClip<CardDissolveClip>().Field<&CardDissolveClip::node>();
const auto kDissolveTrack = RegisterTrack<CardDissolveTrack>();

const auto kGrayness = RegisterBehaviour<GraynessBehaviour>()
                           .Field<&GraynessBehaviour::curve>()
                           .Field<&GraynessBehaviour::flashed>()
                           .Field<&GraynessBehaviour::node>()
                           .Field<&GraynessBehaviour::inverseDuration>()
                           .Method<&GraynessBehaviour::UpdateGrayScale>();
const auto kGraynessClip = RegisterClip<GraynessClip>();
const auto kGraynessTrack = RegisterTrack<GraynessTrack>();

const auto kSpriteColorBehaviour = RegisterBehaviour<SpriteColorBehaviour>()
                                       .Field<&SpriteColorBehaviour::sourceColor>()
                                       .Field<&SpriteColorBehaviour::destColor>()
                                       .Field<&SpriteColorBehaviour::curve>()
                                       .Field<&SpriteColorBehaviour::node>()
                                       .Field<&SpriteColorBehaviour::mask>()
                                       .Method<&SpriteColorBehaviour::Cleanup>();
const auto kSpriteColorClip =
    RegisterClip<SpriteColorClip>().Field<&SpriteColorClip::node>().Field<&SpriteColorClip::mask>();

const auto kLight = RegisterBehaviour<SpriteSelfLightBehaviour>()
                        .Field<&SpriteSelfLightBehaviour::lightness>()
                        .Field<&SpriteSelfLightBehaviour::curve>()
                        .Field<&SpriteSelfLightBehaviour::node>()
                        .Method<&SpriteSelfLightBehaviour::Cleanup>();
const auto kLightClip = RegisterClip<SpriteSelfLightClip>().Field<&SpriteSelfLightClip::node>();

// Constants in one source file are initialised from top to bottom. The enum comes first so that it
// is registered before the behaviour that has a field of this type.
const bool kShrinkTypes =
    scenix::RegisterEnum<ShrinkType, ShrinkType::custom, ShrinkType::attack, ShrinkType::suffer>(
        "ShrinkType");
const auto kShrink = RegisterBehaviour<ShrinkBehaviour>()
                         .Field<&ShrinkBehaviour::shrink>()
                         .Field<&ShrinkBehaviour::animation>()
                         .Field<&ShrinkBehaviour::node>()
                         .Field<&ShrinkBehaviour::attackCurve>()
                         .Field<&ShrinkBehaviour::sufferCurve>();
const auto kShrinkClip = RegisterClip<ShrinkClip>();
const auto kShrinkTrack = RegisterTrack<ShrinkTrack>();

}  // namespace

}  // namespace Druv::Battle
