#pragma once

#include <optional>

#include "world/batching/arrays/array_pass.h"
#include "world/batching/arrays/item_bits.h"

namespace Entities {

// Moves entities along timed way points by the game's clock, and tells scripts which marches need
// them: one that has passed its way point, holds at its goal, or is placed by somebody else. It is
// for the scripts to go on to the next way point.
class MovementPass : public ArrayPass {
 public:
  MovementPass() = default;
  ~MovementPass() override;

  // The arrays hold numbers, in slots that count from 1. LuaEntityCulling tells of positions, masks
  // and handles; it has the same tables.
  //
  // - moveNodeTable: the records of the marches, each of which is
  //   - the entity's handle
  //   - arrival distance * 100000000 + last way point * 10000 + the way point that it heads for.
  //     They count from 1, so a march sets out for 2. At view level 6 it holds at the arrival
  //     distance from its last one, for which the client puts the times off; 0: it doesn't
  //   - for each way point two slots: when it is there, by Time.time, and where:
  //     floor(z * 10000) * 100000000 + floor(x * 10000), with x and z from 0 to below 10000
  // - validNodeIndicesTable: for each march the slot in which its record begins; 0: it rests
  // - positionsTable: the client writes where the entities are, at the height 0
  // - stateMasksTable: the client adds 8 to those of the entities
  // - entitiesIndexerTable: for the handles
  // - luaFillParamFunc: is called in each frame before the arrays are read
  // - entitieParamTable: the count of marches, the view's level, and the lowest and the highest
  //   level at which they move
  // - resultQueueTable: the client's: a count, then as many marches, by their slots in
  //   validNodeIndicesTable: those that have passed the way point that they head for, hold, or have
  //   0x200000 in their mask. They come in each frame until the scripts let them head for the next
  //   way point, or rest. Set the count to 0 once you have read it: in a frame without work the
  //   client leaves it
  void PinLuaTable(PinnedArray moveNodeTable, PinnedArray validNodeIndicesTable,
                   PinnedArray positionsTable, PinnedArray stateMasksTable,
                   PinnedArray entitiesIndexerTable, LuaFunction luaFillParamFunc,
                   PinnedArray entitieParamTable, PinnedArray resultQueueTable);
  void Clear();

  // Gives the job after which the positions are final. Nothing when there is nothing to move, or
  // the scripts failed, which is logged.
  std::optional<scenix::JobHandle> Schedule(const scenix::JobHandle& after);

 private:
  struct Arrays {  // as PinLuaTable takes them
    PinnedArray records;
    PinnedArray recordStarts;
    PinnedArray positions;
    PinnedArray stateMasks;
    PinnedArray indexer;
    LuaFunction fillParameters;
    PinnedArray parameters;
    PinnedArray resultQueue;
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
