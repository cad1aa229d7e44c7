/*
 * Tests the world and the batching classes around it by stepping whole frames and comparing what
 * came of them. Small systems and jobs append to one shared string, so a single comparison shows
 * both which calls came and in what order, while errors are looked for in the log. Scripts passed
 * to Run check the same objects from the script side.
 */
#include "world/batching/world.h"

#include "engine/object/register.h"
#include "world/batching/gpu_animator_system.h"
#include "world/batching/lua_barrier_system.h"
#include "world/batching/lua_systems.h"
#include "world/batching/mesh_systems.h"
#include "world/batching/transformaccess_mgr.h"
#include "world/test_map.h"

namespace Entities {
namespace {

using namespace scenix;

// Writes down what the world asks of it.
template <char kName>
struct Noting : SystemBase {
  // The letter in the template makes each of these a class of its own, which another system's
  // order can name by typeid.
  explicit Noting(std::string& notes, SystemOrder order = {}) : notes(notes), order(order) {}
  SystemOrder GetOrder() const override { return order; }
  void OnEnable() override { notes += {'+', kName}; }
  void OnDisable() override { notes += {'-', kName}; }
  void OnDestroy() override { notes += {'~', kName}; }
  // Hands `after` on untouched, so the chain passes through without a job being added.
  JobHandle ScheduleUpdate(const JobHandle& after) override { return notes += kName, after; }

  std::string& notes;
  SystemOrder order;
};

class WorldTest : public MapTest {
 protected:
  // The body runs while `notes` and `world` still exist, so a system that ends during the reset
  // can still write into the string.
  ~WorldTest() override { FrameLoop::Reset(); }

  std::string OrderAfterAdding(const std::vector<std::string>& names) {
    const auto other = Make<World>();
    for (const auto& name : names) other->GetOrCreateSystem(*Class::Find("Entities." + name));
    std::string order;
    for (const auto& system : other->GetSystems()) {
      // Goes by the dynamic class; its short name lacks the namespace that the lookup above had to
      // add.
      order += std::string(Class::OfObject(typeid(*system))->GetShortName()) + " ";
    }
    return order;
  }

