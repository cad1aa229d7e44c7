/*
 * Tests the small helpers for the interface against a real scene, frame loop and Lua environment.
 * The sample panel shows how fields are bound to child objects, the touch test follows an
 * animation step by step, and the last tests fill the proxy's hooks from C++ and from Lua. Those
 * hooks are static, so each test that sets them also clears them.
 */
#include <cstdint>
#include <memory>
#include <optional>
#include <utility>
#include <vector>

#include <fmt/core.h>
#include <gmock/gmock.h>

#include "core/util/anim_event.h"
#include "core/util/embbed_ui.h"
#include "core/util/game_scheme_proxy.h"
#include "core/util/selectable_object_base.h"
#include "engine/base/log_recorder.h"
#include "engine/frame/frame_loop.h"
#include "engine/lua/lua_env.h"
#include "engine/object/register.h"
#include "engine/scene/scene_object.h"

namespace Sample {

using global::EmbbedUI;
using scenix::Ref;
using scenix::SceneObject;

// Each field stands for one case: a path from its name, a path given outright, a child without the
// component, a child that doesn't exist, and a field never marked for binding.
class LoginPanel {
 public:
  Ref<Druv::Common::AnimEvent> Panel_Title_txt;
  Ref<SceneObject> close;
  Ref<Druv::Common::AnimEvent> Panel_go;
  Ref<SceneObject> Missing_go;
  Ref<SceneObject> unmarked;
};

const auto kLoginPanel = scenix::Register<LoginPanel>()
                             .Field<&LoginPanel::Panel_Title_txt>()
                             .Field<&LoginPanel::close>()
                             .Field<&LoginPanel::Panel_go>()
                             .Field<&LoginPanel::Missing_go>()
                             .Field<&LoginPanel::unmarked>();
// Only "close" gives a path. For the others it comes from the field's name, so Panel_Title_txt
// leads to Panel/Title.
const bool kChildren = EmbbedUI::Mark<LoginPanel>(
    {{"Panel_Title_txt"}, {"close", "Top/Close"}, {"Panel_go"}, {"Missing_go"}});

}  // namespace Sample

namespace Druv::Common {
namespace {

using global::EmbbedUI;
using scenix::FrameLoop;
using scenix::Ref;
using scenix::SceneObject;
using testing::ElementsAre;

class UiHelpers : public testing::Test {
 protected:
  ~UiHelpers() override { FrameLoop::Reset(); }

  static Ref<SceneObject> Child(const Ref<SceneObject>& parent, const char* name) {
    const Ref<SceneObject> child = SceneObject::Create(name);
    child->GetTransform()->SetParent(parent->GetTransform());
    return child;
  }

