#pragma once

#include "engine/math/color.h"
#include "engine/ui/element.h"
#include "engine/ui/events/pointer_event.h"

namespace scenix {

class UIGraphic;
class UIImage;

enum class SelectionState { Normal, Highlighted, Pressed, Selected, Disabled };

// The tint of a control's graphic in each state.
struct StateColors {
  Color normal = kWhite;
  Color highlighted{0.96f, 0.96f, 0.96f, 1};
  Color pressed{0.78f, 0.78f, 0.78f, 1};
  Color selected{0.96f, 0.96f, 0.96f, 1};
  Color disabled{0.78f, 0.78f, 0.78f, 0.5f};
  float fadeDuration = 0.1f;
};

// The base of controls: it shows what the pointer does to it, and becomes the selected object when
// it is pressed.
class UISelectable : public UIElement,
                     public EnterHandler,
                     public ExitHandler,
                     public DownHandler,
                     public UpHandler,
                     public SelectHandler,
                     public DeselectHandler {
 public:
  // Its own flag, and the same together with the canvas groups above it.
  bool GetInteractable() const noexcept { return interactable_; }
  void SetInteractable(bool interactable);
  bool IsInteractable() const;
  // Active, enabled and interactable.
  bool IsUsable() const { return IsActiveAndEnabled() && IsInteractable(); }

  Ref<UIImage> GetImage() const;  // the target graphic, when that is an image
  SelectionState GetSelectionState() const;
  // Takes on the look of a state, until the next change.
  void ShowState(SelectionState state, bool instant);
  // Waits for the length of a fade, then takes on the look of the state that it is in.
  Routine ShowOwnStateAfterFade();

  void Awake() override;
  void OnEnable() override;
  void OnDisable() override;
  void OnPointerEnter(const PointerData& event) override;
  void OnPointerExit(const PointerData& event) override;
  void OnPointerDown(const PointerData& event) override;
  void OnPointerUp(const PointerData& event) override;
  void OnSelect(const PointerData& event) override;
  void OnDeselect(const PointerData& event) override;

  Ref<UIGraphic> targetGraphic;  // the one on its own object, unless another is given
  bool tintsGraphic = true;
  StateColors colors;

 private:
  void Change(bool& flag, bool value);

  bool interactable_ = true;
  bool isEntered_ = false;
  bool isPressed_ = false;
  bool isSelected_ = false;
};

}  // namespace scenix
