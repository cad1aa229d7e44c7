#pragma once

#include <string>

#include "engine/draw/sprite_renderer.h"

namespace global::Render {

// Tells a sprite's shader where in its texture the sprite lies, as (x, y, width, height) from 0
// to 1. It does so once, at its start; after a change of the sprite call SetData.
class SpriteUVTranslate : public scenix::Component {
 public:
  void SetData();
  void Start() override;

  scenix::Ref<scenix::SpriteRenderer> m_SpriteRenderer;  // absent: that of its object
  std::string m_PropertyName = "_Rect";
};

}  // namespace global::Render
