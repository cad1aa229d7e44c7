/*
 * Copies a transform's position, rotation and scale, all relative to its parent, into a plain
 * value and writes them back later.
 */
#include "battle/presentation/effects/transform_snapshot.h"

#include "battle/presentation/register_global.h"

namespace Druv::Battle {

TransformSnapshot TransformSnapshot::Of(const scenix::Transform& transform) {
  // Aggregate initialisation: the order must match that of the fields in the struct.
  return {transform.GetLocalPosition(), transform.GetLocalRotation(), transform.GetLocalScale()};
}

void TransformSnapshot::Restore(scenix::Transform& transform) const {
  transform.SetLocalPosition(pos);
  transform.SetLocalRotation(rotate);
  transform.SetLocalScale(scale);
}

static const auto kSnapshot = RegisterGlobal<TransformSnapshot>()
                                  .Field<&TransformSnapshot::pos>()
                                  .Field<&TransformSnapshot::rotate>()
                                  .Field<&TransformSnapshot::scale>();

}  // namespace Druv::Battle
