#pragma once

#include <cstdint>
#include <memory>

#include "engine/draw/property_block.h"
#include "engine/lua/lua_env.h"
#include "engine/scene/scene_object.h"

namespace scenix {
class AsyncCopy;
class Body;
class BoxCollider;
class Camera;
class Collider;
class NavigationAgent;
class Renderer;
class UIText;
}  // namespace scenix

namespace LuaVmUtil {

enum class Space { World, Self };

// What the scripts of mini-games do in every frame, with plain numbers in and out, so that they
// make no vectors. Places are in the world and angles in degrees, unless a name says otherwise. An
// absent object throws NullReference. Main thread.
class LuaApiHelper {
 public:
  using Place = scenix::Ref<scenix::Transform>;
  using Block = scenix::SharedRef<scenix::PropertyBlock>;

  static void GetTransformForwardXYZ(Place trans, float& x, float& y, float& z);
  static void GetTransformPositionXYZ(Place trans, float& x, float& y, float& z);
  static void GetTransformLocalScale(Place trans, float& x, float& y, float& z);

  static void SetTransformPositionXYZ(Place trans, float x, float y, float z);
  static void SetTransformPositionByTransform(Place trans, Place target);
  // Beside the target, in its space, and turned as it is. `yOffset` is a height in the world; 0 or
  // less: the target's.
  static void SetTransformByTransform(Place trans, Place target, float xOffset, float yOffset,
                                      float zOffset);
  static void TransletTransformXYZ(Place trans, float x, float y, float z);  // along its own axes
  static void TransletTransformXYZSpace(Place trans, float x, float y, float z, Space space);
  static void MulLocalScale(Place trans, float size);
  static void SetTransformLocalScale(Place trans, float sizeX, float sizeY, float sizeZ);
  static void SetParent(Place trans, Place parent);
  static void SetTransformPositionAndRotation(Place trans, float x, float y, float z, float rx,
                                              float ry, float rz);
  static void SetTransformLocalPositionAndLocalRotation(Place trans, float x, float y, float z,
                                                        float rx, float ry, float rz);
  static void TransformLerpTransform(Place trans1, Place trans2, float time, bool onlyFollowZ);

  static scenix::Quaternion LookRotation(float x, float y, float z);
  // Between its forward and the level direction to the target.
  static float AngleAndTarget(Place trans, Place target);
  // What `targetCam` has at the place and depth of the screen where `orCam` has the point.
  static void WorldToWorldByCam(scenix::Ref<scenix::Camera> orCam,
                                scenix::Ref<scenix::Camera> targetCam, float x, float y, float z,
                                float& rx, float& ry, float& rz);

  // Writes the colliders over the first items of `result`, no more than it has, and counts them.
  static int32_t SetOverlapSphereNonAlloc(float x, float y, float z, float radius,
                                          const scenix::LuaTable& result, int32_t layerMask);
  static void ClosestPointXYZ(scenix::Ref<scenix::Collider> collider, Place trans, float& ox,
                              float& oy, float& oz);
  static void SetRigidBodyVelocity(scenix::Ref<scenix::Body> rigidBody, float x, float y, float z);
  static void SetColliderCenterAndSize(scenix::Ref<scenix::BoxCollider> collider, float x1,
                                       float y1, float z1, float s1, float s2, float s3);
  static void SetDestinationXYZ(scenix::Ref<scenix::NavigationAgent> nma, float x, float y,
                                float z);
  static bool IsActiveNavAgent(scenix::Ref<scenix::NavigationAgent> nma);  // false for none
  // The origin itself when no ground is near enough.
  static void FindNearestNavMeshPoint(float oX, float oY, float oZ, float maxDistance, float& x,
                                      float& y, float& z);

  static void SetTextColorRGB(scenix::Ref<scenix::UIText> text, float r, float g, float b);
  static Block GetRenderProertyBlock();
  static void SetRenderPropertiesFloat(scenix::Ref<scenix::Renderer> render, const Block& block,
                                       scenix::ShaderProperty propertie, float value);
  static void SetRenderPropertiesColor(scenix::Ref<scenix::Renderer> render, const Block& block,
                                       scenix::ShaderProperty propertie,
                                       const scenix::Color& value);
  // Both take none, leave all but renderers of meshes alone, and tell whether any material went.
  static bool RemoveFakeShadowMaterial(scenix::Ref<scenix::Renderer> renderer);
  static bool RemoveFakeShadowMaterialFromGameObject(scenix::Ref<scenix::SceneObject> gameObject);

  static void DoLookAt(Place trans, Place target, float duration);
  static void CreateLinearKnockback(Place target, float force, float duration, float dirX,
                                    float dirY, float dirZ);
  // The copy is named as one of Instantiate is.
  static scenix::SharedRef<scenix::AsyncCopy> InstantiateAsync(scenix::Ref<scenix::Object> original,
                                                               Place parent,
                                                               bool instantiateInWorldSpace);
};

}  // namespace LuaVmUtil
