/*
 * Drives the scrolling classes with simulated presses, moves and steps and checks where contents,
 * mask and arrow end up. The nested views run through the same pair of pulls, once with
 * VHScrollRect and once with a plain view and a ScrollRectLink, so both must behave alike. Another
 * test checks the edges that CScrollRect reports, and the last interrupts a ListFold halfway.
 */
#include <gmock/gmock.h>

#include "engine/ui/test_screen.h"
#include "ui/scrolling/list_fold.h"
#include "ui/scrolling/scroll_views.h"

namespace Druv::UI {
namespace {

using namespace scenix;

class ScrollingTest : public ScreenTest {
 protected:
  // It fills the screen and stops where it is let go.
  template <class T = UIScrollView>
  Ref<T> AddView(bool isVertical, const Ref<SceneObject>& parent = {}) {
    const auto window = AddImage("View", {0, 0, 400, 400}, parent);
    const Ref<T> view = window->AddComponent<T>();
    view->content = Add("Content", {}, window)->GetComponent<UIRectangle>();
    view->vertical = isVertical;
    view->horizontal = !isVertical;
    view->limit = ScrollLimit::None;
    view->inertia = false;
    Step();
    return view;
  }
  // The first 20 units only start the drag and don't move the content. For {50, 0} the pointer
  // goes from (200, 200) to (220, 200) and (270, 200), and the content moves by 50. The start goes
  // the same way as the rest, as the first step may decide who gets the drag.
  static void Pull(const Vector2& way) {
    Press({200, 200});
    MoveTo(200.0f + glm::sign(way) * 20.0f);
    MoveTo(200.0f + glm::sign(way) * 20.0f + way);
    Release();
  }
  // Checked after both pulls, so a pull that leaked into the other view would show in its other
  // coordinate.
  void ExpectEachTakesItsDirection(const Ref<UIScrollView>& outer, const Ref<UIScrollView>& inner) {
    Pull({50, 0});
    Pull({0, 70});
    EXPECT_EQ(inner->content->GetAnchoredPosition(), Vector2(50, 0));
    EXPECT_EQ(outer->content->GetAnchoredPosition(), Vector2(0, 70));
  }
};

TEST_F(ScrollingTest, NestedViewHandsOnWhatRunsAcrossIt) {
  const auto outer = AddView(true);
  const auto inner = AddView<VHScrollRect>(false, outer->content->GetSceneObject());
  inner->parentScroll = outer;
  ExpectEachTakesItsDirection(outer, inner);
}

TEST_F(ScrollingTest, LinkDoesTheSameForAPlainView) {
  const auto outer = AddView(true);
  const auto inner = AddView(false, outer->content->GetSceneObject());
  // The object is inactive while the link is added, so that Awake runs only once the target is
  // set; otherwise the link would remove itself.
  inner->GetSceneObject()->SetActive(false);
  inner->GetSceneObject()->AddComponent<ScrollRectLink>()->targetScrollRect = outer;
  inner->GetSceneObject()->SetActive(true);
  // This one is added to an active object without a target and so takes the path that logs and
  // destroys.
  const auto aimless = Add("Aimless", {})->AddComponent<ScrollRectLink>();
  Step();
  ExpectEachTakesItsDirection(outer, inner);
  EXPECT_FALSE(aimless);
  // Exactly one message: the link with a target logged nothing.
  EXPECT_THAT(log.Take(), testing::ElementsAre(testing::HasSubstr("is not assigned!")));
}

TEST_F(ScrollingTest, PagerNamesTheNextEdge) {
  const auto pager = AddView<CScrollRect>(false);
  float edge = 1;
  pager->onEndDrag = [&](int, float, float end) { edge = end; };
  for (const auto& [way, expected] :
       {std::pair(Vector2(-50, 0), -309), {{50, 0}, -206}, {{0, 50}, 0}}) {
    // The start is chosen so that each pull ends at -250. With the default width of 103 the edges
    // around it are -206 and -309, and the upward pull doesn't move the content, which gives 0.
    pager->SetContentAnchoredPosition(-250 - way.x);
    Pull(way);
    EXPECT_EQ(edge, expected);
  }
}

TEST_F(ScrollingTest, SecondClickUnfoldsFromWhereTheListIs) {
  const auto object = Add("Fold", {0, 0, 400, 400});
  // Awake reads the button and the list, so the object stays inactive until they are set.
  object->SetActive(false);
  const auto fold = object->AddComponent<ListFold>();
  fold->expandBtn = AddImage("Head", {0, 0, 50, 50}, object)->AddComponent<UIButton>();
  fold->expandBtnTran = Add("Arrow", {}, object)->GetComponent<UIRectangle>();
  fold->mask = Add("Mask", {}, object)->GetComponent<UIRectangle>();
  fold->listContent =
      Add("List", {0, -40, 0, 80}, fold->mask->GetSceneObject())->GetComponent<UIRectangle>();
  std::string states;
  fold->SetFoldAction([&](bool isFolded) { states += isFolded ? "folded " : "open "; });
  object->SetActive(true);
  Step();
  const Ref<Transform> frame = fold->mask->GetTransform();

  Tap({5, 5});
  Step(5);
  Tap({5, 5});
  // Five steps into the folding, the second tap turns it round. A scale strictly between the ends
  // shows that the mask neither jumped to 0 or 1 nor finished first.
  EXPECT_THAT(frame->GetLocalScale().y, testing::AllOf(testing::Gt(0.3f), testing::Lt(0.9f)));
  Step(30);
  EXPECT_EQ(frame->GetLocalScale().y, 1);
  // The arrow's -90 is read back as 270.
  EXPECT_NEAR(fold->expandBtnTran->GetTransform()->GetLocalEulerAngles().z, 270, 1e-3);

  // The list is already open, so this call changes nothing and adds nothing to `states`. The next
  // one folds without a tween, and its place can be checked without a step.
  fold->SetFoldState(false, true);
  fold->SetFoldState(true, false);
  EXPECT_EQ(fold->listContent->GetTransform()->GetLocalPosition(), Vector3(0, 80, 0));
  EXPECT_EQ(states, "folded open folded ");
}

}  // namespace
}  // namespace Druv::UI
