/*
 * Measures frames of movement and culling for 100,000 entities of scripts against a plain loop
 * over the same numbers, and counts the allocations of later frames. Map builds the scene and the
 * Lua tables and runs one frame. BareMap then copies the tables, so both sides start from the same
 * state. Map::Frame lets the world schedule and then completes the jobs, so the time covers their
 * work too.
 */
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

// The script has its own copy of this number, so change both together. Its indexer ends at 99,999,
// because a key keeps its slot in the last five digits. The last two marches therefore both move
// entity 99,999.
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
  positions, masks = Array(3 * count), Array(count, function(e) return 0x40 + e % 3 end)
  radii, levels = Array(count, function() return 2 end), Array(count, function() return 61 end)
  indexer = Array(99999, function(e) return 100000 + e end)
  records, starts = Array(6 * count), Array(count, function(e) return 6 * e - 5 end)
  for e, a in ipairs(starts) do
    records[a], records[a + 1] = 100000 + math.min(e, 99999), 20002
    records[a + 2], records[a + 3] = -1e6, Place(e)
    records[a + 4], records[a + 5] = 1e6, Place(e + 1)
  end
  local world, nothing = CS.Entities.World.Instance, function() end
  world:GetOrCreateSystem(CS.Entities.LuaEntityMovementSystem):PinLuaTable(
      records, starts, positions, masks, indexer, nothing, {count, 3, 1, 6}, Array(1000))
  world:GetOrCreateSystem(CS.Entities.LuaEntityCulling):PinLuaTable(
      positions, nil, radii, levels, masks, Array(count), indexer, nothing,
      Array(1000), Array(1000), Array(1000), {count, 0, 3, 1}))";

struct Map {
  Map() {
    FrameLoop::Reset();
    const auto object = SceneObject::Create("map");
    object->SetTag("MainCamera");
    // From a height of 100 a view of 90 degrees reaches 100 to each side, which makes 200 by 200
    // of the 1000 by 1000.
    object->GetTransform()->SetPosition({500, 100, 500});
    object->GetTransform()->SetEulerAngles({90, 0, 0});
    const auto camera = object->AddComponent<Camera>();
    camera->fieldOfView = 90;
    camera->SetAspect(1);
    frustum = camera->GetFrustum();
    object->AddComponent<World>();
    object->AddComponent<LuaBarrierSystem>();
    scripts.Run(kScripts);
    // Fills the positions, which the script leaves at 0, before a BareMap copies them.
    Frame();
  }

  // Without the sync point the measurement could end while jobs are still running.
  static void Frame() {
    World::Instance->LateUpdate();
    LuaBarrierSystem::Instance->SyncPointCall();
  }
  // Runs the jobs on the calling thread, as the bare loop does its work. The switch is set back
  // for the rows that use workers.
  static void FrameOnOneThread() {
    Jobs::SetInline(true);
    Frame();
    Jobs::SetInline(false);
  }

  LuaEnv scripts;
  Frustum frustum;
};

// The same numbers in vectors, trusted, and only the steps that they lead to.
struct BareMap {
  explicit BareMap(Map& map) : view(map.frustum) {
    for (const auto& [name, array] : {std::pair("positions", &positions),
                                      {"masks", &masks},
                                      {"radii", &radii},
                                      {"levels", &levels},
                                      {"indexer", &indexer},
                                      {"records", &records},
                                      {"starts", &starts}}) {
      *array = map.scripts.GetGlobals().Get<std::vector<double>>(name).value();
      // Lua counts from 1, so a filler in front lets the loops use the scripts' own indices.
      array->insert(array->begin(), 0);
    }
  }

