/*
 * Measures three costs of the calls in LuaApiHelper: how the time of overlap queries grows with
 * the number of colliders, what an agent's destination costs on an unchanged mesh against a
 * changed one, and how many allocations repeated nearest-point lookups make. The scenes are built
 * by FastestOverlaps and MakeField, which reset the frame loop before they add objects.
 */
#include <algorithm>
#include <chrono>
#include <limits>

#include "benchmark/compare.h"
#include "engine/frame/frame_loop.h"
#include "engine/physics/navigation.h"
#include "engine/physics/physics.h"
#include "luahost/lua_environment.h"
#include "minigames/lua/lua_api_helper.h"

namespace LuaVmUtil {
namespace {

using namespace scenix;

// The colliders of one process are all in one world, so the two sides can't take turns.
double FastestOverlaps(int colliders) {
  constexpr int kInRow = 32;
  FrameLoop::Reset();
  for (int i = 0; i < colliders; ++i) {
    const Ref<SceneObject> unit = SceneObject::Create("Unit");
    // A grid of 32 columns, 2 apart: collider 33 lands at (2, 0, 2). More colliders add rows and
    // leave the density as it is, so a query meets about as many neighbours among 4,096 as among
    // 512.
    unit->GetTransform()->SetPosition({2 * (i % kInRow), 0, 2 * (i / kInRow)});
    unit->AddComponent<SphereCollider>();
  }
  // Eight slots bound what one query can hand back, whatever the number of colliders.
  const auto found = Druv::Script::LuaEnvironment::LuaEnv()
                         ->Load("return {0, 0, 0, 0, 0, 0, 0, 0}")
                         .Call<LuaTable>();
  std::chrono::duration<double> fastest(std::numeric_limits<double>::infinity());
  for (int round = 0; round < 300; ++round) {
    const auto start = std::chrono::steady_clock::now();
    // Both sizes make 256 queries a round, as the step is 16 for 4,096 colliders and 2 for 512.
    // The count must be at least 256, or the step would be 0 and the loop would never end.
    for (int i = 0; i < colliders; i += colliders / 256) {
      const Vector3 at(2 * (i % kInRow), 0, 2 * (i / kInRow));
      bench::Use(LuaApiHelper::SetOverlapSphereNonAlloc(at.x, at.y, at.z, 2, found, Layers::kAll));
    }
    fastest = std::min<decltype(fastest)>(fastest, std::chrono::steady_clock::now() - start);
  }
  FrameLoop::Reset();
  return fastest.count();
}

const bench::Figure kOverlaps{"overlap queries among 4,096 resting colliders",
                              "x the same among 512", 2,
                              [] { return FastestOverlaps(4096) / FastestOverlaps(512); }};

// A square of 2,048 triangles, with an agent in its corner.
Ref<NavigationMesh> MakeField() {
  constexpr int kSide = 33;
  FrameLoop::Reset();
  const auto mesh = SceneObject::Create("Field")->AddComponent<NavigationMesh>();
  mesh->GetSceneObject()->AddComponent<NavigationAgent>();
  for (int i = 0; i < kSide * kSide; ++i) {
    mesh->vertices.emplace_back(i % kSide, 0, i / kSide);
    // The first column and row have no cell behind them. The other 32 * 32 vertices add two
    // triangles each; vertex 34 adds (34, 33, 1) and (33, 0, 1).
    if (i % kSide == 0 || i < kSide) continue;
    mesh->triangles.insert(mesh->triangles.end(),
                           {i, i - 1, i - kSide, i - 1, i - kSide - 1, i - kSide});
  }
  return mesh;
}

const bench::Row kDestination{
    "a navigation agent's destination on an unchanged mesh", "on one that has changed", 0.2, [] {
      const Ref<NavigationMesh> mesh = MakeField();
      const auto agent = mesh->GetSceneObject()->GetComponent<NavigationAgent>();
      const auto send = [agent] { LuaApiHelper::SetDestinationXYZ(agent, 12, 0, 9); };
      return bench::Pair{send, [=] {
                           mesh->vertices.back().y += 0.001f;
                           send();
                         }};
    }};

// Whatever is built anew takes memory.
const bench::Figure kNearest{
    "100 nearest points of an unchanged navigation mesh", "allocations", 0, [] {
      MakeField();
      float x, y, z;
      // One lookup before the count starts, so that what is built on first use isn't counted.
      LuaApiHelper::FindNearestNavMeshPoint(0, 1, 0, 5, x, y, z);
      const uint64_t before = bench::Allocations();
      for (int i = 0; i < 100; ++i) {
        LuaApiHelper::FindNearestNavMeshPoint(static_cast<float>(i) / 4, 1, 7, 5, x, y, z);
      }
      return static_cast<double>(bench::Allocations() - before);
    }};

}  // namespace
}  // namespace LuaVmUtil
