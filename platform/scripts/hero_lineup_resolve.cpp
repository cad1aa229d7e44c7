#include "platform/scripts/hero_lineup_resolve.h"

#include "engine/object/register.h"

namespace Druv::Script {

namespace {

using Condition = HeroLineupResolve::Condition;

uint32_t BitOf(size_t condition) {
  return uint32_t{1} << (condition % 32);
}

bool Meets(const Condition& condition, int32_t faction, int32_t classes, int32_t star) {
  switch (condition.qualifyType) {
    case Condition::kFaction:
      return faction == condition.qualifyNumber;
    case Condition::kClass:
      return classes == condition.qualifyNumber;
    case Condition::kLeastStars:
      return star >= condition.qualifyNumber;
    default:
      return false;
  }
}

}  // namespace

void HeroLineupResolve::AddCondition(int32_t type, int32_t num) {
  condList.push_back({type, num});
}

void HeroLineupResolve::AddHero(int32_t id, int32_t faction, int32_t classes, int32_t star) {
  Hero& hero = heroList.emplace_back(Hero{id});
  for (size_t i = 0; i < condList.size(); ++i) {
    if (Meets(condList[i], faction, classes, star)) hero.cflag |= BitOf(i);
  }
}

std::optional<HeroLineupResolve::Ids> HeroLineupResolve::Resolve(int32_t limit) {
  FinalConditionMask = 0;
  for (size_t i = 0; i < condList.size(); ++i) FinalConditionMask |= BitOf(i);
  finalCon = FinalConditionMask;

  std::vector<bool> chosen(heroList.size());
  Ids result;
  if (!Recursive(chosen, static_cast<int32_t>(heroList.size()), FinalConditionMask, limit,
                 result)) {
    return std::nullopt;
  }
  for (size_t i = 0; i < heroList.size() && std::ssize(result) < limit; ++i) {
    if (!chosen[i]) result.push_back(heroList[i].id);
  }
  return result;
}

bool HeroLineupResolve::Recursive(scenix::InOut<std::vector<bool>> heroState,
                                  int32_t heroRemainNumber, uint32_t condMask,
                                  int32_t heroNeedSelect, scenix::InOut<Ids> result) {
  if (condMask == 0) return true;
  if (heroRemainNumber == 0 || heroNeedSelect == 0) return false;
  std::vector<bool>& chosen = heroState;
  if (chosen.size() < heroList.size()) throw scenix::Error("the search needs a mark for each hero");

  const auto oneLess = [](int32_t count) { return count == INT32_MIN ? count : count - 1; };
  for (size_t i = 0; i < heroList.size(); ++i) {
    const Hero hero = heroList[i];
    if (chosen[i] || (hero.cflag & condMask) == 0) continue;
    finalCon = condMask & ~hero.cflag;
    chosen[i] = true;
    if (Recursive(heroState, oneLess(heroRemainNumber), finalCon, oneLess(heroNeedSelect),
                  result)) {
      result.value.push_back(hero.id);
      return true;
    }
    chosen[i] = false;
  }
  return false;
}

std::vector<int32_t> HeroLineupResolve::GetFinalConditionResult() const {
  std::vector<int32_t> unmet;
  for (size_t i = 0; i < condList.size(); ++i) {
    if ((finalCon & BitOf(i)) != 0) unmet.push_back(static_cast<int32_t>(i));
  }
  return unmet;
}

namespace {

const auto kCondition = scenix::Register<Condition>()
                            .Field<&Condition::qualifyType>()
                            .Field<&Condition::qualifyNumber>();

using Hero = HeroLineupResolve::Hero;
const auto kHero = scenix::Register<Hero>().Field<&Hero::id>().Field<&Hero::cflag>();

const auto kResolver = scenix::Register<HeroLineupResolve>()
                           .Field<&HeroLineupResolve::FinalConditionMask>()
                           .Field<&HeroLineupResolve::finalCon>()
                           .Method<&HeroLineupResolve::AddCondition>()
                           .Method<&HeroLineupResolve::AddHero>()
                           .Method<&HeroLineupResolve::Resolve>()
                           .Method<&HeroLineupResolve::Recursive>()
                           .Method<&HeroLineupResolve::GetFinalConditionResult>();

}  // namespace

}  // namespace Druv::Script
