#pragma once

#include <optional>
#include <string>
#include <vector>

#include "engine/base/ordered_map.h"
#include "ui/richtext/inline/sprite_graphic.h"

namespace EmojiText::Lurnip {

class InlineText;

// Collects the sprites of all inline texts below it, and has each sheet's drawn as one mesh. What
// texts report shows after its next update.
class InlineManager : public scenix::Component {
 public:
  using Sprites = std::vector<scenix::SharedRef<SpriteTagInfo>>;

  // Enters the sheets of its graphics that it doesn't know yet; also done when it is enabled.
  void Initialize();
  // Null when it has no such sheet, or that no such sprite.
  scenix::SharedRef<SpriteInforGroup> FindSprite(int id, std::string_view tag) const;

  // Replaces the sprites that a text has of one sheet; without `tags` it has none.
  void UpdateTextInfo(const scenix::Ref<InlineText>& text, int id,
                      const std::optional<Sprites>& tags, bool visible);
  void ReleaseAll();  // nothing is left to do for it

  void OnEnable() override;
  void Update() override;

  scenix::OrderedMap<int, scenix::OrderedMap<std::string, scenix::SharedRef<SpriteInforGroup>>>
      IndexSpriteInfo;
  std::vector<scenix::Ref<SpriteGraphic>> _spriteGraphics;  // the first of a sheet id counts

 private:
  scenix::Ref<SpriteGraphic> FindGraphic(int id) const;
  void Rebuild(int id);

  scenix::OrderedMap<int, scenix::OrderedMap<scenix::Ref<InlineText>, scenix::SharedRef<MeshInfo>>>
      _graphicMeshInfo;
  std::vector<int> _renderIndexs;  // the sheets that have changed
};

class Utility {
 public:
  static scenix::Vector3 TransformPoint2World(const scenix::Ref<scenix::Transform>& transform,
                                              const scenix::Vector3& point);
  static scenix::Vector3 TransformWorld2Point(const scenix::Ref<scenix::Transform>& transform,
                                              const scenix::Vector3& point);
};

}  // namespace EmojiText::Lurnip
