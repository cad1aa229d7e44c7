/*
 * Keeps slots in three lists and picks the one to give up when room is needed. New slots enter
 * Eden, a hit moves them to Protected and a demotion to Probation. Membership records the list of
 * each slot, and MoveTo and Remove change both together so that they agree.
 */
#include "world/atlas/native_lru.h"

#include <algorithm>
#include <ranges>

#include "engine/base/limits.h"
#include "engine/object/register.h"

namespace Vendar::DynamicAtlas {

NativeLru::NativeLru(int capacity) {
  // A negative capacity counts as 0. Each list gets the full room because any of them may come to
  // hold all the slots; the capacity is only a reservation, not a limit.
  const size_t room = scenix::CheckedCount(std::max(capacity, 0), "entries of a cache");
  for (auto* list : {&Eden, &Probation, &Protected}) list->reserve(room);
  Membership.reserve(2 * room);
}

std::vector<int>& NativeLru::ListOf(uint8_t segment) {
  return segment == kProtected ? Protected : segment == kProbation ? Probation : Eden;
}

void NativeLru::MoveTo(int slot, Segment segment) {
  // Without this a slot that moves would stay in its old list too.
  Remove(slot);
  ListOf(segment).push_back(slot);
  Membership[slot] = segment;
}

void NativeLru::OnNew(int slot) {
  MoveTo(slot, kEden);
}

void NativeLru::OnHit(int slot) {
  const auto member = Membership.find(slot);
  if (member == Membership.end()) return OnNew(slot);
  // A slot that is already in Protected keeps its place there.
  if (member->second != kProtected) MoveTo(slot, kProtected);
}

void NativeLru::OnDemoteToProbation(int slot) {
  // Membership is asked before MoveTo takes the slot out of it.
  MoveTo(slot, Membership.contains(slot) ? kProbation : kEden);
}

bool NativeLru::TryEvict(const std::vector<bool>& pinned, int& victim) {
  victim = -1;
  for (const Segment segment : {kProbation, kEden, kProtected}) {
    for (const int slot : ListOf(segment) | std::views::reverse) {
      // Slots beyond the end of pinned count as not pinned.
      if (static_cast<size_t>(slot) < pinned.size() && pinned[slot]) continue;
      victim = slot;
      // Changes the list that the loop runs over, so the return must follow at once.
      Remove(slot);
      return true;
    }
  }
  return false;
}

void NativeLru::Remove(int slot) {
  if (const auto member = Membership.extract(slot)) RemoveFrom(slot, member.mapped());
}

// Fills the gap with the last slot instead of shifting: taking 4 from 4, 7, 9 leaves 9, 7.
// Membership isn't touched.
void NativeLru::RemoveFrom(int slot, uint8_t st) {
  std::vector<int>& list = ListOf(st);
  const auto found = std::ranges::find(list, slot);
  if (found == list.end()) return;
  *found = list.back();
  list.pop_back();
}

void NativeLru::Dispose() {
  *this = NativeLru();
}

static const auto kLru = scenix::Register<NativeLru>()
                             .NoHotfix()
                             .Constructor<int>()
                             .Field<&NativeLru::Eden>()
                             .Field<&NativeLru::Probation>()
                             .Field<&NativeLru::Protected>()
                             .Method<&NativeLru::OnNew>()
                             .Method<&NativeLru::OnHit>()
                             .Method<&NativeLru::OnDemoteToProbation>()
                             .Method<&NativeLru::TryEvict>()
                             .Method<&NativeLru::Remove>()
                             .Method<&NativeLru::RemoveFrom>()
                             .Method<&NativeLru::Dispose>();

}  // namespace Vendar::DynamicAtlas
