#include "tools/diagnostics/debug_action.h"

#include "engine/ui/test_screen.h"
#include "engine/ui/text/text.h"
#include "engine/ui/widgets/scroll_view.h"
#include "luahost/test_script_game.h"
#include "tools/diagnostics/lua_mem_counter.h"

namespace Druv::Script {
namespace {

using namespace scenix;
using namespace global::UI::PanelkitExtend;

class DebugActionTest : public ScriptGame {
 protected:
  DebugActionTest() : ScriptGame({{"bundles/luascript/init.lua", "function Update() end"}}) {
    Start();
    screen.emplace();
    const auto root = screen->Add("Panel", {0, 0, 400, 400});
    screen->AddImage("closeBtn", {300, 300, 100, 100}, root)->AddComponent<UIButton>();
    Ref<SceneObject> inner = root;
    for (const char* name : {"Bg", "root", "List", "Viewport"})
      inner = screen->Add(name, {0, 0, 100, 200}, inner);
    const auto content = screen->Add("Content", {}, inner);
    content->GetComponent<UIRectangle>()->SetAnchors({0, 1}, {0, 1});
    inner->AddComponent<UIScrollView>()->content = content->GetComponent<UIRectangle>();
    const auto tile = screen->Add("Tile", {0, 0, 100, 50}, content);
    const auto item = tile->AddComponent<ScrollRectItem>();
    item->names = {"desc"};
    item->behvs = {tile->AddComponent<UIText>()};
    list = content->AddComponent<ScrollRectTable>();
    list->columns = 1;
    list->tileSize = {100, 50, 1};
    panel = root->AddComponent<DebugAction>();
    LuaEnvironment::LuaEnv()->GetGlobals().Set("panel", panel);
    TestScreen::Step();
  }

  static void Run(std::string_view script) {
    LuaEnvironment::LuaEnv()->Run(script);
    TestScreen::Step(5);
  }
  Ref<ScrollRectItem> EntryNamed(std::string_view name) const {
    for (const auto& item : list->GetSceneObject()->GetComponentsInChildren<ScrollRectItem>()) {
      if (item->GetSceneObject()->GetComponent<UIText>()->GetText() == name) return item;
    }
    return nullptr;
  }

  std::optional<TestScreen> screen;
  Ref<ScrollRectTable> list;
  Ref<DebugAction> panel;
};

TEST_F(DebugActionTest, EntryRunsTheActionOfItsLabel) {
  Run(R"(
    runs = 0
    panel:Register("gold", function() runs = runs + 100 end)
    panel:Register("gold", function() runs = runs + 1; panel:Unregister("gold") end)
    entries = {{name = "gold"}, {name = "unknown"}}
    panel:UpdateList(entries))");
  EXPECT_FALSE(EntryNamed("gold"));

  Run("panel:Show(); panel:UpdateList(entries)");
  EntryNamed("unknown")->Deliver("onBtnEvent");
  EntryNamed("gold")->Deliver("onOther");
  EXPECT_EQ(Global<int>("runs"), 0);
  EntryNamed("gold")->Deliver("onBtnEvent");
  EntryNamed("gold")->Deliver("onBtnEvent");
  EXPECT_EQ(Global<int>("runs"), 1);

  TestScreen::Tap({350, 350});
  EXPECT_EQ(panel->GetTransform()->GetLocalPosition(), Vector3(10000));
}

TEST_F(DebugActionTest, MemoryLabelFollowsTheScripts) {
  const auto label = screen->Add("Memory", {0, 0, 100, 50})->AddComponent<UIText>();
  label->GetSceneObject()->AddComponent<global::LuaMemCounter>();
  Run("big = string.rep('x', 20 * 1024 * 1024); collectgarbage()");
  EXPECT_EQ(label->GetText(), Format("Lua:{0} mb", LuaManager::GetLuaMemory() / 1024));
  EXPECT_GE(LuaManager::GetLuaMemory() / 1024, 20);
}

}  // namespace
}  // namespace Druv::Script
