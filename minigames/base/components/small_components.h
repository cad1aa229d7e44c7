#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "engine/physics/collider_pointer.h"
#include "engine/physics/contact.h"
#include "engine/scene/component.h"
#include "engine/ui/events/ui_event.h"

namespace scenix {
class Camera;
class SpriteAtlas;
class UIRectangle;
class UIText;
}  // namespace scenix

namespace zerk::MiniGameBase {

// Raises its event with "OnMouseDown", "OnMouseUp", "OnMouseEnter" and "OnMouseExit" for what the
// pointer does to the collider of its object.
class MouseEventBehavior : public scenix::Component, public scenix::ColliderPointerReceiver {
 public:
  scenix::WidgetEvent<std::string> onMouseEvent = scenix::MakeEvent<std::string>();

  void OnColliderPointer(scenix::ColliderPointer event) override;
};

struct CasualGameTagObject {
  scenix::Ref<scenix::Object> Object;
  std::string Tag;
};

// Objects with tags, for scripts and for classes derived from it.
class CasualGameTag : public scenix::Component {
 public:
  std::vector<CasualGameTagObject> mObjects;
};

// Uses contacts of the plane and atlases, so that a client which is cut down to what it uses still
// has them for the mini-games.
class ClipProtection : public scenix::Component, public scenix::ContactReceiver {
 public:
  scenix::ContactPoint m_contactPoint;
  scenix::Ref<scenix::SpriteAtlas> spriteAtlas;

  void SpriteAtlasProtection() const;
  void OnContact(const scenix::Contact& contact) override;  // logs where a collision begins
};

// Pairs a text with its number, for scripts.
class LangToText : public scenix::Component {
 public:
  int32_t ID = 0;
  scenix::Ref<scenix::UIText> s_text;
};

class GameHelp {
 public:
  // False when the camera doesn't look at the rectangle's plane.
  static bool ScreenPointToWorldPointInRectangle(scenix::Ref<scenix::UIRectangle> rect,
                                                 const scenix::Vector3& screen,
                                                 scenix::Ref<scenix::Camera> camera,
                                                 scenix::Vector3& world);
  static bool IsNull(scenix::Ref<scenix::Object> o);
};

}  // namespace zerk::MiniGameBase
