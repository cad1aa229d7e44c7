#pragma once

#include <vector>

#include "engine/scene/transform.h"

namespace scenix {
class Material;
class TargetGroup;
class VirtualCamera;
}  // namespace scenix

namespace Druv::Battle {

class BattleComponentHub;
class BattlePlayer;
class Card;
class LensrigController;

// The tools of the scene in which artists look at a layout.
class BattleLayoutPreview : public scenix::Component {
 public:
  void SetCameraTrans() const;  // turns the background as the camera is turned
  void UpdateScale() const;     // gives the hub `layerScale`
  // Freezes the card in `tempMat`, or lets it move in its own materials again.
  void ChangeMaterial(scenix::Ref<Card> card, bool useTemp) const;

  scenix::Ref<BattleComponentHub> hub;
  scenix::Ref<scenix::Material> tempMat;
  std::vector<float> layerScale = {1, 1, 1.3f, 1.3f};

  // Set in the scene for the artists' own use.
  scenix::Ref<BattlePlayer> player;
  scenix::Ref<scenix::Transform> maptRoot;
  scenix::Ref<scenix::TargetGroup> targetGroup;
  scenix::Ref<scenix::VirtualCamera> virtualCamera;
  scenix::Ref<LensrigController> lensrigController;
  scenix::Ref<scenix::Transform> CenterTarget;
  scenix::Ref<scenix::Transform> ActorRoot;
  scenix::Vector3 curCamPos{0};
};

}  // namespace Druv::Battle
