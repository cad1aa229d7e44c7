/*
 * Drives a real table with simulated frames, touches and Lua calls, and checks which records get
 * rendered and where the content and views end up. The fixture builds a scroll view with one
 * template and hands the table to the scripts as the global `list`. A render callback notes record
 * names, which the tests collect after stepping frames. Because collecting also empties the notes,
 * the order of steps and checks matters: each expectation covers just what was rendered since the
 * one before. Later tests cover layouts, scrolling, reports, mirroring and replaced methods.
 */
#include "ui/lists/scroll_rect_table.h"

#include <gmock/gmock.h>

#include "engine/base/log_recorder.h"
#include "engine/ui/test_screen.h"
#include "engine/ui/widgets/scroll_view.h"
#include "luahost/lua_behaviour.h"
#include "luahost/test_script_game.h"
#include "platform/utility/utility.h"

namespace global::UI::PanelkitExtend {
namespace {

using namespace scenix;
using Druv::Script::LuaEnvironment;
using testing::AllOf;
using testing::Contains;
using testing::HasSubstr;

// Show notes the name of each rendered record, and Take returns the notes joined by spaces and
// empties them. Records(3) makes r1, r2 and r3.
constexpr char kInit[] = R"(
  function Update() end
  function Records(count)
    local records = {}
    for n = 1, count do records[n] = {name = "r" .. n} end
    return records
  end
  shown = {}
  function Show(view, n, record) shown[#shown + 1] = record.name end
  function Take() local text = table.concat(shown, " "); shown = {}; return text end)";

// A window of 100 by 200 over a list of five views of 100 by 50.
class ScrollRectTableTest : public Druv::Script::ScriptGame {
 protected:
  // The shop bundle serves only the test of the scripted object, whose module sets `awoke` when it
  // is created.
  ScrollRectTableTest()
      : ScriptGame({{"bundles/luascript/init.lua", kInit},
                    {"bundles/ui/shop/bundle.json", "{}"},
                    {"bundles/ui/shop/main.txt",
                     "return {New = function(self) awoke = true; return self end}"},
                    {"bundles/ui/shop/shop.template.json", R"({"name": "Shop", "components": [
                        {"class": "UI.PanelkitExtend.ScrollRectItem",
                         "fields": {"names": ["main"], "behvs": ["main"]}}]})"}}) {
    Start();
    screen.emplace();
    const auto window = screen->AddImage("Window", {0, 0, 100, 200});
    const auto content = screen->Add("Content", {}, window);
    view = window->AddComponent<UIScrollView>();
    view->content = content->GetComponent<UIRectangle>();
    // With no limit and no inertia the content stays where a drag or a scroll leaves it, so
    // positions can be compared exactly.
    view->limit = ScrollLimit::None;
    view->inertia = false;
    window->GetComponent<UIRectangle>()->SetPivot({0, 1});
    window->GetComponent<UIRectangle>()->SetAnchoredPosition({0, 200});
    // Anchored to the window's upper left corner, the content's y starts at 0 and grows as the
    // list scrolls down.
    view->content->SetAnchors({0, 1}, {0, 1});
    screen->Add("Tile", {0, 0, 100, 50}, content)->AddComponent<ScrollRectItem>();
    list = content->AddComponent<ScrollRectTable>();
    list->columns = 1;
    list->tileSize = {100, 50, 1};
    // More than the five views of a page, so one frame renders a whole page unless a test lowers
    // it.
    list->renderPerFrames = 10;
    LuaEnvironment::LuaEnv()->GetGlobals().Set("list", list);
    Run("list.onItemRender = Show");
  }

  // Gives the first result as text, or an empty string when the script returns nothing.
  static std::string Run(std::string_view script) {
    const ValueList results = LuaEnvironment::LuaEnv()->Run(script);
    return results.empty() ? "" : ToText(results[0]);
  }
  // The records that the next frames render.
  static std::string Rendered(int frames = 1) {
    TestScreen::Step(frames);
    return Run("return Take()");
  }
  void Fill(int count) {
    // Lets the table start before it gets data. The test of early data leaves this step out.
    TestScreen::Step();
    Run(Format("list.data = Records({0}); list:Refresh(0, -1)", count));
  }

