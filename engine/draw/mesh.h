#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "engine/asset/asset.h"
#include "engine/math/color.h"
#include "engine/math/shapes.h"

namespace scenix {

// Triangles. The lists beside `vertices` have an entry for each vertex, or none. Drawing passes
// over a triangle that names a vertex which isn't there. Main thread.
class Mesh final : public DataAsset {
 public:
  Ref<Mesh> Clone() const;  // the caller destroys it
  void Clear() noexcept;
  void RecalculateBounds() noexcept;

  // Each sub-mesh is drawn with a material of its own.
  int GetSubMeshCount() const noexcept { return static_cast<int>(subMeshStarts.size()) + 1; }
  std::span<const int32_t> GetTriangles(int subMesh) const noexcept;  // empty when there is none

  // Becomes one rectangle in the x-y plane that shows `part` of a texture.
  void SetQuad(const Rect& place, const Rect& part = {0, 0, 1, 1});

  void OnLoaded() override;  // works the bounds out when none are stored

  std::vector<Vector3> vertices;
  std::vector<Pixel> colors;
  std::vector<Vector2> uv;
  std::vector<Vector2> uv2;
  std::vector<Vector3> normals;
  std::vector<Vector4> tangents;
  std::vector<int32_t> triangles;      // three vertices each
  std::vector<int32_t> subMeshStarts;  // where in `triangles` the second and later ones begin
  Bounds bounds;
};

}  // namespace scenix
