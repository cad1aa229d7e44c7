// Whatever stands in for a method, the game goes on, and once it is taken out the game plays as
// before.
//
// This replaces a few groups of methods. To replace all of them, in groups and then each one that
// battles call by itself, or those whose names begin alike:
//   REPLACED=all ./test client Replacements
//   REPLACED=Druv.Battle.Episode ./test client Replacements
#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <iostream>
#include <set>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include <gtest/gtest.h>

#include "client/scenarios/test_battle_sources.h"
#include "engine/base/text.h"
#include "engine/object/class.h"
#include "engine/object/hotfix_slot.h"

namespace client {
namespace {

using Names = std::vector<std::string>;

constexpr size_t kGroup = 25;       // methods that are replaced at once
constexpr size_t kUsualStep = 100;  // one of so many is replaced in the usual run
constexpr size_t kGroupsInRun = 20;

Names AllMethods(std::string_view beginning) {
  std::set<std::string> methods;
  for (const scenix::Class* type : scenix::Class::All()) {
    for (const std::string_view name : scenix::HotfixSlot::GetNames(*type)) {
      std::string method = type->GetFullName() + "." + std::string(name);
      if (method.starts_with(beginning) && !scenix::HotfixSlot::Find(*type, name).empty()) {
        methods.insert(std::move(method));
      }
    }
  }
  return {methods.begin(), methods.end()};
}

Names Grouped(const Names& methods) {
  Names groups;
  for (size_t i = 0; i < methods.size(); ++i) {
    if (i % kGroup == 0) groups.emplace_back();
    groups.back() += (i % kGroup == 0 ? "" : " ") + methods[i];
  }
  return groups;
}

class Replacements : public testing::TestWithParam<const char*> {
 protected:
  Replacements() {
    AddBattleSources(scenario_);
    scenario_.allowedErrors = {""};  // any
  }

  // Gives the groups that have ended the game. The methods that were called are noted.
  Names Play(Names groups) {
    Names bad;
    while (!groups.empty()) {
      const Names now(groups.begin(), groups.begin() + std::min(groups.size(), kGroupsInRun));
      ClientRun run = scenario_.Start(
          {{"story", "replacements"}, {"manner", GetParam()}, {"groups", scenix::Join(now, ";")}});
      const testing::AssertionResult result = run.Finish();
      size_t begun = 0, restarts = 0;
      for (const std::string& line : run.GetLines()) {
        if (line.starts_with("replaced ")) ++begun;
        if (line.starts_with("called ")) called_.insert(line.substr(7));
        if (line == "the game is started over") ++restarts;
      }
      std::cout << GetParam() << ": " << begun << " more groups, " << called_.size()
                << " methods were called, started over " << restarts << " times, "
                << groups.size() - begun << " groups are left" << std::endl;
      groups.erase(groups.begin(), groups.begin() + std::max<size_t>(begun, 1));
      if (result) continue;
      bad.push_back(now[std::max<size_t>(begun, 1) - 1]);
      ADD_FAILURE() << bad.back() << result.message();
      std::filesystem::remove_all(scenario_.Data());
    }
    return bad;
  }

  Scenario scenario_{"battle"};
  std::set<std::string> called_;
};

TEST_P(Replacements, LeaveTheGameStanding) {
  const char* which = std::getenv("REPLACED");
  const std::string_view beginning =
      which == nullptr || which == std::string_view("all") ? "" : which;
  Names methods = AllMethods(beginning);
  ASSERT_FALSE(methods.empty());
  if (which == nullptr) {
    Names some;
    for (size_t i = 0; i < methods.size(); i += kUsualStep) some.push_back(methods[i]);
    EXPECT_EQ(Play(Grouped(some)), Names());
    return;
  }
  for (const std::string& group : Play(Grouped(methods))) {
    for (std::string& method : scenix::Split(group, ' ')) called_.insert(std::move(method));
  }
  Play({called_.begin(), called_.end()});
}

INSTANTIATE_TEST_SUITE_P(Each, Replacements,
                         testing::Values("fails", "returns_nothing", "clears_the_battle",
                                         "restarts_the_game"),
                         [](const auto& info) { return std::string(info.param); });

}  // namespace
}  // namespace client
