// The records of a table, and what else it asks of the scripts.
#include "luahost/lua_environment.h"
#include "luahost/lua_manager.h"
#include "ui/lists/scroll_rect_table.h"

namespace global::UI::PanelkitExtend {

using namespace scenix;

namespace {

constexpr std::string_view DataInsertStr =
    "return function(data,index,script)\r\n"
    "      if script.data==nil then script.data={} end\r\n"
    "      table.insert(script.data,index,data)\r\n"
    "  end";
// Gets the record table itself as `data`, unlike the insert snippet, which reaches it through
// `script.data`.
constexpr std::string_view DataRemoveStr =
    "return function(data,index,script)\r\n"
    "      table.remove(data,index)\r\n"
    "  end";
// Defines a global instead of returning a function, so Count runs it and then reads `onGetLen`
// back.
constexpr std::string_view DataGetLenStr =
    "onGetLen = function(data)\r\n"
    "      return data and #data\r\n"
    "  end";

// All tables share them.
LuaFunction onDataInsert;
LuaFunction onDataRemove;
LuaFunction onGetLen;

// A kept function can outlive the environment that made it, so being non-empty is not enough.
bool IsUsable(const LuaReference& kept) {
  return kept && kept.GetEnvironment() != nullptr;
}

// The function that a snippet returns, made at its first use. Empty while no scripts run.
LuaFunction Compiled(LuaFunction& kept, std::string_view snippet, const char* name) {
  LuaEnv* env = ScrollRectTable::GetLuaEnv();
  // Loading gives the chunk, and calling the chunk gives the function. Without an environment
  // `kept` becomes empty, so a later call tries again.
  if (!IsUsable(kept)) kept = env ? env->Load(snippet, name).Call<LuaFunction>() : LuaFunction();
  return kept;
}

int Count(const LuaTable& data) {
  if (!data) return 0;
  if (!IsUsable(onGetLen)) {
    LuaEnv* env = ScrollRectTable::GetLuaEnv();
    if (!env) return static_cast<int>(data.Length());
    env->Run(DataGetLenStr, "Init");
    onGetLen = env->GetGlobals().Get<LuaFunction>("onGetLen").value_or(LuaFunction());
  }
  return onGetLen.Call<int>(data);
}

}  // namespace

LuaEnv* ScrollRectTable::GetLuaEnv() {
  return Druv::Script::LuaManager::Instance ? Druv::Script::LuaEnvironment::GetIfMade() : nullptr;
}

LuaTable ScrollRectTable::GetData() const {
  return _data;
}

void ScrollRectTable::ReplaceData(const LuaTable& data) {
  TakeData(data);
  CalcPage();
}

// Takes the caller's length as the record count, where ReplaceData has the table counted.
void ScrollRectTable::SetData(const LuaTable& data, int length) {
  TakeData(data);
  recordCount = length;
  SetRangeSymbol(length);
}

// CalcBounds has to run before SetRangeSymbol, which both callers reach next, because the
// content's size is built from the item size set here.
void ScrollRectTable::TakeData(const LuaTable& data) {
  _data = data;
  Clear();
  CalcBounds();
}

void ScrollRectTable::CalcPage() {
  recordCount = Count(_data);
  SetRangeSymbol(recordCount);
}

// An index outside the present records appends: 7 on an empty list becomes 0, which is returned.
// Lua counts from 1, so the script gets 1. Views are not rendered here; that takes a Refresh.
int ScrollRectTable::InsertData(const LuaReference& record, int index) {
  if (index < 0 || index >= recordCount) index = recordCount;
  if (const LuaFunction insert = Compiled(onDataInsert, DataInsertStr, "onDataInsert")) {
    insert.Call(record, int64_t{index} + 1, Ref<ScrollRectTable>(this));
  }
  CalcPage();
  return index;
}

// Gives -1 and changes nothing unless the index names a present record. With two records, 2 is
// already outside.
int ScrollRectTable::RemoveDataAt(int index) {
  if (index < 0 || index >= recordCount) return -1;
  if (const LuaFunction remove = Compiled(onDataRemove, DataRemoveStr, "onDataRemove")) {
    remove.Call(_data, int64_t{index} + 1, Ref<ScrollRectTable>(this));
  }
  CalcPage();
  return index;
}

int ScrollRectTable::RemoveChild(const Item& item) {
  return RemoveDataAt(GetIndex(item));
}

// `n` is the Lua key, counted from 1, while GetDataFromIndex counts from 0: GetRecord(1) and
// GetDataFromIndex(0) read the same entry.
LuaReference ScrollRectTable::GetRecord(int n) const {
  return _data ? _data.Get<LuaReference>(n).value_or(LuaReference()) : LuaReference();
}

LuaTable ScrollRectTable::GetDataFromIndex(int index) const {
  return _data ? _data.Get<LuaTable>(int64_t{index} + 1).value_or(LuaTable()) : LuaTable();
}

void ScrollRectTable::FindReportTable() {
  LuaEnv* env = GetLuaEnv();
  if (!env) return;
  if (!scrollReport) {
    scrollReport = env->GetGlobals().Get<LuaTable>("scrollrect_table_report").value_or(LuaTable());
  }
  // A fresh local makes FindReport look the function up on each call. If there is none,
  // `reportError` keeps its value.
  LuaFunction decide;
  if (FindReport(decide, "getCanReportScrollRect")) reportError = decide.Call<int>(reportError);
}

LuaFunction ScrollRectTable::FindReport(LuaFunction& kept, const char* name) {
  if (!kept && scrollReport && GetLuaEnv()) {
    kept = scrollReport.Get<LuaFunction>(name).value_or(LuaFunction());
  }
  return kept;
}

// The report receives the table's own callback as its last argument and decides whether to call
// it. Without a report nothing is called here.
void ScrollRectTable::CallLuaFunctionItem(const Item& item, int n, const LuaReference& record) {
  if (const LuaFunction report = FindReport(onItemRenderReport, "onItemRender")) {
    report.Call(item, n, record, onItemRender);
  }
}

void ScrollRectTable::CallLuaFunctionDispose(const Item& item, int number) {
  if (const LuaFunction report = FindReport(onItemDisposeReport, "onItemDispose")) {
    report.Call(item, number, onItemDispose);
  }
}

// Items are disposed of first, while the dispose callback and its report are still set.
void ScrollRectTable::OnDestroy() {
  OnItemsDispose();
  _data = scrollReport = {};
  onItemRender = onItemDispose = onItemRenderComplete = onPreRender = {};
  // The insert and remove functions are shared, so other tables compile them again at their next
  // use.
  onDataRemove = onDataInsert = onItemRenderReport = onItemDisposeReport = {};
  if (const auto tween = std::exchange(scrollTween, nullptr)) tween->Kill();
}

}  // namespace global::UI::PanelkitExtend
