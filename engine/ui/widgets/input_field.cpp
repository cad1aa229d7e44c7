/*
 * Holds an edited text and ties it to the soft keyboard through the event system's selected
 * object. Typed and assigned text both pass through SetText, which cuts it, stores it, shows it
 * and raises the change. Selection makes the keyboard follow the field, and deselection ends that
 * and reports the final text.
 */
#include "engine/ui/widgets/input_field.h"

#include "engine/base/text.h"
#include "engine/object/register.h"
#include "engine/ui/events/event_system.h"
#include "engine/ui/text/text.h"
#include "engine/ui/widgets/soft_keyboard.h"

namespace scenix {

Ref<UIInputField> UIInputField::GetFocused() {
  const Ref<UIEventSystem> system = UIEventSystem::GetCurrent();
  const Ref<SceneObject> selected = system ? system->GetSelected() : nullptr;
  return selected ? selected->GetComponent<UIInputField>() : nullptr;
}

void UIInputField::SetText(const std::string& text) {
  std::u16string units = ToUtf16(text);
  if (characterLimit > 0 && std::ssize(units) > characterLimit) {
    // A low surrogate just past the cut means that its high half would be left alone at the end,
    // so one more unit goes. With a limit of 5 and a pair at units 4 and 5, four units stay.
    const bool splitsPair = (units[characterLimit] & 0xFC00) == 0xDC00;
    units.resize(characterLimit - (splitsPair ? 1 : 0));
  }
  std::string cut = FromUtf16(units);
  if (cut == text_) return;
  text_ = std::move(cut);
  // An inactive field keeps the new text silently, and OnEnable shows it later.
  if (!IsActiveAndEnabled()) return;
  Show();
  Raise(onValueChanged, text_);
}

void UIInputField::OnEnable() {
  UISelectable::OnEnable();
  Show();
}

void UIInputField::OnDisable() {
  // The keyboard is shared, so a field that is disabled without having the focus must leave it
  // alone.
  if (GetFocused().Get() == this) {
    SoftKeyboard::Hide();
    SoftKeyboard::Follow(*this, false);
  }
  UISelectable::OnDisable();
}

void UIInputField::OnSelect(const PointerData& event) {
  UISelectable::OnSelect(event);
  SoftKeyboard::Follow(*this, true);
}

void UIInputField::OnDeselect(const PointerData& event) {
  UISelectable::OnDeselect(event);
  SoftKeyboard::Follow(*this, false);
  Raise(onEndEdit, text_);
}

void UIInputField::OnSubmit(const PointerData&) {
  if (GetFocused().Get() == this) SoftKeyboard::Hide();
}

void UIInputField::Show() {
  if (textComponent) textComponent->SetText(text_);
  if (placeholder) placeholder->SetEnabled(text_.empty());
}

namespace {
const auto kField = Register<UIInputField, UISelectable>()
                        .Field<&UIInputField::textComponent>()
                        .Field<&UIInputField::placeholder>()
                        .Field<&UIInputField::characterLimit>()
                        .Property<&UIInputField::GetText, &UIInputField::SetText>("text")
                        .Stored()
                        .Field<&UIInputField::onValueChanged>()
                        .Stored()
                        .Field<&UIInputField::onEndEdit>()
                        .Stored()
                        .Method<&UIInputField::GetFocused>()
                        .Method<&UIInputField::Type>();
}  // namespace

}  // namespace scenix
