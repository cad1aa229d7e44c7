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

  // The arrays stand below, in this order.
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
  struct Arrays {
    PinnedArray positions;
    PinnedArray scales;
    PinnedArray radii;  // half the side of a cube around the entity
    // Decimal digits, from the right: lowest and highest level at which the entity is shown, then
    // the same for its inner variant.
    PinnedArray lodRanges;
    PinnedArray stateMasks;
    PinnedArray parents;  // handles
    PinnedArray indexer;
    LuaFunction fillParameters;
    PinnedArray loadQueue;
    PinnedArray unloadQueue;
    PinnedArray innerLodQueue;
    PinnedArray parameters;  // entity count, (unused), view level, view scale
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
