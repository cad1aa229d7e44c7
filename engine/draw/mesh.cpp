/*
 * Builds, copies and cuts up triangle lists. The bounds are a stored result, not worked out on
 * reading, so whoever changes the vertices calls RecalculateBounds afterwards; SetQuad does so
 * itself. Clone and Clear both go through ForEachList.
 */
#include "engine/draw/mesh.h"

#include "engine/math/scalar.h"
#include "engine/object/register.h"

namespace scenix {

namespace {

// Calls `visit` with each of a mesh's lists, as a pointer to the member.
template <class Visit>
void ForEachList(const Visit& visit) {
  // A list that is added to the mesh belongs here as well, or Clone would drop it and Clear would
  // keep it.
  visit(&Mesh::vertices), visit(&Mesh::colors), visit(&Mesh::uv), visit(&Mesh::uv2);
  visit(&Mesh::normals), visit(&Mesh::tangents), visit(&Mesh::triangles);
  visit(&Mesh::subMeshStarts);
}

const auto kMesh = Register<Mesh, DataAsset>()
                       .Field<&Mesh::vertices>()
                       .Field<&Mesh::colors>()
                       .Field<&Mesh::uv>()
                       .Field<&Mesh::uv2>()
                       .Field<&Mesh::normals>()
                       .Field<&Mesh::tangents>()
                       .Field<&Mesh::triangles>()
                       .Field<&Mesh::subMeshStarts>()
                       .Field<&Mesh::bounds>()
                       .Property<&Mesh::GetSubMeshCount>("subMeshCount")
                       .Method<&Mesh::Clone>()
                       .Method<&Mesh::Clear>()
                       .Method<&Mesh::RecalculateBounds>();

}  // namespace

Ref<Mesh> Mesh::Clone() const {
  auto* copy = Create<Mesh>();
  copy->SetName(GetName());
  ForEachList([&](auto list) { copy->*list = this->*list; });
  copy->bounds = bounds;
  return copy;
}

void Mesh::Clear() noexcept {
  ForEachList([this](auto list) { (this->*list).clear(); });
  bounds = {};
}

void Mesh::RecalculateBounds() noexcept {
  // Starting from a vertex and not from zero keeps the origin out of the box of a mesh that lies
  // away from it.
  Vector3 min = vertices.empty() ? Vector3(0) : vertices.front();
  Vector3 max = min;
  for (const Vector3& vertex : vertices) {
    min = glm::min(min, vertex);
    max = glm::max(max, vertex);
  }
  bounds = Bounds::Between(min, max);
}

std::span<const int32_t> Mesh::GetTriangles(int subMesh) const noexcept {
  if (subMesh < 0 || subMesh >= GetSubMeshCount()) return {};
  const auto index = static_cast<size_t>(subMesh);
  const auto count = static_cast<int32_t>(triangles.size());
  // Nothing checks the starts when they are set, so they are clamped here, and a range can come
  // out empty but not negative. With 12 indices and starts {6}, sub-mesh 0 is 0 to 6 and sub-mesh
  // 1 is 6 to 12, the ends excluded.
  const int32_t begin = index == 0 ? 0 : Clamp(subMeshStarts[index - 1], 0, count);
  const int32_t end =
      index == subMeshStarts.size() ? count : Clamp(subMeshStarts[index], begin, count);
  return {triangles.begin() + begin, triangles.begin() + end};
}

void Mesh::SetQuad(const Rect& place, const Rect& part) {
  Clear();
  for (const Vector2 corner : {Vector2(0, 0), Vector2(0, 1), Vector2(1, 1), Vector2(1, 0)}) {
    vertices.emplace_back(place.Min() + place.Size() * corner, 0);
    uv.push_back(part.Min() + part.Size() * corner);
  }
  // Both halves share the diagonal from corner 0 to corner 2.
  triangles = {0, 1, 2, 2, 3, 0};
  RecalculateBounds();
}

void Mesh::OnLoaded() {
  if (bounds == Bounds()) RecalculateBounds();
}

}  // namespace scenix
