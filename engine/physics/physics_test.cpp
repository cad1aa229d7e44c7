/*
 * Tests rays, overlaps, contacts, joints and navigation on whole scenes. A test usually builds
 * objects with `Place`, sets some moving with `Launch`, steps the frame loop with `Run`, and then
 * reads positions or what a `Feeler` heard. The fixture resets the frame loop after each test.
 * Many expected values follow from colliders that reach half a unit from their centre and from
 * steps of 0.02.
 */
#include "engine/physics/physics.h"

#include <algorithm>
#include <functional>
#include <random>
#include <string>
#include <vector>

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "engine/frame/frame_loop.h"
#include "engine/math/test_near.h"
#include "engine/object/register.h"
#include "engine/physics/bodies.h"
#include "engine/physics/contact.h"
#include "engine/physics/navigation.h"
#include "engine/scene/scene_object.h"

namespace scenix {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// Writes down each contact as the callback's name and the other object's, so that a test can
// compare the whole sequence.
class Feeler : public Component, public ContactReceiver, public JointReceiver {
 public:
  void OnContact(const Contact& contact) override {
    heard.push_back(std::string(GetCallbackName(contact.kind)) + " " + contact.other->GetName());
    // Triggers come without a collision, so `last` keeps its value for them.
    if (contact.collision && !contact.collision->contacts.empty()) {
      last = contact.collision->contacts[0];
    }
    // Comes last, because a test may use it to destroy this very object.
    if (then) then();
  }
  // Stays are left out unless a test asks, or a resting body would add an entry at each step.
  bool Hears(ContactKind kind) const override { return hearsStays || !IsStay(kind); }
  void OnJointBreak(const Ref<AnyJoint>&, float force) override { breakForce = force; }

  std::vector<std::string> heard;
  ContactPoint last;
  std::function<void()> then;
  bool hearsStays = false;
  float breakForce = 0;
};
const auto kFeeler = Register<Feeler, Component>();

class PhysicsTest : public testing::Test {
 protected:
  ~PhysicsTest() override { FrameLoop::Reset(); }