  void Move() {
    const double now = Time::Now();
    // A place is z * 1e12 + x * 1e4. Place(1) is 919 * 1e12 + 44 * 1e4, which gives 440,000 and
    // 9,190,000 here, and (44, 919) after the division by 1e4 below. Both parts stay under 2^24,
    // so a float holds them exactly.
    const auto unpack = [](int64_t place) {
      return Vector2(place % 100'000'000, place / 100'000'000);
    };
    for (int march = 1; march <= kCount; ++march) {
      const double* record = &records[static_cast<int>(starts[march])];
      const int e = static_cast<int>(indexer[static_cast<int>(record[0]) % 100'000]) % 100'000;
      // The second number of a record is 20002, whose last four digits name way point 2, so `to`
      // is record + 4. There to[0] and to[1] are that point's time and place, and to[-2] and
      // to[-1] are those of the point before.
      const double* to = record + 2 * (static_cast<int>(record[1]) % 10'000);
      // The way points' times are -1e6 and 1e6, so the part stays close to one half while `now` is
      // small.
      const auto part = static_cast<float>(std::clamp((now - to[-2]) / (to[0] - to[-2]), 0.0, 1.0));
      const Vector2 at = glm::mix(unpack(to[-1]), unpack(to[1]), part) / 1e4f;
      positions[3 * e - 2] = at.x;
      positions[3 * e - 1] = 0;
      positions[3 * e] = at.y;
      masks[e] = static_cast<int>(masks[e]) | 8;
    }
  }

  void Cull() {
    toLoad.clear();
    toUnload.clear();
    for (int e = 1; e <= kCount; ++e) {
      const auto mask = static_cast<int>(masks[e]);
      const auto range = static_cast<int>(levels[e]);
      const auto radius = static_cast<float>(radii[e]);
      // Levels of 61 mean view levels 1 to 6. The view is at 3, and 61 % 10 = 1 <= 3 and 3 <= 61 /
      // 10 % 10 = 6, so the entity is in range.
      const bool isInRange = range % 10 <= 3 && 3 <= range / 10 % 10;
      // Only a change of range flips 0x40, and it sets 8 as well, the mark that placement looks
      // for.
      if (isInRange != ((mask & 0x40) != 0)) masks[e] = (mask | 8) ^ 0x40;
      const auto distances =
          view.DistancesOf({positions[3 * e - 2], positions[3 * e - 1], positions[3 * e]});
      // The two margins keep an entity at the edge from being loaded and unloaded in turn. With a
      // radius of 2 it loads by a half size of 5 and unloads only when one of 1.3 * 2 + 6 = 8.6 is
      // out of view too.
      if (isInRange && view.SeesCube(distances, radius + 3)) {
        // The scripts' queues have 1000 slots, of which the first holds the count, so 999 entities
        // fit.
        if ((mask & 7) == 1 && toLoad.size() < 999) toLoad.push_back(e);
      } else if ((mask & 2) != 0 && !view.SeesCube(distances, 1.3f * radius + 6)) {
        if (toUnload.size() < 999) toUnload.push_back(e);
      }
    }
  }

  SidePlanes view;
  std::vector<double> positions, masks, radii, levels, indexer, records, starts;
  std::vector<int> toLoad, toUnload;
};

// The first function holds the map, and with it the scripts whose tables the jobs use, for as long
// as the pair is measured. The bare side needs the map only while it is built.
bench::Pair Against(void (*frame)()) {
  const auto map = std::make_shared<Map>();
  return {[map, frame] { frame(); },
          [bare = std::make_shared<BareMap>(*map)] {
            bare->Move();
            bare->Cull();
          }};
}

const bench::Row kJobs{"moving and culling 100,000 entities of scripts",
                       "a bare loop over plain arrays", 1.0, [] { return Against(&Map::Frame); }};

const bench::Row kOneThread{"moving and culling 100,000 entities of scripts on one thread",
                            "a bare loop over plain arrays", 2.5,
                            [] { return Against(&Map::FrameOnOneThread); }};

const bench::Figure kAllocations{"moving and culling 100,000 entities of scripts, 100 frames",
                                 "allocations", 0, [] {
                                   const Map map;
                                   // These frames let buffers grow to their size, so that only the
                                   // hundred after them are counted.
                                   for (int i = 0; i < 100; ++i) Map::Frame();
                                   const uint64_t before = bench::Allocations();
                                   for (int i = 0; i < 100; ++i) Map::Frame();
                                   return static_cast<double>(bench::Allocations() - before);
                                 }};

}  // namespace
}  // namespace Entities
