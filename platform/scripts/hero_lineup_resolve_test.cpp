#include "platform/test_phone.h"

namespace Druv::Script {
namespace {

using HeroLineup = Phone;

TEST_F(HeroLineup, IsTheFirstThatMeetsAllConditions) {
  Run(R"(function resolve(conditions, heroes, limit)
           local resolver = CS.Druv.Script.HeroLineupResolve()
           for _, condition in ipairs(conditions) do resolver:AddCondition(unpack(condition)) end
           for id, hero in ipairs(heroes) do resolver:AddHero(id, unpack(hero)) end
           return resolver:Resolve(limit), resolver:GetFinalConditionResult()
         end
         both, faction, class, two = {1, 2, 1}, {1, 0, 1}, {0, 2, 5}, {{1, 1}, {2, 2}}
         many = {}
         for i = 1, 33 do many[i] = {3, 2} end)");
  const std::pair<std::string, std::string> cases[] = {
      {"{}, {both, faction, class}, 2", "{1|2}|{}"},
      {"two, {both, faction, class}, 3", "{1|2|3}|{}"},
      {"two, {faction, faction, both}, 5", "{3|1|2}|{}"},
      {"two, {faction, both}, 1", "{2}|{}"},  // after a step back
      {"two, {faction, class}, 1", "nil|{0}"},
      {"two, {both}, 0", "nil|{0|1}"},
      {"{{3, 5}, {9, 0}}, {both, class}, 2", "nil|{1}"},
      {"many, {both, class}, 1", "{2}|{}"}};
  for (const auto& [arguments, result] : cases)
    EXPECT_EQ(Eval("resolve(" + arguments + ")"), result) << arguments;
}

}  // namespace
}  // namespace Druv::Script
