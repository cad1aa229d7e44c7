#pragma once

#include <memory>

#include "engine/ui/graphics/graphic.h"
#include "ui/richtext/inline/pools.h"
#include "ui/richtext/inline/sprite_asset.h"

namespace EmojiText::Lurnip {

// Quads of sprites, in the space of their sheet's graphic. It has its lists from Reset to Release.
class MeshInfo : public std::enable_shared_from_this<MeshInfo> {
 public:
  void Reset();    // empties them
  void Release();  // gives the lists and itself back to their pools

  ListPool<scenix::Vector3>::List Vertices;
  ListPool<scenix::Vector2>::List UVs;
  ListPool<scenix::Color>::List Colors;
  ListPool<int>::List Triangles;
  bool visable = true;
  bool listsInitalized = false;
};

class InlineManager;

// Draws the sprites of one sheet for all texts of an InlineManager, in its own colour.
class SpriteGraphic : public scenix::UIGraphic {
 public:
  scenix::SharedRef<MeshInfo> GetMeshInfo() const;
  void SetMeshInfo(const scenix::SharedRef<MeshInfo>& meshInfo);  // null empties the present one
  void ReleaseAll();

  // Made once, of the sheet as it is then.
  scenix::Ref<scenix::Material> GetMaterial() const override;
  scenix::Ref<scenix::Texture> GetMainTexture() const override;
  void OnPopulateMesh(const scenix::SharedMesh& vh) override;

  scenix::Ref<SpriteAsset> m_spriteAsset;
  scenix::Ref<InlineManager> manager;  // who fills its mesh; without one, what it was given stays

 protected:
  bool IsMeshStale() const override;
  void OnEnd() override;

 private:
  mutable scenix::Ref<scenix::Material> _defaultMater;
  scenix::SharedRef<MeshInfo> _meshInfo;
};

}  // namespace EmojiText::Lurnip
