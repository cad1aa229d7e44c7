#pragma once

#include <array>
#include <vector>

#include "engine/math/math.h"
#include "world/batching/arrays/array_pass.h"
#include "world/batching/arrays/load_requests.h"

namespace Entities {

// For the static points of the map, each with up to 64 resources: finds around the view's centre
// what scripts are to load, 16 near points a frame at most, and which points they are to unload.
class PointCloudPass : public ArrayPass {
 public:
  static constexpr int kLevels = 6;

  PointCloudPass() = default;
  ~PointCloudPass() override;

  // The arrays hold whole numbers, in slots that count from 1, as do points and their kinds. Each
  // kind has resources, which count from 0; a mask is the sum of 2^r for some of them. y is the
  // scene's z.
  //
  // - positionsTable: y * 10000 + x of each point; for a rectangle
  //   right * 100000000 + bottom * 10000 + left
  // - radiusTable: for each point the side of the square that CheckPointCollision knows * 10000 +
  //   half its size for the view, which counts from 1000 on; for a rectangle
  //   100000000 + top * 10000
  // - resViewIdxTable: the kind of each point; 0: it is left out
  // - lodLoadWords: the mask of what is loaded of each point; the scripts keep it
  // - resViewInLevelRangeWords: six masks for each kind: what is wanted at the view levels 1 to 6
  // - resViewInLowLevelWords: six masks for each kind: one that isn't read, then what isn't loaded
  //   beyond five, four, three, two and one of the load bands. Beyond all six nothing is
  // - sandLevelSize: twelve distances from the view's centre, y * 10000 + x: at which a point is
  //   unloaded at the levels 1 to 6, then twice those at which the load bands end
  // - processParam: the count of points, the view's level, and x and y of its centre
  // - loadQueueTable: the client's: a count, then as many points, the nearest first: each is the
  //   point, the number of resources to load, and these. 1057 slots are enough for all
  // - unLoadQueueTable: the client's: a count, then as many points to unload
  // - luaFillParamFunc: is called in each frame before the arrays are read, and by
  //   CheckPointCollision
  // - luaSyncPointFunc: is called once the queues are written, and reads them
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
  struct Arrays {  // as PinLuaTable takes them
    PinnedArray positions;
    PinnedArray sizes;
    PinnedArray views;
    PinnedArray loaded;
    PinnedArray wanted;
    PinnedArray leftOut;
    PinnedArray distances;
    PinnedArray parameters;
    PinnedArray loadQueue;
    PinnedArray unloadQueue;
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
