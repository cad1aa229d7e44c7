#include "tools/diagnostics/debug_action.h"

#include "engine/object/register.h"
#include "engine/scene/scene_object.h"
#include "engine/ui/text/text.h"

namespace Druv::Script {

using namespace scenix;
using global::UI::PanelkitExtend::ScrollRectItem;

namespace {

template <class T>
Ref<T> FindBelow(const Component& panel, std::string_view path) {
  const Ref<Transform> place = panel.GetTransform()->Find(path);
  return place ? place->GetSceneObject()->GetComponent<T>() : nullptr;
}

Ref<UIText> LabelOf(const ScrollRectItem* item) {
  return item == nullptr ? nullptr : dynamic_cast<UIText*>(item->Get("desc").Get());
}

}  // namespace

void DebugAction::Register(const std::string& name, const LuaFunction& func) {
  m_callback.Set(name, func);
}

void DebugAction::Unregister(const std::string& name) {
  m_callback.Erase(name);
}

void DebugAction::UpdateList(const LuaTable& data) {
  if (!m_list || !showState) return;
  m_list->ReplaceData(data);
  m_list->Refresh(0, -1);
}

void DebugAction::Show() {
  if (!std::exchange(showState, true)) GetTransform()->SetLocalPosition({0, 0, 0});
}

void DebugAction::Close() {
  if (std::exchange(showState, false)) GetTransform()->SetLocalPosition(orginPos);
}

void DebugAction::Start() {
  m_closeBtn = FindBelow<UIButton>(*this, "closeBtn");
  m_list = FindBelow<List>(*this, "Bg/root/List/Viewport/Content");
  m_closeBtn->onClick->AddListener(Bind<&DebugAction::Close>(Ref(this)));
  InitList();
}

void DebugAction::OnEnable() {
  if (m_list) m_list->Refresh(0, -1);
}

void DebugAction::InitList() {
  if (m_list) m_list->onItemRenderCS = Bind<&DebugAction::OnItemRender>(Ref(this));
}

void DebugAction::OnItemRender(List::Item scroll_rect_item, int, LuaTable dataItem) {
  LabelOf(scroll_rect_item.Get())->SetText(dataItem.Get<std::string>("name").value_or(""));
  scroll_rect_item->InvokeFunc = Bind<&DebugAction::InvokeFunc>(Ref(this));
}

void DebugAction::InvokeFunc(const std::string& funcname, Ref<global::UI::NamedParts> obj) {
  if (funcname != "onBtnEvent") return;
  const LuaFunction* action =
      m_callback.Find(LabelOf(dynamic_cast<ScrollRectItem*>(obj.Get()))->GetText());
  // A copy, for an action may unregister itself.
  if (action != nullptr && *action) LuaFunction(*action).Call();
}

namespace {
const auto kDebugAction = Register<DebugAction, Component>()
                              .Method<&DebugAction::Register>()
                              .Method<&DebugAction::Unregister>()
                              .Method<&DebugAction::UpdateList>()
                              .Method<&DebugAction::Show>()
                              .Method<&DebugAction::Close>();
}  // namespace

const bool DebugAction::kSteps = scenix::Extend<DebugAction>()
                                     .Step<&DebugAction::InitList>()
                                     .Step<&DebugAction::OnItemRender>()
                                     .Step<&DebugAction::InvokeFunc>();

}  // namespace Druv::Script
