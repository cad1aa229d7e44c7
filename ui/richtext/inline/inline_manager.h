#pragma once

#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "engine/base/ordered_map.h"
#include "ui/richtext/inline/sprite_graphic.h"

namespace EmojiText::Lurnip {

class InlineText;

// Collects the sprites of all inline texts below it, and has each sheet's drawn as one mesh. They
// stay beside their letters, whatever moves a text.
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

  // For the graphic of a sheet, before it is drawn: whether any of its sprites has changed or moved
  // since the last Collect, and all that are seen.
  bool HasNews(int id) const;
  void Collect(int id, MeshInfo& sprites);

  void OnEnable() override;

  scenix::OrderedMap<int, scenix::OrderedMap<std::string, scenix::SharedRef<SpriteInforGroup>>>
      IndexSpriteInfo;
  std::vector<scenix::Ref<SpriteGraphic>> _spriteGraphics;  // the first of a sheet id counts

 private:
  using Places = std::pair<scenix::Matrix4, scenix::Matrix4>;  // of a text and a sheet
  // Of one sheet in one text.
  struct TextSprites {
    scenix::SharedRef<MeshInfo> quads;
    Places madeAt;
  };
  using SpritesByText = scenix::OrderedMap<scenix::Ref<InlineText>, TextSprites>;

  scenix::Ref<SpriteGraphic> FindGraphic(int id) const;
  Places PlacesOf(const InlineText& text, int id) const;
  std::vector<scenix::Ref<InlineText>> FindMoved(int id) const;

  scenix::OrderedMap<int, SpritesByText> _graphicMeshInfo;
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
