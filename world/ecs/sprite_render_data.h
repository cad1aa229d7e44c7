#pragma once

#include "engine/draw/material.h"
#include "engine/draw/mesh.h"
#include "engine/draw/sprite.h"

namespace Scenix::Entities {

// What entities draw sprites and labels with: one quad, and a material for each texture and depth
// test, held by count. A missing texture or shader is logged and gives no material. Main thread.
class SpriteRenderData {
 public:
  using Texture = scenix::Ref<scenix::Texture>;
  using Material = scenix::Ref<scenix::Material>;

  // Shaders size and turn sprites, so nobody knows better.
  static constexpr scenix::Bounds fixedSpriteAABB{scenix::Vector3(0), scenix::Vector3(5000)};

  static scenix::Ref<scenix::Mesh> GetSpriteQuad();  // the one that all share
  static scenix::Ref<scenix::Mesh> CreateQuadMesh();

  static Material GetOrCreateMaterial(Texture texture, bool ZTestAlways);
  static void ReleaseMaterial(Material material);  // any other material is left alone
  // These two don't count as a use. 0 and -1 when there is none.
  static int32_t GetMaterialInstanceID(Texture texture, bool ZTestAlways);
  static int GetMaterialReferenceCount(Texture texture);  // of both depth tests together

  // Stays until the cache is cleared.
  static Material GetOrCreateVTFontMaterial(Texture atlasRT, bool ZTestAlways);

  // Not in the cache: the caller destroys them.
  static Material CreateSpriteMaterial(Texture texture, bool ZTestAlways);
  static Material CreateVTFontMaterial(Texture atlasRT, bool ZTestAlways);

  static void ClearMaterialCache();
  static void Release();  // the same

  // The values of SpriteRectParam and SpritePivotScale for a sprite.
  static scenix::Vector4 RectOf(const scenix::Sprite& sprite);
  static scenix::Vector4 PivotAndSizeOf(const scenix::Sprite& sprite);
};

}  // namespace Scenix::Entities
