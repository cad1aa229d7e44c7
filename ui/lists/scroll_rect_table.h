#pragma once

#include <memory>
#include <set>
#include <vector>

#include "engine/tween/tween.h"
#include "ui/lists/scroll_rect_item.h"

namespace global::UI::PanelkitExtend {

// Shows a script's list of records in a scroll view with one page of views, however long the list.
// It stands on the content that the scroll view moves. When that moves on, the views of records
// that have left the page are bound to those that enter: they are hidden at once, and rendered by
// the scripts a few in each frame, the first on the page first.
//
//   list.onItemRender = function(view, n, record) view:Get("name").text = record.name end
//   list.data = heroes
//   list:Refresh(0, -1)
//
// An index counts from 0; callbacks get numbers, from 1. Their errors reach the caller.
//
// With `columns` 1 or more it is a grid that grows in its `direction`. With 0 it is one row, and
// for Right one column.
class ScrollRectTable : public scenix::Component {
 public:
  enum class Direction { Down, Up, Right };
  enum class ANIM_TYPE { none, scale, rightToLeft, downToUp };
  using Item = scenix::Ref<ScrollRectItem>;

  // --- The records (scroll_rect_table_data.cpp).

  // No change of them renders anything; Refresh does.
  scenix::LuaTable GetData() const;
  void ReplaceData(const scenix::LuaTable& data);
  void SetData(const scenix::LuaTable& data, int length);  // without counting them
  void CalcPage();                                         // counts them, and sizes the content
  // Appends for an index outside of the list. Answers the index that it got.
  int InsertData(const scenix::LuaReference& record, int index);
  int RemoveDataAt(int index);  // answers the index, or -1
  int RemoveChild(const Item& item);
  scenix::LuaTable GetDataFromIndex(int index) const;

  // Renders those records of the page from `begin` to `end` again; -1: for a page. With a negative
  // `begin` it goes back to the first page. Before its start it does nothing.
  void Refresh(int begin, int end);
  void Refresh(const Item& item);
  void DoRefresh(int begin, int end);
  void CheckShowEmpty();

  Item GetItem(int index) const;         // absent when the record has no view
  int GetIndex(const Item& item) const;  // -1 when it shows none
  // All views, and the index that each is bound to.
  const std::vector<Item>& GetViews() const;
  const std::vector<int>& GetViewIndices() const;

  void Scroll(int newHead, bool force);
  void PreRefresh(int i, int newHeadIndex, int currIndex, bool force);
  void PreRender(const Item& item, int index);
  void ClearPreRenderList();
  void Clear();  // hides and frees all views

  // End the views, and forget `onItemRender`.
  void ItemsDispose();
  void OnItemsDispose();
  void ItemDispose(const Item& item, int index);

  // The callbacks by way of the scripts' global table "scrollrect_table_report".
  void CallLuaFunctionItem(const Item& item, int n, const scenix::LuaReference& record);
  void CallLuaFunctionDispose(const Item& item, int number);

  // --- Sizes and places (scroll_rect_table_layout.cpp).
  void CalcBounds();
  void SetRangeSymbol(int itemCount);
  void SetMaxScrollIndex();
  void SetPageSize();
  void SetPosition(const scenix::Ref<scenix::UIRectangle>& rect, int index);
  scenix::Vector3 GetCurPosByIndex(int index, bool needMaxScroll) const;
  // At once, when `time` is not above 0. A later call cancels this one and its callbacks.
  void ScrollTo(int index, float time, const scenix::Delegate<void()>& onComplete,
                bool needMaxScroll);
  void MirrorUI(const scenix::Ref<scenix::Component>& rect) const;  // for right-to-left languages

  void Start() override;
  void Update() override;
  void LateUpdate() override;
  void OnDestroy() override;

  Direction direction = Direction::Down;
  scenix::Ref<scenix::UIRectangle> moveContainer;  // the content; absent: its own rectangle
  Item tileItem;                                   // the template; absent: the first below it
  scenix::Ref<scenix::SceneObject> emptyItem;      // shown when there are no records
  int columns = 0;
  scenix::Vector2 padding{0};
  // Of a view; 0: the template's. A width up to 1 is a share of the table's.
  scenix::Vector3 tileSize{0, 0, 1};
  int pageSize = 5;
  bool isAutoSetPageSize = false;
  bool isInit = false;        // the page size was worked out
  float renderPerFrames = 1;  // may be below 1
  ANIM_TYPE anim = ANIM_TYPE::none;
  bool BanMirrorUI = false;
  bool IgnoreColumnLimitMirrorUI = false;
  bool MirrorUIDebug = false;

  scenix::LuaFunction onItemRender;          // (view, n, record)
  scenix::LuaFunction onPreRender;           // the same, in place of hiding the view
  scenix::LuaFunction onItemRenderComplete;  // after each frame's renders
  scenix::LuaFunction onItemDispose;         // (view, the view's number)
  scenix::Delegate<void(Item item, int n, scenix::LuaTable record)> onItemRenderCS;
  static inline scenix::LuaFunction onScrollToComplete;

  int reportError = 0;  // not 0: callbacks go through `scrollReport`
  scenix::LuaTable scrollReport;
  scenix::LuaFunction onItemRenderReport;
  scenix::LuaFunction onItemDisposeReport;

  int recordCount = 0;
  int headIndex = 0;       // by the scroll position; negative in a grid
  int currFirstIndex = 0;  // of the page that the views stand for
  int maxScrollIndex = 0;
  scenix::Rect itemRect;
  scenix::Vector3 beginPosition{0};
  scenix::Vector3 currPosition{0};
  scenix::Vector3 dtmove{0};
  bool mStarted = false;

  static scenix::LuaEnv* GetLuaEnv();  // null while no scripts run

 private:
  static const bool kSteps;

  static constexpr int kFree = -1;

  scenix::LuaReference GetRecord(int n) const;
  void TakeData(const scenix::LuaTable& data);
  void FindReportTable();
  scenix::LuaFunction FindReport(scenix::LuaFunction& kept, const char* name);

  Item GetItemAndSetPreRender(int currIndex, int newIndex);
  void onLocalPreRender(const Item& item);
  void RenderItem();
  void Render();

  scenix::Vector2 GetStep() const;  // from one view to the next
  scenix::Vector2 GetPlace(int index) const;
  void PlayAppearance(const scenix::Ref<scenix::Transform>& view) const;

  scenix::LuaTable _data;
  std::vector<Item> repositionTileList;
  std::vector<int> repositionTileIndexList;  // as long as that
  std::set<int> unrendered_;  // of the indices above; the page is filled from its beginning
  int lastHeadIndex = 0;
  float renderframs = 0;
  scenix::Tween::Handle scrollTween;
};

}  // namespace global::UI::PanelkitExtend
