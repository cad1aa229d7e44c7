/*
 * Checks UIUtil mostly through Lua, the way scripts call it, and partly by direct calls. The
 * fixture builds a small window tree and publishes it as the globals U, window and place, on which
 * the expressions rely. Lookups are compared as text, failures by what they leave in the log, and
 * changes by reading the elements back. Several elements share the name "title" on purpose of the
 * searches, so counts and found parents depend on the exact tree.
 */
#include "ui/util/ui_util.h"

#include <gmock/gmock.h>

#include "engine/draw/camera.h"
#include "engine/draw/sprite_renderer.h"
#include "engine/lua/lua_env.h"
#include "engine/ui/layout/layout_group.h"
#include "engine/ui/test_screen.h"
#include "engine/ui/text/text.h"
#include "engine/ui/widgets/scroll_view.h"

namespace Common_Util {
namespace {

using namespace scenix;
using testing::ElementsAre;
using testing::HasSubstr;

// window > {head > title (a text), title (inactive) > title}
class UIUtilTest : public ScreenTest {
 protected:
  // The members env and window are initialized before this body runs, so both can be used here.
  // googletest makes a new fixture for each test, so changes to the tree don't carry over.
  UIUtilTest() {
    Add("title", {}, Add("head", {}, window))->AddComponent<UIText>();
    const auto hidden = Add("title", {}, window);
    Add("title", {}, hidden);
    // Only this element is switched off. Its child keeps its own flag, which is why GetActive
    // gives True for 'title/title' although its parent is inactive.
    hidden->SetActive(false);
    env.GetGlobals().Set("window", window);
    env.Run("U = CS.Common_Util.UIUtil; place = window.transform");
  }
  // Gives the first result of a Lua expression as text, so booleans compare as "True" and "False".
  // An expression without results gives an empty text.
  std::string Eval(const std::string& expression) {
    const ValueList results = env.Run("return " + expression);
    return results.empty() ? "" : ToText(results[0]);
  }

