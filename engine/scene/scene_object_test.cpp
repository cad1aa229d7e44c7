/*
 * Checks how scene objects are looked up, how they are copied, and how a template differs from an
 * object that runs. Shape and Circle are small registered components with a reference, a list of
 * references, plain values and one field that isn't stored. The tests build little trees with Make
 * and compare what the queries and Instantiate return. The scenes outlive a single test, so the
 * fixture resets the frame loop after each one; otherwise the look-ups of the next test would find
 * leftovers.
 */
#include "engine/scene/scene_object.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "engine/frame/frame_loop.h"
#include "engine/object/register.h"
#include "engine/scene/scenes.h"

namespace scenix {
namespace {

using testing::ElementsAre;

class Shape : public Component {
 public:
  Ref<SceneObject> target;
  std::vector<Ref<Shape>> others;
  std::vector<std::string> words;
};
// Awake notes the size it sees, which tells a test whether the stored fields were set before Awake
// ran. sizeAtAwake isn't registered, so a copy gets it from its own Awake and not from the
// original.
class Circle : public Shape {
 public:
  void Awake() override { sizeAtAwake = size; }
  float size = 1;
  float sizeAtAwake = 0;
  int notStored = 0;
};
const auto kShape = Register<Shape, Component>()
                        .Field<&Shape::target>()
                        .Field<&Shape::others>()
                        .Field<&Shape::words>();
// NotStored applies to the field entered just before it, so size is still copied and notStored
// isn't.
const auto kCircle =
    Register<Circle, Shape>().Field<&Circle::size>().Field<&Circle::notStored>().NotStored();

class SceneObjectTest : public testing::Test {
 protected:
  void TearDown() override { FrameLoop::Reset(); }

