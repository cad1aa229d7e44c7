#pragma once

#include <cstdint>
#include <vector>

#include "engine/ui/graphics/graphic.h"

namespace Druv::Script {

// A chart of five or more values: a filled polygon with a band along its outline. It draws nothing
// until it has been given values.
class Radar : public scenix::UIGraphic {
 public:
  // Each is a distance from the centre, clockwise from the top. Fewer than five are reported, and
  // the chart stays as it is.
  void EasyRadar(const std::vector<float>& values);
  void SetTriangles(int32_t edges, const std::vector<scenix::Vector3>& screenPos);
  void InitUV_Index(int32_t triangles, std::vector<int32_t>& index);
  std::vector<scenix::UIVertex> GenerateQuad(const scenix::Vector3& p1,
                                             const scenix::Vector3& p2) const;

  void TestFunc();
  void TestFunc2();

  void OnPopulateMesh(const scenix::SharedMesh& mesh) override;

  std::vector<float> edgeValues;  // kept for scripts
  scenix::Color _edgeColor;
  float _edgeWidth = 1.6f;

 private:
  std::vector<scenix::Vector3> _calcInnerPos;  // the centre, then the rim
  std::vector<int32_t> _triangleIndex;
  std::vector<scenix::Vector2> _uv;
};

}  // namespace Druv::Script
