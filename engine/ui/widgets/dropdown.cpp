/*
 * Keeps the index of one chosen option, writes that option's text to the caption and raises an
 * event when the index changes. Clicks go through SetValue, and enabling only refreshes the
 * caption.
 */
#include "engine/ui/widgets/dropdown.h"

#include <algorithm>
#include <utility>

#include "engine/object/register.h"
#include "engine/ui/text/text.h"

namespace scenix {

void UIDropdown::SetValue(int index) {
  // With three options, 5 becomes 2. With none, the upper bound is -1 and the outer max still
  // gives 0.
  index = std::max(0, std::min(index, static_cast<int>(options.size()) - 1));
  if (std::exchange(value_, index) == index) return;
  ShowChoice();
  Raise(onValueChanged, index);
}

void UIDropdown::OnEnable() {
  UISelectable::OnEnable();
  ShowChoice();
}

void UIDropdown::OnPointerClick(const PointerData&) {
  // After the last option it starts again: with three options, 2 goes to 0.
  if (IsUsable()) SetValue(std::cmp_less(value_ + 1, options.size()) ? value_ + 1 : 0);
}

void UIDropdown::ShowChoice() const {
  if (captionText && std::cmp_less(value_, options.size())) {
    captionText->SetText(options[static_cast<size_t>(value_)]);
  }
}

static const auto kDropdown = Register<UIDropdown, UISelectable>()
                                  .Field<&UIDropdown::options>()
                                  .Field<&UIDropdown::captionText>()
                                  .Field<&UIDropdown::onValueChanged>()
                                  .Stored()
                                  .Property<&UIDropdown::GetValue, &UIDropdown::SetValue>("value")
                                  .Stored();

}  // namespace scenix