  std::string notes;
  Ref<World> world = Make<World>();
};

TEST_F(WorldTest, SystemsFallIntoTheirChainWhateverTheOrderOfAdding) {
  const std::string points = "LuaPointCloudProcessor", move = "LuaEntityMovementSystem",
                    cull = "LuaEntityCulling", place = "LuaEntityTransformUpdate",
                    skin = "SkinMeshSytem", sprite = "SpriteMeshSytem", play = "GpuAnimatorSystem";
  const std::string chain = move + " " + cull + " " + place + " ";
  // The second `cull` gets the system made for the first, so its name comes up once.
  EXPECT_EQ(OrderAfterAdding({place, cull, move, points, cull}), points + " " + chain);
  // Systems with no order between them stay as they were added: `play`, added last, moves ahead of
  // the chain but stays behind `points`.
  EXPECT_EQ(OrderAfterAdding({points, move, cull, place, skin, sprite, play}),
            points + " " + play + " " + chain + skin + " " + sprite + " ");
  EXPECT_EQ(OrderAfterAdding({play, sprite, place, skin, cull, move, points}),
            play + " " + points + " " + chain + sprite + " " + skin + " ");
  EXPECT_EQ(OrderAfterAdding({"World", "SystemBase"}), "");
}

TEST_F(WorldTest, TakesSystemsThroughTheirLife) {
  const auto a = world->AddSystem(std::make_shared<Noting<'a'>>(notes));
  // The second list of an order names the systems that this one must precede, hence "ba" in the
  // frame.
  world->AddSystem(std::make_shared<Noting<'b'>>(notes, SystemOrder{{}, {typeid(Noting<'a'>)}}));
  Step();
  camera->orthographic = true;
  Step();
  world->RemoveSystem(a);
  world->RemoveSystem(nullptr);
  DestroyImmediate(world);
  // Both are enabled as they are added, the perspective frame gives "ba" and the orthographic one
  // nothing. Removal disables and destroys a, and the end of the world does the same to b.
  EXPECT_EQ(notes, "+a+bba-a~a-b~b");
  EXPECT_FALSE(World::Instance);
}

TEST_F(WorldTest, ACycleIsLoggedAndKeepsTheOrder) {
  world->AddSystem(std::make_shared<Noting<'a'>>(notes, SystemOrder{typeid(Noting<'b'>)}));
  world->AddSystem(std::make_shared<Noting<'b'>>(notes, SystemOrder{typeid(Noting<'a'>)}));
  // Adding the second system closes the cycle, so the message is there before a frame has run.
  EXPECT_TRUE(Logged("Circular dependency detected in system group!"));
  Step();
  EXPECT_EQ(notes, "+a+bab");
}

TEST_F(WorldTest, FeedbackRunsOnceAfterTheJobsAlsoBehindOneThatFails) {
  const auto barrier = Make<LuaBarrierSystem>();
  barrier->AddFeedback([] { throw Error("broken"); });
  barrier->AddFeedback([&] {
    notes += "feedback ";
    // Feedback added while feedback runs is held back for the next round, which disabling the
    // barrier brings about below.
    barrier->AddFeedback([&] { notes += "later"; });
  });
  barrier->AddJobHandle(Jobs::Schedule([&] { notes += "job "; }));
  Step();
  EXPECT_EQ(notes, "job feedback ");
  EXPECT_TRUE(Logged("broken"));
  barrier->SetEnabled(false);
  EXPECT_EQ(notes, "job feedback later");
  EXPECT_FALSE(LuaBarrierSystem::Instance);
}

// A code is a version times 10000 plus an index. Adding and removing each raise the version, so
// index 0 gives 10000, is free at 20000 and comes back as 30000. With all 10000 indices taken,
// adding returns 0. A position set by hand stays through a frame in which nothing else changed.
TEST_F(WorldTest, FollowersKeepTheirSizeOnTheScreen) {
  Make<TransformaccessMgr>();
  Give("label", Add("label", {})->GetTransform());
  Run(R"(
    followers = CS.Entities.TransformaccessMgr.Instance
    local gone = followers:AddTransform(CS.scenix.SceneObject.Create("gone").transform, 0)
    flag = CS.scenix.SceneObject.Create("flag").transform
    flagCode, labelCode = followers:AddTransform(flag, 0), followers:AddTransform(label, 0)
    followers:SetPositionAddScreenOffset(flagCode, 0, 36, 0, 100, -50, 0)
    followers:SetScale(labelCode, 2, 2, 2, 0)
    Same(gone, 10000)
    assert(followers:Removed(gone, 0) and not followers:Removed(gone, 0))
    assert(not followers:Removed(20000, 0))  -- the version of the free index
    followers:SetPosition(gone, 7, 7, 7, 0)
    Step()
    At(flag.localPosition, 32, 20, 0)
    At(flag.localScale, 10, 10, 10)
    At(flag.forward, 0, -1, 0)
    Near(label.localScale.x, 2 * 200 / 1440)

    flag.localPosition = {1, 1, 1}
    Step()
    At(flag.localPosition, 1, 1, 1)
    camera.transform.position = {0, 164, 0}
    Step()
    At(flag.localScale, 20, 20, 20)

    Same(followers:AddTransform(nil, 0), 30000)
    for i = 4, 10000 do followers:AddTransform(nil, 0) end
    Same(followers:AddTransform(flag, 0), 0)
    Step()
    followers.enabled = false
    followers.enabled = true
    assert(not followers:Removed(flagCode, 0)))");
  EXPECT_TRUE(Logged("no code is left"));
}

// Each round takes the same index through two versions, so 220,000 rounds would bring a plain
// count to 4.4 billion, more than 32 bits hold.
TEST_F(WorldTest, CodesStillWorkWhenAnIndexHasRunThroughItsVersions) {
  const auto followers = Make<TransformaccessMgr>();
  for (int i = 0; i < 220'000; ++i)
    ASSERT_TRUE(followers->Removed(followers->AddTransform({}, 0), 0));
}

TEST_F(WorldTest, ScriptsAddSystemsOfTheirOwnMaking) {
  // A system made by the script itself becomes the one that GetOrCreateSystem finds, so no second
  // one is made.
  Run(R"(
    local world, Culling = CS.Entities.World.Instance, CS.Entities.LuaEntityCulling
    local culling = world:AddSystem(Culling())
    assert(Culling.Instance == culling and world:GetOrCreateSystem(Culling) == culling)
    assert(culling:ScheduleUpdate(culling:GetLodJobHandle()).isComplete)
    world:RemoveSystem(culling)
    assert(Culling.Instance == nil))");
}

}  // namespace
}  // namespace Entities
