/*
 * Converts between a matrix and a transform of position, rotation and one scale, and registers
 * components that tell how an entity is drawn.
 */
#include "engine/entity/components.h"

#include "engine/math/rotation.h"
#include "engine/math/vectors.h"
#include "engine/object/register.h"

namespace scenix {

// Takes the rotation from the normalized third and second columns, as forward and up. Uneven
// scales aren't kept: columns of lengths 1, 2 and 3 give Scale 3, with which ToMatrix stretches
// all three axes alike.
LocalTransform LocalTransform::FromMatrix(const Matrix4& matrix) noexcept {
  const glm::mat3 axes(matrix);
  return {matrix[3], std::max({glm::length(axes[0]), glm::length(axes[1]), glm::length(axes[2])}),
          LookRotation(Normalized(axes[2]), Normalized(axes[1]))};
}

Matrix4 LocalTransform::ToMatrix() const noexcept {
  return Compose(Position, Rotation, Vector3(Scale));
}

namespace {
const auto kMeshes = Register<RenderMeshArray>();
const auto kMeshInfo = Register<MaterialMeshInfo>()
                           .Field<&MaterialMeshInfo::Material>()
                           .Field<&MaterialMeshInfo::Mesh>()
                           .Field<&MaterialMeshInfo::SubMesh>();
const auto kFilter = Register<RenderFilterSettings>()
                         .Field<&RenderFilterSettings::Layer>()
                         .Field<&RenderFilterSettings::SortingOrder>()
                         .Field<&RenderFilterSettings::RenderingLayerMask>()
                         .Field<&RenderFilterSettings::CastShadows>()
                         .Field<&RenderFilterSettings::ReceiveShadows>();
}  // namespace

}  // namespace scenix
