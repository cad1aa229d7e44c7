/*
 * Turns a list of values into a polygon around a centre and draws it with a band along its rim.
 * EasyRadar works out the points and has SetTriangles prepare the UVs and the fan's indices, then
 * marks the vertices as dirty. OnPopulateMesh later reads these three stored lists, which must fit
 * one another, and builds the band afresh with GenerateQuad.
 */
#include "ui/mesh/radar.h"

#include "core/logging/trace_log.h"
#include "engine/base/limits.h"
#include "engine/base/log.h"
#include "engine/math/vectors.h"
#include "engine/object/register.h"

namespace Druv::Script {

using scenix::Vector2;
using scenix::Vector3;

namespace {
constexpr int32_t kFewestValues = 5;  // from so many triangles on, the fan closes
}

void Radar::EasyRadar(const std::vector<float>& values) {
  if (values.size() < kFewestValues) {
    Base::TraceLog::PrintError("not less than 5 value!!!");
    return;
  }
  _calcInnerPos = {{0, 0, -1}};
  for (size_t i = 0; i < values.size(); ++i) {
    // Sine for x and cosine for y start at the top and go clockwise. Of five values the second
    // stands at 72 degrees, so a 10 there gives about (9.5, 3.1).
    const double angle =
        2 * std::numbers::pi * static_cast<double>(i) / static_cast<double>(values.size());
    _calcInnerPos.emplace_back(std::sin(angle) * values[i], std::cos(angle) * values[i], -1);
  }
  SetTriangles(static_cast<int32_t>(values.size()), _calcInnerPos);
  SetVerticesDirty();
}

void Radar::SetTriangles(int32_t edges, const std::vector<Vector3>& screenPos) {
  // From five edges on the list also holds the centre, so five edges need six points.
  if (std::ssize(screenPos) - (edges >= kFewestValues ? 1 : 0) != edges) {
    return scenix::Log::Info("invalid arguments->edges != pos's length!!!");
  }
  _uv.clear();
  for (size_t i = 0; i < screenPos.size(); ++i)
    _uv.push_back(i == 0 ? Vector2(0.5f, 0) : Vector2(i % 2, 1));
  InitUV_Index(edges, _triangleIndex);
}

void Radar::InitUV_Index(int32_t triangles, std::vector<int32_t>& index) {
  if (triangles > 0) scenix::CheckedCount(triangles, "triangles of a radar chart");
  index.clear();
  for (int32_t i = 0; i < triangles; ++i) index.insert(index.end(), {0, i + 1, i + 2});
  // The last triangle would name a point past the rim. With five triangles it is (0, 5, 6) and
  // becomes (0, 5, 1), which closes the fan.
  if (triangles >= kFewestValues) index.back() = 1;
}

// Between two points that coincide the band has no width.
std::vector<scenix::UIVertex> Radar::GenerateQuad(const Vector3& p1, const Vector3& p2) const {
  const Vector2 from(p1);
  const Vector2 to(p2);
  const Vector2 along = scenix::Normalized(to - from) * (_edgeWidth / 2);
  // Turns the direction by a quarter so that the result never points downwards, whichever way the
  // edge runs. An edge going right with a width of 1.6 gives (0, 0.8), one going straight down
  // (-0.8, 0).
  const Vector2 aside = along.x > 0 ? Vector2(-along.y, along.x) : Vector2(along.y, -along.x);
  std::vector<scenix::UIVertex> quad;
  for (const Vector2& corner : {from + aside, to + aside, to - aside, from - aside}) {
    quad.push_back({{corner, 0}, ToPixel(_edgeColor)});
  }
  return quad;
}

void Radar::OnPopulateMesh(const scenix::SharedMesh& mesh) {
  if (!mesh) throw scenix::NullReference("there is no mesh to fill");
  if (_calcInnerPos.empty()) return;
  // The fan's indices count from 0, so the centre and rim must be the first vertices in the mesh.
  // The lookup with at() throws if _uv is shorter than the points.
  for (size_t i = 0; i < _calcInnerPos.size(); ++i) {
    mesh->AddVertex(_calcInnerPos[i], ToPixel(GetColor()), _uv.at(i));
  }
  for (size_t i = 0; i < _triangleIndex.size(); i += 3) {
    mesh->AddTriangle(_triangleIndex[i], _triangleIndex[i + 1], _triangleIndex[i + 2]);
  }
  const int firstOfBand = mesh->GetVertexCount();
  const size_t count = _calcInnerPos.size() - 1;
  for (size_t i = 0; i < count; ++i) {
    // The remainder leads the last rim point back to the first, so five points give five quads.
    const auto quad = GenerateQuad(_calcInnerPos[1 + i], _calcInnerPos[1 + (i + 1) % count]);
    mesh->AddQuad(std::span(quad).first<4>());
  }
  // The corners between neighbouring quads, but for the one at the top.
  for (int quad = firstOfBand; quad + 4 < mesh->GetVertexCount(); quad += 4) {
    // In the order of GenerateQuad, +1 and +2 are this quad's two corners at the shared point, and
    // +4 and +7 are the next quad's there. Two triangles fill the gap on whichever side the
    // outline bends.
    mesh->AddTriangle(quad + 1, quad + 2, quad + 4);
    mesh->AddTriangle(quad + 1, quad + 2, quad + 7);
  }
}

void Radar::TestFunc() {}

void Radar::TestFunc2() {
  scenix::Log::Info("TestFunc2---------");
}

namespace {
const auto kRadar = scenix::Register<Radar, scenix::UIGraphic>()
                        .Field<&Radar::edgeValues>()
                        .Field<&Radar::_edgeColor>()
                        .Field<&Radar::_edgeWidth>()
                        .Method<&Radar::EasyRadar>()
                        .Method<&Radar::SetTriangles>()
                        .Method<&Radar::InitUV_Index>()
                        .Method<&Radar::GenerateQuad>()
                        .Method<&Radar::TestFunc>()
                        .Method<&Radar::TestFunc2>()
                        .Method<&Radar::OnPopulateMesh>();
}

}  // namespace Druv::Script
