/*
 * Picks elements by chance, the heavier ones more often, for C++ and for scripts. The header's
 * templates settle null lists and small counts, then leave the numbers to Choose, which scores
 * indices with a freshly seeded generator, or to DrawBelow, which asks the engine's Chance.
 * Scripts enter through wrappers that copy a Lua list into a vector of references, call the same
 * templates and turn the result back into a table.
 */
#include "minigames/casualgame/collections/random_helper.h"

#include <optional>
#include <random>
#include <utility>

#include <openssl/rand.h>

#include "engine/lua/lua_env.h"
#include "engine/math/chance.h"
#include "engine/object/register.h"

namespace CasualGame::lib_Pelvar {

using namespace scenix;

int32_t RandomHelper::GetRandomSeed() {
  int32_t seed = 0;
  if (RAND_bytes(reinterpret_cast<unsigned char*>(&seed), sizeof(seed)) != 1) {
    throw Error("the system has no random bytes for a seed");
  }
  return seed;
}

// Needs `count` to be no more than `size`, which GetRandomList ensures by returning longer
// requests early.
std::vector<size_t> RandomHelper::Choose(size_t size, int32_t count,
                                         const std::function<int32_t(size_t)>& weightAt) {
  int64_t total = 0;
  // The 1 added to each weight lets elements of weight 0 take part.
  for (size_t i = 0; i < size; ++i) total += int64_t{weightAt(i)} + 1;
  if (total < 0) throw Error(Format("can't draw from weights that come to {0}", total));

  std::minstd_rand generator(static_cast<uint32_t>(GetRandomSeed()));
  // A total of 0, as from weights that are all -1, would otherwise give an upper bound below the
  // lower one.
  std::uniform_int_distribution<int64_t> draw(0, std::max<int64_t>(total - 1, 0));
  std::vector<std::pair<int64_t, size_t>> scores;
  // Weights 9 and 0 come to 11, so the scores lie in 10 to 20 and in 1 to 11: the lighter element
  // can still win, but rarely.
  for (size_t i = 0; i < size; ++i) scores.emplace_back(weightAt(i) + draw(generator) + 1, i);
  std::sort(scores.begin(), scores.end(), std::greater<>());

  std::vector<size_t> chosen;
  for (int32_t i = 0; i < count; ++i) chosen.push_back(scores[static_cast<size_t>(i)].second);
  return chosen;
}

int64_t RandomHelper::DrawBelow(int64_t limit) {
  if (limit <= INT32_MAX) return Chance::Integer(0, static_cast<int32_t>(limit));
  // One draw can't reach past INT32_MAX, so two are joined as a high and a low part.
  return (int64_t{Chance::Integer(0, INT32_MAX)} * INT32_MAX + Chance::Integer(0, INT32_MAX)) %
         limit;
}

namespace {

using Items = std::vector<LuaReference>;
using Weigh = Delegate<int32_t(const LuaReference&)>;

// The list itself when RandomHelper gives that, and else a new table.
LuaReference ChooseFrom(const LuaReference& list, int32_t count, const Weigh& weightFunc) {
  const auto given = std::make_shared<Items>(FromValue<Items>(ToValue(list)));
  const auto chosen = RandomHelper::GetRandomList(given, count, weightFunc);
  if (chosen == nullptr) return {};
  // The same pointer means that nothing was chosen, so the script gets back its own table and not
  // a copy.
  if (chosen == given) return list;
  const LuaTable table = list.GetEnvironment()->NewTable();
  for (size_t i = 0; i < chosen->size(); ++i) table.Set(static_cast<int64_t>(i + 1), (*chosen)[i]);
  return table;
}

SCENIX_REPLACEABLE LuaReference ScriptRandomList(const LuaReference& list, int32_t count,
                                                 const Weigh& weightFunc) {
  return list ? ChooseFrom(list, count, weightFunc) : list;
}

// Throws for an element that is no table as well as for a table without the field.
int32_t OwnWeight(const LuaReference& element) {
  const auto table = element.As<LuaTable>();
  const auto weight = table ? table->Get<int32_t>("Weight") : std::nullopt;
  if (!weight) throw Error("an element of the list has no Weight");
  return *weight;
}

SCENIX_REPLACEABLE LuaReference ScriptRandomObjects(const LuaReference& list, int32_t count) {
  return list && count > 0 ? ChooseFrom(list, count, &OwnWeight) : list;
}

// Both wrappers share one script name and differ in whether a weight function is passed.
const auto kHelper = Register<RandomHelper>()
                         .Method<&RandomHelper::GetRandomSeed>()
                         .MethodNamed<&ScriptRandomList>("GetRandomList")
                         .MethodNamed<&ScriptRandomObjects>("GetRandomList")
                         .MethodNamed<&RandomHelper::WeightRandom<Items, Weigh>>("WeightRandom", 0);

}  // namespace

}  // namespace CasualGame::lib_Pelvar
