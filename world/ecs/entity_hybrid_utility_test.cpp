/*
 * Checks the path from a template to what is drawn: small object trees are built in C++, handed to
 * Utility directly or from Lua, and judged by the entity store, the log and the recorded draws.
 * Give puts a value under a global name for Run, and globals that one script sets can be read by
 * the next. Entities made outside a frame can be looked up at once, so the tests about waiting for
 * the playback post their work to the Dispatcher or run it from a system's callback.
 */
#include <bit>
#include <cstring>

#include "engine/frame/dispatcher.h"
#include "engine/math/vectors.h"
#include "engine/physics/colliders.h"
#include "world/ecs/player_loop_disable_manager.h"
#include "world/ecs/sprite_render_data.h"
#include "world/ecs/systems/cleanup_systems.h"
#include "world/ecs/test_entities.h"
#include "world/labels/vt_text_atlas_shelf.h"

namespace Scenix::Entities {
namespace {

using namespace scenix;
using Names = std::vector<std::string>;

// Adds builders for sprite and text templates, which return the node they were given so that calls
// can be nested, and a direct way to the converter.
class HybridUtilityTest : public EntityMapTest {
 protected:
  static Object WithSprite(Object node, Ref<Texture> texture) {
    // In a texture of 4 by 4 this rectangle is the right half, so its rect parameter is (2/4, 0/4,
    // 2/4, 4/4). At 2 pixels per unit the sprite is 1 unit wide and 2 high.
    node->AddComponent<SpriteRenderer>()->sprite =
        Sprite::Create(texture, {2, 0, 2, 4}, {0.25f, 0.5f}, 2);
    return node;
  }
  static Object WithText(Object node, std::string text) {
    const auto mesh = node->AddComponent<TextMesh>();
    mesh->text = std::move(text);
    mesh->fontSize = 20;
    return node;
  }
  // Goes past Utility, so no template is counted and the raw result, with its child names and its
  // object part, can be examined.
  static ConversionResult Convert(Object source) {
    return GameObjectConversionUtility::ConvertGameObjectHierarchyEcb(source, 0, 0, false, 0);
  }
};

// A single piece without a turn needs no child: the root carries the mesh itself. A turn of one
// degree is enough to force a child, and two shaders give two children that share the name "body".
TEST_F(HybridUtilityTest, OnlyASinglePieceInItsPlaceIsItsOwnRoot) {
  const struct {
    Names shaders;
    float turn;
    size_t children;
  } kCases[] = {{{"A"}, 0, 0}, {{"A"}, 1, 1}, {{"A", "B"}, 0, 2}};
  // Gives the mesh a second part, beginning at index 3, for the case with two shaders.
  mesh->subMeshStarts = {3};
  for (const auto& each : kCases) {
    const Object source = Node("rock");
    WithMesh(Node("body", source), each.shaders)->GetTransform()->SetEulerAngles({0, each.turn, 0});
    const ConversionResult result = Convert(source);
    EXPECT_EQ(result.entityChildNames, Names(each.children, "body"));
    EXPECT_EQ(store.Has<MaterialMeshInfo>(result.root), each.children == 0);
    EXPECT_EQ(store.Find<LocalTransform>(result.root)->Position.x, each.children == 0 ? 0 : 99999);
    // The children must come in the order of the parts: the first draws part 0, the second part 1.
    for (int i = 0; const Entity child : store.GetChildren(result.root)) {
      EXPECT_EQ(store.Find<MaterialMeshInfo>(child)->SubMesh, i++);
    }
    EXPECT_FALSE(result.goPart);
  }
  // Conversion alone yields prefabs, and these must not be drawn before they are instantiated.
  EXPECT_TRUE(Drawn().empty());
}

// The tree holds one object for each rule: an inactive collider that is passed over, an inactive
// mark that is kept nevertheless, an active collider, a mark with a child, and a text.
TEST_F(HybridUtilityTest, WhatEntitiesCannotDoStaysInASceneObject) {
  const Object source = Node("city");
  Node("ghost", source)->AddComponent<BoxCollider>()->GetSceneObject()->SetActive(false);
  Node("hidden mark", source)->AddComponent<HybridTransKeep>()->GetSceneObject()->SetActive(false);
  WithMesh(Node("walls", source, {1, 2, 3}))->AddComponent<BoxCollider>()->SetSize({2, 4, 6});
  Node("flag", Node("mark", source)->AddComponent<HybridTransKeep>()->GetSceneObject());
  WithText(Node("title", source), "Rome");
  Give("city", source);
  // The text comes first, then the collider, then the marks, which gives places 1 to 4.
  // GetChildTransform counts from 0, so 1 is "walls" and 3 is "mark", whose child "flag" was not
  // copied along. The collider's size 2, 4, 6 comes back as the halves 1, 2, 3. "entity" and
  // "root" are globals because the later script needs them.
  Run(R"(
    entity = Utility.Instantiate(city, 0, 0, false, 0)
    local places = Utility.GetGOChildNameIndex(entity)
    assert(places.title == 1 and places.walls == 2 and places["hidden mark"] == 3 and places.mark == 4)
    At(Utility.GetChildTransform(entity, 1).localPosition, 1, 2, 3)
    assert(not Utility.GetChildComponent(entity, 1, CS.scenix.Renderer))
    assert(Utility.GetChildTransform(entity, 3).childCount == 0 and not Utility.GetChildTransform(entity, 4))
    Same(table.concat({Utility.GetColliderSize(entity)}, " "), "1 2 3")
    root = Utility.GetRootTransform(entity)
    root.position = {10, 0, 0})");
  const std::vector<Draw> draws = Drawn();
  ASSERT_EQ(draws.size(), 2u);  // the walls of the entity, and the title of the object
  // The script moved only the scene object's root, to x 10. The walls lie at x 1 below it, so 11
  // shows that the entity has followed.
  EXPECT_EQ(Vector3(draws[0].toWorld[3]), Vector3(11, 2, 3));
  // The object goes with its entity, but only after the step can it be expected to be gone.
  Run("Utility.DestroyEntity(entity) Step() assert(IsNull(root))");
  EXPECT_TRUE(Drawn().empty());
  EXPECT_EQ(SceneObject::FindComponents<TextMesh>().size(), 0u);
}

// The atlas is ready and the last argument is 1, as in the label tests, yet the text stays with
// the object. That leaves one renderer in the copied tree and one child entity, for the horse.
TEST_F(HybridUtilityTest, AMarchKeepsItsWholeTreeWithTextsAsItsOnlyRenderers) {
  Make<Vendar::VTTextAtlasShelf>()->Initialize();
  const Object source = Node("ZefSandMarchItem_1");
  WithText(Node("name", WithMesh(Node("horse", source))), "Caesar");
  const Entity entity = Utility::Instantiate(source, 0, 0, false, 1);
  const Object part = Utility::GetRootTransform(entity)->GetSceneObject();
  EXPECT_EQ(part->GetComponentsInChildren<Renderer>().size(), 1u);
  EXPECT_TRUE(part->GetTransform()->Find("horse/name"));
  EXPECT_EQ(store.GetChildren(entity).size(), 1u);
}

// The badge has a mesh, an engine collider and the game's marker. The copy keeps the filter and
// the collider but loses both the renderer and the marker.
TEST_F(HybridUtilityTest, APlayersHudLosesTheGamesComponentBesideARendererAndKeepsTheEngines) {
  const Object source = Node("ZefSandPlayerInfoHud");
  const Object badge = WithMesh(Node("badge", source));
  badge->AddComponent<BoxCollider>();
  badge->AddComponent<HybridTransKeep>();
  const Entity entity = Utility::Instantiate(source, 0, 0, false, 0);
  const Object copy = Utility::GetRootTransform(entity)->Find("badge")->GetSceneObject();
  EXPECT_TRUE(copy->GetComponent<MeshFilter>() && copy->GetComponent<BoxCollider>());
  EXPECT_FALSE(copy->GetComponent<HybridTransKeep>() || copy->GetComponent<Renderer>());
}

TEST_F(HybridUtilityTest, ATemplateLivesAsLongAsAnyOfItsInstances) {
  const Ref<Texture> texture = Create<Texture>(4, 4);
  const Object source = Node("banner");
  for (int i = 0; i < 2; ++i) WithSprite(Node("cloth", source), texture);
  Give("banner", source);
  Give("key", source.GetInstanceId());
  // The absurd count has to fail without leaving a count behind, or the last destruction below
  // would not give the key. all[4] names layer 0 and still comes out on 5, like all[3], which was
  // made just before with the same order 7. The second "cloth" has place 1 counted from 0, hence
  // the name "cloth1" with index 2.
  Run(R"(
    all = {}
    assert(not pcall(Utility.Instantiate, banner, 1000000000, 3, 0, false, {}, 0))
    Same(Utility.Instantiate(banner, 2, 3, 0, false, all, 0), 2)
    all[3], all[4] = Utility.Instantiate(banner, 5, 7, false, 0), Utility.Instantiate(banner, 0, 7, false, 0)
    local more = CS.scenix.EntityArray(1)
    Utility.Instantiate(all[1], more)
    all[5] = more:Get(0)
    for i, entity in ipairs(all) do Utility.SetPositon(entity, i, 0, 0) end
    Same(Utility.GetRenderFilterSettings(all[4]).Layer, 5)
    local places = Utility.GetEntityChildNameIndex(all[1])
    assert(places.cloth == 1 and places.cloth1 == 2))");
  const std::vector<Draw> draws = Drawn();
  // Five instances with two cloths each. Six draws belong to layer 3 with order 0, from all[1],
  // all[2] and the copy all[5]; the other four have layer 5 and order 7.
  ASSERT_EQ(draws.size(), 10u);
  EXPECT_EQ(std::pair(draws[0].layer, draws[0].sortingOrder), std::pair(3, 0));
  EXPECT_EQ(std::pair(draws[9].layer, draws[9].sortingOrder), std::pair(5, 7));

  // Inside a frame, where an entity is there until the playback.
  Give("InFrame",
       Delegate<void(Delegate<void()>)>([](Delegate<void()> work) { Dispatcher::Post(work); }));
  // Each of the first four is destroyed twice while it still exists. The second call must not
  // count, else the template would lose its five instances too early and the key would come before
  // all[5]. The change after the step meets an entity that is gone, which gives the warning
  // expected below.
  Run(R"(
    InFrame(function()
      for i = 1, 4 do Same(Utility.DestroyEntity(all[i]) + Utility.DestroyEntity(all[i]), 0) end
      Same(Utility.DestroyEntity(all[5]), key)
    end)
    Step()
    Utility.SetPositon(all[1], 0, 0, 0))");
  EXPECT_TRUE(Logged("entity not found index"));
  // Nothing at all is left, so the prefab and its variant for the other layer went with the last
  // instance.
  EXPECT_EQ(store.GetCount(), 0u);
  EXPECT_FALSE(draws[0].material);
  EXPECT_EQ(SpriteRenderData::GetMaterialReferenceCount(texture), -1);
}

TEST_F(HybridUtilityTest, ChangesWithinAFrameComeInTheirOrderBeforeItIsDrawn) {
  const Entity entity = Utility::Instantiate(WithMesh(Node("rock")), 0, 0, false, 0);
  Dispatcher::Post([&] {
    // The packed 9000 is a turn of 90 degrees about y, with x and z zero. The SetPositon that
    // follows must replace the place alone and leave the turn and the scale.
    Utility::SetLocalTransform(entity, 1, 2, 3, 9000, 2);
    Utility::SetPositon(entity, 4, 5, 6);
    Utility::SetMaterialFloat4(entity, 1, 7, 0, 0, 0);
    // Still the old scale: inside the frame the changes are only recorded.
    EXPECT_EQ(store.Find<LocalTransform>(entity)->Scale, 1);
  });
  Step();
  const Draw draw = Drawing::GetPasses()[0].draws.at(0);
  // One unit forward becomes 2 by the scale and points along x after the turn: (4 + 2, 5, 6).
  EXPECT_TRUE(Near(TransformPoint(draw.toWorld, {0, 0, 1}), {6, 5, 6}));
  EXPECT_EQ(draw.properties->GetVector("_CbFloat4").x, 7);
  // Read in groups of five digits: 30050 is z, 01000 is x and 02025 is y, in hundredths of a
  // degree.
  EXPECT_TRUE(Near(Utility::UnpackRotation(30050'01000'02025), {10, 20.25f, 300.5f}));

  const auto rider = SceneObject::Create("rider")->GetTransform();
  // Following the rider replaces the whole placement, the turn and scale from before included, so
  // the matrix is the identity. After the release the rider's move to x 9 must no longer reach the
  // entity.
  Utility::AttachToTransform(entity, rider);
  EXPECT_EQ(Drawn().at(0).toWorld, Matrix4(1));
  Utility::DettachFormTransform(entity);
  rider->SetPosition({9, 0, 0});
  EXPECT_EQ(Drawn().at(0).toWorld, Matrix4(1));
  Utility::SetEnable(entity, false);
  EXPECT_TRUE(Drawn().empty());
}

TEST_F(HybridUtilityTest, ASpriteOfAnotherTextureGetsAMaterialForAsLongAsItIsUsed) {
  const Object source = WithSprite(Node("icon"), Create<Texture>(4, 4));
  source->GetTransform()->SetLocalScale({4, 2, 1});
  const Entity entity = Utility::Instantiate(source, 0, 0, true, 0);
  Draw draw = Drawn().at(0);
  EXPECT_EQ(draw.material->GetShader()->GetName(), "Custom/SpriteEcsZTestAlway");
  EXPECT_EQ(draw.properties->GetVector("_SpriteRectParam"), Vector4(0.5f, 0, 0.5f, 1));
  // The sprite of 1 by 2 units, scaled by 4 and 2, measures 4 by 4. Both sides are equal, so the
  // last two components are too.
  EXPECT_EQ(draw.properties->GetVector("_SpritePivotScale"), Vector4(0.25f, 0.5f, 1, 1));

  const Ref<Sprite> other = Sprite::Create(Create<Texture>(8, 8), {0, 0, 2, 2});
  Utility::SetMaterialGcSweepInterval(10);
  Utility::SetSpriteRectParamSafe(entity, other);
  Utility::SetSpriteColor(entity, {1, 0.5f, 0, 1});
  Utility::SetSpriteBillBord(entity, 0x3F80'0000'0000'0000);
  // The entity is hidden during thirty steps at a sweep interval of 10. A material that is not
  // drawn but still in use must outlast the sweeps.
  Utility::SetEnable(entity, false);
  Step(30);
  Utility::SetEnable(entity, true);
  draw = Drawn().at(0);
  EXPECT_EQ(draw.material->GetMainTexture(), other->texture);
  // Red is the highest byte and alpha the lowest, and a half is cut from 127.5 to 0x7F. The bits
  // are compared because the float is only their carrier.
  EXPECT_EQ(std::bit_cast<uint32_t>(draw.properties->GetFloat("_SpriteColor")), 0xFF7F00FF);
  // The upper half of the integer, 0x3F800000, is the float 1 and becomes the second component;
  // the lower half is 0 and becomes the first.
  EXPECT_EQ(draw.properties->GetVector("_SpriteBillBord"), Vector4(0, 1, 0, 0));

  Utility::SetVTTextOutlineWidth(entity, 1);
  EXPECT_TRUE(Logged("SetVTTextOutlineWidth: VTOutlineWidth component not found on entity"));
  Utility::DestroyEntity(entity);
  // With the last user gone, one interval is enough for the material and its entry to go.
  Step(10);
  EXPECT_FALSE(draw.material ||
               world->Find<MaterialGcSystem>()->Exists(other->texture.GetInstanceId()));
}

// The atlas has room for two of these texts.
TEST_F(HybridUtilityTest, LabelsHoldTheirTextsUntilTheyAreDestroyed) {
  const auto atlas = Make<Vendar::VTTextAtlasShelf>();
  atlas->atlasSize = 64;
  atlas->Initialize();
  const Object source = Node("hud");
  WithText(Node("title", source), "Rome");
  WithText(Node("title_outline", source), "Rome");
  // A text that was not let go in one round would take the room needed in the next.
  for (int round = 0; round < 3; ++round) {
    const Entity first = Utility::Instantiate(source, 0, 0, false, 1);
    const Entity second = Utility::Instantiate(source, 0, 5, false, 1);
    // Only the outline stays a text of the scene object; the title has become a label, the child 1
    // of the entity.
    EXPECT_EQ(Utility::GetGOChildNameIndex(first), (Utility::Indices{{"title_outline", 1}}));
    // "Rome" of the first label holds one place, so these three must share the other in turn. Each
    // change has to free the text before it.
    for (const char* text : {"Pisa", "Bari", "Como"})
      Utility::SetVTText(Utility::GetChild(second, 1), text);
    EXPECT_EQ(store.Find<SpritePivotScale>(Utility::GetChild(second, 1))->Value,
              Vector4(0.5f, 0.5f, 0.2f, 0.1f));
    EXPECT_NE(store.Find<SpriteRectParam>(Utility::GetChild(first, 1))->Value,
              store.Find<SpriteRectParam>(Utility::GetChild(second, 1))->Value);
    Utility::DestroyEntity(first);
    Utility::DestroyEntity(second);
    Step();
    EXPECT_EQ(store.GetCount(), 0u);
    // The template went with its last instance, so the next round converts the object anew and
    // finds the changed text.
    source->GetComponentInChildren<TextMesh>()->text = "Ost" + std::to_string(round);
  }
}

TEST_F(HybridUtilityTest, LabelsOfAnEarlierAtlasLetGoOfNoTextInTheNext) {
  const auto makeAtlas = [] {
    const auto atlas = Make<Vendar::VTTextAtlasShelf>();
    atlas->atlasSize = 64;
    atlas->Initialize();
    return atlas;
  };
  auto atlas = makeAtlas();
  const Object source = Node("hud");
  WithText(Node("title", source), "Rome");
  const Entity ended = Utility::Instantiate(source, 0, 0, false, 1);
  const Entity changed = Utility::Instantiate(source, 0, 0, false, 1);
  // Taken while the first atlas exists. The texts baked below with the same style match those of
  // the old labels, so a release by mistake would hit them.
  const auto style = Utility::GetVTTextCompFromRuntimeObject(source)->GetBakeParams();
  DestroyImmediate(atlas);
  atlas = makeAtlas();
  for (const char* text : {"Rome", "Pisa"}) atlas->GetOrBake(text, style);

  // Both calls give up the "Rome" of the first atlas. Neither may free the "Rome" of the second,
  // or "Bari" would find room.
  Utility::SetVTText(Utility::GetChild(changed, 1), "Pisa");
  Utility::DestroyEntity(ended);
  Step(2);
  EXPECT_EQ(atlas->GetOrBake("Bari", style).pixelSize.x, 0);  // both places are taken
  EXPECT_TRUE(Logged("VT Shelf"));
}

TEST_F(HybridUtilityTest, AModelWithAnAnimatorStaysASceneObject) {
  const Object source = WithMesh(Node("hero"));
  const auto animator = source->AddComponent<Animator>();
  // The controller is left empty, so the place of "Dead" below does not come from it.
  animator->controller = Create<AnimatorController>();
  animator->avatar = Create<Avatar>();
  const Entity entity = Utility::Instantiate(source, 0, 0, false, 0);
  Utility::SetSpeedFactor(entity, 2);
  Utility::SetPositon(entity, 1, 2, 3);
  Utility::SetMaterialFloat(entity, Shader::PropertyToId("_SelfLightColor"), 0x80400020);
  Utility::PlayAnimationState(entity, 99);
  EXPECT_EQ(*Utility::GetEntityAnimationStates(entity).Find("Dead"), 7);
  EXPECT_EQ(Utility::GetRootTransform(entity)->GetSceneObject()->GetComponent<Animator>()->speed,
            2);
  const Draw draw = Drawn().at(0);
  EXPECT_EQ(Vector3(draw.toWorld[3]), Vector3(1, 2, 3));
  // The bytes 0x80, 0x40, 0x00 and 0x20 are divided by 128, not by 255: 1, 0.5, 0 and 0.25. So a
  // byte can stand for more than full light.
  EXPECT_EQ(draw.properties->GetVector("_SelfLightColor"), Vector4(1, 0.5f, 0, 0.25f));
  EXPECT_EQ(Utility::DestroyEntity(entity), source.GetInstanceId());
  EXPECT_TRUE(Drawn().empty() && source);
}

TEST_F(HybridUtilityTest, ScriptsTakeTheWorldDownWithAnObjectAndBeginAnother) {
  const auto manager = Make<PlayerLoopDisableManager>();
  Give("manager", manager);
  Give("rock", WithMesh(Node("rock")));
  // Switching the manager off runs the unload function at once, so the world ends in the middle of
  // this script. From there until CreateDefault, destroying gives 0 and instantiating throws.
  Run(R"(
    local old = Utility.Instantiate(rock, 0, 0, false, 0)
    manager.IsActive = true
    manager:SetUnloadFunction(CS.scenix.EntityWorld.DisposeDefault)
    manager.enabled = false
    assert(not CS.scenix.EntityWorld.Default and Utility.DestroyEntity(old) == 0)
    assert(not pcall(Utility.Instantiate, rock, 0, 0, false, 0))
    manager.enabled = true
    assert(IsNull(manager))
    CS.scenix.EntityWorld.CreateDefault("again")
    Utility.Instantiate(rock, 0, 0, false, 0))");
  EXPECT_EQ(log.Take().size(), 3u);
  EXPECT_EQ(Drawn().size(), 1u);
}

TEST_F(HybridUtilityTest, ModelsThatOutliveTheDisposalEndQuietlyAndCountForNoLaterTemplate) {
  const Object model = SceneObject::Instantiate(BakedModel());
  const Object rock = WithMesh(Node("rock"));
  const Entity old = Utility::Instantiate(rock, 0, 0, false, 0);
  Step();
  // Empties the log, so that the check below sees only what comes after the disposal.
  log.Take();
  Utility::Dispose();
  DestroyImmediate(model);
  EXPECT_EQ(Utility::DestroyEntity(old), 0);
  EXPECT_EQ(log.Take(), Names());
  // The old rock is still drawn: after Dispose its destruction has no effect.
  EXPECT_EQ(Drawn().size(), 1u);

  Utility::Create();
  const Entity fresh = Utility::Instantiate(rock, 0, 0, false, 0);
  // The old and the fresh instance come from the same object and so share a key. If the old one
  // counted here, the template would end now and the next line would not give the key.
  EXPECT_EQ(Utility::DestroyEntity(old), 0);
  EXPECT_EQ(Utility::DestroyEntity(fresh), rock.GetInstanceId());
}

TEST_F(HybridUtilityTest, IsMadeAnewForAWorldWhoseForerunnerFailedToEndIt) {
  const Object rock = WithMesh(Node("rock"));
  // With both hooks failing, the first world ends without its cleanup and the second begins
  // without its setup. Utility must then throw and not go on with what is left of the first.
  Run(R"(
    hotfix(CS.Scenix.Entities.ECBInitSystem, "OnDestroy", function() error "no end" end)
    hotfix(CS.Scenix.Entities.ECBInitSystem, "OnCreate", function() error "no beginning" end))");
  scenix::EntityWorld::DisposeDefault();
  EXPECT_THROW(Utility::Instantiate(rock, 0, 0, false, 0), scenix::NullReference);
  scenix::EntityWorld::CreateDefault("second");
  EXPECT_THROW(Utility::Instantiate(rock, 0, 0, false, 0), scenix::NullReference);
  Run(R"(hotfix(CS.Scenix.Entities.ECBInitSystem, "OnDestroy", nil)
         hotfix(CS.Scenix.Entities.ECBInitSystem, "OnCreate", nil))");
  Utility::Create();
  EXPECT_TRUE(Utility::Instantiate(rock, 0, 0, false, 0));
  EXPECT_EQ(log.Take().size(), 2u);  // the replacements' errors
}

TEST_F(HybridUtilityTest, AnInstanceMadeLateInAFrameDoesNotFlashAtTheOrigin) {
  Give("rock", WithMesh(Node("rock")));
  // The callback runs after the frame's playback, so the position of a new entity could be applied
  // only in the next frame. The instance must therefore stay out of this frame's draws. "entity
  // or" keeps later frames from making another.
  Run(R"(
    local entity
    local function Late()
      entity = entity or Utility.Instantiate(rock, 0, 0, false, 0)
      Utility.SetPositon(entity, 7, 0, 0)
    end
    world:GetOrCreateSystem(CS.Scenix.Entities.LuaEntityMovementSystem):PinLuaTable(
        {0}, {0}, nil, nil, nil, Late, {0, 0, 0, 0}, nil))");
  Step();
  EXPECT_TRUE(Drawing::GetPasses().back().draws.empty());
  EXPECT_EQ(Drawn().at(0).toWorld[3].x, 7);
}

TEST_F(HybridUtilityTest, TheScriptsArraysPlaceEntitiesAndGiveShadersTheirFootprints) {
  Give("rock", WithMesh(Node("rock")));
  // Element 1 has an entity, element 3 a transform, and element 2 neither; the nils keep the
  // places in the list aligned with the arrays. The 600 elements are more than the buffer for the
  // shaders takes, and the second has a radius entry of its own, 99999.
  Run(R"(
    local Entities, count = CS.Scenix.Entities, 600
    local positions, scales, radii, levels = Array(3 * count), Array(count), Array(count), Array(count)
    masks = Array(count)
    for e = 1, count do scales[e], radii[e], levels[e] = 2, e == 2 and 99999 or 300012.5, 61 end
    positions[1], positions[3], masks[1], masks[2], masks[3] = 12.7, 51.2, 0x102, 0x102, 2
    local entity = Entities.EnityConversionUtility.EncodeEntityId(Utility.Instantiate(rock, 0, 0, false, 0))
    local transforms = CS.scenix.TransformList(3)
    tower = CS.scenix.SceneObject.Create("tower").transform
    transforms:Add(nil)  transforms:Add(nil)  transforms:Add(tower)
    world:GetOrCreateSystem(Entities.LuaEntityCulling):PinLuaTable(
        positions, scales, radii, levels, masks, nil, nil, function() end, nil, nil, nil, {count, 0, 3, 1.5})
    world:GetOrCreateSystem(Entities.LuaEntityTransformUpdate):PinLuaTable(
        positions, masks, scales, nil, nil, nil, Array(3, {entity}), Array(3, {90, 0, 90}), transforms)
    told = 0
    world:GetOrCreateSystem(Entities.LuaPointCloudProcessor):PinLuaTable(
        {0}, {0}, {1}, {0}, Array(6), nil, Array(12), {1, 1, 0, 0}, nil, nil, function() end,
        function() told = told + 1 end))");
  // The scale 2 and the turn of 90 degrees carry the point from x 12.7 to 14.7.
  EXPECT_TRUE(Near(TransformPoint(Drawn().at(0).toWorld, {0, 0, 1}), {14.7f, 0, 51.2f}));
  // Both masks gain 0x40, and the second gains 0x08 as well.
  Run("At(tower.forward, 1, 0, 0) Same(masks[1], 0x142) Same(masks[2], 0x14A) Same(told, 1)");

  const PropertyBlock& globals = Shader::Globals();
  EXPECT_EQ(globals.GetVector("_BillBordParam"), Vector4(1.5f, 3, 1440, 12.8f));
  EXPECT_EQ(globals.GetFloat("_CollisionLen"), 512);
  Vector2 pairs[512];
  // Stops the test before the copy if the buffer is not exactly 512 pairs long, since memcpy would
  // read past a shorter one.
  ASSERT_EQ(globals.GetBuffer("CollisionsBuffer")->size(), sizeof(pairs));
  std::memcpy(pairs, globals.GetBuffer("CollisionsBuffer")->data(), sizeof(pairs));
  // The coordinates 12.7 and 51.2 are cut to 12 and 51, the latter on top of 30000. An element at
  // the origin gives 0 and 30000.
  EXPECT_EQ(pairs[0], Vector2(12, 30051));
  EXPECT_EQ(pairs[1], Vector2(0, 30000));
}

TEST_F(HybridUtilityTest, AMarchIsCulledWhereItHasMovedTo) {
  // The march starts at 500, 500 and ends at 3, 4, which the last number of its path holds as 3e4
  // and 4e12. Culling is pinned first, yet it must judge the new place and ask for element 1.
  // SyncJob comes before the arrays are read, as jobs may still be writing them.
  Run(R"(
    local Entities, nothing = CS.Scenix.Entities, function() end
    local positions, masks, reports, toLoad = {500, 0, 500}, {1}, Array(2), Array(2)
    world:GetOrCreateSystem(Entities.LuaEntityCulling):PinLuaTable(
        positions, nil, {1}, {61}, masks, nil, nil, nothing, toLoad, nil, nil, {1, 0, 3, 1})
    world:GetOrCreateSystem(Entities.LuaEntityMovementSystem):PinLuaTable(
        {100001, 20002, -2, 0, -1, 4e12 + 3e4}, {1}, positions, masks, {100001}, nothing,
        {1, 3, 1, 6}, reports)
    Step()
    world:GetExistingSystem(Entities.PreUpdateBarrierSystem):SyncJob()
    Same(table.concat(positions, " ") .. ", " .. Queue(reports) .. ", " .. Queue(toLoad), "3 0 4, 1, 1"))");
}

TEST_F(HybridUtilityTest, ReplacedStepsOfTemplatesAndSystemsTakeEffect) {
  Give("rock", WithMesh(Node("rock")));
  Give("tree", WithMesh(Node("tree")));
  // GetEntityPrefab already counts one instance for "tree". The replacement adds the second when
  // Instantiate calls it for "rock", and layer 5 proves that its answer was used. The replaced
  // OnUpdate hands inputDeps back, which the system returns for the work that follows.
  Run(R"(
    local other = Utility.GetEntityPrefab(7, tree, 5, 0, false, 0)
    hotfix(Utility, "GetEntityPrefab", function()
      other.count = other.count + 1
      return other
    end)
    local entity = Utility.Instantiate(rock, 0, false)
    Same(Utility.GetRenderFilterSettings(entity).Layer, 5)
    Same(other.count, 2)

    local turns = 0
    hotfix(CS.Scenix.Entities.LuaEntityCulling, "OnUpdate", function(_, inputDeps)
      if inputDeps then turns = turns + 1 end
      return inputDeps
    end)
    Step(2)
    Same(turns, 2))");
}

// The sync copies what the placement has written in the same frame.
TEST_F(HybridUtilityTest, AnEntityFollowsATransformThatTheScriptsArraysPlaceWithoutDelay) {
  Give("rock", WithMesh(Node("rock")));
  // The placement gets no entity ids, only the transform of "rock". So x 7 can reach the entity
  // only through the object that it follows.
  Run(R"(
    local Entities, positions, masks = CS.Scenix.Entities, {7, 0, 0}, {0x4A}
    local transforms = CS.scenix.TransformList(1)
    transforms:Add(rock.transform)
    Utility.Instantiate(rock, 0, true)
    rock:SetActive(false)
    world:GetOrCreateSystem(Entities.LuaEntityCulling):PinLuaTable(
        positions, {1}, {1}, {61}, masks, nil, nil, function() end, nil, nil, nil, {1, 0, 3, 1})
    world:GetOrCreateSystem(Entities.LuaEntityTransformUpdate):PinLuaTable(
        positions, masks, {1}, nil, nil, nil, nil, nil, transforms)
    Step(2))");
  EXPECT_EQ(Drawing::GetPasses().back().draws.at(0).toWorld[3].x, 7);
}

}  // namespace
}  // namespace Scenix::Entities
