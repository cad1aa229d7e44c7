#pragma once

#include <cstdint>
#include <string>

#include "engine/scene/component.h"

namespace scenix {
class Mesh;
class SkinnedMeshRenderer;
class Value;
}  // namespace scenix

namespace Druv::Battle {

// A skinned part of a model that ships with a simplified mesh. The full one is loaded from a bundle
// of its own when it is first wanted, and held until the part ends.
class CardMeshSimplify : public scenix::Component {
 public:
  static bool ForceUseMeshSimplify();
  void SetMeshSimplify(bool useMeshSimplify);

  static inline int32_t minLOD = 0;  // 1: every part that has a simplified mesh shows it

  scenix::Ref<scenix::SkinnedMeshRenderer> skin;  // else the one on its object
  std::string originalMeshABName;
  scenix::Ref<scenix::Mesh> originalMesh;
  scenix::Ref<scenix::Mesh> simplifyMesh;
  bool hasLoad = false;  // a load was started
  bool bDestroyed = false;

 protected:
  void OnEnd() override;  // not OnDestroy: a part that was never active has loaded too

 private:
  void LoadFullMesh();
  void TakeFullMesh(const std::string& bundle, const scenix::Value& asset);

  bool wantsFullMesh_ = false;
  std::string heldBundle_;  // from the answer on
};

}  // namespace Druv::Battle
