/*
 * Turns layer names into numbers and back; an id is the name's index in a list that grows but
 * isn't reordered, so ids stay good while the program runs.
 */
#include "engine/draw/sorting.h"

#include <algorithm>
#include <vector>

#include "engine/object/register.h"

namespace scenix {

namespace {

std::vector<std::string> names = {"Default", "Hud", "HudLayer1", "Jumpout"};

const auto kSortingLayers =
    Register<SortingLayers>().Method<&SortingLayers::IdOf>().Method<&SortingLayers::NameOf>();
// Stores the layer by name, since the number of a later name depends on when it turned up.
const auto kSorted =
    Register<Sorted, Component>()
        .Property<&Sorted::GetSortingLayerName, &Sorted::SetSortingLayerName>("sortingLayerName")
        .Stored()
        .Field<&Sorted::sortingLayer>()
        .NotStored()
        .Field<&Sorted::sortingOrder>();
const auto kSortingGroup = Register<SortingGroup, Sorted>();

}  // namespace

int SortingLayers::IdOf(std::string_view name) {
  if (name.empty()) return 0;
  auto known = std::ranges::find(names, name);
  // Takes the iterator that emplace returns, as growing the vector can invalidate the old one. The
  // first new name gets 4.
  if (known == names.end()) known = names.emplace(known, name);
  return static_cast<int>(known - names.begin());
}

std::string SortingLayers::NameOf(int id) {
  return id >= 0 && id < std::ssize(names) ? names[static_cast<size_t>(id)] : names.front();
}

}  // namespace scenix