  // Optional because it can be made only after Start. Declared before the two references, it is
  // destroyed after them.
  std::optional<TestScreen> screen;
  Ref<UIScrollView> view;
  Ref<ScrollRectTable> list;
};

TEST_F(ScrollRectTableTest, FingerMovesThePageAndOnlyWhatEntersIsRendered) {
  Fill(100);
  EXPECT_EQ(Rendered(), "r1 r2 r3 r4 r5");
  EXPECT_EQ(view->content->GetSize(), Vector2(100, 5000));
  const auto first = list->GetItem(0), last = list->GetItem(4);

  TestScreen::Press({50, 10});
  TestScreen::MoveTo({50, 30});
  // The finger travels at most 80, more than one row of 50 and less than two, so just the first
  // view leaves and just r6 enters.
  TestScreen::MoveTo({50, 90});
  TestScreen::Release();
  EXPECT_EQ(Rendered(), "r6");
  // The view that left at the top is reused for the record that enters below, whose middle is at 5
  // * 50 + 25 = 275.
  EXPECT_EQ(list->GetItem(5), first);
  EXPECT_EQ(first->GetTransform()->GetLocalPosition(), Vector3(50, -275, 0));

  Run("list:ScrollTo(20)");
  EXPECT_EQ(Rendered(), "r21 r22 r23 r24 r25");
  EXPECT_EQ(list->GetItem(21), last);
  // The first slot takes record 20 and the others are filled from the last slot backwards, which
  // is why the former last view now shows 21.
  EXPECT_EQ(Run("return table.concat(list.repositionTileIndexList, ' ')"), "20 24 23 22 21");

  Run("list:Refresh(-1)");
  EXPECT_EQ(Rendered(), "r1 r2 r3 r4 r5");
}

TEST_F(ScrollRectTableTest, RenderingIsSpreadOverFramesWhileViewsWaitOutOfSight) {
  // Half a view per frame means one view every second frame, so four frames render two of the
  // three records.
  list->renderPerFrames = 0.5f;
  Run("batches = 0; list.onItemRenderComplete = function() batches = batches + 1 end");
  Fill(3);
  EXPECT_EQ(Rendered(4), "r1 r2");
  // A view that waits for its turn is parked at x = -10000.
  EXPECT_EQ(list->GetItem(2)->GetTransform()->GetLocalPosition().x, -10000);
  list->renderPerFrames = 1.5f;
  EXPECT_EQ(Rendered(5), "r3");
  EXPECT_EQ(Run("return batches"), "5");
}

TEST_F(ScrollRectTableTest, AfterAQuickScrollThePageInSightIsRenderedAtOnceAndNoOther) {
  list->renderPerFrames = 1;
  Fill(10'000);
  for (int index = 0; index <= 2000; index += 10) {
    Run(Format("list:ScrollTo({0})", index));
    // The last scroll gets no frame here, so its page is still unrendered when the notes are
    // emptied below.
    if (index < 2000) TestScreen::Step();
  }
  Run("Take()");
  EXPECT_EQ(Rendered(5), "r2001 r2002 r2003 r2004 r2005");
  // Nothing is left over from the 200 pages that were passed on the way.
  EXPECT_EQ(Rendered(5), "");
}

TEST_F(ScrollRectTableTest, DataThatCameBeforeTheStartIsShown) {
  list->isAutoSetPageSize = true;
  list->columns = 2;
  // Neither a frame nor a Refresh comes before this: the table has to show the data by itself once
  // it starts.
  Run("list.data = Records(3)");
  EXPECT_EQ(Rendered(), "r1 r2 r3");
  // Four rows fit in 200, and two more are added: 6 * 2 = 12. Three records fill two rows, hence a
  // content of 200 by 100.
  EXPECT_EQ(list->pageSize, 12);
  EXPECT_EQ(view->content->GetSize(), Vector2(200, 100));
}

TEST_F(ScrollRectTableTest, AListWithoutATemplateSaysWhyItIsEmpty) {
  DestroyImmediate(view->content->GetTransform()->Find("Tile")->GetSceneObject());
  LogRecorder log;
  Fill(3);
  EXPECT_THAT(log.Take(), Contains(AllOf(HasSubstr("Content"), HasSubstr("ScrollRectItem"))));
}

TEST_F(ScrollRectTableTest, RecordsComeAndGo) {
  list->emptyItem = screen->Add("Empty", {});
  TestScreen::Step();
  // Index 7 lies beyond the empty list, so the record is appended at 0. The next one, inserted at
  // 0, goes before it.
  EXPECT_EQ(Run("return list:InsertData({name = 'b'}, 7)"), "0");
  Run("list:InsertData({name = 'a'}, 0); list:Refresh(0, -1)");
  EXPECT_EQ(Rendered(), "a b");
  EXPECT_FALSE(list->emptyItem->IsActiveSelf());

  // Refresh with a view renders that view alone.
  Run("list:Refresh(list:GetItem(1))");
  EXPECT_EQ(Rendered(), "b");
  EXPECT_EQ(Run("return list:RemoveDataAt(2)"), "-1");
  EXPECT_EQ(Run("return list:RemoveChild(list:GetItem(1))"), "1");
  Run("list:RemoveDataAt(0); list:Refresh(0, -1)");
  EXPECT_EQ(Rendered(), "");
  EXPECT_TRUE(list->emptyItem->IsActiveSelf());
}

TEST_F(ScrollRectTableTest, NoViewOfARemovedRecordStaysInSight) {
  Run(R"(function InSight()
           local names = {}
           for _, view in ipairs(list.repositionTileList) do
             if view.transform.localPosition.x > -10000 then names[#names + 1] = view.data end
           end
           return table.concat(names, " ")
         end
         list.onItemRender = function(view, n, record) view.data = record.name end)");
  Fill(5);
  // Two of the five records go in each round. In the last round one is left, and the second
  // removal finds nothing and returns -1.
  for (const char* left : {"r3 r4 r5", "r5", ""}) {
    TestScreen::Step();
    Run("list:RemoveDataAt(0); list:RemoveDataAt(0); list:Refresh(0, -1)");
    TestScreen::Step();
    EXPECT_EQ(Run("return InSight()"), left);
  }
}

TEST_F(ScrollRectTableTest, EveryLayoutScrollsToTheRecordAskedFor) {
  using Direction = ScrollRectTable::Direction;
  list->padding = {10, 10};
  for (const auto& [direction, columns] : {std::pair(Direction::Down, 2),
                                           {Direction::Right, 2},
                                           {Direction::Down, 0},
                                           {Direction::Right, 0}}) {
    list->direction = direction;
    list->columns = columns;
    Fill(50);
    Run("list:Refresh(-1); list:ScrollTo(20)");
    TestScreen::Step(2);
    // Twenty divides by both column counts, so the record asked for is also the first of its row.
    EXPECT_EQ(list->currFirstIndex, 20);
    // For Down with 2 columns the content moves by 10 + 10 * 60 = 610 and the view's middle lies
    // at 635, which is 25 below the window's top.
    EXPECT_TRUE(Rect({0, 0, 100, 200}).Contains(list->GetItem(20)->GetTransform()->GetPosition()));
  }
}

TEST_F(ScrollRectTableTest, LaterScrollCancelsTheEarlierAndStopsAtTheEnd) {
  Fill(10);
  Rendered();
  Run(R"(CS.UI.PanelkitExtend.ScrollRectTable.onScrollToComplete = function() done = "all" end
         list:ScrollTo(2, 0.1, function() done = "first" end)
         list:ScrollTo(9, 0.1, function() done = done .. " second" end, true))");
  TestScreen::Step(10);
  // The shared callback overwrites `done` and the scroll's own callback appends to it, so this
  // text also proves their order.
  EXPECT_EQ(Run("return done"), "all second");
  EXPECT_EQ(view->content->GetAnchoredPosition().y, 300);
}

TEST_F(ScrollRectTableTest, AGridOfTheTemplatesSizeAlsoScrollsToItsEndAndNoFurther) {
  list->columns = 2;
  // An empty size makes the template's 100 by 50 count. Twenty records then fill ten rows, 500
  // high, of which 300 are hidden.
  list->tileSize = {};
  Fill(20);
  Run("list:ScrollTo(7, 0, nil, true)");
  EXPECT_EQ(view->content->GetAnchoredPosition().y, 150);
  // Index 19 is in row 9, but the limit of 6 rows stops the content at 6 * 50.
  Run("list:ScrollTo(19, 0, nil, true)");
  EXPECT_EQ(view->content->GetAnchoredPosition().y, 300);
}

TEST_F(ScrollRectTableTest, ReportTableWrapsTheCallbacksToTheEnd) {
  Run(R"(scrollrect_table_report = {
           getCanReportScrollRect = function() return 1 end,
           onItemRender = function(view, n, record, render) render(view, n, {name = "x" .. n}) end,
           onItemDispose = function(view, number, dispose) dispose(view, number) end}
         list.onItemDispose = function(view, number) Show(view, number, {name = -number}) end)");
  Fill(1);
  EXPECT_EQ(Rendered(), "x1");
  Destroy(list->GetSceneObject());
  EXPECT_EQ(Rendered(), "-1 -2");
}

TEST_F(ScrollRectTableTest, ViewIsMirroredOnceForRightToLeft) {
  const auto tile = screen->Add("Mirrored", {})->GetTransform();
  Druv::Script::Utility::IsRTLLanguage = true;
  list->MirrorUI(tile);
  list->MirrorUI(tile);
  const auto inner = screen->Add("Inner", {}, tile->GetSceneObject())->GetTransform();
  list->MirrorUI(inner);
  // The flag is static, so it is reset before the test ends, or later tests would run mirrored.
  Druv::Script::Utility::IsRTLLanguage = false;
  EXPECT_EQ(tile->GetLocalScale().x, -1);
  EXPECT_EQ(inner->GetLocalScale().x, 1);
}

TEST_F(ScrollRectTableTest, ScriptedObjectFindsItsModuleAmongNamedParts) {
  const auto object = SceneObject::Create("Shop");
  // The object stays inactive until both fields are set, so that the behaviour does not start
  // without them.
  object->SetActive(false);
  const auto behaviour = object->AddComponent<Druv::Script::LuaBehaviour>();
  behaviour->prefabDatabase = "ui/shop";
  behaviour->doTextAssetName = "main";
  object->SetActive(true);
  // Asserted rather than expected, because the lines below need the module to have loaded.
  ASSERT_TRUE(game.RunUntil([] { return Global<bool>("awoke").value_or(false); }));
  LuaEnvironment::LuaEnv()->GetGlobals().Set("parts", behaviour->GetDatabase());
  EXPECT_EQ(Run("return parts:Get(1) == parts:Get('main') and parts:Get(2) == nil"), "True");
}

TEST_F(ScrollRectTableTest, ScriptsCanReplaceItsStepsButNotWriteItsSlots) {
  Run(R"(renders = 0
         hotfix(CS.UI.PanelkitExtend.ScrollRectTable, "Render", function(self)
           renders = renders + 1
           self:ClearPreRenderList()
         end))");
  Fill(1);
  EXPECT_EQ(Rendered(3), "");
  EXPECT_EQ(Run("return renders > 0"), "True");
  Run("hotfix(CS.UI.PanelkitExtend.ScrollRectTable, 'Render', nil) list:Refresh(0, -1)");
  EXPECT_EQ(Rendered(), "r1");
  EXPECT_EQ(Run("return (pcall(function() list.repositionTileIndexList[1] = 3 end))"), "False");
}

TEST_F(ScrollRectTableTest, NoWayMakesAnEndlessPage) {
  Fill(3);
  Run("list.pageSize = 1e9");
  // The limit has to hold both for a page size set as a field and for a count passed straight to
  // DoRefresh.
  EXPECT_THROW(Run("list:Scroll(1, true)"), LuaError);
  EXPECT_THROW(Run("list:DoRefresh(0, 1e9)"), LuaError);
}

}  // namespace
}  // namespace global::UI::PanelkitExtend
