#pragma once

#include <memory>
#include <string>
#include <vector>

#include "engine/draw/sprite.h"
#include "engine/lua/lua_env.h"
#include "world/animation/baked_asset.h"
#include "world/ecs/conversion/game_object_conversion_utility.h"
#include "world/labels/text_bake_params.h"

namespace Scenix::Entities {

// A template as entities, while it has instances.
struct EntiyRefCount {
  Entity entityPrefab;
  int count = 0;
  std::vector<std::string> entityChildNames;
  std::vector<std::string> goChildNames;
  std::vector<std::string> stateNames;
  GPUAnimationBaker::Engine::IndexAndCount animIndexAndCount;
  EntityGameObject goPart;
  int layer = 0;  // as it was converted
  int sortOrder = 0;
  std::vector<Entity> entityPrefabVariants;  // with others
  bool hasSprite = false;
  bool pureGO = false;  // its instances are copies of the template itself
  scenix::RenderMeshArray meshes;
};

// The scripts' way to the default world of entities. They hand it a template and get an entity;
// each template is converted once, and kept while it has instances. One that needs the engine's
// animator stays a scene object, of which each entity has a copy. An entity with such an object is
// "hybrid", and changes reach both.
//
// A change of an entity is made at the frame's next playback (see ECBInitSystem), to the entity if
// it has the value, else to its children that do. One for an entity that is gone, or lacks the
// value, is a warning in the log. Without a default world calls throw NullReference. Main thread.
class EntityHybridUtility {
 public:
  using Object = scenix::Ref<scenix::SceneObject>;
  using Template = scenix::SharedRef<EntiyRefCount>;
  using Indices = scenix::OrderedMap<std::string, int>;

  // The default world calls these two at its beginning and end. Dispose lets go of templates and
  // materials; until the next Create, instances can still be changed, but are not destroyed.
  static void Create();
  static void Dispose();
  // Tables are made in the environment that asks, so scripts need not call this.
  static void SetLuaEnv(const scenix::Value& luaEnv);
  static void EnableVegetationEcs(bool enable);
  static bool GetVegetationEcs();
  static void SetPlanarShadowCullDist(float dist);
  static void SetMaterialGcSweepInterval(int sweepInterval);

  // Counts as an instance. Null for no template.
  static Template GetEntityPrefab(int32_t assetUnique, Object prefabGameObject, int layer,
                                  int sortOrder, bool ZTestAlways, int renderParam);
  // Layer 0 is the template's own. No entity for no template.
  static Entity Instantiate(Object prefabGameObject, int layer, int sortingOrder, bool ZTestAlways,
                            int renderParam);
  // Under a key of the caller's, unless that is 0. It may follow the object that it was made of.
  static Entity Instantiate(Object prefabGameObject, int32_t assetUnique, bool attachToGO);
  static void Instantiate(Object prefabGameObject,
                          scenix::SharedRef<scenix::EntityArray> outputEntities, int layer,
                          int sortingOrder, bool ZTestAlways, int renderParam);
  static int Instantiate(Object prefabGameObject, int count, int layer, int sortingOrder,
                         bool ZTestAlways, scenix::LuaTable outputEntitiesLua, int renderParam);
  static Entity Instantiate(Entity entity);
  static void Instantiate(Entity entity, scenix::SharedRef<scenix::EntityArray> outputEntities);
  static Entity GetPrefabVariant(Template refCount, int layer, int sortingOrder);
  static Entity InstantiateVariant(Entity sourcePrefab, int layer, int sortingOrder);
  // Gives the template's key when this was its last instance, so that its assets can go; else 0.
  static int32_t DestroyEntity(Entity entity);

