// The sizes and places of a table's content and views.
#include <cmath>

#include "engine/base/log.h"
#include "engine/math/scalar.h"
#include "engine/ui/widgets/scroll_view.h"
#include "platform/utility/utility.h"
#include "ui/lists/scroll_rect_table.h"
#include "ui/util/mirroring.h"

namespace global::UI::PanelkitExtend {

using namespace scenix;

namespace {

constexpr float kAppearSeconds = 0.2f;
constexpr float kAppearFromBelow = 200;
constexpr float kAppearFromLeft = 100;
constexpr float kAppearScale = 0.8f;

// True when the anchors span the parent's whole length: 0 and 1 give 0 - 1 + 1 = 0, while two
// equal anchors give 1.
bool IsStretched(const UIRectangle& rectangle, int axis) {
  return rectangle.GetAnchorMin()[axis] - rectangle.GetAnchorMax()[axis] + 1 <= 0.001f;
}

// The size of the scroll view that a table stands in.
std::optional<Vector2> WindowOf(const Component& table) {
  const auto view = table.GetSceneObject()->GetComponentInParent<UIScrollView>();
  return view ? std::optional(view->GetRectangle()->GetSize()) : std::nullopt;
}

}  // namespace

// The distance from one view to the next: a view of 100 by 50 with a padding of 10 steps by 110
// and 60.
Vector2 ScrollRectTable::GetStep() const {
  return itemRect.Size() + padding;
}

// Settles the size of one view, which steps, places and the content's size are all built on.
// Without a template the former size stays.
void ScrollRectTable::CalcBounds() {
  const Ref<UIRectangle> tile = UIRectangle::Of(tileItem);
  if (!tile) return;
  Vector2 size = tile->GetSizeDelta();
  // Above 1 the width is in units. From there down to 0 it is a share of the table's width: 0.5 of
  // 300 gives 150. At 0 or less the template's own width holds. The height knows no share.
  if (tileSize.x > 1) {
    size.x = tileSize.x;
  } else if (tileSize.x > 0) {
    size.x = UIRectangle::Of(this)->GetSize().x * tileSize.x;
    // Writing the share back does not compound, since the next call computes it from the table's
    // width again.
    tile->SetSizeDelta(size);
  }
  if (tileSize.y > 0) size.y = tileSize.y;

  // A template that is stretched across a single column or row takes the content's measure.
  const int across = columns == 1 ? 0 : 1;
  if (moveContainer && (columns == 0 || columns == 1) && IsStretched(*tile, across)) {
    const Vector2 content = moveContainer->GetSize();
    size[across] = content[across];
    // The other axis borrows from the content only when neither the template nor `tileSize` gave
    // it a size.
    if (size[1 - across] <= 0) size[1 - across] = content[1 - across];
  }
  itemRect = {0, 0, size.x, size.y};
}

void ScrollRectTable::SetRangeSymbol(int itemCount) {
  if (!moveContainer) return;
  const bool isRight = direction == Direction::Right;
  // Without columns the records form one line, which runs downwards for Right and sideways for the
  // other directions.
  Vector2 cells = isRight ? Vector2(1, itemCount) : Vector2(itemCount, 1);
  if (columns > 0) {
    // A part-filled row counts as a whole one: 3 records in 2 columns make 2 rows, so views of 100
    // by 50 without padding need 200 by 100.
    const int rows = CeilToInt(static_cast<double>(itemCount) / columns);
    cells = isRight ? Vector2(rows, columns) : Vector2(columns, rows);
  }
  Vector2 size = padding + GetStep() * cells;
  if (columns > 0 && direction == Direction::Up) size.y = -size.y;
  moveContainer->SetPivot({0, 1});
  moveContainer->SetSize(Axis::Horizontal, size.x);
  moveContainer->SetSize(Axis::Vertical, size.y);
  // Must follow the resizing, because it measures the content.
  SetMaxScrollIndex();
}

// The limit counts steps, not records. Ten rows of 50 are 500 high, a window of 200 leaves 300
// hidden, and 300 / 50 gives 6. Content that fits gives 0.
void ScrollRectTable::SetMaxScrollIndex() {
  const std::optional<Vector2> window = WindowOf(*this);
  if (!window || !moveContainer) return;
  const int axis = direction == Direction::Right ? 0 : 1;
  const float hidden = std::abs(moveContainer->GetSize()[axis]) - std::abs((*window)[axis]);
  const bool isConfigured = tileSize[axis] > 1;  // below it is a share, or the template's
  const float step = isConfigured ? padding[axis] + tileSize[axis] : GetStep()[axis];
  maxScrollIndex = hidden > 0 && step != 0 ? TruncateToInt(hidden / step) : 0;
}

void ScrollRectTable::SetPageSize() {
  // The page size is worked out at the first call only, and `isInit` is left alone while the
  // automatic size is off.
  if (!isAutoSetPageSize || std::exchange(isInit, true)) return;
  const std::optional<Vector2> window = WindowOf(*this);
  const Ref<UIRectangle> tile = UIRectangle::Of(tileItem);
  if (!window || !tile || tile->GetSizeDelta().y == 0) return;
  const float rows = std::floor(window->y / tile->GetSizeDelta().y);
  // Two spare rows are added to those that fit: a window of 200 with tiles of 50 and 2 columns
  // gives 4 * 2 + 4 = 12.
  pageSize = TruncateToInt(std::abs(rows * columns) + 2.0f * columns);
}

// Of a view's middle, from the content's upper left corner.
Vector2 ScrollRectTable::GetPlace(int index) const {
  const bool isRight = direction == Direction::Right;
  Vector2 cell = isRight ? Vector2(0, index) : Vector2(index, 0);
  if (columns != 0) {
    const int row = index / columns, column = index % columns;
    cell = isRight ? Vector2(row, column) : Vector2(column, row);
  }
  // Half a view is added because places are of middles. Index 5 in one column of 100 by 50 without
  // padding gives (50, 275), returned as (50, -275) for Down.
  const Vector2 way = padding + GetStep() * cell + itemRect.Size() / 2.0f;
  if (columns != 0 && direction == Direction::Up) return way;
  // A grid that grows to the right has its first gap above the content.
  return {way.x, columns != 0 && isRight ? 2 * padding.y - way.y : -way.y};
}

void ScrollRectTable::SetPosition(const Ref<UIRectangle>& rect, int index) {
  const Ref<Transform> view = rect->GetTransform();
  view->SetParent(GetTransform(), false);
  view->SetLocalPosition({GetPlace(index), view->GetLocalPosition().z});
  // An animation that fails is logged and does not stop the layout.
  try {
    PlayAppearance(view);
  } catch (const std::exception& error) {
    Log::Warning("Tween>>>>>{0}", error.what());
  }
}

// The view must already stand at its final place, which is read here as the tween's goal before
// the view is shifted to its start. Other values of `anim` leave it where it is.
void ScrollRectTable::PlayAppearance(const Ref<Transform>& view) const {
  const Vector3 place = view->GetLocalPosition();
  if (anim == ANIM_TYPE::downToUp) {
    view->SetLocalPosition(place - Vector3(0, kAppearFromBelow, 0));
    Tween::LocalMoveY(view, place.y, kAppearSeconds)->SetEase(Ease::OutQuart);
  } else if (anim == ANIM_TYPE::rightToLeft) {
    view->SetLocalPosition(place - Vector3(kAppearFromLeft, 0, 0));
    Tween::LocalMoveX(view, place.x, kAppearSeconds)->SetEase(Ease::OutQuart);
  } else if (anim == ANIM_TYPE::scale) {
    view->SetLocalScale(Vector3(kAppearScale));
    Tween::Scale(view, Vector3(1), kAppearSeconds)->SetEase(Ease::OutBack);
  }
}

// Finds where the content must stand for the record to be at the window's edge. The content moves
// against the way the list runs.
Vector3 ScrollRectTable::GetCurPosByIndex(int index, bool needMaxScroll) const {
  if (columns < 0) return {moveContainer->GetAnchoredPosition(), 0};
  // The row limit becomes the first index of that row: with a limit of 6 and 2 columns, index 19
  // is cut to 12, which is row 6.
  if (needMaxScroll) index = std::min(index, maxScrollIndex * std::max(columns, 1));  // it is a row
  // The integer division gives all records of a row the same target. For Down with a padding of
  // 10, 2 columns and a step of 60, index 20 is row 10 and moves the content by 610.
  const Vector2 way = GetStep() * static_cast<float>(columns == 0 ? index : index / columns);
  Vector3 position = beginPosition;
  if (columns == 0 && direction == Direction::Right)
    position.y += way.y;
  else if (columns == 0)
    position.x -= way.x;
  else if (direction == Direction::Right)
    position.x -= padding.x + way.x;
  else if (direction == Direction::Down)
    position.y = std::abs(padding.y + way.y + position.y);
  else
    position.y -= padding.y + way.y + itemRect.height;
  return position;
}

void ScrollRectTable::ScrollTo(int index, float time, const Delegate<void()>& onComplete,
                               bool needMaxScroll) {
  const Vector3 target = GetCurPosByIndex(index, needMaxScroll);
  const Ref<Transform> content = moveContainer->GetTransform();
  // The tween holds this closure, and the closure holds the table, so the table stays alive until
  // the scroll is over.
  const auto complete = [self = Ref<ScrollRectTable>(this), onComplete] {
    // Emptied before the callbacks, so that a scroll started by one of them keeps its own tween.
    self->scrollTween = nullptr;
    const LuaFunction callback = onScrollToComplete;
    if (callback && callback.GetEnvironment() != nullptr) callback.Call();
    if (onComplete) onComplete();
  };
  // Stops the earlier scroll, so that two tweens do not pull the content to different targets.
  if (scrollTween) scrollTween->Kill();
  if (time > 0) {
    scrollTween =
        Tween::LocalMove(content, target, time)->SetEase(Ease::Linear)->OnComplete(complete);
  } else {
    // Without a time the callbacks run before ScrollTo returns, and `complete` also drops the
    // tween that was just stopped.
    content->SetLocalPosition(target);
    complete();
  }
}

void ScrollRectTable::MirrorUI(const Ref<Component>& rect) const {
  if (BanMirrorUI || !Druv::Script::Utility::IsRTLLanguage || !rect) return;
  if (columns > 1 && !IgnoreColumnLimitMirrorUI) return;
  Transform& place = *rect->GetTransform();
  const float scale = place.GetLocalScale().x;
  const bool isMirrored = Druv::UI::IsMirrored(place);
  if (MirrorUIDebug) {
    Log::Info("MirrorUI {0} scale.x:{1} mirrored:{2}", place.GetName(), scale, isMirrored);
  }
  // A view that is already flipped, or stands inside a flipped parent, is left alone, since a
  // second flip would undo the first.
  if (!Approximately(scale, -1) && !isMirrored) Druv::UI::SetFlipped(place, true);
}

}  // namespace global::UI::PanelkitExtend