  LuaEnv env;
  const Ref<SceneObject> window = Add("window", {0, 0, 100, 100});
};

// The numbers follow from the fixture: the 5 rectangles are the window, head and three titles, the
// inactive ones included. FindTrans with true finds the title right below the window; with false
// it finds the one below head, which a depth-first walk meets first.
TEST_F(UIUtilTest, ScriptsFindWhatTheyAskFor) {
  for (const auto& [expression, expected] : {
           std::pair("U.GetTrans(window) == place", "True"),
           {"U.GetTrans(place, 'nowhere') == nil", "True"},
           {"U.GetComponent(place, 'UIText', 'head/title').name", "title"},
           {"U.TypeNameMap.UIText == CS.scenix.UIText", "True"},
           {"U.GetComponent(place, CS.scenix.UIRectangle).name", "window"},
           {"U.GetGraphic('UIRectangle', place) == nil", "True"},
           {"U.GetComponentInChildren(place, 'UIRectangle', 0).name", "head"},
           {"#U.GetComponentList('UIRectangle', place)", "5"},
           {"U.FindTrans(place, 'title', true).parent.name", "window"},
           {"U.FindTrans(place, 'title', false).parent.name", "head"},
           {"U.FindTransByEndName(place, 'dow', false).name", "window"},
           {"#U.GetAllTrans(place, 'title')", "2"},
           {"#U.GetChildren(place)", "2"},
           {"U.GameObjectFindTransform('/Canvas/window') == place", "True"},
           {"U.GetActive(place, 'title/title')", "True"},
           {"U.CalculateWidth('a一', CS.scenix.Font.GetDefault(), 20)", "30"},
           {"U.GetRotationToTarget(place, 51, 0, 0)", "90"},
       }) {
    EXPECT_EQ(Eval(expression), expected) << expression;
  }
}

TEST_F(UIUtilTest, FailuresAreReportedAndNeverRaised) {
  // The second text is a part of the message as it is logged, odd spelling included, so rewording
  // a message in UIUtil means changing it here too.
  for (const auto& [call, report] : {
           std::pair("U.SetText(place, 'a', 'x')", "SetText tf null,path is null?False x  str:a||"),
           {"U.SetText(place, 'a')", "SetText 的 Text is null"},
           {"U.SetActive(nil, true)", "SetActive component null"},
           {"U.SetActive(place, true, 'x')", "SetActive tf null,path:x"},
           {"U.GetChild(place, -1)", "GetChild index is out of range index = -1 count =2"},
           {"U.GetTypeByName('Nothing')", ", type: Nothing"},
           {"U.ConvertToComponent(5)", "ConvertToComponent error,"},
           {"U.SetColor(place, 'red')", "SetColor PanelkitColor Graphic null"},
           {"U.SetParent(place, place:GetChild(0))", "can't be moved below itself"},
           {"U.SetScrollRectVelocity(place, 1, 1)", "SetScrollRectVelocity scroll nullwindow"},
           {"U.AddChild(window, nil)", "AddChild prefab"},
           {"U.SetSize(nil, 1, 1)", "SetSize rect null"},
       }) {
    env.Run(call);
    // ElementsAre with one matcher demands exactly one entry, so a failure that is logged twice
    // breaks the test as well. Taking the log also empties it for the next call.
    EXPECT_THAT(log.Take(),
                ElementsAre(testing::AllOf(HasSubstr("Error: [UIUtil Error]:"), HasSubstr(report))))
        << call;
  }
  // The global place still refers to the transform of the destroyed window. Using it has to be
  // reported like a null and must not touch the dead object.
  DestroyImmediate(window);
  env.Run("U.SetWorldPos(place, 1, 2, 3)");
  EXPECT_THAT(log.Take(), ElementsAre(HasSubstr("SetWorldPos obj null")));
}

TEST_F(UIUtilTest, ElementsAreSet) {
  // The order matters: the copy is made last, when head is already mirrored and has its own
  // canvas. SetSize gets 0 with keepAtZero, so the width of 100 stays.
  env.Run(R"(U.SetText(place, "hello", "head/title")
             U.SetColor(place, "#ff0000", "head/title", 0.5)
             U.SetLocalPos(place, 1, 1, -1)
             U.SetLocalOffsetPos(place, 0.4, 0.5, -0.7, true)
             U.SetSize(place, 0, 30, true)
             U.SetActive(window, true, true)
             U.SetLayer(5, place)
             U.MirrorUI(place, "head", true)
             U.SetCanvasLayerAndSortGroup(place, 3, 4, "head")
             copy = U.AddChild(window, place:GetChild(0).sceneObject))");
  const auto text = window->GetComponentInChildren<UIText>();
  EXPECT_EQ(text->GetText(), "hello");
  EXPECT_EQ(text->GetColor(), (Color{1, 0, 0, 0.5f}));
  EXPECT_EQ(text->GetSceneObject()->GetLayer(), 5);
  EXPECT_EQ(text->GetCanvas()->GetSortingCanvas()->sortingOrder, 3);
  // The flip was set on head, and the text below it counts as mirrored too.
  EXPECT_TRUE(UIUtil::IsMirrored(text));
  // The offset is rounded with the sum: 1 + 0.4 + 0.5 = 1.9 is cut to 1, 1 + 0.5 + 0.5 gives 2,
  // and -1 - 0.7 + 0.5 = -1.2 is cut to -1.
  EXPECT_EQ(window->GetTransform()->GetLocalPosition(), Vector3(1, 2, -1));
  EXPECT_EQ(window->GetComponent<UIRectangle>()->GetSize(), Vector2(100, 30));
  // The fixture had switched this title off, so the last true of SetActive has reached the
  // children.
  EXPECT_TRUE(UIUtil::GetActive(window, "title"));
  EXPECT_EQ(Eval("U.IsMirrored(copy)"), "False");
  EXPECT_EQ(Eval("U.GetLastChildCanvas(place, 'All', 'Clone').name"), "head");
}

TEST_F(UIUtilTest, PlacesAreConverted) {
  const auto rectangle = window->GetComponent<UIRectangle>();
  EXPECT_EQ(UIUtil::ConvertAnchorToLocalPosition(rectangle, rectangle->GetAnchoredPosition()),
            window->GetTransform()->GetLocalPosition());

  const auto camera = SceneObject::Create("Camera")->AddComponent<Camera>();
  camera->orthographic = true;
  camera->GetTransform()->SetPosition({50, 50, -10});
  EXPECT_FALSE(UIUtil::IsUIElementInCameraView(rectangle, camera));  // all corners are outside
  // Near a corner of the window now, so that this one corner is enough for a hit.
  camera->GetTransform()->SetPosition({101, 101, -10});
  EXPECT_TRUE(UIUtil::IsUIElementInCameraView(rectangle, camera));
  env.GetGlobals().Set("camera", camera);
  // Lua receives the output parameters as results, and the third is the depth: from the camera at
  // z = -10 to the window at 0.
  EXPECT_EQ(Eval("select(3, U.WorldToScreenPoint(camera, place))"), "10");
}

TEST_F(UIUtilTest, WideRowBeginsAtTheLeftOfItsView) {
  window->AddComponent<UIScrollView>();
  const auto row = Add("Row", {}, window);
  const auto layout = row->AddComponent<UIHorizontalLayout>();
  row->AddComponent<UIContentFitter>()->fitWidth = true;
  Add("Item", {0, 0, 300, 10}, row);
  UIUtil::SetHorizontalLayoutToLeft(layout);
  // The row is 300 wide in a view of 100. Centred, it sticks out by 100 on both sides, so it moves
  // right by (300 - 100) / 2 = 100 for the left edges to meet. No frame passes before this, so the
  // fitted width must be known without waiting for one.
  EXPECT_EQ(layout->GetRectangle()->GetAnchoredPosition().x, 100);
}

TEST_F(UIUtilTest, CountDownKeepsItsLapWhenItIsReset) {
  const auto renderer = window->AddComponent<SpriteRenderer>();
  renderer->sprite = Sprite::Create(Create<Texture>(8, 8), {0, 0, 4, 8});
  UIUtil::InitSpriteCountDown(renderer, 3);
  const Vector4 first = renderer->GetPropertyBlock().GetVector("_CycleParms");
  Step(50);
  UIUtil::ResetSpriteCountDown(renderer);
  // The sprite covers the left half of an 8 by 8 texture, so its centre lies at 2 / 8 = 0.25 and 4
  // / 8 = 0.5. The 3 is the duration from above, and the last number has moved on by 1 through the
  // 50 steps.
  EXPECT_TRUE(
      Near(renderer->GetPropertyBlock().GetVector("_CycleParms"), {0.25f, 0.5f, 3, first.w + 1}));
}

}  // namespace
}  // namespace Common_Util
