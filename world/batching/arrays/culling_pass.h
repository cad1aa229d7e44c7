#pragma once

#include <span>
#include <vector>

#include "world/batching/arrays/array_pass.h"
#include "world/batching/arrays/item_bits.h"
#include "world/batching/arrays/side_planes.h"

namespace Entities {

// Finds the entities that scripts are to load, to unload, and to switch to their other variant: by
// the camera's view, and by the levels of the view at which each is shown. It also keeps the
// entities on hubs at their parents' positions.
class CullingPass : public ArrayPass {
 public:
  // With footprints a radius also carries the size of one, times 100000.
  enum class Footprints { None, InRadii };
  static constexpr int kMostFootprints = 512;

  explicit CullingPass(Footprints footprints = Footprints::None);
  ~CullingPass() override;

  // Entities count from 1, as do the slots of the arrays, which hold numbers. Scripts write them
  // all, but for what is said to be the client's.
  //
  // - positionsTable: x, y and z of entity e in the scene, in the slots 3e - 2, 3e - 1 and 3e
  // - scalesTable: isn't read here
  // - radiusTable: half the side of a cube around each entity; in Scenix.Entities plus 100000
  //   times the size of its footprint, if it has one
  // - lodRangesTable: four digits for each entity, from the right: the lowest and the highest view
  //   level at which it is shown, then those at which it is its inner variant. 61: from 1 to 6
  // - stateMasks: for each entity the sum of
  //   - 1: waits to be loaded, or 2: is loaded
  //   - 8: is to be placed anew. Scripts add it to what they load, the client to what moves, and
  //     LuaEntityTransformUpdate takes it away
  //   - 0x10: faces the camera, at one size on the screen: that which it has for the HUD's camera,
  //     or with 0x20 on the HUD's canvas
  //   - 0x40: the client's: the view is at one of its levels
  //   - 0x80: is shown as its inner variant
  //   - 0x100: is shown by an entity of the engine; only in Scenix.Entities
  //   - 0x400: follows its parent, from which the client copies the position
  //   - 0x100000: is left alone; 0x200000: isn't moved by LuaEntityMovementSystem
  // - parentEntitiesTable: the handle of each entity's parent, or 0; nil when none has one
  // - entitiesIndexerTable: a handle is version * 100000 + a slot of this array, and stands for
  //   entity e while version * 100000 + e is in that slot; nil when there are no handles
  // - fillEntitiesParamFunc: is called in each frame before the arrays are read
  // - loadQueueTable: the client's: a count, then as many entities that wait to be loaded and are
  //   in view. What doesn't fit comes later. Set the count to 0 once you have read it: in a frame
  //   without work the client leaves it
  // - unLoadQueueTable: the same of those that are loaded and well out of view
  // - innerLodChangedTable: the same of those whose 0x80 is to change
  // - entitieParamTable: the count of entities, a slot that isn't read, the view's level, and its
  //   scale, by which the radii are divided up to level 2; 1 when in doubt, never 0
  void PinLuaTable(PinnedArray positionsTable, PinnedArray scalesTable, PinnedArray radiusTable,
                   PinnedArray lodRangesTable, PinnedArray stateMasks,
                   PinnedArray parentEntitiesTable, PinnedArray entitiesIndexerTable,
                   LuaFunction fillEntitiesParamFunc, PinnedArray loadQueueTable,
                   PinnedArray unLoadQueueTable, PinnedArray innerLodChangedTable,
                   PinnedArray entitieParamTable);
  void Clear();

  // Has the scripts fill the parameters. False when there is nothing to cull, or they failed, which
  // is logged.
  bool ReadParameters();
  // Gives the job after which masks and positions are final.
  scenix::JobHandle Schedule(const SidePlanes& view, const scenix::JobHandle& after);
  const scenix::JobHandle& GetCullJob() const noexcept { return cullJob_; }

  // Those of the entities in view at the last Schedule, once: x, and size * 10000 + z.
  std::span<const scenix::Vector2> TakeFootprints();

  int entityCount = 0;
  int viewLodLevel = 0;
  float luaViewScaleFactor = 0;

 private:
  struct Arrays {  // as PinLuaTable takes them
    PinnedArray positions;
    PinnedArray scales;
    PinnedArray radii;
    PinnedArray lodRanges;
    PinnedArray stateMasks;
    PinnedArray parents;
    PinnedArray indexer;
    LuaFunction fillParameters;
    PinnedArray loadQueue;
    PinnedArray unloadQueue;
    PinnedArray innerLodQueue;
    PinnedArray parameters;
  };
  // What the jobs know.
  struct Frame {
    scenix::PinnedSlots positions, radii, lodRanges, stateMasks, parents, indexer;
    scenix::PinnedSlots loadQueue, unloadQueue, innerLodQueue;
    SidePlanes view;
    int level = 0;
    float scale = 0;
    bool hasFootprints = false;
  };
  struct Findings;

  static int64_t FollowParent(const Frame& frame, int entity, int64_t mask) noexcept;
  static void CullEntity(const Frame& frame, int entity, uint64_t bit, Findings& found) noexcept;
  void CullBatch(int begin, int end) noexcept;
  void Gather() noexcept;

  Arrays arrays_;
  Frame frame_;
  ItemBits toLoad_, toUnload_, toSwitch_, withFootprint_;
  std::vector<scenix::Vector2> footprints_;
  int footprintCount_ = 0;
  scenix::JobHandle cullJob_;
};

}  // namespace Entities
