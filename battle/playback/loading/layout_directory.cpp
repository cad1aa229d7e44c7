/*
 * Scores layout names by how many slots they leave unused and draws one of the best. A selection
 * counts the occupied positions of each row, splits a name into parts and scores its descriptors
 * through the Evaluate overloads. Best keeps the names that tie for the lowest score, and Draw
 * turns one of them into a path. The caches are filled during one selection and hold good for one
 * pair of row counts.
 */
#include "battle/playback/loading/layout_directory.h"

#include <algorithm>

#include "battle/playback/player/battle_random.h"
#include "engine/base/text.h"
#include "engine/object/register.h"

namespace Druv::Battle {

using namespace scenix;

namespace {

using Directory = BattleLayoutDirectory;

constexpr size_t kNameParts = 4;

// For two in front and none behind, "F3B3" leaves 1 + 3 = 4. A descriptor without known rows
// leaves 0.
int32_t SpareSlots(const std::vector<SlotRow>& rows, int32_t front, int32_t back) {
  int32_t spare = 0;
  for (const auto& [kind, slots] : rows) {
    const int32_t needed = kind == 'F' ? front : kind == 'B' ? back : front + back;
    // Slots of -1 are below any count, so a row with an unreadable digit is too small. A single
    // row can't serve a side that has both rows occupied, however many slots it has.
    if (slots < needed || (kind == 'S' && front > 0 && back > 0)) return Directory::kTooSmall;
    spare += slots - needed;
  }
  return spare;
}

// The names with the lowest score, in their order.
template <class Score>
std::vector<std::string> Best(const std::vector<std::string>& names, const Score& scoreOf) {
  std::vector<std::string> best;
  // Starting at kUnusable lets unusable names tie with the start, so they come back when nothing
  // better exists.
  int32_t lowest = Directory::kUnusable;
  for (const std::string& name : names) {
    const int32_t score = scoreOf(name);
    if (score > lowest) continue;
    // Scores of 9, 0, 0 and 10000 leave the second and third names: the drop from 9 to 0 clears
    // the list, and the tie adds to it.
    if (std::exchange(lowest, score) > score) best.clear();
    best.push_back(name);
  }
  return best;
}

}  // namespace

std::string Directory::SelectBattleLayout(const Occupied& layout, Random random) const {
  return Draw(GetValidBattleLayout(layout), random);
}

std::vector<std::string> Directory::GetValidBattleLayout(const Occupied& layout) const {
  // One cache for each side, since the same descriptor scores differently against other counts.
  Scores down, up;
  return Best(names, [&](Text name) {
    return Evaluate(name, CountRow(layout, 0), CountRow(layout, 1), CountRow(layout, 2),
                    CountRow(layout, 3), down, up);
  });
}

std::string Directory::SelectBattleBossLayout(const Occupied& layout, int32_t bossLayoutID,
                                              Random random) const {
  Scores down;
  const auto scoreOf = [&](Text name) {
    return Evaluate(name, bossLayoutID, CountRow(layout, 0), CountRow(layout, 1), down);
  };
  return Draw(Best(bossNames, scoreOf), random);
}

std::string Directory::Draw(const std::vector<std::string>& best, Random random) const {
  // The default is returned as it is, without directory or extension, and before random is
  // touched, which may then be null.
  if (best.empty()) return defaultName;
  const int32_t index = random->Range(0, static_cast<int32_t>(best.size()));
  return directory + "/" + best.at(static_cast<size_t>(index)) + ".prefab";
}

int32_t Directory::Count(const Occupied& layout, int32_t startIndex, int32_t length) const {
  int32_t count = 0;
  for (int32_t i = 0; i < length; ++i) count += layout.at(static_cast<size_t>(startIndex + i));
  // A layout that is too short makes at() throw.
  return count;
}

int32_t Directory::CountRow(const Occupied& layout, int32_t row) const {
  return Count(layout, row * kRowPositions, kRowPositions);
}

int32_t Directory::Evaluate(Text descriptor, int32_t front, int32_t back, Cache cache) const {
  // The key is the descriptor alone: a cache must not be reused with another front or back.
  if (const int32_t* known = cache.value.Find(descriptor)) return *known;
  const auto rows = ReadSlotRows(descriptor);
  return rows ? cache.value.Set(descriptor, SpareSlots(*rows, front, back)) : kUnusable;
}

int32_t Directory::Evaluate(Text name, int32_t downFront, int32_t downBack, int32_t upFront,
                            int32_t upBack, Cache downCache, Cache upCache) const {
  const auto parts = Split(name, '_');
  if (parts.size() != kNameParts) return kUnusable;
  // Summed in 64 bits, because kUnusable plus a spare slot would overflow an int32_t. The sum is
  // then capped at kUnusable.
  const int64_t down = Evaluate(parts[1], downFront, downBack, downCache);
  const int64_t up = Evaluate(parts[2], upFront, upBack, upCache);
  return static_cast<int32_t>(std::min<int64_t>(down + up, kUnusable));
}

int32_t Directory::Evaluate(Text name, int32_t id, int32_t front, int32_t back, Cache cache) const {
  const auto parts = Split(name, '_');
  // A layout of another boss is ruled out before its slots are scored.
  if (parts.size() != kNameParts || ParseInt32(parts[2]) != id) return kUnusable;
  return Evaluate(parts[1], front, back, cache);
}

namespace {
using D = Directory;
using I = int32_t;
const auto kBattleLayoutDirectory =
    Register<BattleLayoutDirectory, DataAsset>()
        .Method<&D::SelectBattleLayout>()
        .Method<&D::SelectBattleBossLayout>()
        .Method<&D::GetValidBattleLayout>()
        .Method<&D::Count>()
        .Method<Overload<I(D::Text, I, I, D::Cache) const>(&D::Evaluate)>()
        .Method<Overload<I(D::Text, I, I, I, I, D::Cache, D::Cache) const>(&D::Evaluate)>()
        .Method<Overload<I(D::Text, I, I, I, D::Cache) const>(&D::Evaluate)>()
        .Field<&D::directory>()
        .Field<&D::names>()
        .Field<&D::bossNames>()
        .Field<&D::defaultName>();
}  // namespace

}  // namespace Druv::Battle
