/*
 * Plays pointer gestures and frames on a test canvas and checks where the dragged elements end up.
 * Cards sit in slots named after their x, so a swap, a return or a move into a zone shows in the
 * name of the parent. Scripts and handlers that hide, destroy or throw during a drag check that
 * its state is undone. The joystick's results also depend on how many frames pass between the
 * moves.
 */
#include "engine/ui/test_screen.h"
#include "ui/drag/drag_handles.h"
#include "ui/drag/drag_relays.h"
#include "ui/drag/draggable.h"
#include "ui/drag/joystick.h"

namespace Druv::UI {
namespace {

using namespace scenix;

class DragTest : public ScreenTest {
 protected:
  // An element in a slot of its own.
  template <class T = Draggable>
  Ref<T> AddCard(float x) {
    // The slot and its card cover the same square, so the card for x = 200 is grabbed at (250,
    // 50).
    const auto card = AddImage("Card", {0, 0, 100, 100}, Add(ToText(x), {x, 0, 100, 100}));
    Step();
    return card->AddComponent<T>();
  }
  static std::string SlotOf(const Ref<Component>& card) {
    EXPECT_EQ(card->GetTransform()->GetLocalPosition(), Vector3(0));
    return card->GetTransform()->GetParent()->GetName();
  }
};

TEST_F(DragTest, AcceptedDropSwapsAndARefusedOneGoesBack) {
  LuaEnv env;
  const auto left = AddCard(0), right = AddCard(200);
  env.GetGlobals().Set("left", left);
  env.GetGlobals().Set("right", right);
  env.Run(R"(local hero = {}
             left.getUserData = function() return hero end
             right.onAccept = function(data) return data == hero end)");
  // left has no onAccept, which counts as a refusal, so right returns.
  Swipe({250, 50}, {50, 50});
  EXPECT_EQ(SlotOf(right), "200");
  Swipe({50, 50}, {250, 50});
  EXPECT_EQ(SlotOf(left), "200");
  EXPECT_EQ(SlotOf(right), "0");
  EXPECT_TRUE(left->GetSceneObject()->GetComponent<UIImage>()->raycastTarget);
}

TEST_F(DragTest, OneIsDraggedAtATime) {
  const auto left = AddCard(0), right = AddCard(200);
  Press({50, 50}, 1);
  MoveTo({50, 300}, 1);
  // The default pointer tries to lift right while pointer 1 still holds left; OnBeginDrag refuses
  // because curDraggable is set.
  Swipe({250, 50}, {250, 300});
  EXPECT_EQ(left->GetTransform()->GetPosition(), Vector3(50, 300, 0));
  EXPECT_EQ(SlotOf(right), "200");
  Draggable::CancelDragging(right);
  EXPECT_EQ(Draggable::curDraggable, left);
  Draggable::CancelDragging(nullptr);
  EXPECT_EQ(SlotOf(left), "0");
}

TEST_F(DragTest, ADragThatIsCutShortPutsItsElementBackAndBlocksNoOther) {
  for (const char* script : {
           "function Midway() card.sceneObject:SetActive(false) end",
           "function Midway() card.enabled = false end",
           "card.onBeginDrag = function() card.sceneObject:SetActive(false) end",
           "card.onEndDrag = function() error 'careless' end",
           "card.getDragEnable = function() error 'careless' end",
       }) {
    for (const auto& card : {AddCard(0), Ref<Draggable>(AddCard<DraggableImage>(100))}) {
      SCOPED_TRACE(script);
      LuaEnv env;
      env.GetGlobals().Set("card", card);
      env.Run(script);
      const Ref<SceneObject> slot = card->GetSceneObject()->GetParent();
      // Counted while the card is in its slot, so that a card or a copy left on the canvas shows
      // as one more child.
      const size_t onCanvas = canvas->GetTransform()->GetChildCount();
      const Vector2 start = card->GetTransform()->GetPosition();
      Press(start);
      MoveTo(start + Vector2(0, 200));
      // Only the first two scripts define Midway. The new LuaEnv in each pass keeps it from
      // reaching the others.
      env.Run("if Midway then Midway() end");
      Release();
      EXPECT_FALSE(Draggable::curDraggable);
      EXPECT_EQ(SlotOf(card), slot->GetName());
      EXPECT_TRUE(card->GetSceneObject()->GetComponent<UIImage>()->raycastTarget);
      EXPECT_EQ(canvas->GetTransform()->GetChildCount(), onCanvas);
      DestroyImmediate(slot);
    }
  }
  // Two of the five scripts throw, once for each kind of card: 2 * 2 = 4 logged errors.
  EXPECT_EQ(log.Take().size(), 4u);  // "careless"
}

TEST_F(DragTest, AZoneAlsoTakesWhatItHidesOnAccepting) {
  const auto card = AddCard(0);
  AddImage("Zone", {0, 200, 100, 100})->AddComponent<DropZone>()->onAccept = [&](auto) {
    // Hiding runs OnDisable, which puts the card back into slot 0. The zone must then move it
    // itself, as OnEndDrag no longer acts on it.
    card->GetSceneObject()->SetActive(false);
    return true;
  };
  Step();
  Swipe({50, 50}, {50, 250});
  EXPECT_EQ(SlotOf(card), "Zone");
  EXPECT_FALSE(Draggable::curDraggable);
}

TEST_F(DragTest, ACardWhoseWindowEndsMeanwhileEndsWithItsDrag) {
  for (const bool isDropped : {false, true}) {
    const auto card = AddCard(0), target = AddCard(200);
    target->onAccept = [](auto) { return true; };
    Press({50, 50});
    MoveTo({50, 300});
    Destroy(SceneObject::Find("0"));
    // The slot ended while the card was on the canvas. Released over the target or over nothing,
    // the card has no place to return to and is destroyed.
    MoveTo(isDropped ? Vector2(250, 50) : Vector2(90, 300));
    Release();
    EXPECT_FALSE(card);
    EXPECT_FALSE(Draggable::curDraggable);
    EXPECT_EQ(SlotOf(target), "200");
    DestroyImmediate(target->GetTransform()->GetParent()->GetSceneObject());
  }
}

TEST_F(DragTest, ZoneTakesWhatItAccepts) {
  const auto card = AddCard(0);
  AddImage("Zone", {0, 200, 100, 100})->AddComponent<DropZone>()->onAccept = [](auto) {
    return true;
  };
  Step();
  Swipe({50, 50}, {50, 250});
  EXPECT_EQ(SlotOf(card), "Zone");
}

TEST_F(DragTest, ImageDragsACopyAndItsTargetStaysOnTheCanvas) {
  const auto image = AddCard<DraggableImage>(0);
  const auto target = AddCard(200);
  target->onAccept = [](auto) { return true; };
  Press({50, 50});
  MoveTo({250, 50});
  const Ref<SceneObject> copy = image->m_goReplace;
  EXPECT_EQ(copy->GetTransform()->GetPosition(), Vector3(250, 50, 0));
  EXPECT_EQ(SlotOf(image), "0");
  Release();
  EXPECT_FALSE(copy);
  // The image was never lifted, so the target takes the slot that it still lies in.
  EXPECT_EQ(SlotOf(target), "0");
}

TEST_F(DragTest, RelayCountsPressAndReleaseAsDrag) {
  const auto relay = AddCard<DragInforTransmit>(0);
  std::string heard;
  relay->m_OnBeginDrag->AddListener([&](auto) { heard += "begin "; });
  relay->m_OnDrag->AddListener([&](auto) { heard += "drag "; });
  relay->m_OnEndDrag->AddListener([&](auto) { heard += "end "; });
  Swipe({50, 50}, {90, 50});
  EXPECT_EQ(heard, "drag begin drag end end ");
}

TEST_F(DragTest, HandlesMoveTheirPanelAndStayInTheirCircle) {
  const auto panel = AddCard<global::DragUIController>(0);
  Step();
  Swipe({20, 20}, {50, 60});
  EXPECT_EQ(panel->GetTransform()->GetLocalPosition(), Vector3(30, 40, 0));

  const auto handle = AddCard<DragOnScreen>(200);
  handle->radius = 0.1f;
  Vector2 reported(0);
  handle->m_OnDrag->AddListener([&](Vector2 step) { reported += step; });
  Press({250, 50});
  MoveTo({250, 250});
  // The pointer goes 200 up but the handle stops at 40. Both results fit a unit of 400 pixels: 0.1
  // * 400 = 40 and 200 / 400 = 0.5.
  EXPECT_EQ(handle->GetTransform()->GetLocalPosition(), Vector3(0, 40, 0));
  EXPECT_EQ(reported, Vector2(0, 0.5f));
  Release();
  EXPECT_EQ(SlotOf(handle), "200");
}

TEST_F(DragTest, JoystickWalksRunsAndLocks) {
  const auto base = AddImage("Stick", {100, 100, 100, 100});
  const auto stick = base->AddComponent<Joystick>();
  stick->walkImage = base->GetComponent<UIImage>();
  stick->thumbImage = AddImage("Thumb", {45, 45, 10, 10}, base)->GetComponent<UIImage>();
  stick->progressImage = AddImage("Progress", {})->GetComponent<UIImage>();
  stick->parentTransform = base->GetComponent<UIRectangle>();
  stick->walkRadiusBase = 0.4f;
  stick->runRadiusBase = 1;
  stick->lockTime = 0.2f;
  std::string last;
  stick->m_OnWalk->AddListener([&](Vector2 way) { last = Format("walk {0} {1}", way.x, way.y); });
  stick->m_OnRun->AddListener([&](Vector2 way) { last = Format("run {0} {1}", way.x, way.y); });
  stick->m_OnEndMove->AddListener([&] { last = "end"; });
  stick->m_OnBeginMove->AddListener([] { throw Error("careless"); });
  Step();

  Press({150, 150});
  MoveTo({300, 155});
  // The offset is cut to 40, about (39.98, 1.33). Its upward share of 0.03 is below the step of
  // 0.15 and falls to 0.
  EXPECT_EQ(last, "walk 1 0");
  MoveTo({150, 155});
  EXPECT_EQ(last, "walk 0 0");
  MoveTo({150, 300});
  Release();
  EXPECT_EQ(last, "end");

  Press({150, 150});
  // The first move is cut to the walk radius of 40. Only after a frame with the thumb forward is
  // the radius 100, so that the next move can leave the image.
  MoveTo({150, 200});
  MoveTo({150, 300});
  Step(12);
  Release();
  Step(5);
  EXPECT_EQ(last, "run 0 1");
  Tap({150, 150});
  EXPECT_EQ(last, "end");

  Press({150, 150});
  MoveTo({300, 155});
  base->SetActive(false);
  Release();
  base->SetActive(true);
  Step();
  EXPECT_EQ(last, "end");
  // Three moves were begun, and the throwing listener stopped none of them.
  EXPECT_EQ(log.Take().size(), 3u);
}

}  // namespace
}  // namespace Druv::UI
