#pragma once

#include <optional>

#include "world/batching/arrays/array_pass.h"
#include "world/batching/arrays/item_bits.h"

namespace Entities {

// Moves entities along timed way points by the game's clock, and tells scripts which marches need
// them: one that has passed its way point, holds at its goal, or is placed by somebody else. It is
// for the scripts to go on to the next way point.
//
// The record of a march, from its first slot on:
//   the entity's handle
//   arrival distance * 100000000 + last way point * 10000 + the one that it heads for
//   for each way point from 1: its time, and z * 10000 * 100000000 + x * 10000
class MovementPass : public ArrayPass {
 public:
  MovementPass() = default;
  ~MovementPass() override;

  // The arrays stand below, in this order.
  void PinLuaTable(PinnedArray moveNodeTable, PinnedArray validNodeIndicesTable,
                   PinnedArray positionsTable, PinnedArray stateMasksTable,
                   PinnedArray entitiesIndexerTable, LuaFunction luaFillParamFunc,
                   PinnedArray entitieParamTable, PinnedArray resultQueueTable);
  void Clear();

  // Gives the job after which the positions are final. Nothing when there is nothing to move, or
  // the scripts failed, which is logged.
  std::optional<scenix::JobHandle> Schedule(const scenix::JobHandle& after);

 private:
  struct Arrays {
    PinnedArray records;
    PinnedArray recordStarts;  // one for each march
    PinnedArray positions;
    PinnedArray stateMasks;
    PinnedArray indexer;
    LuaFunction fillParameters;
    // Count of marches, view level, lowest and highest level at which they move.
    PinnedArray parameters;
    PinnedArray resultQueue;  // of places in `recordStarts`
  };
  // What the jobs know.
  struct Frame {
    scenix::PinnedSlots records, recordStarts, positions, stateMasks, indexer, resultQueue;
    double now = 0;
    double deltaTime = 0;
    int level = 0;
  };

  static bool Move(const Frame& frame, int march) noexcept;
  void MoveBatch(int begin, int end) noexcept;

  Arrays arrays_;
  Frame frame_;
  ItemBits toReport_;
};

}  // namespace Entities
