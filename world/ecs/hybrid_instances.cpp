/*
 * Makes, copies and destroys hybrids and keeps the templates that they are copied from. A source
 * object is converted once for each key; the overloads of Instantiate that take an object find
 * that template and end in Instantiate(Entity), which copies the entity, counts it and gives it a
 * scene object of its own. DestroyEntity takes the count back and releases the template with its
 * last instance. Create fills the slot that the rest reads through HybridWorld::Get, so it comes
 * first. Dispose releases all templates at once and leaves the remaining instances without a key.
 */
#include <algorithm>

#include "engine/base/limits.h"
#include "engine/base/walk.h"
#include "world/ecs/entity_labels.h"
#include "world/ecs/hybrid_world.h"
#include "world/ecs/sprite_render_data.h"
#include "world/ecs/systems/cleanup_systems.h"

namespace Scenix::Entities {

using scenix::EntityStore;
using scenix::RenderFilterSettings;
using Utility = EntityHybridUtility;

namespace {

// The triggers of the animators of templates that stay scene objects.
const std::vector<std::string> AnimStatesMap = {
    "Stand", "Walk", "Run", "Ability", "ReSpawn", "Show", "Ability01", "Dead", "Run_Skill01_Loop"};

bool isVegetationOfEntities = false;

// One animator that has both a controller and an avatar keeps the whole object from being
// converted.
bool NeedsAnimator(const EntityGameObject& object) {
  return std::ranges::any_of(object.animators, [](const auto& animator) {
    return animator->controller && animator->avatar;
  });
}

EntiyRefCount Convert(Utility::Object source, const ConversionOptions& options) {
  EntityStore& store = HybridWorld::Get().store;
  EntiyRefCount made;
  made.layer = options.layer;
  made.sortOrder = options.sortingOrder;
  // Such an object is not converted: its entity is an empty prefab that only carries the scene
  // object. goPart is then the caller's own object and not one made here, which is why
  // ReleaseTemplate spares it.
  if (EntityGameObject whole = EntityGameObject::Of(source); NeedsAnimator(whole)) {
    made.entityPrefab = store.Create(scenix::ArchetypeOf<scenix::Prefab>());
    made.stateNames = AnimStatesMap;
    made.goPart = std::move(whole);
    made.pureGO = true;
    return made;
  }
  ConversionResult result = GameObjectConversionUtility::ConvertGameObjectHierarchyEcb(
      source, options.layer, options.sortingOrder, options.ZTestAlways, options.renderParam);
  made.entityPrefab = result.root;
  made.entityChildNames = std::move(result.entityChildNames);
  made.goChildNames = std::move(result.goChildNames);
  made.stateNames = std::move(result.stateNames);
  made.animIndexAndCount = result.animIndexAndCount;
  // Without an object part goPart stays empty, and FindOrConvert then puts no EntityGameObject on
  // the prefab.
  if (result.goPart) made.goPart = EntityGameObject::Of(result.goPart);
  made.hasSprite = result.hasSprite;
  made.meshes = result.meshes;
  return made;
}

Utility::Template FindOrConvert(int32_t key, Utility::Object source,
                                const ConversionOptions& options) {
  HybridWorld& hybrid = HybridWorld::Get();
  // The options matter only for the first conversion of a key. Later calls get that template
  // whatever they ask for, and another layer or order is left to GetPrefabVariant.
  if (auto known = hybrid.FindTemplate(key)) return known;
  const auto made = std::make_shared<EntiyRefCount>(Convert(source, options));
  // Copies carry this key too, and it leads TemplateOf from an instance back to its template.
  hybrid.store.Set(made->entityPrefab, AssetUnique{key});
  if (made->goPart.go) hybrid.store.Set(made->entityPrefab, made->goPart);
  return hybrid.templates[key] = made;
}

// GetEntityPrefab counts an instance, and so does the copy that is made of its answer.
Utility::Template TemplateToCopy(int32_t key, Utility::Object source,
                                 const ConversionOptions& options) {
  const Utility::Template found = Utility::GetEntityPrefab(
      key, source, options.layer, options.sortingOrder, options.ZTestAlways, options.renderParam);
  // With two instances the count goes to 3 and back to 2 here, and Instantiate(Entity) then makes
  // it 3. Nothing is released on the way, even at zero.
  if (found) --found->count;
  return found;
}

void ReleaseTemplate(const EntiyRefCount& source) {
  if (source.hasSprite) {
    for (const auto& material : source.meshes.lists->materials)
      SpriteRenderData::ReleaseMaterial(material);
  }
  EntityStore& store = HybridWorld::Get().store;
  store.Destroy(source.entityPrefab);
  store.Destroy(source.entityPrefabVariants);
  // For a pure object this would destroy the caller's source object.
  if (!source.pureGO) Destroy(source.goPart.go);
}

// In the place of the one that it shares with what it was copied from.
void GiveOwnObject(Entity entity, Utility::Object shared, bool isOfConvertedTemplate) {
  const auto copy = scenix::SceneObject::Instantiate(shared);
  // Only a copy of the template's own part is switched on. A copy of another instance's object is
  // left as it came.
  if (isOfConvertedTemplate) copy->SetActive(true);
  HybridWorld& hybrid = HybridWorld::Get();
  hybrid.store.Set(entity, EntityGameObject::Of(copy));
  // The link has to lead to the new object, or the copy would not move with it.
  if (hybrid.store.Has<TransformAccessEntity>(entity)) hybrid.Follow(entity, copy->GetTransform());
}

}  // namespace

void Utility::Create() {
  scenix::EntityWorld& world = *scenix::EntityWorld::GetDefault();
  // Instances that there are keep their templates.
  if (!HybridWorld::Slot()) HybridWorld::Slot() = std::make_unique<HybridWorld>(world);
  // Ends the state that Dispose leaves behind, in which DestroyEntity refuses every call.
  HybridWorld::Get().isDispose = false;
}

void Utility::Dispose() {
  if (HybridWorld::Slot()) {
    HybridWorld& hybrid = HybridWorld::Get();
    hybrid.isDispose = true;
    // The exchange empties the map before the first release, so the loop walks a list that nobody
    // else can reach or change.
    for (const auto& [key, source] : std::exchange(hybrid.templates, {})) ReleaseTemplate(*source);
    // The instances that are left must not count for a later template of the same key.
    hybrid.store.ForEachChunk<AssetUnique>(
        [](scenix::EntityChunk& chunk) {
          std::ranges::fill(chunk.Write<AssetUnique>(), AssetUnique());
        },
        scenix::ArchetypeOf<scenix::Prefab>());
  }
  SpriteRenderData::Release();
}

void Utility::SetLuaEnv(const scenix::Value&) {}

void Utility::EnableVegetationEcs(bool enable) {
  isVegetationOfEntities = enable;
}

bool Utility::GetVegetationEcs() {
  return isVegetationOfEntities;
}

void Utility::SetPlanarShadowCullDist(float dist) {
  HybridWorld::Get().world.GetRenderer().planarShadowDistance = dist;
}

void Utility::SetMaterialGcSweepInterval(int sweepInterval) {
  (HybridWorld::Get().world.Find<MaterialGcSystem>())->SetSweepInterval(sweepInterval);
}

Utility::Template Utility::GetEntityPrefab(int32_t assetUnique, Object prefabGameObject, int layer,
                                           int sortOrder, bool ZTestAlways, int renderParam) {
  if (!prefabGameObject) return nullptr;
  const Template source =
      FindOrConvert(assetUnique, prefabGameObject, {layer, sortOrder, ZTestAlways, renderParam});
  ++source->count;
  return source;
}

Entity Utility::Instantiate(Object prefabGameObject, int layer, int sortingOrder, bool ZTestAlways,
                            int renderParam) {
  if (!prefabGameObject) return {};
  const Template source = TemplateToCopy(prefabGameObject.GetInstanceId(), prefabGameObject,
                                         {layer, sortingOrder, ZTestAlways, renderParam});
  if (!source) return {};
  // A pure object has no variants, so its prefab will always do. A template converted for layer 5
  // and order 0 fits a request for just these; one for layer 5 and order 2 goes to
  // GetPrefabVariant.
  const bool fits = source->pureGO || (source->layer == layer && source->sortOrder == sortingOrder);
  return Instantiate(fits ? source->entityPrefab : GetPrefabVariant(source, layer, sortingOrder));
}

Entity Utility::Instantiate(Object prefabGameObject, int32_t assetUnique, bool attachToGO) {
  if (!prefabGameObject) return {};
  // A key of 0 means that none was given, and the object's instance ID takes its place. Objects
  // given the same key share the template of the first one.
  const int32_t key = assetUnique != 0 ? assetUnique : prefabGameObject.GetInstanceId();
  const Template source = TemplateToCopy(key, prefabGameObject, {});
  if (!source) return {};
  const Entity entity = Instantiate(source->entityPrefab);
  if (attachToGO) HybridWorld::Get().Follow(entity, prefabGameObject->GetTransform());
  return entity;
}

void Utility::Instantiate(Object prefabGameObject,
                          scenix::SharedRef<scenix::EntityArray> outputEntities, int layer,
                          int sortingOrder, bool ZTestAlways, int renderParam) {
  for (Entity& entity : outputEntities->entities) {
    entity = Instantiate(prefabGameObject, layer, sortingOrder, ZTestAlways, renderParam);
  }
}

int Utility::Instantiate(Object prefabGameObject, int count, int layer, int sortingOrder,
                         bool ZTestAlways, scenix::LuaTable outputEntitiesLua, int renderParam) {
  // Checked before the loop, so that no entity is made that could not be handed over.
  if (!outputEntitiesLua) throw scenix::NullReference("no table was given for the new entities");
  scenix::CheckedCount(std::max(count, 0), "new entities");
  for (int made = 0; made < count; ++made) {
    // Lua tables count from 1, so the entities lie at 1 to `count`.
    outputEntitiesLua.Set(
        made + 1, Instantiate(prefabGameObject, layer, sortingOrder, ZTestAlways, renderParam));
  }
  return count;
}

Entity Utility::Instantiate(Entity entity) {
  HybridWorld& hybrid = HybridWorld::Get();
  if (!hybrid.Exists(entity)) return {};
  // The copy starts with the components of its source. The steps below replace what the two must
  // not share: the hold on texts, the transform link and the scene object.
  const Entity copy = hybrid.store.Instantiate(entity);
  HoldTextsOfCopy(hybrid.store, entity, copy);
  if (auto* link = hybrid.store.FindToWrite<TransformAccessEntity>(copy)) *link = {};
  const Template source = hybrid.TemplateOf(copy);
  // An instance that lost its key in Dispose has no template, so its copies are not counted, and
  // DestroyEntity takes nothing back for them.
  if (source) ++source->count;
  if (const EntityGameObject* shared = hybrid.FindObject(copy)) {
    GiveOwnObject(copy, shared->go, source && !source->pureGO && shared->go == source->goPart.go);
  }
  return copy;
}

void Utility::Instantiate(Entity entity, scenix::SharedRef<scenix::EntityArray> outputEntities) {
  for (Entity& copy : outputEntities->entities) copy = Instantiate(entity);
}

Entity Utility::GetPrefabVariant(Template refCount, int layer, int sortingOrder) {
  for (const Entity variant : scenix::Walk(refCount->entityPrefabVariants)) {
    const RenderFilterSettings filter = GetRenderFilterSettings(variant);
    // Layer 0 accepts any layer. With variants on layers 5 and 8, both of order 2, a request for
    // layer 0 and order 2 gets whichever was made first.
    if ((layer == 0 || filter.Layer == layer) && filter.SortingOrder == sortingOrder)
      return variant;
  }
  // Of one that draws nothing, none would ever be found again.
  const auto nothing = [](Entity) {};
  if (!HybridWorld::ForHolders<RenderFilterSettings>(HybridWorld::Get().store,
                                                     refCount->entityPrefab, nothing)) {
    return refCount->entityPrefab;
  }
  // The list is what the next request searches, and ReleaseTemplate destroys the variants in it.
  return refCount->entityPrefabVariants.emplace_back(
      InstantiateVariant(refCount->entityPrefab, layer, sortingOrder));
}

Entity Utility::InstantiateVariant(Entity sourcePrefab, int layer, int sortingOrder) {
  EntityStore& store = HybridWorld::Get().store;
  const Entity variant = store.Instantiate(sourcePrefab);
  HoldTextsOfCopy(store, sourcePrefab, variant);
  const auto prepare = [&](Entity member) {
    // The mark makes DestroyEntity leave the variant alone, so that it lasts as long as its
    // template.
    store.Set(member, scenix::Prefab());
    if (auto* filter = store.FindToWrite<RenderFilterSettings>(member)) {
      // Layer 0 keeps the layer of the source prefab, whereas the order is always written.
      if (layer != 0) filter->Layer = layer;
      filter->SortingOrder = sortingOrder;
    }
  };
  prepare(variant);
  // The children are asked for anew on each turn, because `prepare` changes the store in between.
  for (size_t i = 0; i < store.GetChildren(variant).size(); ++i)
    prepare(store.GetChildren(variant)[i]);
  return variant;
}

// Answers with the key of the template that went with this call, and with 0 otherwise. Of two
// instances, the first call returns 0 and the second returns the key.
int32_t Utility::DestroyEntity(Entity entity) {
  if (!HybridWorld::Slot()) return 0;
  HybridWorld& hybrid = HybridWorld::Get();
  if (hybrid.isDispose || !hybrid.Exists(entity)) return 0;
  if (hybrid.store.Has<scenix::Prefab>(entity)) return 0;  // it goes with its last instance
  if (const EntityGameObject* part = hybrid.FindObject(entity)) Destroy(part->go);
  hybrid.Follow(entity, nullptr);

  // Without its key from now on, so that a second call before the playback counts for nothing.
  const Template source = hybrid.TemplateOf(entity);
  const int32_t key =
      source ? std::exchange(hybrid.store.FindToWrite<AssetUnique>(entity)->Value, 0) : 0;
  hybrid.Apply([entity](EntityStore& store) { store.Destroy(entity); });
  if (!source || --source->count > 0) return 0;
  // `source` shares ownership, so the template outlives its entry in the map. The erasure needs
  // the saved key, because the one in the component is 0 by now.
  ReleaseTemplate(*source);
  hybrid.templates.erase(key);
  return key;
}

}  // namespace Scenix::Entities
