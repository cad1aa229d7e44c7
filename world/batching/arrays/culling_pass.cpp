/*
 * Runs the culling of script entities as jobs over the scripts' own arrays. ReadParameters lets
 * the scripts set the count, level and scale; Schedule then splits the entities among workers,
 * which update masks and positions in place and note each finding as a bit. A last job packs those
 * bits into the scripts' queues and lists the footprints. Methods that change what the jobs use
 * complete lastJob_ first. A caller may go on with the masks after the cull job, but needs
 * lastJob_ for the queues.
 */
#include "world/batching/arrays/culling_pass.h"

#include <cmath>
#include <utility>

#include "engine/base/guard.h"
#include "world/batching/arrays/lua_entity.h"

namespace Entities {

using scenix::JobHandle;
using scenix::Jobs;
using namespace StateMask;

namespace {

constexpr int kHighestScaledLevel = 2;  // up to which entities grow with the view's scale
// An entity is loaded a little before it is seen, and kept until it is well out of view.
constexpr float kLoadMargin = 3;
// Loading and unloading have different limits, so an entity at the edge of the view doesn't flip
// between them. With half a side of 10 it is loaded once a cube of 13 is seen, and unloaded once
// one of 10 + 3 + 6 = 19 isn't.
constexpr float kKeepGrowth = 0.3f;
constexpr float kKeepMargin = 6;
constexpr double kFootprintUnit = 100'000;

}  // namespace

// Of the entities of one word.
struct CullingPass::Findings {
  uint64_t toLoad = 0;
  uint64_t toUnload = 0;
  uint64_t toSwitch = 0;
  uint64_t withFootprint = 0;
};

CullingPass::CullingPass(Footprints footprints) {
  frame_.hasFootprints = footprints == Footprints::InRadii;
  // Sized to the limit that Gather passes to ForEach, so the job neither allocates nor writes past
  // the end.
  if (frame_.hasFootprints) footprints_.resize(kMostFootprints);
}

CullingPass::~CullingPass() {
  // This can't be left to the base class: the bits and arrays that the jobs use are destroyed
  // before its destructor runs.
  lastJob_.Complete();
}

void CullingPass::PinLuaTable(PinnedArray positionsTable, PinnedArray scalesTable,
                              PinnedArray radiusTable, PinnedArray lodRangesTable,
                              PinnedArray stateMasks, PinnedArray parentEntitiesTable,
                              PinnedArray entitiesIndexerTable, LuaFunction fillEntitiesParamFunc,
                              PinnedArray loadQueueTable, PinnedArray unLoadQueueTable,
                              PinnedArray innerLodChangedTable, PinnedArray entitieParamTable) {
  lastJob_.Complete();
  // The order must be that of the members of Arrays; as nearly all have one type, a swap would
  // still compile.
  arrays_ = {positionsTable, scalesTable,         radiusTable,          lodRangesTable,
             stateMasks,     parentEntitiesTable, entitiesIndexerTable, fillEntitiesParamFunc,
             loadQueueTable, unLoadQueueTable,    innerLodChangedTable, entitieParamTable};
}

void CullingPass::Clear() {
  lastJob_.Complete();
  arrays_ = {};
  entityCount = 0;
}

bool CullingPass::ReadParameters() {
  lastJob_.Complete();
  if (!arrays_.fillParameters || arrays_.positions.Capacity() == 0 ||
      arrays_.radii.Capacity() == 0) {
    return false;
  }
  const bool areRead = scenix::Guard([&] {
    // The function may pin other arrays, so the parameters are looked up only after it returns.
    Fill(arrays_.fillParameters);
    const auto scale = static_cast<float>(arrays_.parameters.GetNumber(4));
    entityCount = ToInt(arrays_.parameters.GetInteger(1));
    viewLodLevel = ToInt(arrays_.parameters.GetInteger(3));
    luaViewScaleFactor = scale;
  });
  return areRead && entityCount > 0;
}

JobHandle CullingPass::Schedule(const SidePlanes& view, const JobHandle& after) {
  lastJob_.Complete();
  scenix::ArrayLoan lend;
  // The new frame is complete before it replaces the old one, which lets hasFootprints carry over
  // from the constructor.
  frame_ = {.positions = lend(arrays_.positions),
            .radii = lend(arrays_.radii),
            .lodRanges = lend(arrays_.lodRanges),
            .stateMasks = lend(arrays_.stateMasks),
            .parents = lend(arrays_.parents),
            .indexer = lend(arrays_.indexer),
            .loadQueue = lend(arrays_.loadQueue),
            .unloadQueue = lend(arrays_.unloadQueue),
            .innerLodQueue = lend(arrays_.innerLodQueue),
            .view = view,
            .level = viewLodLevel,
            .scale = luaViewScaleFactor,
            .hasFootprints = frame_.hasFootprints};
  // The shortest array decides: 3000 position slots allow 1000 entities at most. Parents and
  // indexer may be absent and so don't count.
  const int count =
      std::min({std::max(entityCount, 0), frame_.positions.Capacity() / 3, frame_.radii.Capacity(),
                frame_.lodRanges.Capacity(), frame_.stateMasks.Capacity()});
  for (ItemBits* bits : {&toLoad_, &toUnload_, &toSwitch_, &withFootprint_}) bits->Resize(count);

  const auto cull = [this](int begin, int end) { CullBatch(begin, end); };
  cullJob_ = Jobs::ScheduleParallel(count, ItemBits::BatchSize(count), cull, after);
  lastJob_ = Jobs::Schedule([this] { Gather(); }, cullJob_);
  return cullJob_;
}

std::span<const scenix::Vector2> CullingPass::TakeFootprints() {
  lastJob_.Complete();
  // The span points into the pass's own memory, which the jobs of the next Schedule overwrite.
  return {footprints_.data(), static_cast<size_t>(std::exchange(footprintCount_, 0))};
}

// Gives the entity's mask as it is afterwards.
inline int64_t CullingPass::FollowParent(const Frame& frame, int entity, int64_t mask) noexcept {
  const int64_t parent =
      LuaEntityUtil::GetHubParentLuaIndex(entity - 1, frame.parents, frame.indexer);
  if (parent == 0 || 3 * parent > frame.positions.Capacity()) return mask;
  if (((mask | frame.stateMasks.Integer(parent)) & kDirty) == 0) return mask;
  frame.stateMasks.Write(entity, static_cast<double>(mask | kDirty));
  for (int axis = 0; axis < 3; ++axis) {
    frame.positions.Write(3 * int64_t{entity} - axis, frame.positions.Number(3 * parent - axis));
  }
  return mask | kDirty;
}

[[gnu::always_inline]] inline void CullingPass::CullEntity(const Frame& frame, int entity,
                                                           uint64_t bit, Findings& found) noexcept {
  int64_t mask = frame.stateMasks.Integer(entity);
  if ((mask & kExcluded) != 0) return;
  // Comes before the view test, which needs the parent's position, and takes the new mask so that
  // a later write keeps kDirty.
  if ((mask & kOnHub) != 0) mask = FollowParent(frame, entity, mask);

  // 4261 means levels 1 to 6, of which 2 to 4 show the inner variant. 61 has 0 as its lowest inner
  // level, which is below 1, so it is never switched.
  const auto levels = static_cast<int32_t>(frame.lodRanges.Integer(entity));
  const int lowest = levels % 10;
  const bool isInRange = lowest <= frame.level && frame.level <= levels / 10 % 10;
  if (isInRange != ((mask & kInRange) != 0)) {
    mask = (mask | kDirty) ^ kInRange;
    frame.stateMasks.Write(entity, static_cast<double>(mask));
  }
  const bool isLoaded = (mask & kLoaded) != 0;
  // A loaded entity outside its levels goes on, because it is unloaded only once it is also well
  // out of view.
  if (!isInRange && !isLoaded) return;

  const double radius = frame.radii.Number(entity);
  const bool hasFootprint = frame.hasFootprints && radius >= kFootprintUnit;
  // With footprints, 300012 is one of size 3 and half a side of 12, which the next line makes 6 at
  // level 2 and a scale of 2.
  auto halfSize = static_cast<float>(hasFootprint ? std::fmod(radius, kFootprintUnit) : radius);
  if (isInRange && frame.level <= kHighestScaledLevel) halfSize /= frame.scale;

  const auto distances = frame.view.DistancesOf(ReadPosition(frame.positions, entity));
  if (isInRange && frame.view.SeesCube(distances, halfSize + kLoadMargin)) {
    if ((mask & kLoadState) == kWaitsToLoad) found.toLoad |= bit;
    const int innerLowest = levels / 100 % 10;
    if (isLoaded && innerLowest >= lowest) {
      const bool isInner = innerLowest <= frame.level && frame.level <= levels / 1000;
      if (isInner != ((mask & kInnerLod) != 0)) found.toSwitch |= bit;
    }
    if (hasFootprint) found.withFootprint |= bit;
  } else if (isLoaded &&
             !frame.view.SeesCube(distances, halfSize + kKeepGrowth * halfSize + kKeepMargin)) {
    found.toUnload |= bit;
  }
}

void CullingPass::CullBatch(int begin, int end) noexcept {
  const Frame frame = frame_;  // a copy can stay in registers while the slots are written
  for (int first = begin; first < end; first += ItemBits::kWordSize) {
    Findings found;
    const int last = std::min(first + ItemBits::kWordSize, end);
    uint64_t bit = 1;
    for (int entity = first + 1; entity <= last; ++entity, bit <<= 1) {
      CullEntity(frame, entity, bit, found);
    }
    toLoad_.Store(first, found.toLoad);
    toUnload_.Store(first, found.toUnload);
    toSwitch_.Store(first, found.toSwitch);
    withFootprint_.Store(first, found.withFootprint);
  }
}

void CullingPass::Gather() noexcept {
  toLoad_.Gather(frame_.loadQueue);
  toUnload_.Gather(frame_.unloadQueue);
  toSwitch_.Gather(frame_.innerLodQueue);
  if (!frame_.hasFootprints) return;
  auto next = footprints_.begin();
  footprintCount_ = withFootprint_.ForEach(kMostFootprints, [&](int entity) {
    const scenix::Vector3 cell = glm::trunc(ReadPosition(frame_.positions, entity));
    // A radius of 300012 gives size 3, and with z at 45.8 the second number is 30045.
    const double size = std::floor(frame_.radii.Number(entity) / kFootprintUnit);
    *next++ = {cell.x, size * 10'000 + cell.z};
  });
}

}  // namespace Entities
