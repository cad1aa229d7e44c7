#pragma once

#include <string>

#include "engine/base/ordered_map.h"
#include "engine/ui/widgets/button.h"
#include "ui/lists/scroll_rect_table.h"

namespace Druv::Script {

// A panel with a list of the scripts' debug actions. The button of an entry runs the action that
// has the name which the entry shows. The scripts decide who gets to see it.
class DebugAction : public scenix::Component {
 public:
  void Register(const std::string& name, const scenix::LuaFunction& func);  // replaces
  void Unregister(const std::string& name);
  void UpdateList(const scenix::LuaTable& data);  // {{name = ...}, ...}; not while it is hidden

  void Show();
  void Close();  // moves it far away

  void Start() override;
  void OnEnable() override;

 private:
  static const bool kSteps;

  using List = global::UI::PanelkitExtend::ScrollRectTable;

  void InitList();
  void OnItemRender(List::Item scroll_rect_item, int index, scenix::LuaTable dataItem);
  void InvokeFunc(const std::string& funcname, scenix::Ref<global::UI::NamedParts> obj);

  scenix::OrderedMap<std::string, scenix::LuaFunction> m_callback;
  scenix::Ref<List> m_list;
  scenix::Ref<scenix::UIButton> m_closeBtn;
  scenix::Vector3 orginPos{10000, 10000, 10000};
  bool showState = false;
};

}  // namespace Druv::Script
