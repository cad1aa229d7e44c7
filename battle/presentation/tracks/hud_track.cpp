/*
 * Fades a node's hud along a clip: clears it at the start, sets its alpha from a curve on each
 * frame and restores it when the graph stops. A missing node or hud is passed over at each step.
 */
#include "battle/presentation/tracks/hud_track.h"

#include "battle/playback/actors/battle_actor_node.h"
#include "battle/presentation/hud/battle_hud.h"
#include "battle/presentation/tracks/register_track.h"

namespace Druv::Battle {

void HudBehaviour::OnClipStart(const Playable&, const FrameData&) {
  if (node && node->Hud) node->Hud->Clear();
}

void HudBehaviour::ProcessFrame(const Playable& playable, const FrameData&, Bound) {
  if (node && node->Hud) node->Hud->SetAlpha(alpha.Evaluate(playable.GetProgress()));
}

void HudBehaviour::OnGraphStop(const Playable&) {
  // The default curve ends at 0, which would leave the hud invisible after the play.
  if (node && node->Hud) node->Hud->SetAlpha(1);
}

namespace {
const auto kHudBehaviour =
    RegisterBehaviour<HudBehaviour>().Field<&HudBehaviour::alpha>().Field<&HudBehaviour::node>();
const auto kHudClip = RegisterClip<HudClip>().Field<&HudClip::node>();
const auto kHudTrack = RegisterTrack<HudTrack>();
}  // namespace

}  // namespace Druv::Battle
