/*
 * Small components and helpers for mini-games, with their registration for scripts and stored
 * scenes. They pass on pointer events, log contacts, touch an atlas's sprites and turn screen
 * points into world points; they share no state.
 */
#include "minigames/base/components/small_components.h"

#include <algorithm>
#include <array>

#include "engine/base/log.h"
#include "engine/draw/camera.h"
#include "engine/draw/sprite.h"
#include "engine/object/register.h"
#include "engine/ui/rectangle.h"
#include "engine/ui/text/text.h"

namespace zerk::MiniGameBase {

using namespace scenix;

// Listeners get the callback's name as text, and only for these four kinds. Other pointer events
// are dropped.
void MouseEventBehavior::OnColliderPointer(ColliderPointer event) {
  using enum ColliderPointer;
  if (event == Down || event == Up || event == Enter || event == Exit) {
    Raise(onMouseEvent, std::string(GetCallbackName(event)));
  }
}

// The results are discarded. At most two sprites are copied, and no more than the atlas has: with
// one sprite, the second place stays null.
void ClipProtection::SpriteAtlasProtection() const {
  spriteAtlas->GetSprite("1");
  std::array<Ref<Sprite>, 2> sprites;
  std::copy_n(spriteAtlas->sprites.begin(), std::min(sprites.size(), spriteAtlas->sprites.size()),
              sprites.begin());
}

// Only the beginning of a 2D collision is logged, with its first contact point.
void ClipProtection::OnContact(const Contact& contact) {
  if (contact.kind == ContactKind::CollisionEnter2D) {
    Log::Info(ToText(contact.collision->contacts.at(0)));
  }
}

// `world` is written in either case: the point on the rectangle's plane, with a local z of 0, or
// the zero vector when there is none. As zero can also be a real result, callers have to go by the
// returned bool.
bool GameHelp::ScreenPointToWorldPointInRectangle(Ref<UIRectangle> rect, const Vector3& screen,
                                                  Ref<Camera> camera, Vector3& world) {
  const std::optional<Vector2> local = rect->ScreenToLocal(screen, camera);
  world = local ? rect->GetTransform()->TransformPoint(Vector3(*local, 0)) : Vector3(0);
  return local.has_value();
}

// Gives scripts the same test that C++ code makes with `!` on a Ref.
bool GameHelp::IsNull(Ref<scenix::Object> o) {
  return !o;
}

namespace {

// These constants exist for their initializers, which register the types before they are looked up
// by name.
const auto kMouse =
    Register<MouseEventBehavior, Component>().Field<&MouseEventBehavior::onMouseEvent>().Stored();

const auto kTagged = Register<CasualGameTagObject>()
                         .Field<&CasualGameTagObject::Object>()
                         .Field<&CasualGameTagObject::Tag>();
const auto kTag = Register<CasualGameTag, Component>().Field<&CasualGameTag::mObjects>();

const auto kProtection = Register<ClipProtection, Component>()
                             .Field<&ClipProtection::m_contactPoint>()
                             .Field<&ClipProtection::spriteAtlas>()
                             .Method<&ClipProtection::SpriteAtlasProtection>();

const auto kText =
    Register<LangToText, Component>().Field<&LangToText::ID>().Field<&LangToText::s_text>();

const auto kHelp = Register<GameHelp>()
                       .Method<&GameHelp::ScreenPointToWorldPointInRectangle>()
                       .Method<&GameHelp::IsNull>();

}  // namespace

}  // namespace zerk::MiniGameBase
