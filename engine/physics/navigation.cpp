/*
 * Chooses among the running meshes, keeps their ground up to date, and walks agents along the ways
 * found. Each question passes through `GetGround`, which rebuilds a ground whose lists or
 * transform differ, and the nearest footing decides which mesh answers. A way stays on that one
 * mesh. An agent keeps the corners still ahead of it, and `Update` uses them up from the front.
 */
#include "engine/physics/navigation.h"

#include <algorithm>
#include <limits>
#include <utility>

#include "engine/frame/time.h"
#include "engine/object/register.h"
#include "engine/scene/transform.h"

namespace scenix {

namespace {

// How far from the ground an agent still stands on it.
constexpr float kStandingDistance = 0.5f;

}  // namespace

// Scripts write into the lists as they like, so these are compared: a thousandth of a rebuilding.
const Ground& NavigationMesh::GetGround() {
  const Matrix4 toWorld = GetTransform()->GetLocalToWorld();
  if (!ground_ || !ground_->IsOf(vertices, triangles, toWorld)) {
    ground_.emplace(vertices, triangles, toWorld);
  }
  return *ground_;
}

std::optional<NavigationMesh::Footing> NavigationMesh::FindFooting(const Vector3& point,
                                                                   float maxDistance) {
  std::optional<Footing> nearest;
  for (const auto& [id, mesh] : Running()) {
    const Ground& ground = mesh->GetGround();
    const std::optional<Ground::Place> place = ground.FindNearest(point, maxDistance);
    // Meshes come by instance id, so with a strict comparison the earlier made wins a tie.
    if (place && (!nearest || place->distance < nearest->place.distance)) {
      // The pointer leads into the mesh's own `ground_`, so a footing is to be used at once,
      // before the mesh changes or goes.
      nearest = Footing{&ground, *place};
    }
  }
  return nearest;
}

std::optional<Vector3> NavigationMesh::FindNearest(const Vector3& point, float maxDistance) {
  const std::optional<Footing> footing = FindFooting(point, maxDistance);
  return footing ? std::optional(footing->place.point) : std::nullopt;
}

std::vector<Vector3> NavigationMesh::FindPath(const Vector3& from, const Vector3& to) {
  // Any distance will do for the start here; it is the agent that insists on standing close.
  const std::optional<Footing> start = FindFooting(from, std::numeric_limits<float>::infinity());
  return start ? start->ground->FindPath(start->place, to) : std::vector<Vector3>();
}

bool NavigationAgent::IsOnMesh() const {
  return IsActiveAndEnabled() &&
         NavigationMesh::FindNearest(GetTransform()->GetPosition(), kStandingDistance);
}

bool NavigationAgent::SetDestination(const Vector3& destination) {
  // Clearing first means that a refused destination also ends the walk under way.
  path_.clear();
  if (IsOnMesh()) path_ = NavigationMesh::FindPath(GetTransform()->GetPosition(), destination);
  return !path_.empty();
}

float NavigationAgent::GetRemainingDistance() const {
  float distance = 0;
  Vector3 at = GetTransform()->GetPosition();
  // `exchange` hands out the previous corner while `at` moves on: from 0 over corners at 3 and 5
  // it adds 3 and 2.
  for (const Vector3& corner : path_) distance += glm::distance(std::exchange(at, corner), corner);
  return distance;
}

void NavigationAgent::Update() {
  if (isStopped || path_.empty()) return;
  Vector3 at = GetTransform()->GetPosition();
  // At speed 3.5 a frame of 0.02 allows 0.07. Near the end the rest of the way, less the stopping
  // distance, is the limit; within that distance it is 0 or less and the agent stays put.
  float stride = std::min(speed * Time::Delta(), GetRemainingDistance() - stoppingDistance);
  while (stride > 0 && !path_.empty()) {
    const float distance = glm::distance(at, path_.front());
    // `stride` is above 0 here, so `distance` is too and the division holds.
    if (distance > stride) {
      at += (path_.front() - at) * (stride / distance);
      break;
    }
    // One stride may pass several corners. With 5 to go and corners 3 and then 4 further on, 2 are
    // left after the first, which is half of the next stretch.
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
