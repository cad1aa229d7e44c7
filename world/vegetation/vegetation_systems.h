#pragma once

#include <memory>
#include <vector>

#include "engine/entity/entity_system.h"
#include "engine/frame/jobs.h"
#include "world/vegetation/quad_tree.h"

namespace Scenix::Entities {

// Shows and hides the sections of the plants by the main camera. A job decides in one frame what
// the next one does.
class VegetationSectionSystem : public scenix::EntitySystem {
 public:
  // In the place of the one before; null: none.
  void SetTree(scenix::SharedRef<QuadTree> tree);
  const scenix::SharedRef<QuadTree>& GetTree() const noexcept { return tree_; }
  // The level of the plants that are drawn; -1: none.
  void SetViewLodIndex(int level);

  Place GetPlace() const override;
  void OnUpdate() override;
  void OnDestroy() override;

 private:
  scenix::SharedRef<QuadTree> tree_;
  int viewLodIndex_ = -1;

  scenix::JobHandle job_;
  ::Entities::SidePlanes view_;  // these two are the job's
  std::vector<int> changed_;
};

// An entity with this asks for the end of these plants, and its own.
struct VegetationCleanupRequestTag {
  scenix::SharedRef<const QuadTree> tree;
};

class VegetationCleanupSystem : public scenix::EntitySystem {
 public:
  Place GetPlace() const override;
  void OnUpdate() override;
};

}  // namespace Scenix::Entities
