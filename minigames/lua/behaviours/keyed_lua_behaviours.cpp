#include "minigames/lua/behaviours/keyed_lua_behaviours.h"

#include "assets/bundles/track_events.h"
#include "engine/base/log.h"
#include "luahost/lua_environment.h"
#include "minigames/base/script_table.h"

namespace global {

using namespace scenix;
using Druv::Script::LuaEnvironment;

namespace {

constexpr int32_t kIndentedJson = 1;

template <class T>
void Inject(const SharedSlots<KeyedSlot<T>>& slots, ByName<SharedRef<KeyedSlot<T>>>& map,
            const LuaTable& table) {
  map = std::make_shared<OrderedMap<std::string, SharedRef<KeyedSlot<T>>>>();
  AddByName(map, slots);
  for (const auto& [name, slot] : *map) table.Set(name, slot->value);
}

}  // namespace

GameLuaBehaviour_3::GameLuaBehaviour_3() : KeyedLuaBehaviour("") {
  isStaticType = false;
}

void GameLuaBehaviour_3::TrackEvent(const std::string& ev, const SharedRef<ValueMap>& dic,
                                    int32_t jsonModule) {
  Druv::Base::Analytics::TrackEvent(ev, dic, jsonModule);
}

template <class Work>
void GameLuaBehaviour_3::Reporting(const Work& work) try {
  work();
} catch (const Error& error) {
  const ValueMap failure = {{"Message", error.what()}, {"StackTrace", error.Trace()}};
  TrackEvent(
      "StandAlongGameError",
      std::make_shared<ValueMap>(ValueMap{{"error", failure}, {"luaname", AwakeStartLuaSrcName}}),
      kIndentedJson);
}

void GameLuaBehaviour_3::Awake() {
  Reporting([this] {
    luaData = LuaEnvironment::LuaEnv()->NewTable();
    LuaDrivenComponent::Awake();
    MakeInstance();
    LuaDrivenComponent::ForwardLifeCycle(Callback::Awake);
  });
}

void GameLuaBehaviour_3::Fill() {
  KeyedLuaBehaviour::Fill();
  for (const auto& [key, object] : *objDic) luaData.Set(key, object);
  Inject(longObj, longObjDic, luaData);
  Inject(stringObj, stringObjDic, luaData);
  Inject(doubleObj, doubleObjDic, luaData);
}

void GameLuaBehaviour_3::MakeInstance() {
  if (AwakeStartLuaSrcName.empty()) return Log::Warning("AwakeStartLuaSrcName is string.Empty");
  // The name is an argument, never program text. The count tells nothing from nil.
  const LuaTable made = LuaEnvironment::LuaEnv()
                            ->Load(R"(local function Counted(...)
                                        return {count = select("#", ...), ...}
                                      end
                                      return Counted(require((...)):New()))")
                            .Call<LuaTable>(AwakeStartLuaSrcName);
  if (made.Get<int32_t>("count") == 0) return Log::Warning("objectarr is null");
  curLuaTable = made.Get<LuaTable>(1).value_or(LuaTable());
}

void GameLuaBehaviour_3::ForwardLifeCycle(Callback callback) {
  Reporting([&] { LuaDrivenComponent::ForwardLifeCycle(callback); });
}

void GameLuaBehaviour_3::OnContact(const Contact& contact) {
  Reporting([&] { LuaDrivenComponent::OnContact(contact); });
}

namespace {

template <class T>
Registration<T, LuaDrivenComponent> RegisterKeyed() {
  T::template RegisterFor<T>();
  return Register<T, LuaDrivenComponent>()
      .template Field<&T::objDic>("objDic")
      .template MethodNamed<&T::Add>("Add")
      .template MethodNamed<&T::Remove>("Remove")
      .template MethodNamed<&T::Clear>("Clear")
      .template MethodNamed<&T::Sort>("Sort");
}

const bool kRecords[] = {
    GameLuaObjectData::RegisterAs("GameLuaObjectData", "GameLuaObjectDataComparer"),
    GameLuaObjectData_3::RegisterAs("GameLuaObjectData_3", "GameLuaObjectDataComparer_3"),
    RegisterSlot<KeyedSlot<int64_t>>("Injectionlong_3"),
    RegisterSlot<KeyedSlot<std::string>>("Injectionstring_3"),
    RegisterSlot<KeyedSlot<double>>("Injectiondouble_3")};

const auto kNew =
    RegisterKeyed<GameLuaBehaviour_New>().Field<&GameLuaBehaviour_New::isStaticType>();

const auto kThird = RegisterKeyed<GameLuaBehaviour_3>()
                        .Field<&GameLuaBehaviour_3::curLuaTable>()
                        .Field<&GameLuaBehaviour_3::luaData>()
                        .Field<&GameLuaBehaviour_3::longObj>()
                        .Stored()
                        .Field<&GameLuaBehaviour_3::longObjDic>()
                        .Field<&GameLuaBehaviour_3::stringObj>()
                        .Stored()
                        .Field<&GameLuaBehaviour_3::stringObjDic>()
                        .Field<&GameLuaBehaviour_3::doubleObj>()
                        .Stored()
                        .Field<&GameLuaBehaviour_3::doubleObjDic>()
                        .Field<&GameLuaBehaviour_3::isShowTableV>()
                        .Method<&GameLuaBehaviour_3::TrackEvent>();

}  // namespace

}  // namespace global
