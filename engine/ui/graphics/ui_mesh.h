#pragma once

#include <array>
#include <memory>
#include <span>
#include <vector>

#include "engine/draw/texture.h"
#include "engine/math/shapes.h"

namespace scenix {

class Mesh;

struct UIVertex {
  Vector3 position{0};
  Pixel color{255, 255, 255, 255};
  Vector2 uv{0};
};

// Corners in the order of a walk around it.
using UIQuad = std::array<UIVertex, 4>;

// The triangles of one graphic, in the space of its rectangle.
class UIMesh {
 public:
  void Clear() noexcept;

  void AddVertex(const Vector3& position, const Pixel& color, const Vector2& uv);
  void AddTriangle(int a, int b, int c);  // throws Error for a vertex that isn't there
  // Four vertices and the triangles 0, 1, 2 and 2, 3, 0.
  void AddQuad(std::span<const UIVertex, 4> corners);
  // From the lower left corner, clockwise.
  void AddRect(const Rect& area, const Pixel& color, const Rect& uv);

  int GetVertexCount() const noexcept { return static_cast<int>(vertices_.size()); }
  const UIVertex& GetVertex(int index) const;  // throws Error when there is none
  void SetVertex(int index, const UIVertex& vertex);
  std::span<UIVertex> GetVertices() noexcept { return vertices_; }
  std::span<const UIVertex> GetVertices() const noexcept { return vertices_; }
  std::span<const int> GetTriangles() const noexcept { return triangles_; }

  // Three vertices for each triangle, so six for a quad.
  std::vector<UIVertex> GetStream() const;
  void AddStream(const std::vector<UIVertex>& stream);

  void CopyTo(Mesh& mesh) const;

 private:
  std::vector<UIVertex> vertices_;
  std::vector<int> triangles_;
};

// As graphics hand it to their effects and to scripts.
using SharedMesh = SharedRef<UIMesh>;

}  // namespace scenix
