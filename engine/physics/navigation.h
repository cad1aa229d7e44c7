#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "engine/math/math.h"
#include "engine/physics/ground.h"
#include "engine/physics/listed.h"

namespace scenix {

// Ground that agents can walk on: triangles in the object's own space. Two are joined where they
// have two vertices in common.
class NavigationMesh : public Listed<NavigationMesh> {
 public:
  std::vector<Vector3> vertices;
  std::vector<int32_t> triangles;  // three indices for each; one with a bad index doesn't count

  // Of all enabled meshes; nothing when none is within `maxDistance`.
  static std::optional<Vector3> FindNearest(const Vector3& point, float maxDistance);
  // The corners of a way over the mesh that is nearest to `from`, without the start. It ends as
  // near to `to` as one can get. Empty when there is no mesh.
  static std::vector<Vector3> FindPath(const Vector3& from, const Vector3& to);

 private:
  struct Footing {
    const Ground* ground;
    Ground::Place place;
  };

  static std::optional<Footing> FindFooting(const Vector3& point, float maxDistance);
  const Ground& GetGround();

  std::optional<Ground> ground_;  // made anew when the mesh has changed or moved
};

// Walks its object over the navigation mesh.
class NavigationAgent : public Component {
 public:
  float speed = 3.5f;
  float stoppingDistance = 0;
  bool isStopped = false;

  // Enabled, and standing on a mesh.
  bool IsOnMesh() const;
  // False, and the agent stands still, when it is on no mesh.
  bool SetDestination(const Vector3& destination);
  float GetRemainingDistance() const;

  void Update() override;
  void OnDisable() override { path_.clear(); }

 private:
  std::vector<Vector3> path_;
};

}  // namespace scenix
