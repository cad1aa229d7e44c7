#include <cmath>
#include <memory>
#include <vector>

#include "benchmark/compare.h"
#include "engine/draw/camera.h"
#include "engine/frame/frame_loop.h"
#include "engine/frame/time.h"
#include "engine/scene/scene_object.h"
#include "world/batching/lua_barrier_system.h"
#include "world/batching/lua_systems.h"
#include "world/batching/world.h"

namespace Entities {
namespace {

using namespace scenix;

constexpr int kCount = 100'000;

// All march across a map of 1000 by 1000, of which the camera sees a twenty-fifth.
constexpr char kScripts[] = R"(
  local count = 100000
  local function Array(size, fill)
    local array = require "table.new"(size, 0)
    for i = 1, size do array[i] = fill and fill(i) or 0 end
    return array
  end
  local function Place(i) return i * 7919 % 1000 * 1e12 + i * 104729 % 997 * 1e4 end
  local positions, masks = Array(3 * count), Array(count, function(e) return 0x40 + e % 3 end)
  local indexer = Array(99999, function(e) return 100000 + e end)
  local records = Array(6 * count)
  for e = 1, count do
    local a = 6 * e - 5
    records[a], records[a + 1] = 100000 + math.min(e, 99999), 20002
    records[a + 2], records[a + 3], records[a + 4], records[a + 5] = -1e6, Place(e), 1e6, Place(e + 1)
  end
  local world, nothing = CS.Entities.World.Instance, function() end
  world:GetOrCreateSystem(CS.Entities.LuaEntityMovementSystem):PinLuaTable(
      records, Array(count, function(e) return 6 * e - 5 end), positions, masks, indexer, nothing,
      {count, 3, 1, 6}, Array(1000))
  world:GetOrCreateSystem(CS.Entities.LuaEntityCulling):PinLuaTable(
      positions, nil, Array(count, function() return 2 end), Array(count, function() return 61 end),
      masks, Array(count), indexer, nothing, Array(1000), Array(1000), Array(1000), {count, 0, 3, 1}))";

struct Map {
  Map() {
    FrameLoop::Reset();
    const auto object = SceneObject::Create("map");
    object->SetTag("MainCamera");
    object->GetTransform()->SetPosition({500, 100, 500});
    object->GetTransform()->SetEulerAngles({90, 0, 0});
    const auto camera = object->AddComponent<Camera>();
    camera->fieldOfView = 90;
    camera->SetAspect(1);
    frustum = camera->GetFrustum();
    object->AddComponent<World>();
    object->AddComponent<LuaBarrierSystem>();
    scripts.Run(kScripts);
    Frame();
  }

  static void Frame() {
    World::Instance->LateUpdate();
    LuaBarrierSystem::Instance->SyncPointCall();
  }
  static void FrameOnOneThread() {
    Jobs::SetInline(true);
    Frame();
    Jobs::SetInline(false);
  }

  LuaEnv scripts;
  Frustum frustum;
};

// The same decisions on data that no script can touch: unpacked, in floats, and trusted.
struct BareMap {
  struct March {
    int entity;
    float fromTime, toTime;
    Vector2 from, to;
  };

  explicit BareMap(const Frustum& frustum) : view(frustum) {
    const auto place = [](int64_t i) { return Vector2(i * 104729 % 997, i * 7919 % 1000); };
    for (int i = 0; i < kCount; ++i) {
      marches.push_back({i, -1e6, 1e6, place(i + 1), place(i + 2)});
      masks[i] = 0x40 + (i + 1) % 3;
    }
  }

  void Frame() {
    const float now = Time::Now();
    for (const March& march : marches) {
      const float part = (now - march.fromTime) / (march.toTime - march.fromTime);
      const Vector2 at = march.from + (march.to - march.from) * std::clamp(part, 0.f, 1.f);
      positions[march.entity] = {at.x, 0, at.y};
      masks[march.entity] |= 8;
    }
    toLoad.clear();
    toUnload.clear();
    for (int i = 0; i < kCount; ++i) {
      const bool isInRange = lowest[i] <= 3 && 3 <= highest[i];
      if (isInRange != ((masks[i] & 0x40) != 0)) masks[i] = (masks[i] | 8) ^ 0x40;
      const auto distances = view.DistancesOf(positions[i]);
      if (isInRange && view.SeesCube(distances, radii[i] + 3)) {
        if ((masks[i] & 7) == 1 && toLoad.size() < 999) toLoad.push_back(i);
      } else if ((masks[i] & 2) != 0 && !view.SeesCube(distances, 1.3f * radii[i] + 6)) {
        if (toUnload.size() < 999) toUnload.push_back(i);
      }
    }
    bench::Use(toLoad.data());
    bench::Use(toUnload.data());
  }

  SidePlanes view;
  std::vector<March> marches;
  std::vector<Vector3> positions = std::vector<Vector3>(kCount);
  std::vector<float> radii = std::vector<float>(kCount, 2);
  std::vector<int> masks = std::vector<int>(kCount);
  std::vector<int> lowest = std::vector<int>(kCount, 1), highest = std::vector<int>(kCount, 6);
  std::vector<int> toLoad, toUnload;
};

bench::Pair Against(void (*frame)()) {
  const auto map = std::make_shared<Map>();
  return {[map, frame] { frame(); },
          [bare = std::make_shared<BareMap>(map->frustum)] { bare->Frame(); }};
}

const bench::Row kJobs{"moving and culling 100,000 entities of scripts",
                       "a bare loop over plain arrays", 1.0, [] { return Against(&Map::Frame); }};

const bench::Row kOneThread{"moving and culling 100,000 entities of scripts on one thread",
                            "a bare loop over plain arrays", 4.0,
                            [] { return Against(&Map::FrameOnOneThread); }};

const bench::Figure kAllocations{"moving and culling 100,000 entities of scripts, 100 frames",
                                 "allocations", 0, [] {
                                   const Map map;
                                   for (int i = 0; i < 100; ++i) Map::Frame();
                                   const uint64_t before = bench::Allocations();
                                   for (int i = 0; i < 100; ++i) Map::Frame();
                                   return static_cast<double>(bench::Allocations() - before);
                                 }};

}  // namespace
}  // namespace Entities