  // Children count from 1, states from 0. A repeated name of an entity's child has its place from
  // 0 appended; of a scene object's child, the last counts.
  static Indices GetEntityChildNameIndex(Entity entity);
  static scenix::SharedRef<Indices> GetEntityChildNameIndexDict(Entity entity);
  static Indices GetGOChildNameIndex(Entity entity);
  static Indices GetEntityAnimationStates(Entity entity);
  static Entity GetChild(Entity entity, int i);  // 0 is the entity itself
  static scenix::RenderFilterSettings GetRenderFilterSettings(Entity entity);
  static GPUAnimationBaker::Engine::GpuAnimatorState GetGpuAnimatorState(Entity entity,
                                                                         int stateIdx);
  // Of a hybrid's scene object, whose children count from 0; absent for others.
  static scenix::Ref<scenix::Transform> GetRootTransform(Entity entity);
  static scenix::Ref<scenix::Transform> GetChildTransform(Entity entity, int i);
  static scenix::Ref<scenix::Component> GetChildComponent(Entity entity, int i,
                                                          const scenix::Class& type);
  static void GetColliderSize(Entity entity, float& x, float& y, float& z);       // half of it
  static scenix::Ref<Vendar::VTTextComp> GetVTTextCompFromEntity(Entity entity);  // a label
  static scenix::Ref<Vendar::VTTextComp> GetVTTextCompFromRuntimeObject(Object prefabGameObject);

  // Degrees in hundredths: z * 10000000000 + x * 100000 + y.
  static scenix::Vector3 UnpackRotation(double packed);
  static float EncodeColorToFloat(const scenix::Color& color);

  // Of the children, only the first that is animated gets a state.
  static void PlayAnimationState(Entity entity, int stateIdx);
  static void ResetAnimationState(Entity entity, int stateIdx);
  static void PlayStateLoopInterval(Entity entity, int attackID, bool useLoopInterval,
                                    float attackInterval);
  static void SetSpeedFactor(Entity entity, float value);

  static void SetEnable(Entity entity, bool enable);
  static void SetActive(Entity entity, bool enable);  // the same
  static void SetLayer(Entity entity, int layer);
  static void SetEntitySortingOrder(Entity entity, int sortingOrder);
  static void SetMaterialFloat(Entity entity, int shaderID, double value);  // the self light only
  static void SetMaterialFloat4(Entity entity, int shaderID, float value1, float value2,
                                float value3, float value4);
  static void SetPositon(Entity entity, float x, float y, float z);
  static void SetLocalTransform(Entity entity, float posx, float posy, float posz,
                                double rotatePack, float scale);
  static void AttachToTransform(Entity entity, scenix::Ref<scenix::Transform> transform);
  static void DettachFormTransform(Entity entity);

  static void SetSpriteBillBord(Entity entity,
                                double value);  // the bits of two floats, as an integer
  static void SetSpriteRectParam(Entity entity, scenix::Ref<scenix::Sprite> sprite);
  // Also for a sprite of another texture.
  static void SetSpriteRectParamSafe(Entity entity, scenix::Ref<scenix::Sprite> sprite);
  static void SetSpritePivotScale(Entity entity, scenix::Ref<scenix::Sprite> sprite);

  // These are for the entity itself only.
  static void SetSpriteColor(Entity entity, const scenix::Color& color);
  static void SetSpriteFlipX(Entity entity, bool flip);
  static void SetSpriteFlipY(Entity entity, bool flip);
  static void SetSpriteTileSize(Entity entity, float value);
  static void SetSpriteAnimationSpeed(Entity entity, float value);
  static void SetSpriteFadeStartTime(Entity entity, float value);
  static void SetSpriteFitDynamicScaleX(Entity entity, float value);
  static void SetVTTextColor(Entity entity, const scenix::Color& color);
  static void SetVTTextOutlineColor(Entity entity, const scenix::Color& color);
  static void SetVTTextOutlineWidth(Entity entity, float value);
  static void SetVTText(Entity entity, const std::string& text);
  // Does nothing.
  static void SetVTTextInternal(Entity entity, const std::string& text,
                                scenix::Ref<Vendar::VTTextComp> vtTextComp);
};

}  // namespace Scenix::Entities
