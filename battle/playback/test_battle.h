#pragma once

#include <string>
#include <vector>

#include "battle/playback/actors/battle_actor_node.h"
#include "battle/playback/actors/card.h"
#include "battle/playback/actors/role.h"
#include "battle/playback/layout/battle_component_hub.h"
#include "battle/playback/player/battle_player.h"
#include "engine/base/log_recorder.h"
#include "luahost/test_script_game.h"

namespace Druv::Battle {

// A running game with a battle player, and with packed content for battles (test_content.cpp):
//
//   kLayout         12 nodes with bars, 12 for summons, the weapons', and their managers. Node n
//                   stands at x = n % 3 * 2 - 2, and y = -1.5, -4, 1.5 or 4 by its row.
//   "hero.prefab"   a model of size 2 with a body, a shadow and an animator
//   "strike"        a skill of 2 s that hits at 0.5 s and hands over at 1 s
//   "hurt", "die"   reactions of 0.5 s; the second one's role dies at 0.25 s
//   "opening"       a timeline of 1 s without events
//   "spark.prefab"  an effect of 0.5 s       "mask.prefab"  with one child
//   "sky.prefab"    a background, the only one of the player's directory
//   "damage"        a style of floating texts, with a clip of 1 s; "buff" and "skill" likewise
class TestBattle : public Script::ScriptGame {
 public:
  using File = Base::TestGame::File;
  using Texts = std::vector<std::string>;
  struct TimelineEvent {
    double time;
    std::string name;
    std::string param = {};
    int segment = 0;
  };

  // What a layout has beyond kLayout, as stored text. Fields end with a comma; components and
  // children begin with one.
  struct Additions {
    std::string hubFields = {};
    std::string animatorFields = {};  // without the last comma
    std::string cameraComponents = {};
    std::string children = {};
    std::string bubbleFields = {};  // of the manager
    std::string bubbles = {};       // on its canvas; without the comma
    int bossPosition = -1;          // its bar is a boss's
  };

  static constexpr const char* kLayout = "layouts/any_F3B3_F3B3_any.prefab";
  static constexpr double kFrame = 1.0 / 64;

  // The source of a timeline with a track for each event.
  static File Skill(const std::string& name, double duration,
                    const std::vector<TimelineEvent>& events);
  static File Layout(const std::string& name, const Additions& more);
  static std::vector<File> Content();

 protected:
  explicit TestBattle(const std::vector<File>& moreContent = {});
  void SetUp() override;

  // Begins a description: kLayout, and heroes with 100 of 100 health and 0 of 100 energy whose ids
  // are their positions.
  void Describe(const std::vector<int32_t>& positions);
  void Load();                // comes back when loading has completed
  void Pass(double seconds);  // in frames of kFrame
  double PassUntilEnd();      // the seconds until the next "BattleEnd"
  void Tap(scenix::Vector2 at = {10, 10});
  static void RunScript(const std::string& chunk);
  static int32_t CountHolders(const std::string& bundle);

  scenix::SharedRef<Role> RoleOf(uint32_t id) const { return player->GetRole(id, true); }
  Texts TakeEvents() { return std::exchange(events, {}); }
  Texts TakeErrors();  // the log's errors and exceptions since the last call

  scenix::LogRecorder log;
  scenix::Ref<BattlePlayer> player;  // also the scripts' global `player`
  // What the scripts would hear: "BattleBegin", "round 1", "damage 30 to 6", "dead 6", and the
  // texts of OnBattleLuaCallBack.
  Texts events;

 private:
  void MakePlayer();
  void Listen();
};

}  // namespace Druv::Battle
