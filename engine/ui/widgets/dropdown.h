#pragma once

#include <string>
#include <vector>

#include "engine/ui/widgets/button.h"

namespace scenix {

class UIText;

// One choice out of several. It unfolds no list: a click goes on to the next option.
class UIDropdown final : public UISelectable, public ClickHandler {
 public:
  int GetValue() const noexcept { return value_; }
  void SetValue(int index);  // cut to the options; a change is raised

  void OnEnable() override;
  void OnPointerClick(const PointerData& event) override;

  std::vector<std::string> options;
  Ref<UIText> captionText;  // shows the chosen one
  WidgetEvent<int> onValueChanged = MakeEvent<int>();

 private:
  void ShowChoice() const;

  int value_ = 0;
};

}  // namespace scenix
