#include "minigames/lua/texts/tiny_lang.h"

#include "engine/base/log.h"
#include "engine/object/register.h"
#include "minigames/base/script_table.h"
#include "minigames/lua/lua_env_handle.h"
#include "minigames/lua/texts/text_widget.h"

namespace TinyStaticData {

using namespace scenix;

std::string TinyLang::GetAbPath(const std::string& gameName) {
  return "casualgame/" + gameName + "/tablecsv/lang.csv";
}

void TinyLang::Init() {
  GetLuaEnv();
  GetLangTable();
}

void TinyLang::GetLuaEnv() {
  if (globals.GetEnvironment() != nullptr) return;
  LuaEnv* environment = Druv::Script::LuaEnvHandle::GetMain();
  if (environment == nullptr) return Log::Error("LuaVmManager.Instance is null.");
  globals = environment->GetGlobals();
  parserLangTextComplete = false;
}

bool TinyLang::HasTable() noexcept {
  return langTable.GetEnvironment() != nullptr;
}

LuaTable TinyLang::GetLangTable() {
  if (HasTable()) return langTable;
  GetLuaEnv();
  const auto data =
      globals.GetEnvironment() ? globals.Get<LuaTable>("Tiny_Data_Mid") : std::nullopt;
  langTable = data ? data->Get<LuaTable>("Lang").value_or(LuaTable()) : LuaTable();
  if (!data)
    Log::Error("can not find tiny_data_mid");
  else if (!langTable)
    Log::Error("can not find Lang table in tiny_data_mid");
  return langTable;
}

void TinyLang::ParserLangText(const std::string& text) {
  if (!HasTable()) return Log::Error("try call Init() correctly first");
  const LuaFunction parse = zerk::FindFunction(langTable, "ParserText");
  if (!parse) return Log::Error("can not find  ParserText() in lang table");
  parse.Call(text);
  parserLangTextComplete = true;
}

bool TinyLang::LangCompleted() {
  return HasTable() && parserLangTextComplete;
}

std::string TinyLang::Get(int32_t id) {
  if (HasTable()) {
    const LuaFunction get = zerk::FindFunction(langTable, "GetLang");
    if (get) return get.Call<std::string>(false, id);
    Log::Error("can not find  GetLang() in lang table ");
  }
  Log::Error("try call Init()  correctly first");
  return {};
}

namespace {
const auto kLang = Register<TinyLang>()
                       .Method<&TinyLang::GetAbPath>()
                       .Method<&TinyLang::Init>()
                       .Method<&TinyLang::GetLuaEnv>()
                       .Method<&TinyLang::GetLangTable>()
                       .Method<&TinyLang::ParserLangText>()
                       .Property<&TinyLang::LangCompleted>()
                       .Method<&TinyLang::Get>();
}

}  // namespace TinyStaticData

namespace global {

using TinyStaticData::TinyLang;

void TinyLocalizationText::Awake() {
  widget_ = zerk::TextWidgetBeside(*this);
}

void TinyLocalizationText::Start() {
  StartRoutine(ShowWhenComplete());
}

scenix::Routine TinyLocalizationText::ShowWhenComplete() {
  co_await scenix::Until(&TinyLang::LangCompleted);
  if (widget_) widget_->SetText(TinyLang::Get(id));
}

namespace {
const auto kText =
    scenix::Register<TinyLocalizationText, scenix::Component>().Field<&TinyLocalizationText::id>();
}

}  // namespace global
