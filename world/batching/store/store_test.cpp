/*
 * Steps a whole batching world through its frames and checks what the store holds afterwards:
 * packed arrays, entity handles, shared chunks and animation tables. StoreTest makes the world,
 * the barrier and a reference to the world's store; a test that reads results of jobs first adds
 * the system that schedules them. Such results are read only after a frame or a call of the sync
 * point. The last test leaves the world aside and works on a GpuAnimationDataArray of its own.
 */
#include <bit>

#include "world/batching/gpu_animator_system.h"
#include "world/batching/lua_barrier_system.h"
#include "world/batching/mesh_systems.h"
#include "world/batching/sprite_codes.h"
#include "world/batching/sprite_render_behaviour.h"
#include "world/batching/store/entity_manager.h"
#include "world/batching/world.h"
#include "world/test_map.h"

namespace Entities {
namespace {

using namespace scenix;

// Codes are compared by their bits, since a pattern such as 0xFFFFFFFF is a NaN as a float and
// equals nothing, itself included.
uint32_t Bits(float code) {
  return std::bit_cast<uint32_t>(code);
}

class StoreTest : public MapTest {
 protected:
  // One second of looping, one of an attack that leads to that, and one that leads nowhere.
  Entity AddAnimator(GpuAnimatorControl control) {
    // Overwrites the speed in `control`, so callers needn't give one.
    control.speedFactor = 1;
    // Each clip has 31 frames and takes 30 steps a second: the one that starts at 100 is at 115
    // after half a second. The last number is the clip that follows, -1 for none.
    return store.CreateGpuAnimatorEntity(
        7, {{0, 31, 0, true, -1}, {100, 31, 0, false, 0}, {200, 31, 0, false, -1}}, {}, control);
  }
  // The first animator's frame with its fraction after some more seconds.
  float FrameAfter(double seconds) {
    // Goes in quarters of a second, so a time between two quarters is rounded up.
    for (; seconds > 0; seconds -= 0.25) FrameLoop::Step(0.25);
    barrier->SyncPointCall();
    return store.animationChunk.shaderParamArr[0].z + store.animationChunk.shaderParamArr[0].y;
  }
  static Ref<Transform> At(float x) {
    const auto transform = SceneObject::Create("unit")->GetTransform();
    transform->SetPosition({x, 0, 0});
    return transform;
  }

