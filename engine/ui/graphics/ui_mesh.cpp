/*
 * Collects vertices and the triangles that index them, then hands both to a mesh for drawing.
 * Effects can take the triangles out as a flat stream of three vertices each, change it and add it
 * back. Indices are checked when a triangle is added, and vertices are removed only together with
 * all triangles, so later reads need no check.
 */
#include "engine/ui/graphics/ui_mesh.h"

#include "engine/draw/mesh.h"
#include "engine/object/register.h"

namespace scenix {

void UIMesh::Clear() noexcept {
  vertices_.clear();
  triangles_.clear();
}

void UIMesh::AddVertex(const Vector3& position, const Pixel& color, const Vector2& uv) {
  vertices_.push_back({position, color, uv});
}

void UIMesh::AddTriangle(int a, int b, int c) {
  // Called only for its error: all three are checked before anything is stored, so a bad index
  // leaves the mesh as it was.
  for (const int index : {a, b, c}) GetVertex(index);
  triangles_.insert(triangles_.end(), {a, b, c});
}

void UIMesh::AddQuad(std::span<const UIVertex, 4> corners) {
  const int first = GetVertexCount();
  vertices_.insert(vertices_.end(), corners.begin(), corners.end());
  // Two triangles share the diagonal from the first corner to the third, so the corners have to
  // come in order around the quad.
  triangles_.insert(triangles_.end(), {first, first + 1, first + 2, first + 2, first + 3, first});
}

void UIMesh::AddRect(const Rect& area, const Pixel& color, const Rect& uv) {
  const auto corner = [&](float x, float y) {
    const Vector2 part(x, y);
    return UIVertex{{area.Min() + area.Size() * part, 0}, color, uv.Min() + uv.Size() * part};
  };
  // Clockwise from the bottom left, with y going up.
  AddQuad(UIQuad{corner(0, 0), corner(0, 1), corner(1, 1), corner(1, 0)});
}

const UIVertex& UIMesh::GetVertex(int index) const {
  if (index < 0 || index >= GetVertexCount()) {
    throw Error(Format("a mesh of {0} vertices has none at {1}", vertices_.size(), index));
  }
  return vertices_[index];
}

void UIMesh::SetVertex(int index, const UIVertex& vertex) {
  GetVertex(index);
  vertices_[index] = vertex;
}

// Shared vertices are repeated for each triangle: a quad's 4 become 6.
std::vector<UIVertex> UIMesh::GetStream() const {
  std::vector<UIVertex> stream;
  stream.reserve(triangles_.size());
  for (const int index : triangles_) stream.push_back(vertices_[index]);
  return stream;
}

void UIMesh::AddStream(const std::vector<UIVertex>& stream) {
  // Drops an incomplete triangle at the end: of 7 vertices, 6 are added.
  for (size_t i = 0; i < stream.size() / 3 * 3; ++i) {
    // The count before the vertex is added is the index it is about to get.
    triangles_.push_back(GetVertexCount());
    vertices_.push_back(stream[i]);
  }
}

// Positions, colours and uvs stay in step, as one index picks from all three.
void UIMesh::CopyTo(Mesh& mesh) const {
  mesh.Clear();
  for (const UIVertex& vertex : vertices_) {
    mesh.vertices.push_back(vertex.position);
    mesh.colors.push_back(vertex.color);
    mesh.uv.push_back(vertex.uv);
  }
  mesh.triangles = triangles_;
}

namespace {
const auto kVertex = Register<UIVertex>()
                         .Field<&UIVertex::position>()
                         .Field<&UIVertex::color>()
                         .Field<&UIVertex::uv>();
const auto kMesh = Register<UIMesh>()
                       .Property<&UIMesh::GetVertexCount>("vertexCount")
                       .Method<&UIMesh::Clear>()
                       .Method<&UIMesh::AddVertex>()
                       .Method<&UIMesh::AddTriangle>()
                       .Method<&UIMesh::AddRect>()
                       .Method<&UIMesh::GetVertex>()
                       .Method<&UIMesh::SetVertex>()
                       .Method<&UIMesh::GetStream>()
                       .Method<&UIMesh::AddStream>();
}  // namespace

}  // namespace scenix
