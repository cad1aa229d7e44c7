#pragma once

#include <cstdint>

#include "engine/lua/pinned_slots.h"
#include "engine/math/math.h"

// How scripts keep their entities in pinned arrays. An entity is a dense index, counted from 1,
// into all of them; the positions have three numbers for each, every other array has one.
namespace Entities {

// The bits of an entity's state mask.
namespace StateMask {
constexpr int64_t kLoadState = 0x7;
constexpr int64_t kWaitsToLoad = 0x1;  // a value of kLoadState
constexpr int64_t kLoaded = 0x2;
constexpr int64_t kDirty = 0x8;  // its transform is to be written
constexpr int64_t kHud = 0x10;
constexpr int64_t kOnCanvas = 0x20;
constexpr int64_t kInRange = 0x40;   // of the levels at which it is shown
constexpr int64_t kInnerLod = 0x80;  // the variant that the scripts show
constexpr int64_t kEngineEntity = 0x100;
constexpr int64_t kOnHub = 0x400;  // follows its parent
constexpr int64_t kExcluded = 0x100000;
constexpr int64_t kPlacedElsewhere = 0x200000;
}  // namespace StateMask

// A handle is version * 100000 + a slot of the indexer, which holds version * 100000 + the entity.
// 0 for a handle that is none, or stale.
inline int64_t ResolveHandle(int64_t handle, const scenix::PinnedSlots& indexer) noexcept {
  constexpr uint64_t kVersionUnit = 100'000;
  if (handle < 0) return 0;
  const uint64_t slot = static_cast<uint64_t>(handle) % kVersionUnit;
  const uint64_t entity = indexer.Integer(static_cast<int64_t>(slot)) - (handle - slot);
  return entity < kVersionUnit ? static_cast<int64_t>(entity) : 0;
}

inline scenix::Vector3 ReadPosition(const scenix::PinnedSlots& positions, int64_t entity) noexcept {
  return {positions.Number(3 * entity - 2), positions.Number(3 * entity - 1),
          positions.Number(3 * entity)};
}

// For both, `i` is an entity counted from 0.
struct LuaEntityUtil {
  // 0 when it has no parent, or that is gone.
  static int64_t GetHubParentLuaIndex(int64_t i, const scenix::PinnedSlots& parentEntitiesArr,
                                      const scenix::PinnedSlots& entitiesIndexerArr) noexcept {
    return ResolveHandle(parentEntitiesArr.Integer(i + 1), entitiesIndexerArr);
  }

  // That of its parent, else its own.
  static scenix::Vector3 GetHubPosition(int64_t i, const scenix::PinnedSlots& parentEntitiesArr,
                                        const scenix::PinnedSlots& positionsArr,
                                        const scenix::PinnedSlots& entitiesIndexerArr,
                                        int64_t& pLuaArrayIndex) noexcept {
    pLuaArrayIndex = GetHubParentLuaIndex(i, parentEntitiesArr, entitiesIndexerArr);
    return ReadPosition(positionsArr, pLuaArrayIndex != 0 ? pLuaArrayIndex : i + 1);
  }
};

}  // namespace Entities
