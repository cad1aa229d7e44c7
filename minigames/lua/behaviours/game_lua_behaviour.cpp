#include "minigames/lua/behaviours/game_lua_behaviour.h"

#include "engine/object/register.h"
#include "minigames/base/script_table.h"

namespace global {

using namespace scenix;

namespace {

template <class Kind>
void FillKind(Kind& kind) {
  kind.byName = std::make_shared<typename decltype(kind.byName)::element_type>();
  kind.arraysByName = std::make_shared<typename decltype(kind.arraysByName)::element_type>();
  AddByName(kind.byName, kind.slots);
  AddByName(kind.arraysByName, kind.arraySlots);
}

template <class... Kinds>
void FillKinds(InjectedKinds<Kinds...>& kinds) {
  (FillKind<Kinds>(kinds), ...);
}

}  // namespace

GameLuaBehaviour::GameLuaBehaviour() : LuaDrivenComponent("Zerk_Perfect_Base_") {}

void GameLuaBehaviour::Fill() {
  FillKinds(*this);
}

LuaDrivenComponent::LookUp GameLuaBehaviour::GetLookUp(Callback callback) const {
  if (callback == Callback::Update) return LookUp::AtBinding;
  return callback > Callback::Update ? LookUp::UntilFound : LookUp::EveryCall;
}

void GameLuaBehaviour::OnBound() {
  LookUpBothWays(Callback::Update);
  fun_triggerenter = zerk::FindFunction(curLuaTable, GetCallbackName(ContactKind::TriggerEnter));
}

void GameLuaBehaviour::OnContact(const Contact& contact) {
  if (contact.kind == ContactKind::TriggerEnter)
    CallWithContact(fun_triggerenter, contact);
  else
    LuaDrivenComponent::OnContact(contact);
}

namespace {

const auto kAnimation =
    Register<InjectionFlowixAnimation>().Field<&InjectionFlowixAnimation::name>();
const auto kAnimations =
    Register<InjectionFlowixAnimationArray>().Field<&InjectionFlowixAnimationArray::name>();

// The other kinds are in injection_classes.cpp and injection_values.cpp.
const auto kBehaviour = Register<GameLuaBehaviour, LuaDrivenComponent>()
                            .Field<&GameLuaBehaviour::isStaticType>()
                            .Field<&GameLuaBehaviour::FlowixAnimationObj>()
                            .Field<&GameLuaBehaviour::FlowixAnimationObjAry>();

}  // namespace

}  // namespace global
