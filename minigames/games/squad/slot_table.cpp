/*
 * Hands out slots and takes them back. The list of places and the map from place to slot change
 * together, so a taken slot is in both.
 */
#include "minigames/games/squad/slot_table.h"

namespace hxsquadsally {

std::optional<size_t> SlotTable::Enter(const Place& place) {
  if (const auto present = Find(place)) return present;
  // The sweep walks the whole table, so it waits until no freed or unused slot is left.
  if (freed_.empty() && unused_ == places_.size()) FreeEnded();
  size_t slot = unused_;
  if (!freed_.empty()) {
    slot = freed_.front();
    freed_.pop_front();
  } else if (unused_ < places_.size()) {
    ++unused_;
  } else {
    return std::nullopt;
  }
  places_[slot] = place;
  slots_.emplace(place, slot);
  return slot;
}

void SlotTable::Leave(const Place& place) {
  if (const auto entry = slots_.extract(place)) {
    places_[entry.mapped()] = nullptr;
    freed_.push_back(entry.mapped());
  }
}

std::optional<size_t> SlotTable::Find(const Place& place) const {
  const auto found = slots_.find(place);
  return found == slots_.end() ? std::nullopt : std::optional(found->second);
}

// Those that were destroyed without leaving.
void SlotTable::FreeEnded() {
  for (const Place& place : places_) {
    if (!place) Leave(place);
  }
}

}  // namespace hxsquadsally
