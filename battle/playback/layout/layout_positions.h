#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "engine/base/ordered_map.h"
#include "engine/scene/component.h"

namespace Druv::Battle {

class BattleActorNode;

// Positions 0 to 5 are the lower side and 6 to 11 the upper one, each with its front row first.
constexpr int32_t kPositions = 12;
constexpr int32_t kSidePositions = 6;
constexpr int32_t kRowPositions = 3;

using Occupied = std::vector<bool>;  // a flag for each position
using ActorNodes = std::vector<scenix::Ref<BattleActorNode>>;
using NodesByPosition = scenix::OrderedMap<int32_t, scenix::Ref<BattleActorNode>>;

// One pair of a descriptor such as "F2B3".
struct SlotRow {
  char kind;      // 'F', 'B' or 'S'
  int32_t slots;  // -1 for what is no digit
};
// Without the pairs of other letters. None for a text of odd length.
std::optional<std::vector<SlotRow>> ReadSlotRows(const std::string& descriptor);

// Where a layout has nodes; beside its actor manager.
class BattleLayoutDescriptor : public scenix::Component {
 public:
  int32_t GetMaxSlot() const;  // 1 for a descriptor that can't be read

  // The nodes of `nodeList` by `nodeMap`, each told its position. In each row, one occupied
  // position without a node may get the node of a free one.
  NodesByPosition Place(const ActorNodes& nodeList, const Occupied& layout) const;

  // For each position an index into the managers' lists; out of range: there is no node.
  std::vector<int32_t> nodeMap = std::vector<int32_t>(kPositions);
  std::string descriptor;  // "F2B3"; see BattleLayoutDirectory
};

// Each node at the position of its index, and told so.
NodesByPosition PlaceInOrder(const ActorNodes& nodeList);

}  // namespace Druv::Battle
