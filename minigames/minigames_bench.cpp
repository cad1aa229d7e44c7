#include <memory>
#include <random>

#include "benchmark/compare.h"
#include "engine/scene/scene_object.h"
#include "luahost/lua_environment.h"
#include "minigames/games/squad/look_at_target_system.h"
#include "minigames/lua/behaviours/game_lua_behaviour.h"

namespace zerk {
namespace {

using namespace scenix;
using Team = hxsquadsally::LookAtTargetSystem::Snapshot;
constexpr int kUnits = hxsquadsally::LookAtTargetSystem::maxSize;

SharedRef<Team> MakeTeam(unsigned seed) {
  std::minstd_rand random(seed);
  std::uniform_real_distribution<float> anywhere(0, 100);
  auto team = std::make_shared<Team>();
  team->count = kUnits;
  team->lockDistances.fill(15);
  for (int i = 0; i < kUnits; ++i) team->x[i] = anywhere(random), team->z[i] = anywhere(random);
  return team;
}

void SearchPlainly(Team& team, const Team& others) {
  for (int i = 0; i < team.count; ++i) {
    const Vector3 place(team.x[i], team.y[i], team.z[i]);
    float limit = team.lockDistances[i];
    team.nearest[i] = -1;
    for (int j = 0; j < others.count; ++j) {
      const float distance = glm::distance(place, Vector3(others.x[j], others.y[j], others.z[j]));
      if (distance <= limit) limit = distance, team.nearest[i] = j;
    }
  }
}

const bench::Row kTargets{"the nearest targets of 256 units among 256",
                          "a plain loop over the distances", 1.0, [] {
                            const auto soldiers = MakeTeam(1), enemies = MakeTeam(2);
                            return bench::Pair{[=] { soldiers->Search(*enemies, 0, kUnits); },
                                               [=] { SearchPlainly(*soldiers, *enemies); }};
                          }};

const bench::Row kUpdate{
    "Update of a component that a script drives", "calling the script's function", 1.5, [] {
      const auto& env = Druv::Script::LuaEnvironment::LuaEnv();
      env->Run("driver = {Update = function() end}");
      const auto table = env->Load("return driver").Call<LuaTable>();
      const auto update = env->Load("return driver.Update").Call<LuaFunction>();
      const auto driven = SceneObject::Create("Driven")->AddComponent<global::GameLuaBehaviour>();
      driven->isStaticType = false;
      driven->isUpdate = true;
      driven->BindLuaTable(table);
      return bench::Pair{[=] {
                           for (int i = 0; i < 10'000; ++i) driven->Update();
                         },
                         [=] {
                           for (int i = 0; i < 10'000; ++i) update.Call(table, driven);
                         }};
    }};

}  // namespace
}  // namespace zerk
