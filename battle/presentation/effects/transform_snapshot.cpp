#include "battle/presentation/effects/transform_snapshot.h"

#include "engine/object/register.h"

namespace Druv::Battle {

TransformSnapshot TransformSnapshot::Of(const scenix::Transform& transform) {
  return {transform.GetLocalPosition(), transform.GetLocalRotation(), transform.GetLocalScale()};
}

void TransformSnapshot::Restore(scenix::Transform& transform) const {
  transform.SetLocalPosition(pos);
  transform.SetLocalRotation(rotate);
  transform.SetLocalScale(scale);
}

static const auto kSnapshot = scenix::Register<TransformSnapshot>()
                                  .Field<&TransformSnapshot::pos>()
                                  .Field<&TransformSnapshot::rotate>()
                                  .Field<&TransformSnapshot::scale>();

}  // namespace Druv::Battle