  Ref<World> world = Make<World>();
  Ref<LuaBarrierSystem> barrier = Make<LuaBarrierSystem>();
  // Bound to what `world` holds, so it must stay declared after `world`.
  EntityManager& store = *world->entityManager;
};

TEST_F(StoreTest, EntitiesKeepTheirDataWhileOthersComeAndGo) {
  world->GetOrCreateSystem<SkinMeshSytem>();
  const Ref<Mesh> mesh = CreateSpriteQuad();
  std::vector<Entity> entities;
  // Place and animator index are both i, which lets the loop below check one array against the
  // other.
  for (int i = 0; i < 9; ++i)
    entities.push_back(store.CreateSkinMeshEntity(1, {i, 1}, At(i), mesh, {}, 0));
  const SkinMeshChunk& chunk = *store.skinMeshChunkList.at(0);
  EXPECT_EQ(chunk.capacity, 16);

  // A removal moves the last slot into the gap: without 2 the slots hold 0 1 8 3 4 5 6 7, and
  // without 7, which is last by then, 0 1 8 3 4 5 6. The repeated handle and the null one change
  // nothing.
  store.DestoryEntity(entities[2]);
  store.DestoryEntity(entities[2]);
  store.DestoryEntity(Entity::Null);
  store.DestoryEntity(entities[7]);
  // The first handle is stale and the second is of a skinned mesh, not a sprite, so no -1 may show
  // up in the places.
  store.UpdateSkinMeshEntityData(entities[2], {}, At(-1), {});
  store.UpdateSpriteMeshEntityData(entities[0], At(-1), {});
  // The index that was freed last serves first. Its version has gone from 1 to 3, so the old
  // handle of 7 stays dead.
  EXPECT_EQ(store.CreateSkinMeshEntity(1, {9, 1}, At(9), mesh, {}, 0), (Entity{7, 3}));
  // Entity 8 was moved to slot 2, and the update has to find it there.
  store.UpdateSkinMeshEntityData(entities[8], {80, 1}, At(80), {});
  Step();

  std::vector<int> places;
  for (int slot = 0; slot < chunk.count; ++slot) {
    places.push_back(static_cast<int>(chunk.localToWorldArr[slot][3].x));
    EXPECT_EQ(chunk.animatorEntityArr[slot].index, places.back());
    EXPECT_EQ(store.entityIndexer.GetItem(chunk.entities[slot]).arrayIndex, slot);
  }
  EXPECT_EQ(places, (std::vector{0, 1, 80, 3, 4, 5, 6, 9}));
  EXPECT_EQ(chunk.transformAccessArray.GetLength(), 8);
  EXPECT_EQ(chunk.localBoundArr[0], mesh->bounds);
}

TEST_F(StoreTest, ASpritesMatrixCarriesItsLook) {
  world->GetOrCreateSystem<SpriteMeshSytem>();
  Create<Shader>("Custom/SpriteEcsZTestAlway");
  const Ref<Material> material = Create<Material>();
  const Ref<Texture> texture = Create<Texture>();
  GpuSpriteRenderData sprite{.color = {1, 0.5f, 0, 1},
                             .flip = {1, 0},
                             .drawMode = 1,
                             .spriteTextureWidth = 200,
                             .spriteTextureHeight = 100,
                             .spriteRectWidth = 100,
                             .spriteRectHeight = 50,
                             .spritePixelsPerUnit = 100,
                             .spritePivot = {50, 25},
                             .tileSize = {2.5f, 400},
                             .spriteTextureRect = {100, 25, 200, 50},
                             .animationSpeed = {12, 5, -1, 1}};
  const auto transform = At(3);
  // The two on one transform share chunk 0. The third gets chunk 1, and its transform is destroyed
  // so that the step meets a dead one.
  for (const auto& each : {transform, transform, At(4)})
    store.CreateSpriteEntity(each, material, texture, sprite);
  DestroyImmediate(store.spriteMeshChunkList.at(1)->transformAccessArray.Get(0)->GetSceneObject());
  Step();

  const SpriteMeshChunk& chunk = *store.spriteMeshChunkList[0];
  EXPECT_EQ(chunk.count, 2);
  EXPECT_EQ(chunk.material->GetMainTexture(), texture);
  const Matrix4& matrix = chunk.localToWorldArr[1];
  // 100 by 50 pixels at 100 pixels per unit.
  EXPECT_EQ(Vector2(matrix[0].x, matrix[1].y), Vector2(1, 0.5f));
  // The pivot of 50 and 25 pixels is 0.5 and 0.25 units, taken off the transform's place at 3, 0.
  EXPECT_EQ(Vector3(matrix[3]), Vector3(2.5f, -0.25f, 0));
  // Red is in the highest byte and alpha in the lowest; 0.5 * 255 = 127.5 is cut to 127.
  EXPECT_EQ(Bits(matrix[0].w), 0xFF7F00FF);
  EXPECT_EQ(Bits(matrix[1].w), 0b0110u << 28 | 16383 << 14 | 8191);
  // The corner as a share of the texture, 16 bits each: 100 / 200 gives 32767 and 25 / 100 gives
  // 16383.
  EXPECT_EQ(Bits(matrix[2].z), 32767u << 16 | 16383);
  // Tile sizes in hundredths: 2.5 gives 250, while 400 gives 40000, which wraps in its 15 bits to
  // 40000 - 32768 = 7232.
  EXPECT_EQ(Bits(matrix[2].w), 250u << 15 | 7232);
  EXPECT_EQ(Bits(matrix[3].w), 127u << 24 | 63 << 16 | 12);
  // NaN and a value above 1 both come out as the highest code, 65535.
  EXPECT_EQ(Bits(EncodeRectXY(NAN, 2)), 0xFFFFFFFF);
}

TEST_F(StoreTest, ASpriteComponentHasAnEntityWhileItIsEnabled) {
  const auto follower = Make<global::SpriteRenderBehaviour>();
  follower->sprite = Sprite::Create(Create<Texture>(8, 4), {2, 0, 4, 4});
  follower->material = Create<Material>();
  follower->drawMode = global::SpriteRenderBehaviour::DrawModeType::Tiled;
  follower->tiledHeight = 2.5f;
  Step();
  follower->flipY = true;
  Step();
  const SpriteMeshChunk& chunk = *store.spriteMeshChunkList.at(0);
  EXPECT_EQ(follower->GetTransform()->GetLocalScale(), Vector3(1, 2.5f, 1));
  EXPECT_EQ(chunk.spriteRenderDataArr[0].flip, Vector2(0, 1));
  // The centre of the 4 by 4 rectangle, counted from its own corner and not from the texture's.
  EXPECT_EQ(chunk.spriteRenderDataArr[0].spritePivot, Vector2(2, 2));
  EXPECT_EQ(chunk.count, 1);
  follower->SetEnabled(false);
  EXPECT_EQ(store.spriteMeshChunkList.at(0)->count, 0);
  follower->SetEnabled(true);
  Step();
  // Enabling makes a new entity: index 0 again, two versions on.
  EXPECT_EQ(follower->entity, (Entity{0, 3}));
}

TEST_F(StoreTest, SpritesThatAreGoneLeaveNothingBehind) {
  Create<Shader>("Custom/SpriteEcsZTestAlway");
  const Ref<Material> material = Create<Material>();
  const Ref<Texture> texture = Create<Texture>();
  const Entity first = store.CreateSpriteEntity(At(0), material, texture, {});
  // Each turn has a new transform and so a new key, which must get the place that the turn before
  // left.
  for (int i = 1; i < 50; ++i) {
    const Entity entity = store.CreateSpriteEntity(At(i), material, texture, {});
    const Ref<Material> own = store.spriteMeshChunkList.at(1)->material;
    store.DestoryEntity(entity);
    Step(2);
    // Holding `own` doesn't keep the material alive; it turns false once the material is
    // destroyed.
    EXPECT_FALSE(own);
  }
  EXPECT_EQ(store.spriteMeshChunkList.size(), 2u);
  EXPECT_EQ(store.spriteMeshChunkList[1]->capacity, 0);
  EXPECT_TRUE(store.entityIndexer.IsValid(first));
}

TEST_F(StoreTest, SpritesOfTwoTexturesShareNoChunk) {
  const auto transform = At(0);
  const Ref<Material> material = Create<Material>();
  for (int i = 0; i < 2; ++i) store.CreateSpriteEntity(transform, material, Create<Texture>(), {});
  EXPECT_EQ(store.spriteMeshChunkList.size(), 2u);
}

TEST_F(StoreTest, AnimatorsLoopChainAndStop) {
  world->GetOrCreateSystem<GpuAnimatorSystem>();
  const Entity entity = AddAnimator({.animationID = 1});
  EXPECT_EQ(FrameAfter(0.5), 115);
  EXPECT_EQ(FrameAfter(0.5), 130);
  // The end is held as frame 129 with a fraction of 1, not as frame 130 with 0.
  EXPECT_EQ(store.animationChunk.shaderParamArr[0], Vector4(1, 1, 129, 0));
  // The attack has handed over to the looping clip, which is a quarter of a second in: 0.25 * 30 =
  // 7.5.
  EXPECT_EQ(FrameAfter(0.25), 7.5);
  EXPECT_EQ(FrameAfter(0.75), 0);

  store.UpdateGpuAnimatorEntityData(entity, {}, {.animationID = 2, .speedFactor = 2});
  // Three seconds at double speed run far past the clip's one second; nothing follows it, so it
  // stays on its last frame.
  EXPECT_EQ(FrameAfter(3), 230);
  store.UpdateGpuAnimatorEntityData(entity, {}, {1000, 3}, {});  // outside of the store
  EXPECT_EQ(FrameAfter(1), 0);
}

TEST_F(StoreTest, ATimedAttackBeginsAgainOnceItsIntervalIsExceeded) {
  world->GetOrCreateSystem<GpuAnimatorSystem>();
  AddAnimator(
      {.animationID = 1, .attackID = 1, .attackLoopInterval = 2.5f, .useAttackLoopInterval = true});
  for (int i = 0; i < 1000; ++i) AddAnimator({});
  // One second of attack and 1.5 of looping: the loop is halfway through its second round. The
  // interval is reached here but not exceeded.
  EXPECT_EQ(FrameAfter(2.5), 15);
  EXPECT_EQ(FrameAfter(0.25), 107.5);
  // All 1001 animators came with hash 7, so there is one table of three.
  EXPECT_EQ(store.animationChunk.gpuAnimationDataArray.GetAllocatedCount(), 3);
}

TEST_F(StoreTest, FreedBlocksServeTablesOfTheSameLength) {
  GpuAnimationDataArray tables;
  using Table = std::vector<GpuAnimationData>;
  IndexAndCount five = tables.GetOrCreateElement(1, Table(5));
  EXPECT_EQ(tables.GetOrCreateElement(2, Table(63)), (IndexAndCount{5, 63}));
  tables.FreeNode(five);
  EXPECT_FALSE(tables.GetElement(1, five));
  // The free block of five isn't split for a table of four, which goes behind the others: 5 + 63 =
  // 68.
  EXPECT_EQ(tables.GetOrCreateElement(3, Table(4)).index, 68);
  EXPECT_EQ(tables.GetOrCreateElement(4, Table(5)).index, 0);
  EXPECT_EQ(tables.GetOrCreateElement(5, Table(5)).index, 72);
  EXPECT_EQ(tables.GetFreeCount(), 0);
  for (int i = 0; i < 2; ++i) EXPECT_EQ(tables.GetOrCreateElement(6, Table(64)), IndexAndCount());
  EXPECT_TRUE(Logged("Invalid count: 64, must be in range (0, 64)"));
}

}  // namespace
}  // namespace Entities
