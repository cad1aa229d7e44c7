/*
 * Turns a layout's node lists into nodes keyed by battle position. Place picks nodes through
 * nodeMap, evens out the rows with FillGap and hands the result to PlaceInOrder, which writes the
 * positions into the nodes. ReadSlotRows parses the slot text for GetMaxSlot and for callers that
 * score layouts.
 */
#include "battle/playback/layout/layout_positions.h"

#include <algorithm>

#include "battle/playback/actors/battle_actor_node.h"
#include "engine/base/text.h"
#include "engine/object/register.h"

namespace Druv::Battle {

using namespace scenix;

namespace {

// Gives the row's last occupied position without a node the node of its last free one.
void FillGap(ActorNodes& placed, const Occupied& layout, size_t rowStart) {
  std::optional<size_t> gap, spare;
  for (size_t position = rowStart; position < rowStart + kRowPositions; ++position) {
    // A layout shorter than the row counts as free there, so a short vector is never read past its
    // end.
    const bool isOccupied = position < layout.size() && layout[position];
    if (isOccupied && !placed[position]) gap = position;
    if (!isOccupied && placed[position]) spare = position;
  }
  // One swap per row at most: with two gaps the later one is served. Both must exist, or a node
  // would be lost to an empty position.
  if (gap && spare) std::swap(placed[*gap], placed[*spare]);
}

}  // namespace

std::optional<std::vector<SlotRow>> ReadSlotRows(const std::string& descriptor) {
  if (descriptor.size() % 2 != 0) return std::nullopt;
  const std::string text = ToUpper(descriptor);
  std::vector<SlotRow> rows;
  for (size_t i = 0; i < text.size(); i += 2) {
    const char kind = text[i], digit = text[i + 1];
    // "X9" is skipped and adds no row, which differs from the unreadable odd length above.
    if (kind != 'F' && kind != 'B' && kind != 'S') continue;
    rows.push_back({kind, digit >= '0' && digit <= '9' ? digit - '0' : -1});
  }
  return rows;
}

int32_t BattleLayoutDescriptor::GetMaxSlot() const {
  const auto rows = ReadSlotRows(descriptor);
  if (!rows) return 1;
  int32_t slots = 0;
  // "F2B3" gives 5, and an empty descriptor gives 0.
  for (const SlotRow& row : *rows) slots += row.slots;
  return slots;
}

NodesByPosition BattleLayoutDescriptor::Place(const ActorNodes& nodeList,
                                              const Occupied& layout) const {
  ActorNodes placed(kPositions);
  for (size_t position = 0; position < std::min(placed.size(), nodeMap.size()); ++position) {
    const auto index = static_cast<size_t>(nodeMap[position]);  // a negative one is huge
    if (index < std::min(placed.size(), nodeList.size())) placed[position] = nodeList[index];
  }
  for (size_t row = 0; row < placed.size(); row += kRowPositions) FillGap(placed, layout, row);
  // Positions are written after the swaps, so a moved node learns its final place.
  return PlaceInOrder(placed);
}

NodesByPosition PlaceInOrder(const ActorNodes& nodeList) {
  NodesByPosition nodes;
  for (size_t i = 0; i < nodeList.size(); ++i) {
    if (!nodeList[i]) continue;
    nodeList[i]->Position = static_cast<int32_t>(i);
    nodes.Set(static_cast<int32_t>(i), nodeList[i]);
  }
  return nodes;
}

namespace {
const auto kDescriptor = Register<BattleLayoutDescriptor, Component>()
                             .Method<&BattleLayoutDescriptor::GetMaxSlot>()
                             .Field<&BattleLayoutDescriptor::nodeMap>()
                             .Field<&BattleLayoutDescriptor::descriptor>();
}  // namespace

}  // namespace Druv::Battle
