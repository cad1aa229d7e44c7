/*
 * Connects a bubble placed in the layout with its manager and shows or hides its text. The
 * manager's LayoutLoaded passes the text for `bubbleId` to Show; later the manager switches the
 * object on and off directly, which leaves the text as it was.
 */
#include "battle/presentation/bubbles/static_bubble.h"

#include "battle/presentation/bubbles/talking_bubble_manager.h"
#include "engine/object/register.h"
#include "engine/scene/scene_object.h"
#include "engine/ui/graphics/image.h"
#include "engine/ui/text/text.h"

namespace Druv::Battle {

void BattleStaticBubble::Awake() {
  const auto object = GetSceneObject();
  // The search goes upwards, so the bubble has to lie below the manager in the scene.
  manager = object->GetComponentInParent<BattleTalkingBubbleManager>();
  image = object->GetComponent<scenix::UIImage>();
  text = object->GetComponentInChildren<scenix::UIText>();
}

// Switched on first: one that was stored hidden finds its text only then.
void BattleStaticBubble::Show(const std::optional<std::string>& t) {
  // An empty string still counts as a text: the bubble is then shown with nothing in it.
  GetSceneObject()->SetActive(t.has_value());
  if (t && text) text->SetText(*t);
}

namespace {
const auto kBattleStaticBubble = scenix::Register<BattleStaticBubble, scenix::Component>()
                                     .Field<&BattleStaticBubble::bubbleId>()
                                     .Field<&BattleStaticBubble::manager>()
                                     .Field<&BattleStaticBubble::image>()
                                     .Field<&BattleStaticBubble::text>()
                                     .Method<&BattleStaticBubble::Awake>()
                                     .Method<&BattleStaticBubble::Show>();
const auto kMarker = scenix::Register<BattleSelectHeroHud, scenix::Component>()
                         .Field<&BattleSelectHeroHud::headOffset>();
}  // namespace

}  // namespace Druv::Battle
