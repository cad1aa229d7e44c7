#include "engine/physics/navigation.h"

#include <algorithm>
#include <array>
#include <functional>
#include <limits>
#include <map>
#include <queue>
#include <utility>

#include "engine/frame/time.h"
#include "engine/object/register.h"
#include "engine/scene/transform.h"

namespace scenix {

namespace {

constexpr float kNoWay = std::numeric_limits<float>::infinity();
// How far from the ground an agent still stands on it.
constexpr float kStandingDistance = 0.5f;

struct Triangle {
  std::array<int32_t, 3> indices;
  std::array<Vector3, 3> corners;  // in the world

  Vector3 GetCenter() const { return (corners[0] + corners[1] + corners[2]) / 3.0f; }
};

std::vector<Triangle> TrianglesOf(const NavigationMesh& mesh) {
  std::vector<Triangle> found;
  const Matrix4 toWorld = mesh.GetTransform()->GetLocalToWorld();
  const auto isVertex = [&](int32_t index) {
    return index >= 0 && static_cast<size_t>(index) < mesh.vertices.size();
  };
  for (size_t i = 0; i + 3 <= mesh.triangles.size(); i += 3) {
    Triangle triangle{{mesh.triangles[i], mesh.triangles[i + 1], mesh.triangles[i + 2]}, {}};
    if (!std::ranges::all_of(triangle.indices, isVertex)) continue;
    for (size_t corner = 0; corner < 3; ++corner) {
      triangle.corners[corner] = toWorld * Vector4(mesh.vertices[triangle.indices[corner]], 1);
    }
    found.push_back(triangle);
  }
  return found;
}

Vector3 ClosestPoint(const Triangle& triangle, const Vector3& point) {
  const auto& corners = triangle.corners;
  const Vector3 normal = glm::cross(corners[1] - corners[0], corners[2] - corners[0]);
  bool isAbove = normal != Vector3(0);
  Vector3 onEdge = corners[0];
  for (size_t i = 0; i < 3; ++i) {
    const Vector3 edge = corners[(i + 1) % 3] - corners[i];
    if (edge == Vector3(0)) continue;
    if (glm::dot(glm::cross(edge, point - corners[i]), normal) < 0) isAbove = false;
    const float share = glm::dot(point - corners[i], edge) / glm::dot(edge, edge);
    const Vector3 candidate = corners[i] + edge * std::clamp(share, 0.0f, 1.0f);
    if (glm::distance(candidate, point) < glm::distance(onEdge, point)) onEdge = candidate;
  }
  if (!isAbove) return onEdge;
  return point - normal * (glm::dot(point - corners[0], normal) / glm::dot(normal, normal));
}

// A point of the ground, with the mesh that it belongs to.
struct Place {
  std::vector<Triangle> mesh;
  size_t triangle = 0;
  Vector3 point{0};
  float distance = kNoWay;
};

Place FindPlace(const Vector3& near) {
  Place place;
  for (const auto& [id, component] : NavigationMesh::Running()) {
    std::vector<Triangle> mesh = TrianglesOf(*component);
    const float before = place.distance;
    for (size_t i = 0; i < mesh.size(); ++i) {
      const Vector3 point = ClosestPoint(mesh[i], near);
      const float distance = glm::distance(point, near);
      if (distance < place.distance) place = {{}, i, point, distance};
    }
    if (place.distance < before) place.mesh = std::move(mesh);
  }
  return place;
}

// Above 0 when, seen from above and from `from`, `b` lies to the left of `a`.
float Turn(const Vector3& from, const Vector3& a, const Vector3& b) {
  return (a.x - from.x) * (b.z - from.z) - (a.z - from.z) * (b.x - from.x);
}

// An edge that a way crosses, as the walker sees it.
struct Gate {
  Vector3 left, right;
};

// How a triangle is reached from the start.
struct Approach {
  float length = kNoWay;
  size_t previous = 0;
  Gate gate{};
};

std::vector<Approach> FindApproaches(const std::vector<Triangle>& mesh, size_t start) {
  const auto edgeOf = [&](size_t triangle, size_t edge) -> std::pair<int32_t, int32_t> {
    return std::minmax(mesh[triangle].indices[edge], mesh[triangle].indices[(edge + 1) % 3]);
  };
  std::map<std::pair<int32_t, int32_t>, std::vector<size_t>> sharing;
  for (size_t i = 0; i < mesh.size(); ++i) {
    for (size_t edge = 0; edge < 3; ++edge) sharing[edgeOf(i, edge)].push_back(i);
  }

  std::vector<Approach> approaches(mesh.size());
  using Open = std::pair<float, size_t>;
  std::priority_queue<Open, std::vector<Open>, std::greater<>> open;
  open.emplace(approaches[start].length = 0, start);
  while (!open.empty()) {
    const auto [length, at] = open.top();
    open.pop();
    if (length > approaches[at].length) continue;
    const Vector3 center = mesh[at].GetCenter();
    for (size_t edge = 0; edge < 3; ++edge) {
      Gate gate{mesh[at].corners[edge], mesh[at].corners[(edge + 1) % 3]};
      if (Turn(center, gate.right, gate.left) < 0) std::swap(gate.left, gate.right);
      for (const size_t next : sharing[edgeOf(at, edge)]) {
        const float further = length + glm::distance(center, mesh[next].GetCenter());
        if (!(further < approaches[next].length)) continue;
        approaches[next] = {further, at, gate};
        open.emplace(further, next);
      }
    }
  }
  return approaches;
}

// Pulls a string through the gates, the last of which is the goal. The view from the latest corner
// narrows with each gate; where it closes, the string bends around the side that closed it.
std::vector<Vector3> PullString(Vector3 corner, const std::vector<Gate>& gates) {
  std::vector<Vector3> path;
  for (size_t first = 0; first < gates.size();) {
    size_t left = first, right = first, next = first + 1;
    Vector3 bend = gates.back().left;
    size_t bentAt = gates.size() - 1;
    for (; next < gates.size(); ++next) {
      if (Turn(corner, gates[left].left, gates[next].right) > 0) {
        bend = gates[bentAt = left].left;
        break;
      }
      if (Turn(corner, gates[right].right, gates[next].left) < 0) {
        bend = gates[bentAt = right].right;
        break;
      }
      if (Turn(corner, gates[right].right, gates[next].right) >= 0) right = next;
      if (Turn(corner, gates[left].left, gates[next].left) <= 0) left = next;
    }
    if (path.empty() || bend != corner) path.push_back(corner = bend);
    first = bentAt + 1;
  }
  return path;
}

}  // namespace

std::optional<Vector3> NavigationMesh::FindNearest(const Vector3& point, float maxDistance) {
  const Place place = FindPlace(point);
  if (place.mesh.empty() || !(place.distance <= maxDistance)) return std::nullopt;
  return place.point;
}

std::vector<Vector3> NavigationMesh::FindPath(const Vector3& from, const Vector3& to) {
  const Place start = FindPlace(from);
  if (start.mesh.empty()) return {};
  const std::vector<Approach> approaches = FindApproaches(start.mesh, start.triangle);

  size_t last = start.triangle;
  Vector3 goal = start.point;
  for (size_t i = 0; i < approaches.size(); ++i) {
    if (approaches[i].length == kNoWay) continue;
    const Vector3 point = ClosestPoint(start.mesh[i], to);
    if (glm::distance(point, to) < glm::distance(goal, to)) last = i, goal = point;
  }

  std::vector<Gate> gates = {{goal, goal}};
  for (; last != start.triangle; last = approaches[last].previous) {
    gates.push_back(approaches[last].gate);
  }
  std::reverse(gates.begin(), gates.end());
  return PullString(start.point, gates);
}

bool NavigationAgent::IsOnMesh() const {
  return IsActiveAndEnabled() &&
         NavigationMesh::FindNearest(GetTransform()->GetPosition(), kStandingDistance);
}

bool NavigationAgent::SetDestination(const Vector3& destination) {
  path_.clear();
  if (IsOnMesh()) path_ = NavigationMesh::FindPath(GetTransform()->GetPosition(), destination);
  return !path_.empty();
}

float NavigationAgent::GetRemainingDistance() const {
  float distance = 0;
  Vector3 at = GetTransform()->GetPosition();
  for (const Vector3& corner : path_) distance += glm::distance(std::exchange(at, corner), corner);
  return distance;
}

void NavigationAgent::Update() {
  if (isStopped || path_.empty()) return;
  Vector3 at = GetTransform()->GetPosition();
  float stride = std::min(speed * Time::Delta(), GetRemainingDistance() - stoppingDistance);
  while (stride > 0 && !path_.empty()) {
    const float distance = glm::distance(at, path_.front());
    if (distance > stride) {
      at += (path_.front() - at) * (stride / distance);
      break;
    }
    at = path_.front();
    path_.erase(path_.begin());
    stride -= distance;
  }
  GetTransform()->SetPosition(at);
}

namespace {

const auto kMesh = Register<NavigationMesh, Component>()
                       .Field<&NavigationMesh::vertices>()
                       .Field<&NavigationMesh::triangles>()
                       .Method<&NavigationMesh::FindNearest>()
                       .Method<&NavigationMesh::FindPath>();

const auto kAgent = Register<NavigationAgent, Component>()
                        .Field<&NavigationAgent::speed>()
                        .Field<&NavigationAgent::stoppingDistance>()
                        .Field<&NavigationAgent::isStopped>()
                        .Property<&NavigationAgent::IsOnMesh>("isOnMesh")
                        .Property<&NavigationAgent::GetRemainingDistance>("remainingDistance")
                        .Method<&NavigationAgent::SetDestination>();

}  // namespace

}  // namespace scenix
