/*
 * Plays small JSON trees and checks how the status that a task sets steers them. Plant puts a tree
 * and the component with its tasks on one object, and a Step runs it for a frame. Results are read
 * from the log, the tree's status and the Lua text calls.
 */
#include "tools/trees/behaviour_tree.h"

#include <gmock/gmock.h>

#include "engine/ui/test_screen.h"
#include "luahost/test_script_game.h"
#include "tools/trees/lua_mgr.h"
#include "tools/trees/trial_tasks.h"

namespace tools {
namespace {

using namespace scenix;
using namespace Druv::Script;
using testing::ElementsAre;
using testing::HasSubstr;
using Status = TreeTask::Status;

class BehaviourTreeTest : public ScriptGame {
 protected:
  BehaviourTreeTest()
      : ScriptGame({{"bundles/luascript/init.lua", R"(
      function Update() end
      calls = ""
      function __LuaCall(text) calls = calls .. text .. ";" end)"}}) {
    Start();
  }

  template <class Tasks>
  Ref<Tasks> Plant(const std::string& script) {
    const auto object = SceneObject::Create("Tree");
    tree = object->AddComponent<BehaviourTree>();
    tree->script = script;
    return object->AddComponent<Tasks>();
  }

  Ref<BehaviourTree> tree;
};

TEST_F(BehaviourTreeTest, RunningTaskCallsTheScriptsInEachFrame) {
  const auto tasks =
      Plant<LuaMgr>(R"({"sequence": [["LReset"], ["L", "move", "3", null], ["L", "never"]]})");
  LogRecorder log;
  TestScreen::Step();
  EXPECT_THAT(log.Take(), ElementsAre("Log: LuaCall = null"));
  tasks->Init();
  TestScreen::Step(2);
  // The JSON null arrives as an empty text, hence the # at the end.
  EXPECT_EQ(Global<std::string>("calls"), "move#3#;move#3#;");
  // LReset left -1 and two calls followed; the one before Init found no function and wasn't
  // counted.
  EXPECT_EQ(tasks->tree_ind, 1);
  EXPECT_EQ(tree->GetStatus(), Status::Running);
}

TEST_F(BehaviourTreeTest, TasksDecideHowATreeEnds) {
  // Two tasks run in the first frame of each case. In the first one, a fails with 3, then b
  // succeeds with 2 and ends the fallback before c.
  const std::pair<const char*, Status> cases[] = {
      {R"({"fallback": [["L", "a", 3], ["LVoid", "b", 2], ["L", "c", 5]]})", Status::Succeeded},
      {R"({"sequence": [["L", "a", 2], ["L", "b", 3], ["L", "c", 5]]})", Status::Failed},
      {R"({"sequence": [["L", "a", 2], ["L", "b", 0]]})", Status::Running}};
  for (const auto& [script, status] : cases) {
    LogRecorder log;
    Plant<global::Test>(script);
    TestScreen::Step();
    EXPECT_EQ(tree->GetStatus(), status) << script;
    EXPECT_THAT(log.Take(), testing::SizeIs(2));
    TestScreen::Step();  // one that has ended starts again
    // A running tree goes on at b alone, an ended one runs both tasks again.
    EXPECT_THAT(log.Take(), testing::SizeIs(status == Status::Running ? 1 : 2));
    DestroyImmediate(tree);
  }
}

TEST_F(BehaviourTreeTest, TreeWithAnUnknownTaskDoesNotRun) {
  LogRecorder log;
  // L takes two arguments here, so the call with b alone matches no method, and not even a is run.
  Plant<global::Test>(R"({"sequence": [["L", "a", 2], ["L", "b"]]})");
  TestScreen::Step(2);
  EXPECT_THAT(log.Take(), ElementsAre(HasSubstr("no component of Tree has the task")));
  EXPECT_NE(tree->GetStatus(), Status::Succeeded);
}

}  // namespace
}  // namespace tools
