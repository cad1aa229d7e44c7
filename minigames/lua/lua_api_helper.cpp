/*
 * Static helpers through which Lua scripts move objects, query physics and navigation, change
 * renderers and start tweens. Vectors come in as single floats and go out through reference
 * parameters, which Spread fills. The class keeps no state between calls: a property block from
 * GetRenderProertyBlock belongs to the caller, who passes it back in, and tweens and copies run on
 * after the call that started them. The registration at the end lists what is offered to scripts.
 */
#include "minigames/lua/lua_api_helper.h"

#include <algorithm>

#include "engine/draw/camera.h"
#include "engine/draw/renderer.h"
#include "engine/math/rotation.h"
#include "engine/math/vectors.h"
#include "engine/object/register.h"
#include "engine/physics/bodies.h"
#include "engine/physics/navigation.h"
#include "engine/physics/physics.h"
#include "engine/scene/async_copy.h"
#include "engine/tween/tween.h"
#include "engine/ui/text/text.h"

namespace LuaVmUtil {

using namespace scenix;

namespace {

constexpr std::string_view kFakeShadowShader = "Comic/FakeShadow";
// The leading space counts: InstantiateAsync removes the first character of this mark.
constexpr std::string_view kCopyMark = " (Clone)";

void Spread(const Vector3& vector, float& x, float& y, float& z) {
  x = vector.x, y = vector.y, z = vector.z;
}

}  // namespace

void LuaApiHelper::GetTransformForwardXYZ(Place trans, float& x, float& y, float& z) {
  Spread(trans->GetForward(), x, y, z);
}

void LuaApiHelper::GetTransformPositionXYZ(Place trans, float& x, float& y, float& z) {
  Spread(trans->GetPosition(), x, y, z);
}

void LuaApiHelper::GetTransformLocalScale(Place trans, float& x, float& y, float& z) {
  Spread(trans->GetLocalScale(), x, y, z);
}

void LuaApiHelper::SetTransformPositionXYZ(Place trans, float x, float y, float z) {
  trans->SetPosition({x, y, z});
}

void LuaApiHelper::SetTransformPositionByTransform(Place trans, Place target) {
  trans->SetPosition(target->GetPosition());
}

// With an unturned, unscaled target at (10, 2, 5), offsets of (1, 0, 3) lead to (11, 2, 8). A
// yOffset of 4 makes the height 4, not 6, and one of -1 leaves it at 2.
void LuaApiHelper::SetTransformByTransform(Place trans, Place target, float xOffset, float yOffset,
                                           float zOffset) {
  Vector3 position = target->GetPosition();
  if (xOffset != 0 || yOffset != 0 || zOffset != 0) {
    // The height goes in as 0 and the resulting one is dropped, so a tilted target shifts only x
    // and z.
    const Vector3 beside = target->TransformPoint({xOffset, 0, zOffset});
    position = {beside.x, yOffset > 0 ? yOffset : position.y, beside.z};
  }
  trans->SetPosition(position);
  trans->SetRotation(target->GetRotation());
}

void LuaApiHelper::TransletTransformXYZ(Place trans, float x, float y, float z) {
  TransletTransformXYZSpace(trans, x, y, z, Space::Self);
}

// In Self the step is turned but not scaled, so it keeps its length whatever the size of the
// object. After a turn of 90 degrees about y, (0, 0, 2) moves it by 2 along the world's x.
void LuaApiHelper::TransletTransformXYZSpace(Place trans, float x, float y, float z, Space space) {
  const Vector3 way(x, y, z);
  trans->SetPosition(trans->GetPosition() +
                     (space == Space::Self ? trans->GetRotation() * way : way));
}

// Relative to the present scale, so calls add up: two calls with 2 make the object four times as
// large.
void LuaApiHelper::MulLocalScale(Place trans, float size) {
  trans->SetLocalScale(trans->GetLocalScale() * size);
}

void LuaApiHelper::SetTransformLocalScale(Place trans, float sizeX, float sizeY, float sizeZ) {
  trans->SetLocalScale({sizeX, sizeY, sizeZ});
}

void LuaApiHelper::SetParent(Place trans, Place parent) {
  trans->SetParent(parent);
}

void LuaApiHelper::SetTransformPositionAndRotation(Place trans, float x, float y, float z, float rx,
                                                   float ry, float rz) {
  trans->SetPosition({x, y, z});
  trans->SetEulerAngles({rx, ry, rz});
}

void LuaApiHelper::SetTransformLocalPositionAndLocalRotation(Place trans, float x, float y, float z,
                                                             float rx, float ry, float rz) {
  trans->SetLocalPosition({x, y, z});
  trans->SetLocalEulerAngles({rx, ry, rz});
}

// `time` is the share of the remaining way, not seconds. From z = 0 towards 10, a first call with
// 0.25 gives 2.5 and a second one 4.375, so repeated calls slow down near the target. With
// onlyFollowZ, x and y stay as they were.
void LuaApiHelper::TransformLerpTransform(Place trans1, Place trans2, float time,
                                          bool onlyFollowZ) {
  const Vector3 from = trans1->GetPosition();
  const Vector3 to = Lerp(from, trans2->GetPosition(), time);
  trans1->SetPosition(onlyFollowZ ? Vector3(from.x, from.y, to.z) : to);
}

Quaternion LuaApiHelper::LookRotation(float x, float y, float z) {
  return scenix::LookRotation({x, y, z});
}

float LuaApiHelper::AngleAndTarget(Place trans, Place target) {
  const Vector3 way = target->GetPosition() - trans->GetPosition();
  // Only the way to the target is levelled, not the forward. An object that faces a target but is
  // pitched up by 30 degrees therefore gets 30, not 0.
  return Angle(Normalized(Vector3(way.x, 0, way.z)), trans->GetForward());
}

// The screen point links the two cameras. Its third component carries the depth from one to the
// other, so it must not be dropped on the way.
void LuaApiHelper::WorldToWorldByCam(Ref<Camera> orCam, Ref<Camera> targetCam, float x, float y,
                                     float z, float& rx, float& ry, float& rz) {
  Spread(targetCam->ScreenToWorld(orCam->WorldToScreen({x, y, z})), rx, ry, rz);
}

// With 7 colliders found and a table of 4 items, the first 4 are written and 4 is returned. The
// table never grows, so an empty one gets nothing and yields 0. Items past the returned count keep
// their old values, and scripts must not read them as hits.
int32_t LuaApiHelper::SetOverlapSphereNonAlloc(float x, float y, float z, float radius,
                                               const LuaTable& result, int32_t layerMask) {
  const std::vector<Ref<Collider>> found = Physics::OverlapSphere({x, y, z}, radius, layerMask);
  const size_t count = std::min(found.size(), result.Length());
  // Lua arrays start at 1, hence the shift of the index.
  for (size_t i = 0; i < count; ++i) result.Set(static_cast<int64_t>(i) + 1, found[i]);
  return static_cast<int32_t>(count);
}

void LuaApiHelper::ClosestPointXYZ(Ref<Collider> collider, Place trans, float& ox, float& oy,
                                   float& oz) {
  Spread(collider->GetShape().ClosestPoint(trans->GetPosition()), ox, oy, oz);
}

void LuaApiHelper::SetRigidBodyVelocity(Ref<Body> rigidBody, float x, float y, float z) {
  rigidBody->velocity = {x, y, z};
}

void LuaApiHelper::SetColliderCenterAndSize(Ref<BoxCollider> collider, float x1, float y1, float z1,
                                            float s1, float s2, float s3) {
  collider->SetCenter({x1, y1, z1});
  collider->SetSize({s1, s2, s3});
}

void LuaApiHelper::SetDestinationXYZ(Ref<NavigationAgent> nma, float x, float y, float z) {
  nma->SetDestination({x, y, z});
}

bool LuaApiHelper::IsActiveNavAgent(Ref<NavigationAgent> nma) {
  return nma && nma->IsOnMesh();
}

void LuaApiHelper::FindNearestNavMeshPoint(float oX, float oY, float oZ, float maxDistance,
                                           float& x, float& y, float& z) {
  const Vector3 origin(oX, oY, oZ);
  // The outputs are written in either case, so a result equal to the origin does not tell whether
  // ground was found.
  Spread(NavigationMesh::FindNearest(origin, maxDistance).value_or(origin), x, y, z);
}

void LuaApiHelper::SetTextColorRGB(Ref<UIText> text, float r, float g, float b) {
  // Alpha is set to 1 along with the colour, so a text that was faded becomes opaque again.
  text->SetColor({r, g, b, 1});
}

// Makes a new block at each call. A script that sets values often can keep one and pass it in
// again.
LuaApiHelper::Block LuaApiHelper::GetRenderProertyBlock() {
  return std::make_shared<PropertyBlock>();
}

// A value in the block does not reach the renderer by itself, so the block is handed over after
// each change. It goes as a whole, along with values of other properties set on it before; a block
// used for several renderers takes them from one to the next.
void LuaApiHelper::SetRenderPropertiesFloat(Ref<Renderer> render, const Block& block,
                                            ShaderProperty propertie, float value) {
  block->SetFloat(propertie, value);
  render->SetPropertyBlock(*block);
}

void LuaApiHelper::SetRenderPropertiesColor(Ref<Renderer> render, const Block& block,
                                            ShaderProperty propertie, const Color& value) {
  block->SetColor(propertie, value);
  render->SetPropertyBlock(*block);
}

bool LuaApiHelper::RemoveFakeShadowMaterial(Ref<Renderer> renderer) {
  // A cast of a null pointer gives null, so an absent renderer fails both tests and returns here,
  // before it is dereferenced below.
  if (dynamic_cast<MeshRenderer*>(renderer.Get()) == nullptr &&
      dynamic_cast<SkinnedMeshRenderer*>(renderer.Get()) == nullptr) {
    return false;
  }
  // The whole slot goes, not just the material in it, so later ones move up: body, shadow, trim
  // becomes body, trim. Empty slots and materials without a shader stay.
  return std::erase_if(renderer->sharedMaterials, [](const Ref<Material>& material) {
           return material && material->GetShader() &&
                  material->GetShader()->GetName() == kFakeShadowShader;
         }) > 0;
}

bool LuaApiHelper::RemoveFakeShadowMaterialFromGameObject(Ref<SceneObject> gameObject) {
  if (!gameObject) return false;
  bool isChanged = false;
  for (const Ref<Renderer>& renderer : gameObject->GetComponentsInChildren<Renderer>()) {
    // `|=` does not stop at the first success, so the remaining renderers are still handled once
    // one has changed.
    isChanged |= RemoveFakeShadowMaterial(renderer);
  }
  return isChanged;
}

// Takes the target's position once, at the start; the turn does not follow a target that moves
// meanwhile.
void LuaApiHelper::DoLookAt(Place trans, Place target, float duration) {
  Tween::LookAt(trans, target->GetPosition(), duration);
}

// The direction is not normalized, so its length counts as well: (0, 0, 2) with a force of 3 moves
// the target by 6. OutQuad starts fast and slows down towards the end.
void LuaApiHelper::CreateLinearKnockback(Place target, float force, float duration, float dirX,
                                         float dirY, float dirZ) {
  const Vector3 end = target->GetPosition() + Vector3(dirX, dirY, dirZ) * force;
  Tween::Move(target, end, duration)->SetEase(Ease::OutQuad);
}

SharedRef<AsyncCopy> LuaApiHelper::InstantiateAsync(Ref<Object> original, Place parent,
                                                    bool instantiateInWorldSpace) {
  auto operation = AsyncCopy::Start(original, parent, instantiateInWorldSpace);
  operation->completed.Add([](Ref<Object> copy) {
    // The test for null has to come first, as a copy may be absent. A name without the mark is
    // left alone.
    if (!copy || !copy->GetName().ends_with(kCopyMark)) return;
    std::string name = copy->GetName();
    // Takes out only the space before the bracket. `Box (Clone)` has 11 characters and the mark 8,
    // so the one at index 3 goes and `Box(Clone)` remains.
    copy->SetName(name.erase(name.size() - kCopyMark.size(), 1));
  });
  return operation;
}

namespace {

// Constants of one file are initialized in order, so Space is registered before the helper whose
// method takes it.
const bool kSpace = RegisterEnum<Space, Space::World, Space::Self>();

// The constant serves only to run its initializer. A method added to the class is not registered
// until it is listed here too.
const auto kHelper = Register<LuaApiHelper>()
                         .Method<&LuaApiHelper::GetTransformForwardXYZ>()
                         .Method<&LuaApiHelper::GetTransformPositionXYZ>()
                         .Method<&LuaApiHelper::GetTransformLocalScale>()
                         .Method<&LuaApiHelper::SetTransformPositionXYZ>()
                         .Method<&LuaApiHelper::SetTransformPositionByTransform>()
                         .Method<&LuaApiHelper::SetTransformByTransform>()
                         .Method<&LuaApiHelper::TransletTransformXYZ>()
                         .Method<&LuaApiHelper::TransletTransformXYZSpace>()
                         .Method<&LuaApiHelper::MulLocalScale>()
                         .Method<&LuaApiHelper::SetTransformLocalScale>()
                         .Method<&LuaApiHelper::SetParent>()
                         .Method<&LuaApiHelper::SetTransformPositionAndRotation>()
                         .Method<&LuaApiHelper::SetTransformLocalPositionAndLocalRotation>()
                         .Method<&LuaApiHelper::TransformLerpTransform>()
                         .Method<&LuaApiHelper::LookRotation>()
                         .Method<&LuaApiHelper::AngleAndTarget>()
                         .Method<&LuaApiHelper::WorldToWorldByCam>()
                         .Method<&LuaApiHelper::SetOverlapSphereNonAlloc>()
                         .Method<&LuaApiHelper::ClosestPointXYZ>()
                         .Method<&LuaApiHelper::SetRigidBodyVelocity>()
                         .Method<&LuaApiHelper::SetColliderCenterAndSize>()
                         .Method<&LuaApiHelper::SetDestinationXYZ>()
                         .Method<&LuaApiHelper::IsActiveNavAgent>()
                         .Method<&LuaApiHelper::FindNearestNavMeshPoint>()
                         .Method<&LuaApiHelper::SetTextColorRGB>()
                         .Method<&LuaApiHelper::GetRenderProertyBlock>()
                         .Method<&LuaApiHelper::SetRenderPropertiesFloat>()
                         .Method<&LuaApiHelper::SetRenderPropertiesColor>()
                         .Method<&LuaApiHelper::RemoveFakeShadowMaterial>()
                         .Method<&LuaApiHelper::RemoveFakeShadowMaterialFromGameObject>()
                         .Method<&LuaApiHelper::DoLookAt>()
                         .Method<&LuaApiHelper::CreateLinearKnockback>()
                         .Method<&LuaApiHelper::InstantiateAsync>();

}  // namespace

}  // namespace LuaVmUtil
