#pragma once

#include <array>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "engine/draw/texture.h"
#include "engine/math/shapes.h"

namespace EmojiText::Lurnip {

// One frame of a sprite.
struct SpriteInfor {
  int Id = 0;
  scenix::Rect Rect;
  scenix::Rect DrawTexCoord;
  std::vector<scenix::Vector2> Uv;  // four, clockwise from the upper left corner
};

// One sprite. Meshes get its first frame; the shader steps through the others.
struct SpriteInforGroup {
  std::string Tag;
  std::vector<SpriteInfor> ListSpriteInfor;
  float Width = 1;  // in heights
  float Size = 55;  // its height, in units of the text
};

// A sheet of the sprites that texts can show.
class SpriteAsset : public scenix::DataAsset {
 public:
  int Id = 0;
  bool IsStatic = false;
  scenix::Ref<scenix::Texture> TexSource;
  int Row = 0;
  int Column = 0;
  int RealCount = 0;
  float PLeft = 0;  // the margins, in pixels
  float PRight = 0;
  float PTop = 0;
  float PBottom = 0;
  int frameNum = 0;
  float Speed = 10;
  std::vector<scenix::SharedRef<SpriteInforGroup>> ListSpriteGroup;
};

// One sprite in one text.
struct SpriteTagInfo {
  int Index = 0;     // four times its place in the output text
  int NewIndex = 0;  // its first vertex in the text's mesh
  int Id = 0;        // of its sheet
  std::string Tag;
  scenix::Vector2 Size{0};
  std::vector<scenix::Vector3> Pos = std::vector<scenix::Vector3>(4);  // in the world
  std::vector<scenix::Vector2> UVs = std::vector<scenix::Vector2>(4);
  // In the text's space; none while that has no room for it, or no mesh yet.
  std::optional<std::array<scenix::Vector3, 4>> corners;
};

}  // namespace EmojiText::Lurnip
