/*
 * Makes the materials that entities are drawn with and shares them through a cache that counts its
 * users. Both GetOrCreate methods go through Acquire, which calls the matching Create method only
 * when the cache has no living material for the key. ReleaseMaterial works back from a sprite's
 * material to its key and destroys the material with its last use. Label materials are counted
 * too, but only ClearMaterialCache removes them. The cache and the quad are static, so all callers
 * share them.
 */
#include "world/ecs/sprite_render_data.h"

#include <map>
#include <tuple>
#include <utility>

#include "core/util/shader_collection_warm_up.h"
#include "engine/base/log.h"
#include "engine/object/register.h"
#include "world/batching/store/chunks.h"

namespace Scenix::Entities {

using Druv::Render::ShaderCollectionWarmUp;
using scenix::Log;
using Material = SpriteRenderData::Material;
using Texture = SpriteRenderData::Texture;

namespace {

const scenix::ShaderProperty kZTestAlways("_ZTestAlwaysFlag");

// Keeps a sprite and a label apart when they use the same texture, since their shaders differ.
enum class Use { Sprite, Label };
using Key = std::tuple<Use, Texture, bool>;  // the last: the depth test always passes

struct MaterialData {
  Material material;
  int referenceCount = 0;
};
std::map<Key, MaterialData> materialCache;

// One that was destroyed elsewhere is made again.
Material Acquire(const Key& key, Material (*create)(Texture, bool)) {
  // A failed create returns before materialCache[key] can add an entry, so a missing texture or
  // shader leaves no empty one behind.
  const auto known = materialCache.find(key);
  const Material material = known != materialCache.end() && known->second.material
                                ? known->second.material
                                : create(std::get<Texture>(key), std::get<bool>(key));
  if (!material) return nullptr;
  MaterialData& entry = materialCache[key];
  // A new entry starts at 0 and becomes 1. When a destroyed material is replaced the count goes
  // on, say from 2 to 3, because the earlier users still have their releases to make.
  entry = {material, entry.referenceCount + 1};
  return material;
}

Material Make(scenix::Ref<scenix::Shader> shader, std::string_view pattern, Texture texture,
              bool isAlways) {
  auto* material = scenix::Create<scenix::Material>(shader);
  material->SetName(scenix::Format(pattern, texture->GetName(), isAlways));
  material->SetMainTexture(texture);
  material->instancing = true;
  return material;
}

}  // namespace

scenix::Ref<scenix::Mesh> SpriteRenderData::GetSpriteQuad() {
  static scenix::Ref<scenix::Mesh> quad;
  // Also true after the mesh was destroyed elsewhere, so the quad is then made again.
  if (!quad) quad = CreateQuadMesh();
  return quad;
}

scenix::Ref<scenix::Mesh> SpriteRenderData::CreateQuadMesh() {
  return ::Entities::CreateSpriteQuad();
}

Material SpriteRenderData::GetOrCreateMaterial(Texture texture, bool ZTestAlways) {
  return Acquire({Use::Sprite, texture, ZTestAlways}, &CreateSpriteMaterial);
}

Material SpriteRenderData::GetOrCreateVTFontMaterial(Texture atlasRT, bool ZTestAlways) {
  return Acquire({Use::Label, atlasRT, ZTestAlways}, &CreateVTFontMaterial);
}

Material SpriteRenderData::CreateSpriteMaterial(Texture texture, bool ZTestAlways) {
  if (!texture) {
    Log::Error("Texture cannot be null");
    return nullptr;
  }
  const std::string name = ZTestAlways ? "Custom/SpriteEcsZTestAlway" : "Custom/SpriteEcs";
  const auto shader = ShaderCollectionWarmUp::Find(name);
  if (!shader) {
    Log::Error("{0} shader not found", name);
    return nullptr;
  }
  const Material material = Make(shader, "SpriteMaterial_{0}_DM{1}", texture, ZTestAlways);
  // ReleaseMaterial reads this flag back to find the cache entry, so it must be set on each sprite
  // material.
  material->SetInt(kZTestAlways, ZTestAlways);
  return material;
}

Material SpriteRenderData::CreateVTFontMaterial(Texture atlasRT, bool ZTestAlways) {
  if (!atlasRT) {
    Log::Error("VT Font Atlas RenderTexture cannot be null");
    return nullptr;
  }
  const auto shader = ShaderCollectionWarmUp::Find(ZTestAlways ? "Custom/VTFontEcsZTestAlways"
                                                               : "Custom/VTFontEcs");
  if (!shader) {
    Log::Error("Custom/VTFontEcs shader not found for VT Font");
    return nullptr;
  }
  return Make(shader, "VTFontMaterial_{0}_DM{1}", atlasRT, ZTestAlways);
}

void SpriteRenderData::ReleaseMaterial(Material material) {
  if (!material) return;
  // The key is rebuilt from the material itself. If its main texture or flag was changed after it
  // was handed out, the entry isn't found and the count stays as it was.
  const auto entry = materialCache.find(
      {Use::Sprite, material->GetMainTexture(), material->GetInt(kZTestAlways) == 1});
  // The key alone isn't enough: a material straight from CreateSpriteMaterial, or one from before
  // the cache was cleared, can have the same key as the cached one and must not lower its count.
  if (entry == materialCache.end() || entry->second.material != material) return;
  // With two users the first release leaves 1 and stops here; the second reaches 0 and destroys
  // the material.
  if (--entry->second.referenceCount > 0) return;
  Destroy(material);
  materialCache.erase(entry);
}

int32_t SpriteRenderData::GetMaterialInstanceID(Texture texture, bool ZTestAlways) {
  const auto entry = materialCache.find({Use::Sprite, texture, ZTestAlways});
  return entry == materialCache.end() ? 0 : entry->second.material.GetInstanceId();
}

int SpriteRenderData::GetMaterialReferenceCount(Texture texture) {
  int count = 0;
  // Each depth test has its own entry: 2 uses of one and 1 of the other give 3.
  for (const bool isAlways : {false, true}) {
    const auto entry = materialCache.find({Use::Sprite, texture, isAlways});
    if (entry != materialCache.end()) count += entry->second.referenceCount;
  }
  return count > 0 ? count : -1;
}

void SpriteRenderData::ClearMaterialCache() {
  // Goes by no count: materials still in use are destroyed as well. The map is emptied first, so a
  // late ReleaseMaterial finds no entry.
  for (const auto& [key, entry] : std::exchange(materialCache, {})) Destroy(entry.material);
}

void SpriteRenderData::Release() {
  ClearMaterialCache();
}

scenix::Vector4 SpriteRenderData::RectOf(const scenix::Sprite& sprite) {
  // The lower corner goes into the first two values and the size into the last two: a part from
  // (0.25, 0.5) to (0.5, 1) gives (0.25, 0.5, 0.25, 0.5).
  const scenix::Rect part = sprite.GetOuterUv();
  return {part.Min(), part.Size()};
}

scenix::Vector4 SpriteRenderData::PivotAndSizeOf(const scenix::Sprite& sprite) {
  // The size is turned from pixels into world units: 200 by 100 pixels at 100 per unit give 2 by
  // 1. The pivot is passed on as it is.
  return {sprite.pivot, sprite.GetTextureRect().Size() / sprite.pixelsPerUnit};
}

namespace {
const auto kData = scenix::Register<SpriteRenderData>()
                       .Property<&SpriteRenderData::GetSpriteQuad>("SpriteQuad")
                       .Method<&SpriteRenderData::CreateQuadMesh>()
                       .Method<&SpriteRenderData::GetOrCreateMaterial>()
                       .Method<&SpriteRenderData::ReleaseMaterial>()
                       .Method<&SpriteRenderData::GetMaterialInstanceID>()
                       .Method<&SpriteRenderData::GetMaterialReferenceCount>()
                       .Method<&SpriteRenderData::GetOrCreateVTFontMaterial>()
                       .Method<&SpriteRenderData::CreateSpriteMaterial>()
                       .Method<&SpriteRenderData::CreateVTFontMaterial>()
                       .Method<&SpriteRenderData::ClearMaterialCache>()
                       .Method<&SpriteRenderData::Release>();
}

}  // namespace Scenix::Entities