  template <class T>
  static Ref<T> Place(std::string_view name, const Vector3& position) {
    const auto object = SceneObject::Create(name);
    object->GetTransform()->SetPosition(position);
    return object->AddComponent<T>();
  }
  template <class T = Body>
  static Ref<Feeler> Launch(const Ref<Component>& collider, const Vector3& velocity) {
    const Ref<T> body = collider->GetSceneObject()->AddComponent<T>();
    // Without gravity the body keeps the given velocity, so its position at each step can be
    // worked out.
    body->useGravity = false;
    body->velocity = velocity;
    return collider->GetSceneObject()->AddComponent<Feeler>();
  }
  static void Run(int steps) {
    for (int i = 0; i < steps; ++i) FrameLoop::Step(0.0200001);
  }
};

TEST_F(PhysicsTest, RaysFindEachKindOfColliderWhereItsTransformPutsIt) {
  const auto box = Place<BoxCollider>("box", {0, 0, 10});
  // Scaled to side 2 and turned by 45 degrees, the box shows the ray an edge at half its diagonal,
  // √2 before its centre.
  box->GetTransform()->SetLocalScale({2, 2, 2});
  box->GetTransform()->SetEulerAngles({0, 45, 0});
  Place<SphereCollider>("ball", {0, 0, 5})->isTrigger = true;
  // Its centre is at 0.4 and its top at 1.4, so the ray at height 0 meets the straight part of its
  // side, with a level normal.
  const auto capsule = Place<CapsuleCollider>("capsule", {0, 0.4f, 20});
  capsule->GetSceneObject()->SetLayer(Layers::Find("Terrain"));
  // It lies in the ray's way, yet the three hits below leave it out: flat colliders aren't found
  // in space.
  Place<BoxCollider2D>("flat", {0, 0, 1});

  // The length of 3 must not show in the distances.
  const Ray ray{{0, 0, 0}, {0, 0, 3}};
  const std::vector<RayHit> hits = Physics::RaycastAll(ray);
  ASSERT_EQ(hits.size(), 3u);
  EXPECT_TRUE(Near(hits[0].point, {0, 0, 4.5f}));
  EXPECT_NEAR(hits[1].distance, 10 - std::sqrt(2.0f), 1e-4);
  EXPECT_TRUE(Near(hits[2].point, {0, 0, 19.5f}));
  EXPECT_TRUE(Near(hits[2].normal, {0, 0, -1}));
  EXPECT_TRUE(Near(Physics::Raycast({{0, 9, 20}, {0, -1, 0}})->point, {0, 1.4f, 20}));

  EXPECT_EQ(Physics::Raycast(ray, 100, Layers::kAll, Triggers::Ignore)->collider, box);
  EXPECT_EQ(Physics::Raycast(ray, 100, Layers::Mask("Terrain"))->collider, capsule);
  EXPECT_EQ(Physics::Raycast({{0, 0, 10}, {0, 0, 1}})->collider, capsule);  // from inside the box
  // The line ends at 4, just before the ball, which begins at 4.5.
  EXPECT_FALSE(Physics::Linecast({0, 0, 0}, {0, 0, 4}));
  EXPECT_FALSE(Physics::Raycast({{0, 0, 0}, {0, 0, 0}}));
  // The sphere reaches from 11 to 19. The box's far edge is at about 11.41, while the capsule
  // begins at 19.5.
  EXPECT_THAT(Physics::OverlapSphere({0, 0, 15}, 4), ElementsAre(box));
  box->SetEnabled(false);
  EXPECT_THAT(Physics::OverlapSphere({0, 0, 15}, 4), IsEmpty());
}

// Changes boxes at random and checks the index against plain walks that don't use it, so a change
// that the index misses shows up as a difference.
TEST_F(PhysicsTest, QuestionsFindWhatAWalkOverAllCollidersFindsWhateverChangesBetweenThem) {
  std::minstd_rand random(1);
  // Whole numbers from a small range make touching boxes, equal distances and sizes of 0 likely.
  const auto anywhere = [&] { return Vector3{random() % 40, random() % 4, random() % 40}; };
  std::vector<Ref<BoxCollider>> boxes;
  for (int i = 0; i < 200; ++i) boxes.push_back(Place<BoxCollider>("box", anywhere()));
  const Ref<Transform> top = SceneObject::Create("top")->GetTransform();
  const Ref<Transform> middle = SceneObject::Create("middle")->GetTransform();
  middle->SetParent(top);
  const std::function<void(Ref<BoxCollider>&)> changes[] = {
      [&](auto& box) { box->GetTransform()->SetPosition(anywhere()); },
      [&](auto& box) { box->GetTransform()->SetLocalScale(anywhere() / 8.0f); },
      [&](auto& box) { box->GetTransform()->SetLocalEulerAngles(anywhere() * 9.0f); },
      [&](auto& box) { box->GetTransform()->SetParent(middle, random() % 2 == 0); },
      [&](auto& box) { box->GetTransform()->SetParent(nullptr, false); },
      [&](auto&) { top->SetLocalPosition(anywhere() / 4.0f); },
      [&](auto&) {
        // Boxes below `middle` move here without a call on them, as they do when `top` is moved.
        middle->SetEulerAngles({0, random() % 30, 0});
      },
      [&](auto& box) { box->SetSize(anywhere() / 4.0f); },
      [&](auto& box) { box->SetCenter(anywhere() / 4.0f); },
      [&](auto& box) { box->SetEnabled(!box->IsEnabled()); },
      [&](auto& box) {
        DestroyImmediate(box->GetSceneObject());
        // The new box takes the old one's place in the list, so later rounds don't use a destroyed
        // one.
        box = Place<BoxCollider>("new", anywhere());
      }};
  for (int round = 0; round < 1500; ++round) {
    // Between 0 and 2 changes, so some rounds ask again with nothing changed.
    for (auto left = random() % 3; left > 0; --left) {
      changes[random() % std::size(changes)](boxes[random() % boxes.size()]);
    }
    const Vector3 center = anywhere();
    std::vector<Ref<Collider>> near;
    for (const auto& box : boxes) {
      if (box->IsEnabled() && glm::distance(box->ClosestPoint(center), center) <= 5) {
        near.emplace_back(box);
      }
    }
    // `OverlapSphere` sorts its answer, so the expected list must be sorted the same way.
    std::sort(near.begin(), near.end());
    ASSERT_EQ(Physics::OverlapSphere(center, 5), near) << "round " << round;
    // Both points may be the same. The ray then has no direction, and both sides must find
    // nothing.
    const Ray ray{center, anywhere() - center};
    ASSERT_TRUE(std::ranges::equal(Physics::RaycastAll(ray, 20),
                                   RayTargets(Layers::kAll).CastAll(ray, 20), {}, &RayHit::collider,
                                   &RayHit::collider))
        << "round " << round;
  }
}

TEST_F(PhysicsTest, AFallingBodyComesToRestWithOneLongCollision) {
  // One unit thick around -0.5, so its top is at 0 and the resting heights are half of each
  // collider's own height.
  Place<BoxCollider>("floor", {0, -0.5f, 0})->SetSize({20, 1, 20});
  const std::pair<Ref<Collider>, float> falling[] = {{Place<BoxCollider>("a", {-3, 2, 0}), 0.5f},
                                                     {Place<SphereCollider>("b", {0, 2, 0}), 0.5f},
                                                     {Place<CapsuleCollider>("c", {3, 2, 0}), 1}};
  for (const auto& [collider, height] : falling) {
    collider->GetSceneObject()->AddComponent<Body>();
    collider->GetSceneObject()->AddComponent<Feeler>();
  }
  // Two seconds; the longest fall, 1.5 units, takes about 0.55, which leaves time to settle.
  Run(100);
  for (const auto& [collider, height] : falling) {
    const auto feeler = collider->GetSceneObject()->GetComponent<Feeler>();
    EXPECT_NEAR(collider->GetTransform()->GetPosition().y, height, 1e-3);
    // A single entry also shows that no body bounced off and landed again.
    EXPECT_THAT(feeler->heard, ElementsAre("OnCollisionEnter floor"));
    EXPECT_TRUE(Near(feeler->last.normal, {0, 1, 0}));
  }
}

TEST_F(PhysicsTest, ATriggerTellsBothSidesAndHoldsNothingUp) {
  const auto gate = Place<BoxCollider>("gate", {2, 0, 0});
  gate->isTrigger = true;
  const auto guard = gate->GetSceneObject()->AddComponent<Feeler>();
  // The test expects a disabled receiver to hear contacts all the same.
  guard->SetEnabled(false);
  const auto runner = Launch(Place<SphereCollider>("runner", {0, 0, 0}), {40, 0, 0});
  runner->hearsStays = true;
  // The two overlap while the runner is between 1 and 3. It moves 0.8 a step, so it enters at 1.6,
  // stays at 2.4 and leaves at 3.2.
  Run(6);
  EXPECT_THAT(runner->heard,
              ElementsAre("OnTriggerEnter gate", "OnTriggerStay gate", "OnTriggerExit gate"));
  EXPECT_THAT(guard->heard, ElementsAre("OnTriggerEnter runner", "OnTriggerExit runner"));
  // Six steps of 0.8 make 4.8, so the gate took nothing from its speed.
  EXPECT_NEAR(runner->GetTransform()->GetPosition().x, 4.8f, 1e-3);
}

TEST_F(PhysicsTest, AReceiverMayEndItsObjectBetweenTwoContacts) {
  for (const char* name : {"first", "second"})
    Place<BoxCollider>(name, {1, 0, 0})->isTrigger = true;
  const auto bullet = Launch(Place<SphereCollider>("bullet", {0, 0, 0}), {10, 0, 0});
  int hits = 0;
  bullet->then = [&] {
    ++hits;
    DestroyImmediate(bullet->GetSceneObject());
  };
  Run(3);
  // The first contact destroys the bullet, so the second must not be told to it.
  EXPECT_EQ(hits, 1);
}

TEST_F(PhysicsTest, AColliderThatIsSwitchedOffAndOnBetweenTwoStepsMeetsAnew) {
  Place<BoxCollider>("target", {0, 0, 0})->isTrigger = true;
  const auto bullet = Launch(Place<SphereCollider>("bullet", {0, 0, 0}), {0, 0, 0});
  Run(2);
  // Nothing moves and no step runs in between, yet the contact has to end and begin again.
  bullet->GetSceneObject()->SetActive(false);
  bullet->GetSceneObject()->SetActive(true);
  Run(2);
  EXPECT_THAT(bullet->heard, ElementsAre("OnTriggerEnter target", "OnTriggerExit target",
                                         "OnTriggerEnter target"));
}

TEST_F(PhysicsTest, ABulletThatItsHitFiresAgainElsewhereHitsNothingElseWhereItWas) {
  for (const char* name : {"first", "second"})
    Place<BoxCollider>(name, {0, 0, 0})->isTrigger = true;
  const auto bullet = Launch(Place<SphereCollider>("bullet", {0, 0, 0}), {0, 0, 0});
  // Runs at the exit as well, which only puts the bullet at the same far place again.
  bullet->then = [&] {
    bullet->GetSceneObject()->SetActive(false);
    bullet->GetTransform()->SetPosition({50, 0, 0});
    bullet->GetSceneObject()->SetActive(true);
  };
  Run(2);
  // `second` was touched in the same step, but by its turn the bullet is elsewhere, so it must not
  // be heard.
  EXPECT_THAT(bullet->heard, ElementsAre("OnTriggerEnter first", "OnTriggerExit first"));
}

TEST_F(PhysicsTest, ThePlaneIsAWorldOfItsOwnWithConcavePolygons) {
  const auto cup = Place<PolygonCollider2D>("cup", {0, 0, 7});
  // A block with a notch from -3 to 3 that goes down to height 0. Its depth of 7 doesn't matter in
  // the plane.
  cup->points = {{-9, -9}, {9, -9}, {9, 9}, {3, 9}, {3, 0}, {-3, 0}, {-3, 9}, {-9, 9}};
  EXPECT_TRUE(cup->Contains({6, 5}));
  // Within the outline's box but in the notch, which a convex hull would have counted as inside.
  EXPECT_FALSE(cup->Contains({0, 5}));
  // Right in the coin's way, but of the other world, so the coin has to fall past it.
  Place<BoxCollider>("in space", {0, 3, 0});
  const auto coin = Launch<Body2D>(Place<CircleCollider2D>("coin", {0, 5, 0}), {0, -5, 0});
  const auto nut = Launch<Body2D>(Place<BoxCollider2D>("nut", {2, 5, 0}), {0, -5, 0});
  // Wholly inside the solid part and away from its edges: the overlap must be found without any
  // outlines crossing.
  const auto deep = Place<CircleCollider2D>("deep", {0, -5, 0});
  deep->isTrigger = true;
  const auto buried = Launch<Body2D>(deep, {0, 0, 0});
  // Enough for 8 units at speed 5, while the coin and the nut have 4.5 to fall.
  Run(80);
  EXPECT_THAT(coin->heard, ElementsAre("OnCollisionEnter2D cup"));
  EXPECT_TRUE(Near(coin->GetTransform()->GetPosition(), {0, 0.5f, 0}));
  EXPECT_TRUE(Near(nut->GetTransform()->GetPosition(), {2, 0.5f, 0}));
  EXPECT_THAT(buried->heard, ElementsAre("OnTriggerEnter2D cup"));
}

TEST_F(PhysicsTest, AJointHoldsUntilItsForceIsPassed) {
  const auto lamp = Place<Body>("lamp", {0, 5, 0});
  const auto joint = lamp->GetSceneObject()->AddComponent<Joint>();
  const auto feeler = lamp->GetSceneObject()->AddComponent<Feeler>();
  joint->breakForce = 15;
  Run(20);
  EXPECT_TRUE(Near(lamp->GetTransform()->GetPosition(), {0, 5, 0}));
  // The joint now has to carry 2 × 9.81 = 19.62, which is more than the 15 it stands.
  lamp->mass = 2;
  Run(2);
  EXPECT_NEAR(feeler->breakForce, 2 * 9.81f, 0.01);
  // A broken joint is gone, so the reference to it turns false.
  EXPECT_FALSE(joint);
}

TEST_F(PhysicsTest, AnAgentWalksAroundACorner) {
  const auto mesh = Place<NavigationMesh>("ground", {0, 1, 0});
  // An L: a strip along z from 0 to 10, then one along x to 10. Vertex 3 is the inner corner. The
  // last three make a small triangle that shares no vertex with the rest.
  mesh->vertices = {{0, 0, 0},  {2, 0, 0},  {0, 0, 10}, {2, 0, 8}, {10, 0, 10},
                    {10, 0, 8}, {20, 0, 0}, {21, 0, 0}, {20, 0, 1}};
  // The last triangle names vertex 99, which doesn't exist, and has to be left out.
  mesh->triangles = {0, 1, 3, 0, 3, 2, 2, 3, 4, 3, 5, 4, 6, 7, 8, 0, 1, 99};
  EXPECT_THAT(NavigationMesh::FindPath({1, 1, 0.5f}, {9, 1, 9}),
              ElementsAre(Vector3(2, 1, 8), Vector3(9, 1, 9)));
  // The goal is on the separate triangle, so the way ends at the point of the L nearest to it.
  EXPECT_THAT(NavigationMesh::FindPath({9, 1, 9}, {20, 1, 0}), ElementsAre(Vector3(10, 1, 8)));
  // The point is 1 away from the edge at x = 0; the next one is 3 away, beyond the limit of 2.
  EXPECT_EQ(NavigationMesh::FindNearest({-1, 1, 5}, 2), Vector3(0, 1, 5));
  EXPECT_FALSE(NavigationMesh::FindNearest({-3, 1, 5}, 2));

  // The nearest ground is 4 away, at x = 2, far more than an agent may be from the mesh it stands
  // on.
  EXPECT_FALSE(Place<NavigationAgent>("lost", {6, 1, 2})->SetDestination({1, 1, 1}));
  const auto agent = Place<NavigationAgent>("walker", {9, 1, 9});
  ASSERT_TRUE(agent->SetDestination({1, 1, 1}));
  // Two stretches of about 7.07 at 0.07 a step take some 203 steps, so 250 are enough to arrive.
  for (int i = 0; i < 250; ++i) {
    Run(1);
    // Holds at each step, so an agent that cut the corner would be caught on its way.
    ASSERT_TRUE(NavigationMesh::FindNearest(agent->GetTransform()->GetPosition(), 1e-3f));
  }
  EXPECT_TRUE(Near(agent->GetTransform()->GetPosition(), {1, 1, 1}));
}

TEST_F(PhysicsTest, TheGroundFollowsEveryChangeOfItsMesh) {
  const auto mesh = Place<NavigationMesh>("ground", {0, 0, 0});
  mesh->vertices = {{0, 0, 0}, {4, 0, 0}, {0, 0, 4}, {9, 0, 0}};
  mesh->triangles = {0, 1, 2};
  // The goal is far out along x, so the way ends at the rightmost point of the mesh.
  const auto furthest = [] { return NavigationMesh::FindPath({0, 0, 1}, {99, 0, 0}).back(); };
  EXPECT_EQ(furthest(), Vector3(4, 0, 0));
  // Written straight into the list, with no call to tell the mesh; the next question has to notice
  // by comparing.
  mesh->vertices[1].x = 5;
  EXPECT_EQ(furthest(), Vector3(5, 0, 0));
  // The triangle now uses the vertex at x = 9 in place of the one at 5.
  mesh->triangles[1] = 3;
  EXPECT_EQ(furthest(), Vector3(9, 0, 0));
  // Only the transform changes here, which moves the furthest point from 9 to 10.
  mesh->GetTransform()->SetPosition({1, 0, 0});
  EXPECT_EQ(furthest(), Vector3(10, 0, 0));
}

}  // namespace
}  // namespace scenix
