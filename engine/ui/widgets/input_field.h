#pragma once

#include <string>

#include "engine/ui/events/ui_event.h"
#include "engine/ui/widgets/selectable.h"

namespace scenix {

class UIText;

// A text that the player edits. While it is the selected object, the keyboard types into it.
class UIInputField final : public UISelectable, public SubmitHandler {
 public:
  // The one that has the keyboard.
  static Ref<UIInputField> GetFocused();

  const std::string& GetText() const noexcept { return text_; }
  // Cut to the limit. A change is raised, while it is active and enabled.
  void SetText(const std::string& text);
  // What the keyboard does: adds to the end.
  void Type(const std::string& text) { SetText(text_ + text); }

  void OnEnable() override;
  void OnDisable() override;
  void OnSelect(const PointerData& event) override;
  void OnDeselect(const PointerData& event) override;
  void OnSubmit(const PointerData& event) override;

  Ref<UIText> textComponent;
  Ref<UIGraphic> placeholder;  // seen while there is no text
  int characterLimit = 0;      // UTF-16 units; 0: none
  WidgetEvent<std::string> onValueChanged = MakeEvent<std::string>();
  WidgetEvent<std::string> onEndEdit = MakeEvent<std::string>();  // when it loses the keyboard

 private:
  void Show();

  std::string text_;
};

}  // namespace scenix
