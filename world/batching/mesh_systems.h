#pragma once

#include "world/batching/system_base.h"

// These two make the matrices of the store's mesh chunks and have each chunk drawn with them. They
// read transforms, so their work is done when ScheduleUpdate returns.
namespace Entities {

// A sprite's matrix places the unit quad. Five of its elements that a flat quad has no use for
// carry codes (sprite_codes.h): the last row, and z of the third column.
class SpriteMeshSytem : public SystemBase {
 public:
  SystemOrder GetOrder() const override;
  scenix::JobHandle ScheduleUpdate(const scenix::JobHandle& dependon) override;
};

// A skinned mesh's matrix is that of its transform.
class SkinMeshSytem : public SystemBase {
 public:
  SystemOrder GetOrder() const override;
  scenix::JobHandle ScheduleUpdate(const scenix::JobHandle& dependon) override;
};

}  // namespace Entities
