#pragma once

#include "engine/scene/scene_object.h"
#include "engine/ui/text/label.h"

namespace zerk {

// The plain text on the component's object or, when it has none, its label. May be absent.
inline scenix::Ref<scenix::UIText> TextWidgetBeside(const scenix::Component& component) {
  const scenix::SceneObject& object = *component.GetSceneObject();
  for (const auto& text : object.GetComponents(scenix::ClassOf<scenix::UIText>())) {
    if (text->GetClass() != &scenix::ClassOf<scenix::UILabel>()) {
      return static_cast<scenix::UIText*>(text.Get());
    }
  }
  return object.GetComponent<scenix::UILabel>();
}

}  // namespace zerk