  scenix::LogRecorder log_;
};

TEST_F(UiHelpers, FieldsAreBoundToChildren) {
  const Ref<SceneObject> root = SceneObject::Create("Root");
  const Ref<SceneObject> panel = Child(Child(root, "Deeper"), "Panel");
  const Ref<AnimEvent> title = Child(panel, "Title")->AddComponent<AnimEvent>();
  // A second Panel/Title, under a later branch. The binding must take the first one.
  Child(Child(Child(root, "Later"), "Panel"), "Title")->AddComponent<AnimEvent>();
  const Ref<SceneObject> close = Child(Child(root, "Top"), "Close");
  // Children must be found under an inactive root too.
  root->SetActive(false);

  const auto login = std::make_shared<Sample::LoginPanel>();
  // Both fields start out filled, to show the difference: a child without the component empties
  // the field, while a missing child leaves the old value and logs a warning.
  login->Panel_go = title;  // the child has no such component
  login->Missing_go = close;
  EmbbedUI::MakeEmbbedUI(scenix::ToValue(login), root);
  EXPECT_EQ(login->Panel_Title_txt, title);
  EXPECT_EQ(login->close, close);
  EXPECT_FALSE(login->Panel_go);
  EXPECT_EQ(login->Missing_go, close);
  EXPECT_FALSE(login->unmarked);
  EXPECT_THAT(log_.Take(), ElementsAre("Warning: object not found,from:Root typeName:SceneObject, "
                                       "goName:Missing,fielinfo:Missing_go"));
  // Without a root the call must simply return.
  EmbbedUI::MakeEmbbedUI(scenix::ToValue(login), nullptr);
}

TEST_F(UiHelpers, PathsComeFromFieldNames) {
  // The part after the last underscore is dropped and the other underscores become slashes. A name
  // without one is a path as it stands.
  const std::pair<const char*, const char*> cases[] = {
      {"Button", "Button"}, {"A_B_C_go", "A/B/C"}, {"Close_btn", "Close"}, {"_x", ""}};
  for (const auto& [name, path] : cases) EXPECT_EQ(EmbbedUI::EscapePath(name), path);
}

TEST_F(UiHelpers, ATouchSwellsAndThenReports) {
  const Ref<SceneObject> object = SceneObject::Create("Stone");
  // Set before the component is added, because its Awake takes this as the resting scale.
  object->GetTransform()->SetLocalScale({2, 2, 2});
  const auto stone = object->AddComponent<SelectableObjectBase>();
  stone->SetObjectId(7);
  std::vector<int> down;
  std::vector<int> touched;
  stone->OnTouched();  // nobody listens
  stone->onTouchedDown = [&](int id) { down.push_back(id); };
  stone->onTouch = [&](int id) { touched.push_back(id); };
  const auto scale = [&] { return object->GetTransform()->GetLocalScale().x; };

  FrameLoop::Step(0);
  stone->OnTouched();
  // Ten steps make 0.1 s, half of the animation's 0.2 s, so the scale is at its peak of 1.2 * 2 =
  // 2.4. Sums of 0.01 aren't exact, hence the tolerance.
  for (int i = 0; i < 10; ++i) FrameLoop::Step(0.01);
  EXPECT_NEAR(scale(), 2.4f, 0.001f);
  stone->OnTouched();
  // 0.15 s after the second touch, but 0.25 s after the first. The first animation would have
  // reported by now if it hadn't been stopped.
  for (int i = 0; i < 15; ++i) FrameLoop::Step(0.01);
  EXPECT_THAT(touched, ElementsAre());
  for (int i = 0; i < 10; ++i) FrameLoop::Step(0.01);
  // Exact this time, as the routine ends by assigning the resting scale itself.
  EXPECT_EQ(scale(), 2);
  EXPECT_THAT(down, ElementsAre(7, 7));
  EXPECT_THAT(touched, ElementsAre(7));

  stone->OnTouched();
  // Disabling stops the routine, so even 0.3 s later there is no second report.
  stone->SetEnabled(false);
  for (int i = 0; i < 30; ++i) FrameLoop::Step(0.01);
  EXPECT_THAT(touched, ElementsAre(7));
}

TEST_F(UiHelpers, HooksThatNobodyFilledDoNothing) {
  const Ref<SceneObject> object = SceneObject::Create("Text");
  EXPECT_EQ(GameSchemeProxy::Lang::Get(5), std::nullopt);
  EXPECT_EQ(GameSchemeProxy::Lang::GetUseLang(), std::nullopt);
  GameSchemeProxy::LangUtil::TranslateGameObject(object);
  GameSchemeProxy::LangUtil::SetFontSize(object);

  // Joins its arguments so that the result shows what arrived: "5zh-" means id 5, language "zh"
  // and no default.
  GameSchemeProxy::OnGetLang = [](int32_t id, const GameSchemeProxy::Text& lang,
                                  const GameSchemeProxy::Text& otherwise) {
    return GameSchemeProxy::Text(fmt::format("{}{}{}", id, *lang, otherwise.value_or("-")));
  };
  std::vector<Ref<SceneObject>> translated;
  GameSchemeProxy::OnTranslateGameObject = [&](Ref<SceneObject> text) -> GameSchemeProxy::Text {
    translated.push_back(text);
    return std::nullopt;
  };
  EXPECT_EQ(GameSchemeProxy::Lang::Get(5, "zh"), "5zh-");
  GameSchemeProxy::LangUtil::TranslateGameObject(object);
  EXPECT_THAT(translated, ElementsAre(object));
  // The second hook refers to the local `translated` and must not outlive it.
  GameSchemeProxy::OnGetLang = nullptr;
  GameSchemeProxy::OnTranslateGameObject = nullptr;
}

TEST_F(UiHelpers, AreThereForScripts) {
  const Ref<SceneObject> object = SceneObject::Create("Stone");
  scenix::LuaEnv lua;
  lua.GetGlobals().Set("object", object);
  // Exercises the same helpers from Lua. Arguments left out arrive as nil, so Get(5) gives "5--".
  // The touch needs no frames, since only `onTouchedDown` is set and it is called at once.
  // Intersects hands back its point as a second result: the diagonals of a square with side 2 meet
  // at (1, 1).
  lua.Run(R"(
    local Common = CS.Druv.Common
    local Proxy = Common.GameSchemeProxy
    Proxy.OnGetLang = function(id, lang, default) return id .. (lang or "-") .. (default or "-") end
    Proxy.OnTranslateGameObject = function(text) translated = text end
    assert(Proxy.Lang.Get(5) == "5--" and Proxy.Lang.Get(5, "zh", "x") == "5zhx")
    Proxy.LangUtil.TranslateGameObject(object)
    assert(translated == object)

    local stone = object:AddComponent(Common.SelectableObjectBase)
    stone.ObjectId = 7
    stone.onTouchedDown = function(id) touched = id end
    stone:OnTouched()
    assert(touched == 7)
    local events = object:AddComponent(Common.AnimEvent)
    events.animEvent:Add(function(text) said = text end)
    events:SenAnimEvent("hit")
    assert(said == "hit")

    local V = CS.scenix.Vector2
    assert(CS.Common.MathUtil.IsInConvex(V(0.5, 0.5), {V(0, 0), V(1, 0), V(1, 1), V(0, 1)}))
    local crosses, at = CS.Vector2Extension.Intersects(V(0, 0), V(2, 2), V(0, 2), V(2, 0))
    assert(crosses and at == V(1, 1) and CS.Vector2Extension.__GetCross(V(0, 0), at, V(0, 2)) == 2)
    assert(Common.IntArrayComparer():GetHashCode({1}) == 392)
  )",
          "helpers");
  // The hooks hold functions of `lua`, which is destroyed at the end of this test.
  GameSchemeProxy::OnGetLang = nullptr;
  GameSchemeProxy::OnTranslateGameObject = nullptr;
}

}  // namespace
}  // namespace Druv::Common
