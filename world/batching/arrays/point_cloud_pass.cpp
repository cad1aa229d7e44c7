/*
 * Finds which resources of the map's points to load and which points to unload, by their distance
 * from the view's centre. Schedule lets the scripts fill the parameters, reads them into frame_,
 * and has workers run Examine on ranges of points, each with a Batch of its own. One job after
 * them merges the batches into the two queues. TellResults has the scripts read these, and doesn't
 * wait for that job, so it must have been completed before. Collides needs no job and reads the
 * arrays directly.
 */
#include "world/batching/arrays/point_cloud_pass.h"

#include <bit>
#include <utility>

#include "engine/base/guard.h"
#include "world/batching/arrays/item_bits.h"

namespace Entities {

using scenix::Jobs;
using scenix::Vector2;

namespace {

constexpr int64_t kField = 10'000;
constexpr int64_t kRectangle = kField * kField;  // sizes from here on
constexpr int kSmallestViewSize = 1000;          // below it a square counts as a point
// Limits the number of batches that have to be merged: 1000 points make 8 at most.
constexpr int kSmallestBatch = 128;

// 3400120 is x 120 and y 340. The division is one of whole numbers, so with a divisor of 2 an x of
// 125 becomes 62.
Vector2 Unpack(int64_t pair, int64_t divisor = 1) noexcept {
  return Vector2(pair % kField / divisor, pair / kField / divisor);
}

// From `center` to the edge of a point, along each axis.
Vector2 DistanceOutside(int64_t position, int64_t size, Vector2 center) noexcept {
  Vector2 middle = Unpack(position);
  Vector2 halfSize(size % kField < kSmallestViewSize ? 0 : size % kField);
  // A rectangle from (100, 200) to (500, 600) has the position 50002000100 and the size 106000000,
  // which give the middle (300, 400) and half sizes of 200.
  if (size >= kRectangle) {
    const Vector2 low = Unpack(position % kRectangle);
    const Vector2 high(position / kRectangle, (size - kRectangle) / kField);
    middle = (low + high) / 2.f;
    halfSize = (high - low) / 2.f;
  }
  // An axis on which the centre lies within the point's extent counts as 0.
  return glm::max(glm::abs(middle - center) - halfSize, 0.f);
}

// One axis is enough, so the limits form a rectangle around the centre. A point right on the limit
// is still inside.
bool IsBeyond(Vector2 distance, Vector2 limit) noexcept {
  return distance.x > limit.x || distance.y > limit.y;
}

}  // namespace

PointCloudPass::~PointCloudPass() {
  // The jobs use frame_ and batches_, which go with this object.
  lastJob_.Complete();
}

void PointCloudPass::PinLuaTable(PinnedArray positionsTable, PinnedArray radiusTable,
                                 PinnedArray resViewIdxTable, PinnedArray lodLoadWords,
                                 PinnedArray resViewInLevelRangeWords,
                                 PinnedArray resViewInLowLevelWords, PinnedArray sandLevelSize,
                                 PinnedArray processParam, PinnedArray loadQueueTable,
                                 PinnedArray unLoadQueueTable, LuaFunction luaFillParamFunc,
                                 LuaFunction luaSyncPointFunc) {
  lastJob_.Complete();
  arrays_ = {positionsTable,
             radiusTable,
             resViewIdxTable,
             lodLoadWords,
             resViewInLevelRangeWords,
             resViewInLowLevelWords,
             sandLevelSize,
             processParam,
             loadQueueTable,
             unLoadQueueTable,
             luaFillParamFunc,
             luaSyncPointFunc};
}

void PointCloudPass::Clear() {
  lastJob_.Complete();
  arrays_ = {};
}

bool PointCloudPass::Schedule() {
  lastJob_.Complete();
  if (!arrays_.positions.IsValid() || !arrays_.views.IsValid() || !arrays_.wanted.IsValid() ||
      !arrays_.parameters.IsValid() || !arrays_.fillParameters) {
    return false;
  }
  int count = 0;
  scenix::ArrayLoan lend;
  scenix::Guard([&] { count = ReadParameters(lend); });
  if (count < 1) return false;

  frame_.batchSize = std::max(ItemBits::BatchSize(count), kSmallestBatch);
  // With a batch size of 128, 300 points need 3 batches. Old finds may remain in them here, but
  // each worker overwrites its batch as a whole.
  batches_.resize(static_cast<size_t>((count - 1) / frame_.batchSize + 1));
  const auto examine = [this](int begin, int end) {
    const Frame frame = frame_;
    Batch batch{};  // apart from those of the other workers
    for (int point = begin + 1; point <= end; ++point) Examine(frame, point, batch);
    // The ranges begin at multiples of the batch size, so 0, 128 and 256 lead to the batches 0, 1
    // and 2, and no two workers share one.
    batches_[begin / frame.batchSize] = batch;
  };
  const auto gather = [this] {
    GatherLoads();
    GatherUnloads();
  };
  lastJob_ = Jobs::Schedule(gather, Jobs::ScheduleParallel(count, frame_.batchSize, examine));
  return true;
}

// Gives the number of points to examine.
int PointCloudPass::ReadParameters(scenix::ArrayLoan& lend) {
  Fill(arrays_.fillParameters);
  const scenix::PinnedArray& parameters = arrays_.parameters;
  const int count = ToInt(parameters.GetInteger(1));
  if (count < 1) return 0;
  const int level = ToInt(parameters.GetInteger(2));
  // The level chooses one of six slots in `distances` and `wanted`; any other would reach into the
  // slots of something else.
  if (level < 1 || level > kLevels) return 0;

  frame_ = {.positions = lend(arrays_.positions),
            .sizes = lend(arrays_.sizes),
            .views = lend(arrays_.views),
            .loaded = lend(arrays_.loaded),
            .wanted = lend(arrays_.wanted),
            .leftOut = lend(arrays_.leftOut),
            .loadQueue = lend(arrays_.loadQueue),
            .unloadQueue = lend(arrays_.unloadQueue),
            .unloadDistance = Unpack(arrays_.distances.GetInteger(level)),
            .center = Vector2(parameters.GetInteger(3), parameters.GetInteger(4)),
            .level = level};
  for (int band = 0; band < kLevels; ++band) {
    // Slots 7 to 12, which hold twice the distance: the divisor halves them.
    frame_.loadBands[band] = Unpack(arrays_.distances.GetInteger(kLevels + 1 + band), 2);
  }
  // Examine reads a position and a kind for each point, so both arrays limit the count.
  return std::min({count, frame_.positions.Capacity(), frame_.views.Capacity()});
}

[[gnu::always_inline]] inline void PointCloudPass::Examine(const Frame& frame, int point,
                                                           Batch& batch) noexcept {
  const int64_t view = ToInt(frame.views.Integer(point));
  if (view < 1) return;
  // Kind 3 has the slots 13 to 18, so this is 12, and level 2 reads slot 14.
  const int64_t masks = kLevels * (view - 1);  // the slot before those of its kind
  const auto loaded = static_cast<uint64_t>(frame.loaded.Integer(point));
  uint64_t pending = static_cast<uint64_t>(frame.wanted.Integer(masks + frame.level)) & ~loaded;
  // Spares the distance for points with nothing to load or unload.
  if ((pending | loaded) == 0) return;
  const Vector2 distance =
      DistanceOutside(frame.positions.Integer(point), frame.sizes.Integer(point), frame.center);

  if (pending != 0) {
    int beyond = 0;
    for (const Vector2 band : frame.loadBands) beyond += IsBeyond(distance, band);
    if (beyond == kLevels) {
      pending = 0;
    } else if (beyond > 0) {
      // Beyond one band it reads slot 6 of the kind, beyond five slot 2. What is left out there is
      // taken from the pending resources.
      pending &= ~static_cast<uint64_t>(frame.leftOut.Integer(masks + kLevels + 1 - beyond));
    }
    // The squared distance gives the same order as the distance, without a root. The index counts
    // from 0, and GatherLoads adds the 1 again.
    if (pending != 0) batch.toLoad.Add({point - 1, glm::dot(distance, distance), pending});
  }
  // Points for which the batch has no room aren't lost: while they are loaded and this far off, a
  // later frame finds them again.
  if (loaded != 0 && IsBeyond(distance, frame.unloadDistance) &&
      batch.unloadCount < std::ssize(batch.toUnload)) {
    batch.toUnload[batch.unloadCount++] = point;
  }
}

void PointCloudPass::GatherLoads() const noexcept {
  // There is at least one batch, since Schedule stops at a count below 1. The merge works on a
  // copy.
  LoadRequests requests = batches_.front().toLoad;
  for (const Batch& batch : std::span(batches_).subspan(1)) {
    for (const FilterWord& request : batch.toLoad.All()) requests.Add(request);
  }
  const scenix::PinnedSlots& queue = frame_.loadQueue;
  int written = 0;
  // `slot` is the last one written; slot 1 is kept for the count, which is known only at the end.
  for (int slot = 1; !requests.All().empty(); ++written) {
    const FilterWord request = requests.TakeNearest();
    const int resources = std::popcount(request.viewWord);
    // A request is written whole or not at all: three resources after slot 1 take the slots 2 to
    // 6. The break skips the increment, so a request without room isn't counted.
    if (slot + 2 + resources > queue.Capacity()) break;
    queue.Write(++slot, request.index + 1);
    queue.Write(++slot, resources);
    // Each round clears the lowest bit that is set: binary 10010 gives the resources 1 and 4.
    for (uint64_t rest = request.viewWord; rest != 0; rest &= rest - 1) {
      queue.Write(++slot, std::countr_zero(rest));
    }
  }
  queue.Write(1, written);
}

void PointCloudPass::GatherUnloads() const noexcept {
  const scenix::PinnedSlots& queue = frame_.unloadQueue;
  int slot = 1;
  for (const Batch& batch : batches_) {
    for (int i = 0; i < batch.unloadCount && slot < queue.Capacity(); ++i) {
      queue.Write(++slot, batch.toUnload[i]);
    }
  }
  // Slot 1 is the count itself, so with the last point in slot 4 there are 3.
  queue.Write(1, slot - 1);
}

void PointCloudPass::TellResults() {
  if (const scenix::LuaFunction function = arrays_.onResults; function.GetEnvironment()) {
    function.Call();
  }
}

bool PointCloudPass::Collides(int x, int y, float radius) {
  if (!arrays_.fillParameters) return true;
  Fill(arrays_.fillParameters);
  scenix::ArrayLoan lend;
  const scenix::PinnedSlots positions = lend(arrays_.positions);
  const scenix::PinnedSlots sizes = lend(arrays_.sizes);
  const int count = std::min(ToInt(arrays_.parameters.GetInteger(1)), positions.Capacity());
  for (int point = 1; point <= count; ++point) {
    const int64_t size = sizes.Integer(point);
    // Points without a collision side, and rectangles, never collide.
    if (size < kField || size >= kRectangle) continue;
    // The side is above the lower four digits: 41500 is a side of 4, so a radius of 1.5 gives a
    // reach of 3.5.
    const float reach = static_cast<float>(size / kField) / 2 + radius;
    const Vector2 distance = glm::abs(Unpack(positions.Integer(point)) - Vector2(x, y));
    // Both axes must be within reach, and merely touching doesn't count.
    if (distance.x < reach && distance.y < reach) return true;
  }
  return false;
}

}  // namespace Entities
