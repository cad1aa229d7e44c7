/*
 * Folds a list by moving it up by its own height while the mask around it shrinks to nothing, and
 * unfolds it the other way round. A click reaches FoldOrExpandList, which asks SetFoldState for
 * the opposite of isFold; that moves list and mask, turns the arrow and tells foldAction. While a
 * tween runs, each step rebuilds the layouts around the list so that they follow. Awake connects
 * the button and needs listContent and expandBtn to be set by then.
 */
#include "ui/scrolling/list_fold.h"

#include <algorithm>

#include "engine/object/register.h"
#include "engine/tween/tween.h"

namespace Druv::UI {

using namespace scenix;

namespace {
constexpr float kFoldSeconds = 0.5f;
}  // namespace

void ListFold::Awake() {
  _verticalLayoutGroup = listContent->GetSceneObject()->GetComponent<UIVerticalLayout>();
  expandBtn->onClick->AddListener(Bind<&ListFold::FoldOrExpandList>(Ref<ListFold>(this)));
}

// Tweens are stopped first, as their steps call back into this component. The button may be gone
// before it, hence the check.
void ListFold::OnDestroy() {
  CancelTween();
  if (expandBtn && expandBtn->onClick) {
    expandBtn->onClick->RemoveListener(Bind<&ListFold::FoldOrExpandList>(Ref<ListFold>(this)));
  }
}

void ListFold::FoldOrExpandList() {
  SetFoldState(!isFold, true);
}

// With a list 80 high, folding aims at y = 80 and a mask scale of 0, unfolding at y = 0 and a
// scale of 1. A tweened call for the present state does nothing; an untweened one applies
// everything again and calls foldAction again.
void ListFold::SetFoldState(bool isFoldState, bool isTween) {
  if (isTween && isFoldState == isFold) return;
  const float y = isFoldState ? GetListHeight() : 0;
  const Vector3 scale(1, isFoldState ? 0 : 1, 0);
  const Ref<Transform> list = listContent->GetTransform(), frame = mask->GetTransform();
  // A tween still under way would pull against the new one or overwrite the values set at once.
  // The new tween goes on from where the old one stopped.
  CancelTween();
  if (isTween) {
    Tween::LocalMoveY(list, y, kFoldSeconds);
    Tween::Scale(frame, scale, kFoldSeconds)
        ->OnStep(Bind<&ListFold::RefreshTransform>(Ref<ListFold>(this)));
  } else {
    list->SetLocalPosition({0, y, 0});
    frame->SetLocalScale(scale);
  }
  SetButtonAngle(isFoldState);
  // Set at once and not at the tween's end, so a click halfway turns the movement round, and
  // before foldAction, so the callback sees the new state.
  isFold = isFoldState;
  if (foldAction) foldAction(isFoldState);
}

// With the default angles the arrow stands at 0 when folded and at -90 about z when unfolded.
void ListFold::SetButtonAngle(bool isFoldState) {
  expandBtnTran->GetTransform()->SetLocalEulerAngles(isFoldState ? foldAngle
                                                                 : foldAngle + AngleOffset);
}

void ListFold::CancelTween() {
  for (const Rectangle& part : {listContent, mask}) {
    if (part) Tween::KillAll(part->GetSceneObject());
  }
}

void ListFold::SetFoldAction(const Delegate<void(bool)>& tmpAction) {
  foldAction = tmpAction;
}

float ListFold::GetListHeight() const {
  return listContent->GetSizeDelta().y;
}

// The list's height comes from its layout, so the layout is rebuilt before the height is read. The
// mask keeps its width.
void ListFold::SetMaskHeight() {
  UILayout::RebuildNow(_verticalLayoutGroup->GetRectangle());
  mask->SetSizeDelta({mask->GetSizeDelta().x, GetListHeight()});
}

// Leaves out null and repeats, so a tween step doesn't rebuild the same layout twice.
void ListFold::AddRefreshObj(const Rectangle& obj) {
  if (obj && std::ranges::count(refreshList, obj) == 0) refreshList.push_back(obj);
}

// Rebuilds its own layout first, then the others in the order in which they were added.
void ListFold::RefreshTransform() {
  UILayout::RebuildNow(UIRectangle::Of(this));
  for (const Rectangle& rectangle : refreshList) UILayout::RebuildNow(rectangle);
}

namespace {
const auto kListFold = Register<ListFold, Component>()
                           .Field<&ListFold::mask>()
                           .Field<&ListFold::expandBtn>()
                           .Field<&ListFold::expandBtnTran>()
                           .Field<&ListFold::listContent>()
                           .Field<&ListFold::refreshList>()
                           .Field<&ListFold::isFold>()
                           .Field<&ListFold::foldAction>()
                           .Field<&ListFold::AngleOffset>()
                           .Field<&ListFold::foldAngle>()
                           .Field<&ListFold::_verticalLayoutGroup>()
                           .Method<&ListFold::FoldOrExpandList>()
                           .Method<&ListFold::SetFoldState>()
                           .Method<&ListFold::SetButtonAngle>()
                           .Method<&ListFold::CancelTween>()
                           .Method<&ListFold::SetFoldAction>()
                           .Method<&ListFold::GetListHeight>()
                           .Method<&ListFold::SetMaskHeight>()
                           .Method<&ListFold::AddRefreshObj>()
                           .Method<&ListFold::RefreshTransform>();
}  // namespace

}  // namespace Druv::UI
