// The views of a table: binding them to records, rendering and ending them.
#include "ui/lists/scroll_rect_table.h"

#include <algorithm>
#include <optional>

#include "engine/base/limits.h"
#include "engine/math/scalar.h"
#include "engine/object/register.h"
#include "pools/game_object_pool.h"

namespace global::UI::PanelkitExtend {

using namespace scenix;

namespace {

constexpr float kOutOfSight = -10000;

// Scripts count records from 1.
int RecordNumberOf(int index) {
  // The highest int stays as it is, since adding 1 would overflow.
  return index == INT32_MAX ? index : index + 1;
}

// How many whole steps a way is long.
int StepsIn(float way, float step) {
  // A step of 0 would divide by zero, so it counts as no movement. Part steps are dropped: 250
  // over 100 gives 2.
  return step == 0 ? 0 : TruncateToInt(way / step);
}

// Gives the first match, so a search for `kFree` finds the first free view.
template <class T>
std::optional<size_t> PlaceOf(const std::vector<T>& list, const T& item) {
  const auto found = std::ranges::find(list, item);
  return found == list.end() ? std::nullopt : std::optional<size_t>(found - list.begin());
}

}  // namespace

void ScrollRectTable::Start() {
  FindReportTable();
  // Refresh returns at once until this is set.
  mStarted = true;
  if (!moveContainer) moveContainer = UIRectangle::Of(this);
  if (!tileItem)
    tileItem = GetSceneObject()->GetComponentInChildren<ScrollRectItem>(Include::Inactive);
  if (!tileItem) Log::Error("the list {0} can't show rows: it has no ScrollRectItem", GetName());
  if (moveContainer) {
    // Update measures all movement from this position, so it has to be taken before the content is
    // scrolled.
    beginPosition = {moveContainer->GetAnchoredPosition(), 0};
    moveContainer->SetPivot({0, 1});
    // Puts the template itself out of sight, or leaves that to `onPreRender`; the rows are copies
    // of it.
    PreRender(tileItem, 0);
  }
  CalcBounds();
  SetPageSize();
  if (!_data) return;
  SetRangeSymbol(recordCount);  // the data came when there was nothing to size yet
  // The page already begins at 0, so without force Scroll would return and no view would be made.
  Scroll(0, true);
}

// Turns the content's offset into the index of the first record on the page. In a grid the index
// comes out negative: 2 rows scrolled past with 3 columns give -6, and Scroll gets 6. In a single
// row or column it is used as it comes.
void ScrollRectTable::Update() {
  if (!moveContainer || !_data) return;
  currPosition = {moveContainer->GetAnchoredPosition(), 0};
  dtmove =
      direction == Direction::Down ? beginPosition - currPosition : beginPosition + currPosition;
  const Vector2 step = GetStep();
  const bool isRight = direction == Direction::Right;
  if (columns == 0) {
    headIndex = isRight ? StepsIn(dtmove.y, step.y) : StepsIn(dtmove.x, step.x);
    Scroll(headIndex, false);
  } else if (columns > 0) {
    const int rows = isRight ? StepsIn(dtmove.x, step.x) : StepsIn(dtmove.y, step.y);
    // The product is taken in double so that it can't overflow an int, and is kept above the
    // lowest int, which couldn't be negated in the next step.
    headIndex = std::max(TruncateToInt(double{1} * columns * rows), -INT32_MAX);
    // Pulled beyond its start, it shows the first page.
    if (headIndex != lastHeadIndex) Scroll(std::max(-headIndex, 0), false);
  }
  lastHeadIndex = headIndex;
}

// Does nothing while no view waits, so `onItemRenderComplete` isn't called in idle frames.
void ScrollRectTable::LateUpdate() {
  if (!unrendered_.empty()) RenderItem();
}

void ScrollRectTable::Refresh(int begin, int end) {
  if (!mStarted) return;
  if (begin < 0) {
    if (moveContainer) moveContainer->SetAnchoredPosition(beginPosition);
    currFirstIndex = 0;
    ClearPreRenderList();
    // With all views free and nothing waiting, the forced Scroll binds the first page from
    // scratch.
    std::ranges::fill(repositionTileIndexList, kFree);
    Scroll(0, true);
  } else {
    begin = Clamp(begin, currFirstIndex, currFirstIndex + pageSize);
    if (end == -1) {
      // Example: a page of 5 at 0 had views for 0 to 4 and two records were removed. This gives 3,
      // and the loop below raises it to 4, so the views of 3 and 4 are hidden as well.
      end = std::min(begin + pageSize, recordCount);
      // Also the views of records that were removed, which go out of sight by this.
      for (const int index : repositionTileIndexList) end = std::max(end, index);
    }
    DoRefresh(begin, end);
  }
  CheckShowEmpty();
}

// A view that is unknown or free has the index -1 and is skipped.
void ScrollRectTable::Refresh(const Item& item) {
  const int index = GetIndex(item);
  if (index != kFree) DoRefresh(index, index);
}

// A record beyond the page that took a free view would take it from one of the page.
void ScrollRectTable::DoRefresh(int begin, int end) {
  // Both ends are cut to the current page. The sum is taken in 64 bits because a high first index
  // plus the page size could overflow.
  for (int i = std::max(begin, currFirstIndex); i <= end && i < int64_t{currFirstIndex} + pageSize;
       ++i) {
    PreRefresh(i, currFirstIndex, currFirstIndex, true);
  }
}

void ScrollRectTable::CheckShowEmpty() {
  if (emptyItem) emptyItem->SetActive(recordCount < 1);
}

// Free views carry `kFree` in the list, so a search for that value would find one; the test keeps
// it from being returned.
ScrollRectTable::Item ScrollRectTable::GetItem(int index) const {
  const auto slot = PlaceOf(repositionTileIndexList, index);
  return index != kFree && slot ? repositionTileList[*slot] : nullptr;
}

int ScrollRectTable::GetIndex(const Item& item) const {
  const auto slot = PlaceOf(repositionTileList, item);
  return slot ? repositionTileIndexList[*slot] : kFree;
}

const std::vector<ScrollRectTable::Item>& ScrollRectTable::GetViews() const {
  return repositionTileList;
}

const std::vector<int>& ScrollRectTable::GetViewIndices() const {
  return repositionTileIndexList;
}

// Moves the page so that it begins at `newHead`, held between 0 and `recordCount`. PreRefresh has
// to be given the old head to tell which records already have a view, so `currFirstIndex` changes
// only after the loop. `pageSize` is read anew in each pass, since PreRefresh calls SetPageSize.
void ScrollRectTable::Scroll(int newHead, bool force) {
  const int head = std::max(std::min(newHead, recordCount), 0);
  const int current = currFirstIndex;
  if (head == current && !force) return;
  for (int i = head; i - head < pageSize; ++i) PreRefresh(i, head, current, force);
  currFirstIndex = head;
}

// Gives record `i` a view and queues it for rendering. Indices past the last record are bound too;
// Render passes over them, so their views stay hidden.
void ScrollRectTable::PreRefresh(int i, int newHeadIndex, int currIndex, bool force) {
  SetPageSize();
  if (pageSize > 0) CheckedCount(pageSize, "views on a page", 10'000);
  // Makes at most one copy in a call, so the page fills up as Scroll goes through its records. A
  // new copy starts free and is picked up below.
  if (std::ssize(repositionTileList) < pageSize && tileItem) {
    const auto copy = SceneObject::Instantiate(tileItem->GetSceneObject(), GetTransform());
    repositionTileList.push_back(copy->GetComponent<ScrollRectItem>());
    repositionTileIndexList.push_back(kFree);
  }
  const bool isShown = i >= currIndex && i < int64_t{currIndex} + pageSize;
  // The record was on the old page and keeps its view, with no need to render again.
  if (isShown && !force) return;
  // The record that enters at one end of the page takes the view of the one that leaves at the
  // other.
  const int leaving = isShown || newHeadIndex == currIndex
                          ? i
                          : static_cast<int>(int64_t{newHeadIndex} + currIndex + pageSize - 1 - i);
  PreRender(GetItemAndSetPreRender(leaving, i), i);
}

// Rebinds the view of `currIndex` to `newIndex`, or a free view if there is none. With neither,
// the result is null, PreRender ignores it and the record goes without a view.
ScrollRectTable::Item ScrollRectTable::GetItemAndSetPreRender(int currIndex, int newIndex) {
  auto slot = PlaceOf(repositionTileIndexList, currIndex);
  if (!slot) slot = PlaceOf(repositionTileIndexList, kFree);
  if (!slot) return nullptr;
  // The old index leaves the queue together with its view. In fast scrolling a view is therefore
  // rendered just for the record it ended up with, not for those it passed.
  unrendered_.erase(std::exchange(repositionTileIndexList[*slot], newIndex));
  unrendered_.insert(newIndex);
  return repositionTileList[*slot];
}

// A set `onPreRender` replaces the hiding, so the script has to put the view out of sight itself.
// It gets an empty record for an index past the end.
void ScrollRectTable::PreRender(const Item& item, int index) {
  if (!item) return;
  if (const LuaFunction callback = onPreRender) {
    // The view is passed as a copy, as is the callback above, because a script may change the
    // table's own ones during the call.
    return callback.Call(Item(item), RecordNumberOf(index),
                         index < recordCount ? GetRecord(index + 1) : LuaReference());
  }
  onLocalPreRender(item);
}

void ScrollRectTable::onLocalPreRender(const Item& item) {
  Transform& place = *item->GetTransform();
  const Vector3 position = place.GetLocalPosition();
  // Only x changes and the object stays active; Render places it again.
  place.SetLocalPosition({kOutOfSight, position.y, position.z});
}

void ScrollRectTable::RenderItem() {
  // Below 1 the share adds up over frames: 0.25 renders one view in every fourth frame. The
  // remainder is dropped, so 0.4 renders in every third. At 0 or less nothing is rendered.
  if (renderPerFrames < 1) {
    renderframs += renderPerFrames;
    if (renderframs >= 1) {
      renderframs = 0;
      Render();
    }
  } else {
    // Parts are rounded up: 2.5 allows 3 views in a frame, but no more than are waiting.
    const int64_t turns = std::min<int64_t>(CeilToInt(renderPerFrames), std::ssize(unrendered_));
    for (int64_t turn = 0; turn < turns; ++turn) Render();
  }
  // Also called in frames in which the share above hasn't reached 1 and no view was rendered.
  if (const LuaFunction callback = onItemRenderComplete) callback.Call();
}

void ScrollRectTable::Render() {
  // A callback earlier in the same frame may have emptied the queue.
  if (unrendered_.empty()) return;
  // The set is sorted, so the lowest index goes first. It is taken out before the callbacks run;
  // one that throws isn't repeated in the next frame.
  const int index = *unrendered_.begin();
  unrendered_.erase(unrendered_.begin());
  const Item view = GetItem(index);
  const int n = RecordNumberOf(index);
  // The list may have become shorter, or the view been freed, since the index was queued.
  if (n > recordCount || !view) return;
  SetPosition(UIRectangle::GetOrAdd(view->GetSceneObject()), index);
  if (reportError != 0)
    CallLuaFunctionItem(view, n, GetRecord(n));
  else if (const LuaFunction callback = onItemRender)
    callback.Call(view, n, GetRecord(n));
  // Runs in addition to the script's callback, not in place of it.
  if (onItemRenderCS) onItemRenderCS(view, n, GetDataFromIndex(index));
}

void ScrollRectTable::ClearPreRenderList() {
  unrendered_.clear();
}

// What waits to be rendered goes too: it would show a view that stands for no record.
void ScrollRectTable::Clear() {
  ClearPreRenderList();
  for (int i = 0; i < std::ssize(repositionTileList); ++i) {
    repositionTileIndexList[i] = kFree;
    // Here `i` is the view's place in the list, not a record that it showed.
    PreRender(Item(repositionTileList[i]), i);
  }
}

void ScrollRectTable::ItemsDispose() {
  OnItemsDispose();
}

// Ends the views one by one before the lists are emptied, as each callback is told the view's
// place in the list. To show rows again a script has to set `onItemRender` anew; the views are
// copied again from the template when needed.
void ScrollRectTable::OnItemsDispose() {
  for (int i = 0; i < std::ssize(repositionTileList); ++i)
    ItemDispose(Item(repositionTileList[i]), i);
  repositionTileList.clear();
  repositionTileIndexList.clear();
  ClearPreRenderList();
  onItemRender = {};
}

// The callback comes first, while the view still exists, and is called even for a null view. The
// lists aren't touched here; OnItemsDispose clears them when it has gone through all views.
void ScrollRectTable::ItemDispose(const Item& item, int index) {
  if (reportError != 0)
    CallLuaFunctionDispose(item, RecordNumberOf(index));
  else if (const LuaFunction callback = onItemDispose)
    callback.Call(item, RecordNumberOf(index));
  if (!item) return;
  Druv::Base::GameObjectPool::CheckRef(item->GetSceneObject());
  DestroyImmediate(item->GetSceneObject());
}

namespace {
using Table = ScrollRectTable;
using Way = Table::Direction;
using Look = Table::ANIM_TYPE;
const bool kDirections = RegisterEnum<Way, Way::Down, Way::Up, Way::Right>();
const bool kLooks =
    RegisterEnum<Look, Look::none, Look::scale, Look::rightToLeft, Look::downToUp>();
// The fields from `isInit` to `mStarted` are state worked out while the table runs, so they are
// marked as not stored. `data` is a property, so that setting it goes through ReplaceData. Values
// in the brackets are defaults for callers: Refresh without arguments gets -1 and -1 and goes back
// to the first page, and InsertData without an index appends.
const auto kTable = Register<Table, Component>()
                        .Field<&Table::direction>()
                        .Field<&Table::moveContainer>()
                        .Field<&Table::tileItem>()
                        .Field<&Table::emptyItem>()
                        .Field<&Table::columns>()
                        .Field<&Table::padding>()
                        .Field<&Table::tileSize>()
                        .Field<&Table::pageSize>()
                        .Field<&Table::isAutoSetPageSize>()
                        .Field<&Table::renderPerFrames>()
                        .Field<&Table::anim>()
                        .Field<&Table::BanMirrorUI>()
                        .Field<&Table::IgnoreColumnLimitMirrorUI>()
                        .Field<&Table::MirrorUIDebug>()
                        .Field<&Table::onItemRender>()
                        .Field<&Table::onPreRender>()
                        .Field<&Table::onItemRenderComplete>()
                        .Field<&Table::onItemDispose>()
                        .Field<&Table::onItemRenderCS>()
                        .Field<&Table::onScrollToComplete>()
                        .Field<&Table::reportError>()
                        .Field<&Table::scrollReport>()
                        .Field<&Table::onItemRenderReport>()
                        .Field<&Table::onItemDisposeReport>()
                        .Field<&Table::isInit>()
                        .NotStored()
                        .Field<&Table::recordCount>()
                        .NotStored()
                        .Field<&Table::headIndex>()
                        .NotStored()
                        .Field<&Table::currFirstIndex>()
                        .NotStored()
                        .Field<&Table::maxScrollIndex>()
                        .NotStored()
                        .Field<&Table::itemRect>()
                        .NotStored()
                        .Field<&Table::beginPosition>()
                        .NotStored()
                        .Field<&Table::currPosition>()
                        .NotStored()
                        .Field<&Table::dtmove>()
                        .NotStored()
                        .Field<&Table::mStarted>()
                        .NotStored()
                        .Property<&Table::GetData, &Table::ReplaceData>("data")
                        .Property<&Table::GetViews>("repositionTileList")
                        .Property<&Table::GetViewIndices>("repositionTileIndexList")
                        .Method<&Table::SetData>()
                        .Method<&Table::CalcPage>()
                        .Method<&Table::InsertData>(-1)
                        .Method<&Table::RemoveDataAt>()
                        .Method<&Table::RemoveChild>()
                        .Method<&Table::GetDataFromIndex>()
                        .Method<Overload<void(int, int)>(&Table::Refresh)>(-1, -1)
                        .Method<Overload<void(const Table::Item&)>(&Table::Refresh)>()
                        .Method<&Table::DoRefresh>()
                        .Method<&Table::CheckShowEmpty>()
                        .Method<&Table::GetItem>()
                        .Method<&Table::GetIndex>()
                        .Method<&Table::Scroll>(false)
                        .Method<&Table::PreRefresh>()
                        .Method<&Table::PreRender>()
                        .Method<&Table::ClearPreRenderList>()
                        .Method<&Table::Clear>()
                        .Method<&Table::ItemsDispose>()
                        .Method<&Table::OnItemsDispose>()
                        .Method<&Table::ItemDispose>()
                        .Method<&Table::CallLuaFunctionItem>()
                        .Method<&Table::CallLuaFunctionDispose>()
                        .Method<&Table::CalcBounds>()
                        .Method<&Table::SetRangeSymbol>()
                        .Method<&Table::SetMaxScrollIndex>()
                        .Method<&Table::SetPageSize>()
                        .Method<&Table::SetPosition>()
                        .Method<&Table::GetCurPosByIndex>(false)
                        .Method<&Table::ScrollTo>(0.0f, Value(), false)
                        .Method<&Table::MirrorUI>();
}  // namespace

// These methods are private. The initializer of a static member may name them, which the
// registration in the namespace above could not.
const bool ScrollRectTable::kSteps = Extend<ScrollRectTable>()
                                         .Step<&ScrollRectTable::GetItemAndSetPreRender>()
                                         .Step<&ScrollRectTable::onLocalPreRender>()
                                         .Step<&ScrollRectTable::RenderItem>()
                                         .Step<&ScrollRectTable::Render>();

}  // namespace global::UI::PanelkitExtend
