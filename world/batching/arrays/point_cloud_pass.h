#pragma once

#include <array>
#include <vector>

#include "engine/math/math.h"
#include "world/batching/arrays/array_pass.h"
#include "world/batching/arrays/load_requests.h"

namespace Entities {

// For the static points of the map, each with up to 64 resources: finds around the view's centre
// what scripts are to load, 16 near points a frame at most, and which points they are to unload.
//
// A point's size below 100000000 is a square's: collision size * 10000 + half its size for the
// view. Its position is y * 10000 + x. Above, it is 100000000 + top * 10000 of a rectangle at
// right * 100000000 + bottom * 10000 + left.
class PointCloudPass : public ArrayPass {
 public:
  static constexpr int kLevels = 6;

  PointCloudPass() = default;
  ~PointCloudPass() override;

  // The arrays stand below, in this order.
  void PinLuaTable(PinnedArray positionsTable, PinnedArray radiusTable, PinnedArray resViewIdxTable,
                   PinnedArray lodLoadWords, PinnedArray resViewInLevelRangeWords,
                   PinnedArray resViewInLowLevelWords, PinnedArray sandLevelSize,
                   PinnedArray processParam, PinnedArray loadQueueTable,
                   PinnedArray unLoadQueueTable, LuaFunction luaFillParamFunc,
                   LuaFunction luaSyncPointFunc);
  void Clear();

  // False when there is nothing to do, or the scripts failed, which is logged.
  bool Schedule();
  void TellResults();

  // Whether a circle overlaps the collision square of a point. True while nothing is pinned.
  bool Collides(int x, int y, float radius);

 private:
  struct Arrays {
    PinnedArray positions;
    PinnedArray sizes;
    PinnedArray views;   // the kind of each point, from 1
    PinnedArray loaded;  // the resources of each point that are loaded
    // Six masks of resources for each kind: those wanted at each view level; and those left out
    // beyond some of the load bands, the last for one band, the second for five.
    PinnedArray wanted;
    PinnedArray leftOut;
    // y * 10000 + x each: the unload distance of each level, then twice each load band.
    PinnedArray distances;
    PinnedArray parameters;  // count of points, view level, x and y of the view's centre
    // The count; then of each point, the nearest first, its index, the number of its resources and
    // their bit numbers. Points that don't fit are left for a later frame, as in the next.
    PinnedArray loadQueue;
    PinnedArray unloadQueue;  // the count, then the points
    LuaFunction fillParameters;
    LuaFunction onResults;
  };
  // What the jobs know.
  struct Frame {
    scenix::PinnedSlots positions, sizes, views, loaded, wanted, leftOut, loadQueue, unloadQueue;
    std::array<scenix::Vector2, kLevels> loadBands{};
    scenix::Vector2 unloadDistance{};
    scenix::Vector2 center{};
    int level = 0;
    int batchSize = 0;
  };
  struct Batch {
    LoadRequests toLoad;
    std::array<int32_t, LoadRequests::kCapacity> toUnload;
    int unloadCount = 0;
  };

  int ReadParameters(scenix::ArrayLoan& lend);
  static void Examine(const Frame& frame, int point, Batch& batch) noexcept;
  void GatherLoads() const noexcept;
  void GatherUnloads() const noexcept;

  Arrays arrays_;
  Frame frame_;
  std::vector<Batch> batches_;
};

}  // namespace Entities
