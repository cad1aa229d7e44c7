/*
 * Moves marches along timed way points that lie packed in number slots. Schedule waits for the
 * jobs of the last call, lets the scripts fill the parameters, and puts the lent slots into frame_
 * for the workers. MoveBatch then runs Move for a word of marches at a time and keeps the answers
 * as bits in toReport_, which a second job turns into the result queue. The jobs hold this object,
 * so whatever replaces arrays_ or frame_ completes lastJob_ first.
 */
#include "world/batching/arrays/movement_pass.h"

#include <utility>

#include "engine/base/guard.h"
#include "engine/frame/time.h"
#include "world/batching/arrays/lua_entity.h"

namespace Entities {

using scenix::JobHandle;
using scenix::Jobs;
using scenix::Vector2;

namespace {

constexpr int kHoldingLevel = 6;  // the view level at which a march waits in front of its goal
constexpr float kPartsOfUnit = 10'000;
// A way point whose time isn't above this counts as having none.
constexpr double kNoTime = 0.00001;

// The way points of one record.
struct Path {
  const scenix::PinnedSlots& records;
  // The handle is in this slot and the header in the next, so way point 1 has its time at `start +
  // 2`.
  int64_t start;

  // Strictly less, so that the place, one slot after the time, is inside too: with a start of 1
  // and 12 slots, point 5 takes 11 and 12, and point 6 is refused.
  bool Has(int64_t point) const noexcept { return start + 2 * point < records.Capacity(); }
  double TimeOf(int64_t point) const noexcept { return records.Number(start + 2 * point); }
  void Delay(int64_t point, double seconds) const noexcept {
    records.Write(start + 2 * point, TimeOf(point) + seconds);
  }
  // In parts of a unit.
  Vector2 PlaceOf(int64_t point) const noexcept {
    // 250000 * 100000000 + 1230000 gives (1230000, 250000), which is x 123 and z 25 in units.
    const auto packed = static_cast<uint64_t>(records.Integer(start + 2 * point + 1));
    return glm::ivec2(packed % 100'000'000, packed / 100'000'000);
  }
};

}  // namespace

MovementPass::~MovementPass() {
  lastJob_.Complete();
}

void MovementPass::PinLuaTable(PinnedArray moveNodeTable, PinnedArray validNodeIndicesTable,
                               PinnedArray positionsTable, PinnedArray stateMasksTable,
                               PinnedArray entitiesIndexerTable, LuaFunction luaFillParamFunc,
                               PinnedArray entitieParamTable, PinnedArray resultQueueTable) {
  lastJob_.Complete();
  arrays_ = {moveNodeTable,        validNodeIndicesTable, positionsTable,    stateMasksTable,
             entitiesIndexerTable, luaFillParamFunc,      entitieParamTable, resultQueueTable};
}

void MovementPass::Clear() {
  lastJob_.Complete();
  arrays_ = {};
}

std::optional<JobHandle> MovementPass::Schedule(const JobHandle& after) {
  lastJob_.Complete();
  if (!arrays_.records.IsValid() || !arrays_.fillParameters) return std::nullopt;
  // Stays 0 when the scripts fail or the level is out of range, so nothing is scheduled then.
  int count = 0;
  int level = 0;
  scenix::Guard([&] {
    Fill(arrays_.fillParameters);
    const scenix::PinnedArray& parameters = arrays_.parameters;
    const int64_t highest = parameters.GetInteger(4);
    level = ToInt(parameters.GetInteger(2));
    if (level < parameters.GetInteger(3) || level > highest) return;
    count = std::min(ToInt(parameters.GetInteger(1)), arrays_.recordStarts.Capacity());
  });
  if (count < 1) return std::nullopt;

  scenix::ArrayLoan lend;
  frame_ = {.records = lend(arrays_.records),
            .recordStarts = lend(arrays_.recordStarts),
            .positions = lend(arrays_.positions),
            .stateMasks = lend(arrays_.stateMasks),
            .indexer = lend(arrays_.indexer),
            .resultQueue = lend(arrays_.resultQueue),
            .now = scenix::Time::PreciseNow(),
            .deltaTime = scenix::Time::Delta(),
            .level = level};
  toReport_.Resize(count);
  const auto move = [this](int begin, int end) { MoveBatch(begin, end); };
  const JobHandle moved = Jobs::ScheduleParallel(count, ItemBits::BatchSize(count), move, after);
  // Needs the bits of all batches, so it follows `moved`. Completing lastJob_ therefore waits for
  // both, while the caller needs only `moved` for the positions.
  lastJob_ = Jobs::Schedule([this] { toReport_.Gather(frame_.resultQueue); }, moved);
  return moved;
}

// Tells whether the scripts are to hear of this march.
[[gnu::always_inline]] inline bool MovementPass::Move(const Frame& frame, int march) noexcept {
  const Path path{frame.records, frame.recordStarts.Integer(march)};
  const int64_t entity = ResolveHandle(frame.records.Integer(path.start), frame.indexer);
  if (entity == 0) [[unlikely]]
    return false;  // also for a start outside the records
  // 300050002 is an arrival distance of 3, 5 as the last way point and 2 as the current one.
  const auto header = static_cast<uint64_t>(frame.records.Integer(path.start + 1));
  const auto current = static_cast<int64_t>(header % 10'000);
  const auto last = static_cast<int64_t>(header / 10'000 % 10'000);
  const auto arrival = static_cast<int64_t>(header / 100'000'000);
  if (current < 1 || !path.Has(current)) [[unlikely]]
    return false;

  // Past its way point it goes on towards the next, until the scripts have caught up.
  const bool hasPassed = path.TimeOf(current) < frame.now;
  int64_t from = current - 1;
  int64_t to = current;
  if (hasPassed && current < last && path.Has(current + 1)) [[unlikely]] {
    // Past way point 3 it goes from 3 to 4. If 3 has no time, it is skipped: the march goes from 2
    // to 4. At way point 1 without a time `from` stays 0, and it stands there.
    if (path.TimeOf(current) > kNoTime) from = current;
    if (from > 0) ++to;
  }
  const Vector2 goal = path.PlaceOf(to);
  Vector2 place = goal;  // with no way point to come from, it stands at the first
  if (from > 0) [[likely]] {
    const double begun = path.TimeOf(from);
    const double part = (frame.now - begun) / (path.TimeOf(to) - begun);
    const Vector2 origin = path.PlaceOf(from);
    // The order of min and max matters: with two equal times `part` can be NaN, for which
    // std::min(1.0, part) gives 1, the goal.
    place = origin + (goal - origin) * static_cast<float>(std::max(std::min(1.0, part), 0.0));
  }

  // Both places are still in parts of a unit, so an arrival distance of 3 is compared as 30000.
  const bool holds = frame.level == kHoldingLevel && current == last && arrival >= 1 &&
                     glm::distance(place, goal) <= static_cast<float>(arrival) * kPartsOfUnit;
  if (holds && from > 0) [[unlikely]] {
    // Both times move on with the clock, so the part stays the same: at 108 between 100 and 110 it
    // is 0.8, and at 108.05 between 100.05 and 110.05 again.
    path.Delay(from, frame.deltaTime);
    path.Delay(to, frame.deltaTime);
  }

  const int64_t mask = frame.stateMasks.Integer(entity);
  if ((mask & StateMask::kPlacedElsewhere) != 0) return true;
  place /= kPartsOfUnit;
  // Three slots for each entity: entity 5 has 13 to 15. The way point's second number is the z.
  frame.positions.Write(3 * entity - 2, place.x);
  frame.positions.Write(3 * entity - 1, 0);
  frame.positions.Write(3 * entity, place.y);
  frame.stateMasks.Write(entity, static_cast<double>(mask | StateMask::kDirty));
  return hasPassed || holds;
}

void MovementPass::MoveBatch(int begin, int end) noexcept {
  const Frame frame = frame_;  // a copy can stay in registers while the slots are written
  for (int first = begin; first < end; first += ItemBits::kWordSize) {
    const int count = std::min(ItemBits::kWordSize, end - first);
    uint64_t word = 0;
    // Marches count from 1 and bits from 0: in the word that begins at 64, bit 5 is march 70.
    for (int bit = 0; bit < count; ++bit) word |= uint64_t{Move(frame, first + bit + 1)} << bit;
    toReport_.Store(first, word);
  }
}

}  // namespace Entities
