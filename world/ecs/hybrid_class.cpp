/*
 * Registers the template type EntiyRefCount and the utility class EntityHybridUtility with the
 * engine's object registry. Both registrations are constants at namespace scope, so they run while
 * the program initializes its static objects, and no other code has to call them. They hold no
 * logic of their own: each entry is a pointer to a member that is defined elsewhere, so a member
 * that is renamed or removed stops the build here, while a new one stays unregistered until it
 * gets a line.
 */
#include "engine/object/register.h"
#include "world/ecs/entity_hybrid_utility.h"

namespace Scenix::Entities {
namespace {

using scenix::Overload;
using Utility = EntityHybridUtility;
using Object = Utility::Object;
using Array = scenix::SharedRef<scenix::EntityArray>;

// Fields are bound by member pointer, so their types are taken from the struct and need no mention
// here. `meshes`, which the conversion fills and the release of a template reads, is not among the
// registered fields.
const auto kTemplate = scenix::Register<EntiyRefCount>()
                           .Field<&EntiyRefCount::entityPrefab>()
                           .Field<&EntiyRefCount::count>()
                           .Field<&EntiyRefCount::entityChildNames>()
                           .Field<&EntiyRefCount::goChildNames>()
                           .Field<&EntiyRefCount::stateNames>()
                           .Field<&EntiyRefCount::animIndexAndCount>()
                           .Field<&EntiyRefCount::goPart>()
                           .Field<&EntiyRefCount::layer>()
                           .Field<&EntiyRefCount::sortOrder>()
                           .Field<&EntiyRefCount::entityPrefabVariants>()
                           .Field<&EntiyRefCount::hasSprite>()
                           .Field<&EntiyRefCount::pureGO>();

// Instantiate has six overloads, so its bare name would be ambiguous. Each of its entries spells
// out a full parameter list for Overload to choose by, default arguments included, and must change
// together with the declaration. The other methods are given by plain pointer; once one of them
// gets a second overload, its entry needs the same treatment. EnableVegetationEcs appears twice,
// as the setter of the property and as a method, while GetVegetationEcs is registered through the
// property only.
const auto kUtility =
    scenix::Register<Utility>()
        .Property<&Utility::GetVegetationEcs, &Utility::EnableVegetationEcs>("VegetationEcs")
        .Method<Overload<Entity(Object, int, int, bool, int)>(&Utility::Instantiate)>()
        .Method<Overload<Entity(Object, int32_t, bool)>(&Utility::Instantiate)>()
        .Method<Overload<void(Object, Array, int, int, bool, int)>(&Utility::Instantiate)>()
        .Method<Overload<int(Object, int, int, int, bool, scenix::LuaTable, int)>(
            &Utility::Instantiate)>()
        .Method<Overload<Entity(Entity)>(&Utility::Instantiate)>()
        .Method<Overload<void(Entity, Array)>(&Utility::Instantiate)>()
        .Method<&Utility::Create>()
        .Method<&Utility::Dispose>()
        .Method<&Utility::SetLuaEnv>()
        .Method<&Utility::EnableVegetationEcs>()
        .Method<&Utility::SetPlanarShadowCullDist>()
        .Method<&Utility::SetMaterialGcSweepInterval>()
        .Method<&Utility::GetEntityPrefab>()
        .Method<&Utility::GetPrefabVariant>()
        .Method<&Utility::InstantiateVariant>()
        .Method<&Utility::DestroyEntity>()
        .Method<&Utility::GetEntityChildNameIndex>()
        .Method<&Utility::GetEntityChildNameIndexDict>()
        .Method<&Utility::GetGOChildNameIndex>()
        .Method<&Utility::GetEntityAnimationStates>()
        .Method<&Utility::GetChild>()
        .Method<&Utility::GetRenderFilterSettings>()
        .Method<&Utility::GetGpuAnimatorState>()
        .Method<&Utility::GetRootTransform>()
        .Method<&Utility::GetChildTransform>()
        .Method<&Utility::GetChildComponent>()
        .Method<&Utility::GetColliderSize>()
        .Method<&Utility::GetVTTextCompFromEntity>()
        .Method<&Utility::GetVTTextCompFromRuntimeObject>()
        .Method<&Utility::UnpackRotation>()
        .Method<&Utility::EncodeColorToFloat>()
        .Method<&Utility::PlayAnimationState>()
        .Method<&Utility::ResetAnimationState>()
        .Method<&Utility::PlayStateLoopInterval>()
        .Method<&Utility::SetSpeedFactor>()
        .Method<&Utility::SetEnable>()
        .Method<&Utility::SetActive>()
        .Method<&Utility::SetLayer>()
        .Method<&Utility::SetEntitySortingOrder>()
        .Method<&Utility::SetMaterialFloat>()
        .Method<&Utility::SetMaterialFloat4>()
        .Method<&Utility::SetPositon>()
        .Method<&Utility::SetLocalTransform>()
        .Method<&Utility::AttachToTransform>()
        .Method<&Utility::DettachFormTransform>()
        .Method<&Utility::SetSpriteBillBord>()
        .Method<&Utility::SetSpriteRectParam>()
        .Method<&Utility::SetSpriteRectParamSafe>()
        .Method<&Utility::SetSpritePivotScale>()
        .Method<&Utility::SetSpriteColor>()
        .Method<&Utility::SetSpriteFlipX>()
        .Method<&Utility::SetSpriteFlipY>()
        .Method<&Utility::SetSpriteTileSize>()
        .Method<&Utility::SetSpriteAnimationSpeed>()
        .Method<&Utility::SetSpriteFadeStartTime>()
        .Method<&Utility::SetSpriteFitDynamicScaleX>()
        .Method<&Utility::SetVTTextColor>()
        .Method<&Utility::SetVTTextOutlineColor>()
        .Method<&Utility::SetVTTextOutlineWidth>()
        .Method<&Utility::SetVTText>()
        .Method<&Utility::SetVTTextInternal>();

}  // namespace
}  // namespace Scenix::Entities
