/*
 * Exercises the entity store on its own, then the default world as whole frames drive it. The
 * store tests each build a local EntityStore, change it and read it back through handles, Collect
 * and chunks. The world tests make the default world, call FrameLoop::Step and finish with
 * FrameLoop::Reset, which disposes that world; without this the next CreateDefault would hand back
 * the old one with its systems and entities.
 */
#include <string>

#include <gtest/gtest.h>

#include "engine/draw/camera.h"
#include "engine/entity/components.h"
#include "engine/entity/entity_commands.h"
#include "engine/entity/entity_world.h"
#include "engine/frame/frame_loop.h"
#include "engine/object/register.h"
#include "engine/scene/scene_object.h"

namespace scenix {
namespace {

struct Name {
  std::string text;
};
// Keeps what is left of a destroyed entity in the store until it is removed, and is left out when
// the entity is copied.
struct Ticket {
  static constexpr bool kOutlivesEntity = true;
  int number = 0;
};

TEST(EntityStore, ValuesStayWithTheirEntitiesThroughAllMoves) {
  EntityStore store;
  std::vector<Entity> entities;
  for (int i = 0; i < 6; ++i) {
    entities.push_back(store.Create(0));
    store.Set(entities.back(), Name{std::to_string(i)});
  }
  store.Destroy(entities[0]);
  // Entity 1 gains a component here and loses it again below, so it ends with the set it began
  // with after two changes; its name has to survive both.
  store.Set(entities[1], LocalTransform());
  store.SetSection(entities[2], 7);
  store.SetEnabled(entities[3], false);
  store.Remove<LocalTransform>(entities[1]);

  // The new entity takes over the index of entity 0. The old handle must not reach it, so the Set
  // and Destroy below leave its empty name alone.
  const Entity reborn = store.Create(ArchetypeOf<Name>());
  EXPECT_EQ(reborn.index, entities[0].index);
  store.Set(entities[0], Name{"stale"});
  store.Destroy(entities[0]);
  EXPECT_EQ(store.Find<Name>(reborn)->text, "");
  for (int i = 1; i < 6; ++i) EXPECT_EQ(store.Find<Name>(entities[i])->text, std::to_string(i));
  // Six entities have a Name by now, 1 to 5 and the reborn one. Collect passes over the disabled
  // entity 3, which Find still reached above, so five remain.
  EXPECT_EQ(store.Collect<Name>().size(), 5u);
  EXPECT_FALSE(store.Exists({}) || store.Exists({-1, 1}));
}

TEST(EntityStore, AGroupIsCopiedAndDestroyedAsOneButForWhatOutlivesIt) {
  EntityStore store;
  const Entity root = store.Create(ArchetypeOf<Prefab>());
  const Entity child = store.Create(ArchetypeOf<Prefab, Ticket>());
  store.Set(root, LinkedEntities{{root, child}});
  store.Set(child, Parent{root});

  const Entity copy = store.Instantiate(root);
  const Entity childCopy = store.GetChildren(copy)[0];
  // The original child has a Parent too, but Collect passes over prefabs. The copy is found
  // because Instantiate makes ordinary entities.
  EXPECT_EQ(store.Collect<Parent>(), std::vector{childCopy});
  // References inside the group are turned towards the copies: the child's parent is the new root,
  // not the one it was copied from.
  EXPECT_EQ(store.Find<Parent>(childCopy)->Value, copy);
  EXPECT_FALSE(store.Has<Ticket>(childCopy));

  store.Destroy(std::vector{copy, root});
  EXPECT_FALSE(store.Exists(child));
  // Destroying a root takes its linked entities along. The child no longer exists for Exists, yet
  // its Ticket holds it in the store, marked Destroyed, until the Ticket goes.
  EXPECT_EQ((store.Collect<Destroyed, Ticket>()), std::vector{child});
  store.Remove<Ticket>(child);
  EXPECT_EQ(store.GetCount(), 0u);
}

TEST(EntityStore, CommandsChangeItLaterAndChunksTellOfChanges) {
  EntityStore store;
  const Entity entity = store.Create(ArchetypeOf<LocalTransform, Name>());
  const EntityChunk& chunk = *store.FindChunk(entity);
  EntityCommands commands;
  commands.Write(entity, LocalTransform{.Scale = 2});
  commands.Record(
      [entity](EntityStore& later) { later.FindToWrite<LocalTransform>(entity)->Scale *= 3; });
  commands.Write(entity, DepthSorted());
  // Creation lies before this mark, so the chunk counts as unchanged until the playback writes to
  // it.
  const uint64_t before = store.Tick();
  EXPECT_FALSE(chunk.HasChanged<LocalTransform>(before));
  commands.Playback(store);
  commands.Playback(store);
  // Commands run in the order of recording: the first sets the scale to 2, the second multiplies
  // it by 3.
  EXPECT_EQ(store.Find<LocalTransform>(entity)->Scale, 6);
  EXPECT_TRUE(chunk.HasChanged<LocalTransform>(before));
  EXPECT_FALSE(chunk.HasChanged<Name>(before));
}

std::string systemNotes;

// Writes its letter at each update and a tilde with the letter at its end, so that systemNotes
// spells out the order of the calls.
template <char kName, class Group, int kRank = 0>
struct NotingSystem : EntitySystem {
  Place GetPlace() const override { return {&ClassOf<Group>(), kRank}; }
  void OnUpdate() override { systemNotes += kName; }
  void OnDestroy() override { systemNotes += {'~', kName}; }
};
using Late = NotingSystem<'l', PresentationGroup>;
using Zed = NotingSystem<'z', SimulationGroup>;
using Abe = NotingSystem<'a', SimulationGroup, 1>;
using Bea = NotingSystem<'b', SimulationGroup>;
// Three of these have rank 0, which EntityWorld::Add refuses within one batch even across groups.
// The test therefore makes each with a call of its own.
const auto kLate = Register<Late, EntitySystem>("Test.Late");
const auto kZed = Register<Zed, EntitySystem>("Test.Zed");
const auto kAbe = Register<Abe, EntitySystem>("Test.Abe");
const auto kBea = Register<Bea, EntitySystem>("Test.Bea");

TEST(EntityWorld, TheFrameRunsItsSystemsInTheirPlaces) {
  const auto world = EntityWorld::CreateDefault("test");
  world->GetOrCreate<Late>();
  world->GetOrCreate<Abe>();
  world->GetOrCreate<Zed>();
  world->GetOrCreate<Bea>();
  FrameLoop::Step(0.1);
  world->Find<Late>()->Enabled = false;
  FrameLoop::Step(0.1);
  FrameLoop::Reset();
  // Within a group rank decides first, then the order of making: z and b have rank 0 and precede
  // a, though a was made earlier. The second frame lacks the disabled l. The end runs against the
  // order of making, b, z, a, l, and includes the disabled system.
  EXPECT_EQ(systemNotes, "zbalzba~b~z~a~l");
  EXPECT_FALSE(EntityWorld::GetDefault());
}

TEST(EntityWorld, CamerasDrawWhatTheySeeWithItsShaderValues) {
  const auto world = EntityWorld::CreateDefault("test");
  SceneObject::Create("camera")->AddComponent<Camera>()->cullingMask = 1;
  EntityStore& store = world->GetStore();
  const auto lists = std::make_shared<RenderMeshArray::Lists>(
      RenderMeshArray::Lists{{Create<Material>()}, {Create<Mesh>()}});
  const auto add = [&](float z) {
    const Entity entity =
        store.Create(DrawnArchetype() | ArchetypeOf<MaterialFloat4, PlanarShadow>());
    store.Set(entity, RenderMeshArray{lists});
    store.Set(entity, WorldRenderBounds{{{0, 0, z}}});
    store.Set(entity, MaterialFloat4{Vector4(z)});
    store.FindChunk(entity)->drawing = {true, false, {{}, Vector3(100)}, {}};
    return entity;
  };
  for (int i = 1; i <= 40; ++i) add(i);
  add(-5);
  // This entity and the next two are in view but must not be drawn: one is on a layer outside the
  // mask, one is a planar shadow beyond the distance of 30, and one names mesh 1 where the lists
  // hold a single mesh.
  store.Set(add(50), RenderFilterSettings{.Layer = 1});
  store.Set(add(51), PlanarShadow{true});
  store.Set(add(52), MaterialMeshInfo{.Mesh = 1});
  world->GetRenderer().planarShadowDistance = 30;

  for (int frame = 0; frame < 3; ++frame) {
    FrameLoop::Step(0.1);
    float sum = 0;
    for (const Draw& draw : Drawing::GetPasses()[0].draws)
      sum += draw.properties->GetVector("_CbFloat4").x;
    // Each entity carries its z as its shader value, so the sum is 820 when exactly those at 1 to
    // 40 are drawn. One that is missing, or the one behind the camera at -5, would change it.
    EXPECT_EQ(sum, 40 * 41 / 2);
  }
  FrameLoop::Reset();
}

}  // namespace
}  // namespace scenix
