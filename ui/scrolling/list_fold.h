#pragma once

#include <vector>

#include "engine/ui/layout/layout_group.h"
#include "engine/ui/widgets/button.h"

namespace Druv::UI {

// A list under a button that folds and unfolds it.
class ListFold : public scenix::Component {
 public:
  using Rectangle = scenix::Ref<scenix::UIRectangle>;

  void FoldOrExpandList();
  // Without `isTween` at once, and also when it is in that state.
  void SetFoldState(bool isFoldState, bool isTween);
  void SetButtonAngle(bool isFoldState);
  void CancelTween();
  void SetFoldAction(const scenix::Delegate<void(bool isFolded)>& tmpAction);

  float GetListHeight() const;
  void SetMaskHeight();  // to the list's, after its layout
  void AddRefreshObj(const Rectangle& obj);
  void RefreshTransform();

  void Awake() override;
  void OnDestroy() override;

  Rectangle mask;  // the frame around the list
  scenix::Ref<scenix::UIButton> expandBtn;
  Rectangle expandBtnTran;  // the arrow
  Rectangle listContent;
  std::vector<Rectangle> refreshList;  // layouts that follow the folding
  bool isFold = false;
  scenix::Delegate<void(bool isFolded)> foldAction;
  scenix::Vector3 AngleOffset{0, 0, -90};  // of the arrow when unfolded, from `foldAngle`
  scenix::Vector3 foldAngle{0};
  scenix::Ref<scenix::UIVerticalLayout> _verticalLayoutGroup;
};

}  // namespace Druv::UI
