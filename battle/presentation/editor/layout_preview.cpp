/*
 * Three tools that push a setting into the preview scene when called: the camera's rotation to the
 * background, the layer scales to the hub, and a frozen or moving state to a card. Nothing here
 * runs by frame, so a later turn of the camera needs another call.
 */
#include "battle/presentation/editor/layout_preview.h"

#include "battle/playback/actors/card.h"
#include "battle/playback/layout/battle_component_hub.h"
#include "battle/playback/player/battle_player.h"
#include "battle/presentation/register_global.h"
#include "battle/presentation/stage/lensrig_controller.h"
#include "engine/animation/animator.h"
#include "engine/draw/camera.h"
#include "engine/draw/material.h"
#include "engine/rig/camera_rig.h"

namespace Druv::Battle {

using Preview = BattleLayoutPreview;

// Local rotations are matched, so the two face alike just while their parents are turned alike.
void Preview::SetCameraTrans() const {
  hub->BackGroundRoot->SetLocalRotation(hub->battleCamera->GetTransform()->GetLocalRotation());
}

void Preview::UpdateScale() const {
  hub->layerScale = layerScale;
}

void Preview::ChangeMaterial(scenix::Ref<Card> card, bool useTemp) const {
  card->Initialize();
  if (useTemp)
    card->SetupTempMaterial(tempMat);
  else
    card->RestoreOriginMaterial();
  // Speed 0 holds the current pose. The release sets 1 and not an earlier speed, so a card that
  // ran at 1.5 goes on at 1.
  if (card->animator) card->animator->speed = useTemp ? 0 : 1;
}

static const auto kPreview = RegisterGlobal<Preview, scenix::Component>()
                                 .Field<&Preview::hub>()
                                 .Field<&Preview::tempMat>()
                                 .Field<&Preview::layerScale>()
                                 .Field<&Preview::player>()
                                 .Field<&Preview::maptRoot>()
                                 .Field<&Preview::targetGroup>()
                                 .Field<&Preview::virtualCamera>()
                                 .Field<&Preview::lensrigController>()
                                 .Field<&Preview::CenterTarget>()
                                 .Field<&Preview::ActorRoot>()
                                 .Field<&Preview::curCamPos>()
                                 .Method<&Preview::SetCameraTrans>()
                                 .Method<&Preview::UpdateScale>()
                                 .Method<&Preview::ChangeMaterial>();

}  // namespace Druv::Battle