  // Without a parent the object stays a root of the running scene, where Find can reach it.
  static Ref<SceneObject> Make(std::string_view name, Ref<SceneObject> parent = {}) {
    const auto object = SceneObject::Create(name);
    if (parent) object->GetTransform()->SetParent(parent->GetTransform());
    return object;
  }
};

TEST_F(SceneObjectTest, IsFoundByPathAndName) {
  const auto root = Make("UIRoot");
  const auto emptyCanvas = Make("Canvas", root);
  const auto canvas = Make("Canvas", root);
  const auto bar = Make("Bar", canvas);
  const auto hidden = Make("Hidden", canvas);
  hidden->SetActive(false);
  // Two siblings share the name Canvas and the first is empty. "/UIRoot/Canvas" gives that first
  // one, while "Canvas/Bar" passes over it because it has no Bar and goes on to the second.
  // "UIRoot/Bar" fails since each name must be a direct child of the one before it, and "/Bar"
  // fails since Bar is no root.
  const struct {
    const char* path;
    Ref<SceneObject> found;
  } cases[] = {
      {"/UIRoot", root},
      {"/UIRoot/Canvas", emptyCanvas},
      {"/UIRoot/Canvas/Bar", bar},
      {"Canvas/Bar", bar},
      {"Bar", bar},
      {"/Bar", {}},
      {"UIRoot/Bar", {}},
      {"Canvas/Hidden", {}},
      {"Hidden", {}},
      {"/UIRoot/Canvas/", emptyCanvas},
      {"", {}},
      {"/", {}},
  };
  for (const auto& [path, found] : cases) EXPECT_EQ(SceneObject::Find(path), found) << path;
  // Unlike SceneObject::Find, a transform's own Find reaches inactive objects by default. An empty
  // path stands for the transform itself.
  EXPECT_EQ(root->GetTransform()->Find("Canvas/Hidden/")->GetSceneObject(), hidden);
  EXPECT_EQ(root->GetTransform()->Find(""), root->GetTransform());
  // An inactive root hides its whole tree, though Bar's own flag is still set.
  root->SetActive(false);
  EXPECT_EQ(SceneObject::Find("Bar"), nullptr);
}

TEST_F(SceneObjectTest, ComponentsAreFoundByClassInHierarchyOrder) {
  const auto root = Make("root");
  const auto first = Make("first", root);
  const auto second = Make("second", root);
  const auto below = Make("below", first)->AddComponent<Circle>();
  const auto own = root->AddComponent<Circle>();
  const auto shape = second->AddComponent(*Class::Find("Shape"));
  const auto more = root->AddComponent<Shape>();
  // An object's own components come first, in the order they were added, then those of each
  // child's tree. So `below` comes before `shape`, although it lies one level deeper.
  EXPECT_THAT(root->GetComponentsInChildren<Shape>(), ElementsAre(own, more, below, shape));
  EXPECT_THAT(root->GetComponentsInChildren<Circle>(), ElementsAre(own, below));
  // The search upwards begins at the object itself. `second` has a Shape but no Circle, so the
  // next line ends at the root's.
  EXPECT_EQ(below->GetSceneObject()->GetComponentInParent<Shape>(), below);
  EXPECT_EQ(second->GetComponentInParent<Circle>(), own);
  EXPECT_EQ(second->GetComponent<Circle>(), nullptr);
  EXPECT_EQ(second->GetComponent<Transform>(), second->GetTransform());
  // The transform answers to Component too and comes before the added components.
  EXPECT_THAT(root->GetComponents(ClassOf<Component>()),
              ElementsAre(root->GetTransform(), own, more));
  first->SetActive(false);
  EXPECT_THAT(root->GetComponentsInChildren<Circle>(), ElementsAre(own));
  EXPECT_THAT(root->GetComponentsInChildren<Circle>(Include::Inactive), ElementsAre(own, below));
  // The object of `below` is active itself, but its parent isn't, so a search that begins there
  // finds nothing either.
  EXPECT_THAT(below->GetSceneObject()->GetComponentsInChildren<Circle>(), ElementsAre());
  EXPECT_EQ(first->GetComponentInChildren<Shape>(Include::Inactive), below);
  EXPECT_EQ(SceneObject::FindComponent<Shape>(), own);
  EXPECT_THAT(SceneObject::FindComponents<Shape>(), ElementsAre(own, more, shape));
  // A class that is no component is refused, and so is a second Transform.
  EXPECT_THROW(root->AddComponent(ClassOf<SceneObject>()), Error);
  EXPECT_THROW(root->AddComponent(ClassOf<Transform>()), Error);
}

TEST_F(SceneObjectTest, ACopyIsDeepAndRefersToItself) {
  const auto original = Make("Unit");
  const auto child = Make("Gun", original);
  const auto outside = Make("outside");
  original->SetLayer(5);
  original->SetTag("Grid");
  child->SetActive(false);
  child->GetTransform()->SetLocalPosition({1, 2, 3});
  const auto circle = original->AddComponent<Circle>();
  const auto shape = child->AddComponent<Shape>();
  circle->size = 3;
  circle->notStored = 3;
  circle->target = child;
  // The list holds a component of the child, the circle itself and null. In the copy the first two
  // must point into the copy and null must stay in its place.
  circle->others = {shape, circle, nullptr};
  // This target lies outside the copied tree, so the copy must keep pointing at the same object.
  shape->target = outside;
  shape->words = {"a", "b"};
  shape->SetEnabled(false);

  const auto copy = SceneObject::Instantiate(original);
  EXPECT_EQ(copy->GetName(), "Unit(Clone)");
  EXPECT_EQ(copy->GetLayer(), 5);
  EXPECT_EQ(copy->GetTag(), "Grid");
  const auto gun = copy->GetTransform()->GetChild(0)->GetSceneObject();
  EXPECT_EQ(gun->GetName(), "Gun");
  EXPECT_FALSE(gun->IsActiveSelf());
  EXPECT_EQ(gun->GetTransform()->GetLocalPosition(), Vector3(1, 2, 3));
  const auto copiedCircle = copy->GetComponent<Circle>();
  const auto copiedShape = gun->GetComponent<Shape>();
  // Awake saw 3 and not the default 1, so the fields were copied before it ran.
  EXPECT_EQ(copiedCircle->sizeAtAwake, 3);
  EXPECT_EQ(copiedCircle->notStored, 0);
  EXPECT_EQ(copiedCircle->target, gun);
  EXPECT_THAT(copiedCircle->others, ElementsAre(copiedShape, copiedCircle, nullptr));
  EXPECT_EQ(copiedShape->target, outside);
  EXPECT_THAT(copiedShape->words, ElementsAre("a", "b"));
  EXPECT_FALSE(copiedShape->IsEnabled());
}

// `inner` lies within `root`, so each copy put below it doubles the tree: from 2 objects to 4, 8
// and so on, up to 8192 if all twelve were made. That must be refused on the way. Copies made
// outside the tree leave its size alone, so twelve of them pass.
TEST_F(SceneObjectTest, ATreeIsCopiedIntoItselfOnlyWhileItIsSmall) {
  const auto root = SceneObject::Create("root");
  const auto inner = SceneObject::Instantiate(root, root->GetTransform());
  const auto copyOften = [&](Ref<Transform> parent) {
    for (int i = 0; i < 12; ++i) SceneObject::Instantiate(root, parent);
  };
  EXPECT_THROW(copyOften(inner->GetTransform()), Error);
  EXPECT_NO_THROW(copyOften(nullptr));
}

TEST_F(SceneObjectTest, ATemplateNeverRunsAndItsCopiesDo) {
  // Create makes an object that belongs to no scene, while SceneObject::Create puts one into the
  // running scene.
  const Ref<SceneObject> unit = Create<SceneObject>("Unit");
  const auto circle = unit->AddComponent<Circle>();
  circle->size = 2;
  unit->GetTransform()->SetLocalPosition({1, 0, 0});
  FrameLoop::Step(0.01);
  EXPECT_EQ(circle->sizeAtAwake, 0);
  EXPECT_FALSE(unit->IsActiveInHierarchy());
  EXPECT_EQ(SceneObject::Find("Unit"), nullptr);
  // The template isn't active in the hierarchy, yet a search from it works: that looks at the
  // flags of the object and its parents, and these are set.
  EXPECT_EQ(unit->GetComponentInChildren<Circle>(), circle);

  const auto parent = Make("parent");
  parent->GetTransform()->SetLocalPosition({10, 0, 0});
  // By default the copy keeps its local position, 10 + 1 = 11. With `true` it keeps its world
  // position, 1, whatever the parent's is.
  const auto local = SceneObject::Instantiate(unit, parent->GetTransform());
  EXPECT_EQ(local->GetTransform()->GetPosition(), Vector3(11, 0, 0));
  const auto world = SceneObject::Instantiate(unit, parent->GetTransform(), true);
  EXPECT_EQ(world->GetTransform()->GetPosition(), Vector3(1, 0, 0));
  EXPECT_EQ(world->GetComponent<Circle>()->sizeAtAwake, 2);
  // A template can't be moved into a running tree; the way in is a copy.
  EXPECT_THROW(unit->GetTransform()->SetParent(parent->GetTransform()), Error);
  DestroyImmediate(unit);
  EXPECT_THROW(SceneObject::Instantiate(unit), NullReference);
}

}  // namespace
}  // namespace scenix
