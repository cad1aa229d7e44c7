/*
 * Drives the batching systems from Lua tables, as scripts do, and checks what comes back in
 * queues, masks, positions and transforms. LuaSystemsTest sets up a world with a barrier and the
 * script helpers; PlacementTest adds scene objects and PointCloudTest a set of points. The Lua
 * function Frame steps the loop and then calls the sync point, so the results of the jobs can be
 * read at once. Add, March and Point count up shared tables, so the order of the calls decides the
 * slots that the expected queues name.
 */
#include "world/batching/lua_barrier_system.h"
#include "world/batching/world.h"
#include "world/test_map.h"

namespace Entities {
namespace {

using namespace scenix;

// The scripts' side of a map with room for 200 entities and 10 marches.
class LuaSystemsTest : public MapTest {
 protected:
  // Add takes the next entity slot and counts it in view[1]. March gives each march ten numbers: a
  // head of two and room for four way points of two. March(1, 2, 0, path) with three points writes
  // 100001, the key of entity 1, and then 0 * 1e8 + 3 * 1e4 + 2 = 30002, which says that there are
  // three points and that the second is next.
  LuaSystemsTest() {
    Make<World>();
    Make<LuaBarrierSystem>();
    Give("Now", Delegate<double()>([] { return Time::Now(); }));
    Run(R"(
      function System(name) return CS.Entities.World.Instance:GetOrCreateSystem(CS.Entities[name]) end
      function Frame() Step() CS.Entities.LuaBarrierSystem.Instance:SyncPointCall() end
      WAITS, LOADED, DIRTY, HUD, CANVAS, IN_RANGE, INNER, ON_HUB = 1, 2, 8, 0x10, 0x20, 0x40, 0x80, 0x400
      EXCLUDED, ELSEWHERE = 0x100000, 0x200000

      positions, scales, radii, levels, masks = Array(600), Array(200), Array(200), Array(200), Array(200)
      parents, indexer, words = Array(200), Array(200), Array(200)
      toLoad, toUnload, toSwitch, view = Array(300), Array(300), Array(300), Array(4, {0, 0, 3, 1})
      function Add(x, z, mask, shownAt, radius)
        local e = view[1] + 1
        positions[3 * e - 2], positions[3 * e], masks[e] = x, z, mask
        levels[e], radii[e], scales[e], indexer[e], view[1] = shownAt or 61, radius or 1, 1, 100000 + e, e
        return e
      end
      function Position(e) return {x = positions[3 * e - 2], y = positions[3 * e - 1], z = positions[3 * e]} end
      function PinCulling(fill)
        System("LuaEntityCulling"):PinLuaTable(positions, scales, radii, levels, masks, parents, indexer,
                                               fill or function() end, toLoad, toUnload, toSwitch, view)
      end
      PinCulling()

      records, starts, reports, marches = Array(100), Array(10), Array(11), Array(4, {0, 3, 1, 6})
      -- Way points are {seconds from now, x, z}.
      function March(e, current, arrival, points)
        local start = marches[1] * 10 + 1
        marches[1] = marches[1] + 1
        starts[marches[1]], records[start] = start, 100000 + e
        records[start + 1] = arrival * 1e8 + #points * 1e4 + current
        for i, point in ipairs(points) do
          records[start + 2 * i], records[start + 2 * i + 1] = Now() + point[1], point[3] * 1e12 + point[2] * 1e4
        end
        System("LuaEntityMovementSystem"):PinLuaTable(records, starts, positions, masks, indexer,
                                                      function() end, marches, reports)
      end
      Step(100))");
  }
};

// The sides of the view slope by 45 degrees: a cube is seen up to twice its half size beyond 100.
TEST_F(LuaSystemsTest, CullingLoadsEarlyAndUnloadsLate) {
  // With a radius of 1 and the margins in BareMap::Cull, the half sizes are 1 + 3 = 4 for loading
  // and 1.3 + 6 = 7.3 for unloading, so the limits are 108 and 114.6. Level 21 covers view levels
  // 1 and 2 only. At level 3 entity 7 loses IN_RANGE but stays loaded, being in view, while 8 at
  // 115 is unloaded. Entities 1 and 3 are queued again in the second frame, since their masks
  // still say WAITS.
  Run(R"(
    Add(107.9, 0, WAITS)  Add(108.1, 0, WAITS)  Add(0, -107.9, WAITS)
    Add(114.5, 0, LOADED)  Add(114.7, 0, LOADED)
    Add(0, 0, WAITS, 21)  Add(0, 0, LOADED + IN_RANGE, 21)  Add(0, 115, LOADED, 21)
    Add(0, 0, WAITS + EXCLUDED)  Add(0, 0, 0)
    while view[1] < 63 do Add(1000, 0, WAITS) end
    Add(0, 0, WAITS)  Add(0, 0, WAITS)
    Frame()
    Same(Queue(toLoad), "1 3 64 65")
    Same(Queue(toUnload), "5 8")
    Same(masks[1], WAITS + IN_RANGE + DIRTY)
    Same(masks[6], WAITS)
    Same(masks[7], LOADED + DIRTY)
    Same(masks[9], WAITS + EXCLUDED)

    view[3], view[4] = 2, 0.5  -- near the ground entities grow
    Frame()
    Same(Queue(toLoad), "1 2 3 6 64 65")
    Same(CS.Entities.LuaEntityCulling.Instance.luaViewScaleFactor, 0.5))");
}

// The upper two digits of a level work like the lower two, for the inner variant. 3261 wants it at
// levels 2 to 3, so at level 3 entity 1 must switch and 2 is right already. 2161 wants it only up
// to 2, so 3 must switch back. The child's key 100005 matches the indexer's entry for the hub and
// it takes the hub's position. The orphan's 300005 has the same slot but another key, so it stays.
TEST_F(LuaSystemsTest, CullingReportsInnerVariantsAndCarriesChildrenAlong) {
  Run(R"(
    Add(0, 0, LOADED, 3261)  Add(0, 0, LOADED + INNER, 3261)
    Add(0, 0, LOADED + INNER, 2161)  Add(0, 0, LOADED + INNER, 3162)
    local hub = Add(5, 6, IN_RANGE + DIRTY)
    local child, orphan = Add(0, 0, IN_RANGE + ON_HUB), Add(0, 0, IN_RANGE + ON_HUB)
    parents[child], parents[orphan] = 100000 + hub, 300000 + hub
    Frame()
    Same(Queue(toSwitch), "1 3")
    At(Position(child), 5, 0, 6)
    Same(masks[child], IN_RANGE + ON_HUB + DIRTY)
    At(Position(orphan), 0, 0, 0)
    Same(masks[orphan], IN_RANGE + ON_HUB))");
}

// Each value goes into the first four slots of each table in turn and is taken out again after a
// frame. The values include numbers beyond 64-bit integers, NaN, infinity, a text, and 199999,
// whose last five digits name a slot far behind the 200 entities. toLoad has three slots, so the
// count and two entities fit, and its length shows that nothing was added behind them.
TEST_F(LuaSystemsTest, WildNumbersFromScriptsStayInsideTheArrays) {
  Run(R"(
    for e = 1, 200 do Add(0, 0, WAITS + ON_HUB + DIRTY) end
    March(1, 2, 0, {{-1, 0, 0}, {1, 1, 1}})
    toLoad = Array(3)
    PinCulling()
    for _, wild in ipairs {1e9, -1e9, 2^53, 2^63, -2^63, 0 / 0, 1 / 0, 199999, "text"} do
      for _, array in ipairs {view, marches, starts, parents, indexer, records, levels} do
        for i = 1, 4 do
          local before = array[i]
          array[i] = wild
          Frame()
          array[i] = before
        end
      end
    end
    view[1] = 1e12
    Frame()
    Same(Queue(toLoad), "1 2")
    Same(#toLoad, 3))");
}

// An error in the parameter function leaves the queue as it was for that frame, and the next frame
// culls again with no new pinning. After Clear the 0 put into toLoad[1] must survive a frame, as
// nothing is pinned.
TEST_F(LuaSystemsTest, AFailingScriptCostsItsSystemOneFrame) {
  Run(R"(
    Add(0, 0, WAITS)
    PinCulling(function() if not mended then error("no parameters") end end)
    Frame()
    Same(toLoad[1], 0)
    mended = true
    Frame()
    Same(Queue(toLoad), "1")
    System("LuaEntityCulling"):Clear()
    toLoad[1] = 0
    Frame()
    Same(toLoad[1], 0))");
  EXPECT_TRUE(Logged("no parameters"));
}

TEST_F(LuaSystemsTest, TheScriptsMayEndWhileJobsWorkOnTheirTables) {
  // Calls Step alone, without the sync point that Frame adds, so that the jobs for 300,000
  // entities may still be running when the script returns.
  Run(R"(
    local count = 300000
    positions, radii, levels, masks = Array(3 * count), Array(count), Array(count), Array(count)
    view[1], view[3] = count, 0
    PinCulling()
    Step())");
  // Drops the Lua state while the jobs may still read its tables. The steps after it must get
  // through without the scripts.
  scripts = nullptr;
  Step(2);
}

// A frame takes 0.02 seconds, so march 1 is (0.02 + 0.98) / 2 = one half of the way from (10, 20)
// to (30, 20.5), at (20, 20.25). March 2 starts one way point behind and catches up, and 3 has
// passed its last point; both are reported. Entity 4 is ELSEWHERE, so it is reported but not
// moved. Entity 5 has another key in the indexer, so its march does nothing. March 6 begins in the
// future and waits at its first point. The 9 in positions[2] shows that heights are reset to 0.
TEST_F(LuaSystemsTest, MarchesFollowTheirWayPoints) {
  Run(R"(
    for e = 1, 7 do Add(1, 1, e == 4 and IN_RANGE + ELSEWHERE or IN_RANGE) end
    local path = {{-0.98, 10, 20}, {1.02, 30, 20.5}, {3.02, 30, 60}}
    March(1, 2, 0, path)
    March(2, 1, 0, path)
    March(3, 2, 0, {{-1, 0, 0}, {-0.5, 8, 9}})
    March(4, 2, 0, path)
    March(5, 2, 0, path)
    March(6, 1, 0, {{1, 4, 5}})
    indexer[5] = 300005
    positions[2] = 9
    Frame()
    At(Position(1), 20, 0, 20.25)
    At(Position(2), 20, 0, 20.25)
    At(Position(3), 8, 0, 9)
    At(Position(4), 1, 0, 1)
    At(Position(5), 1, 0, 1)
    At(Position(6), 4, 0, 5)
    Same(Queue(reports), "2 3 4")
    Same(masks[1], IN_RANGE + DIRTY)

    marches[2] = 7
    Frame()
    At(Position(1), 20, 0, 20.25))");
}

// After the first frame entity 1 has gone (0.02 + 0.78) / 1 = 0.8 of the way, to x = 8, and at
// level 6 it is still there 20 frames later, when its arrival time has passed. At level 5 it goes
// on to 10. The second record starts at slot 11, and its key there must be unchanged.
TEST_F(LuaSystemsTest, AtTheHighestLevelAMarchHoldsInFrontOfItsGoal) {
  Run(R"(
    Add(0, 0, 0)  Add(0, 0, 0)
    March(1, 2, 3, {{-0.78, 0, 0}, {0.22, 10, 0}})
    March(2, 1, 3, {{5, 1, 1}})
    marches[2] = 6
    for i = 1, 20 do Frame() end
    At(Position(1), 8, 0, 0)
    Same(Queue(reports), "1 2")
    Same(records[11], 100002)
    marches[2] = 5
    for i = 1, 20 do Frame() end
    At(Position(1), 10, 0, 0))");
}

class PlacementTest : public LuaSystemsTest {
 protected:
  // Show has to be used for each entity here, as entity e is looked up in slot e - 1 of the
  // transforms. The tables are pinned while still empty; entities added later are seen because the
  // systems work on the same tables.
  PlacementTest() {
    Run(R"(
      transforms = CS.scenix.TransformList(8)
      function Show(x, z, mask, word, shownAt)
        local e = Add(x, z, mask, shownAt)
        words[e] = word or 0
        transforms:Add(CS.scenix.SceneObject.Create("view").transform)
        return transforms:Get(e - 1)
      end
      placing = System("LuaEntityTransformUpdate")
      placing:PinLuaTable(positions, masks, scales, words, parents, indexer, transforms))");
  }
};

// Culling marks the city DIRTY when it comes into range, so the first frame places it. Out of
// range, an object is moved by 999999 along each axis, and a HUD item is put at that place itself.
// The name's scale is the view's height of 200 at a distance of 100, divided by the canvas height
// of 1440. Of the final masks, 66 is IN_RANGE + LOADED with DIRTY taken away, and 26 is HUD +
// DIRTY + LOADED. Later the moved positions carry no DIRTY, so only the turning camera brings the
// name to 9.
TEST_F(PlacementTest, ObjectsAreWrittenWhenDirtyAndHudItemsAlsoWhenTheCameraMoves) {
  Run(R"(
    local city, hidden = Show(3, 4, LOADED), Show(3, 4, LOADED + DIRTY, 0, 11)
    local waiting = Show(3, 4, WAITS)
    local name, parked = Show(0, 0, LOADED + HUD + CANVAS), Show(0, 0, LOADED + HUD + DIRTY, 0, 11)
    CS.scenix.Object.DestroyImmediate(Show(0, 0, LOADED).sceneObject)
    scales[1] = 2
    Frame()
    At(city.localPosition, 3, 0, 4)
    At(city.localScale, 2, 2, 2)
    At(hidden.localPosition, 1000002, 999999, 1000003)
    At(waiting.localPosition, 0, 0, 0)
    Near(name.localScale.x, 200 / 1440)
    At(name.forward, 0, -1, 0)
    At(parked.localPosition, 999999, 999999, 999999)
    Same(table.concat(masks, " ", 1, 5), "66 2 65 114 26")

    positions[1], positions[10] = 9, 9
    Frame()
    At(name.localPosition, 0, 0, 0)
    camera.transform.eulerAngles = {90, 10, 0}
    Frame()
    At(name.localPosition, 9, 0, 0)
    At(city.localPosition, 3, 0, 4))");
}

// The 2 in the word makes the second offset negative and the 4 the third, which is 30 tenths, so
// -3. A pixel is half a unit here: 10 and -20 pixels give 5 and -10, and twice that where 32
// applies the view's scale of 2. The view is at level 3, so a word with level 2 uses the far
// offsets unless it has the 32. The 16 doubles the size in the last case. The 12.8 is twice the
// usual orthographic size of 6.4.
TEST_F(PlacementTest, HudOffsetsFollowTheirWord) {
  Run(R"(
    -- 10 and -20 pixels; the other offsets are -3 and 4.
    local offsets = 2 + 4 + 10 * 2^10 + 20 * 2^20 + 30 * 2^30 + 40 * 2^40
    local cases = {
      {word = 3 * 64, x = 5, z = -10},
      {word = 3 * 64 + 32, x = 10, z = -20},
      {word = 2 * 64, x = -3, z = 4},
      {word = 6 * 64, x = -3, z = 4},
      {word = 2 * 64 + 32, x = 10, z = -20},
      {word = 2 * 64 + 16, mask = ON_HUB, x = -3, z = 4, size = 2},
    }
    for _, case in ipairs(cases) do
      case.item = Show(0, 0, LOADED + HUD + (case.mask or 0), offsets + case.word)
    end
    view[4] = 2
    Frame()
    for _, case in ipairs(cases) do
      At(case.item.localPosition, case.x, 0, case.z)
      Near(case.item.localScale.x, 200 / 12.8 * (case.size or 1))
    end
    view[3], masks[1] = 1, masks[1] + DIRTY
    Frame()
    At(cases[1].item.localPosition, 0, 0, 0))");
}

// The orthographic size is taken over from the camera, and the canvas changes to world mode. The
// view is as wide as it is high, so a canvas height of 1280 comes with the same width.
TEST_F(PlacementTest, TheHudCanvasGoesIntoTheWorldInTheScreensShape) {
  Give("layer", Add("layer", {})->GetComponent<UIRectangle>());
  camera->orthographicSize = 9;
  Run("placing:HudCanvasToWorldSpace(camera, layer) Frame() Same(placing.hudOrthSize, 9) "
      "Near(placing.canvasHeight, 1280)");
  EXPECT_EQ(canvas->GetComponent<UICanvas>()->GetMode(), CanvasMode::World);
  EXPECT_EQ(canvas->GetComponent<UICanvas>()->GetCamera(), camera);
  EXPECT_TRUE(Near(canvas->GetComponent<UIRectangle>()->GetSize(), {1280, 1280}));
}

class PointCloudTest : public LuaSystemsTest {
 protected:
  // The view is at (2000, 2000). The load bands end 10, 20 ... 60 away; points go from 100 on.
  PointCloudTest() {
    // A point is stored as y * 1e4 + x. The entries 200020 * i hold 20 * i twice in the same way,
    // the full width of a band that ends 10 * i away. The first function that is pinned can be
    // made to fail through `broken`, and the second counts in `told` how often results were
    // reported.
    Run(R"(
      points, sizes, kinds, loaded = Array(1000), Array(1000), Array(1000), Array(1000)
      cloud, loads, unloads, distances = Array(4, {0, 2, 2000, 2000}), Array(1057), Array(200), Array(12)
      for i = 1, 6 do distances[i], distances[6 + i] = 1000100, 200020 * i end
      function Point(x, y, size, have)
        local q = cloud[1] + 1
        points[q], sizes[q], kinds[q], loaded[q], cloud[1] = y * 1e4 + x, size or 0, 1, have or 0, q
      end
      told = 0
      function PinCloud()
        processor = System("LuaPointCloudProcessor")
        processor:PinLuaTable(points, sizes, kinds, loaded, Array(6, {0, 2^40 + 7}), Array(6, {0, 0, 0, 0, 6, 4}),
                              distances, cloud, loads, unloads, function() assert(not broken, "broken") end,
                              function() told = told + 1 end)
      end
      PinCloud())");
  }
};

// After the count, each entry of `loads` is a point, the number of its missing parts and their bit
// numbers. The kind wants 2^40 + 7, so bits 0, 1, 2 and 40; point 3 has 3, so "3 2 2 40" asks for
// 2 and 40. Further out fewer are wanted: point 2, 15 away, does without bit 2, and point 1, 25
// away, without 1 and 2. With seven slots the entry of point 3 fits, but the three numbers of
// point 7 don't, and no part of them is written. At level 7 nothing is reported.
TEST_F(PointCloudTest, AsksForWhatIsMissingNearestFirst) {
  Run(R"(
    Point(2025, 2000)  Point(2000, 1985)  Point(2001, 2000, 0, 3)
    Point(2061, 2000)  Point(2101, 2000, 999, 1)  Point(2100, 2000, 0, 1)
    Point(3505, 2000, 1500, 2^40 + 6)
    Point(1000 + 1991 * 1e8, 1000, 1e8 + 2500 * 1e4, 7)
    Point(2000, 2000)  kinds[9] = 0
    Frame()
    Same(table.concat(loads, " ", 1, 20), "5 3 2 2 40 7 1 0 8 1 40 2 3 0 1 40 1 2 0 40")
    Same(Queue(unloads), "5")
    Same(told, 1)

    loads = Array(7)
    PinCloud()
    Frame()
    Same(table.concat(loads, " "), "1 3 2 2 40 0 0")
    cloud[2] = 7
    Frame()
    Same(told, 2))");
}

// All points lack bit 0, but only 16 are asked for, beginning with point 900 as the nearest. With
// the view moved away, 64 are given up in a frame, 16 for each of the four workers. At the end the
// point cloud's parameter function fails, and culling must still fill its queue in the same frame.
TEST_F(PointCloudTest, GivesScriptsSixteenLoadsAFrameAndSurvivesTheirErrors) {
  Jobs::SetWorkerCount(4);
  Run(R"(
    for q = 1, 1000 do Point(2000 + (q == 900 and 0 or 5), 2000, 0, 2^40 + 6) end
    Frame()
    Same(loads[1], 16)
    Same(loads[2], 900)
    cloud[3] = 0
    Frame()
    Same(loads[1], 0)
    Same(unloads[1], 4 * 16)

    broken = true
    Add(0, 0, WAITS)
    Frame()
    Same(Queue(toLoad), "1"))");
  EXPECT_TRUE(Logged("broken"));
}

// With arrays pinned but no points, even a radius of 1000 hits nothing. The sizes 1500 and 1e8
// don't stand for squares, so a circle right at those points doesn't collide. After Clear the
// answer is true even for a radius of 0, so a caller without data is told of a collision.
TEST_F(PointCloudTest, CirclesCollideWithSquaresOnly) {
  Run(R"(
    assert(not processor:CheckPointCollision(0, 0, 1000))
    Point(100, 200, 50000)  Point(300, 300, 1500)  Point(500, 500, 1e8)
    assert(processor:CheckPointCollision(103, 197, 0.6))
    assert(not processor:CheckPointCollision(103, 200, 0.5))
    assert(not processor:CheckPointCollision(300, 300, 5))
    assert(not processor:CheckPointCollision(500, 500, 5))
    processor:Clear()
    assert(processor:CheckPointCollision(0, 0, 0)))");
}

}  // namespace
}  // namespace Entities
