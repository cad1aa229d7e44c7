/*
 * Turns a CSV table into one map of texts per language and keeps UI texts showing their keys in
 * the current one. Once the game's async init is done, the manager loads the table, picks a
 * language, raises onLanguageCsvLoaded and marks itself inited. A script can load through
 * InitFromLua instead, and start-up then skips its own load. After a normal load
 * currentLanguageDic is one of the maps inside languageDic, so lookups and rewrites work on the
 * same data. Localizers subscribe to the manager and look their key up again at each event.
 */
#include "minigames/casualgame/managers/tulm_localize_mgr.h"

#include "engine/asset/asset.h"
#include "engine/base/guard.h"
#include "engine/base/log.h"
#include "engine/base/text.h"
#include "engine/base/walk.h"
#include "engine/device/system_language.h"
#include "engine/object/register.h"
#include "engine/ui/text/text.h"
#include "minigames/casualgame/root/tulm_game.h"

namespace CasualGame::lib_Pelvar {

using namespace scenix;
using TulmG::TulmGame;

namespace {

constexpr char kNoText[] = "Error";

// Has two results: Chinese and ChineseSimplified give "zh", any other value "en", whether or not
// the table has such a column.
std::string LanguageOfDevice() {
  const SystemLanguage language = GetSystemLanguage();
  return language == SystemLanguage::Chinese || language == SystemLanguage::ChineseSimplified
             ? "zh"
             : "en";
}

}  // namespace

void TulmLocalizeMgr::Start() {
  TulmGame::RegisterOnAsyncInited([self = Ref<TulmLocalizeMgr>(this)] {
    if (self) self->LoadAtStartUp();
  });
}

void TulmLocalizeMgr::LoadAtStartUp() {
  // InitFromLua has filled the maps already; loading again would replace languageDic and might
  // switch the language the script started with.
  if (!fromLua) {
    Guard([this] { LoadTable(); }, this);
    ChooseLanguage();
    onLanguageCsvLoaded();
  }
  // Set on both paths, because localizers also wait for this manager's init.
  SetAysncInitBool(true);
}

void TulmLocalizeMgr::LoadTable() {
  // Set before the check below, so that without a LanguageCsv there is still an empty map for
  // ChooseLanguage, which doesn't test for null.
  languageDic = std::make_shared<Languages>();
  if (!LanguageCsv) return Log::Error("the TulmLocalizeMgr of {0} has no LanguageCsv", GetName());
  const SharedRef<DataTable> table = ConvertCSVtoDataTable(LanguageCsv->GetText());
  // Takes the cells by value, so the table's own row stays whole and row.front() below still gives
  // the key. A header of "key", "en", "zh" becomes "en", "zh".
  const auto cleanedAfterFirst = [](DataTable::Row cells) {
    if (!cells.empty()) cells.erase(cells.begin());
    for (std::string& cell : cells) ClearTex(cell);
    return cells;
  };
  // Languages must go in before the rows, because AddTextToDic pairs cells with the languages
  // present by position.
  for (const std::string& language : cleanedAfterFirst(table->columns)) AddLanguage(language);
  for (const DataTable::Row& row : Walk(table->rows))
    AddTextToDic(row.front(), cleanedAfterFirst(row));
}

void TulmLocalizeMgr::ChooseLanguage() {
  if (!TulmGame::Instance) return;
  // A reference, so a game without a language gets the device's written into it. If the table
  // lacks that language, currentLanguageDic stays as it was, null on a first load, and
  // GetTranslate then gives "Error".
  std::string& language = TulmGame::Instance->Language;
  if (language.empty()) language = LanguageOfDevice();
  if (const auto* texts = languageDic->Find(language)) currentLanguageDic = *texts;
}

void TulmLocalizeMgr::InitFromLua() {
  Log::Info(" self.csLocalizeMgr:InitFromLua()");
  fromLua = true;
  LoadTable();
  if (!languageDic->Empty()) {
    // Being a copy, it takes rewrites without changing languageDic, and a successful
    // ChangeLanguage drops them. Maps set by ChooseLanguage or ChangeLanguage are shared, so
    // rewrites there outlast a switch to another language and back.
    currentLanguageDic = std::make_shared<Texts>(*languageDic->begin()->second);
  }
}

void TulmLocalizeMgr::ChangeLanguage(const std::string& str) {
  // An empty name, a table not yet loaded and an unknown language all give null here, and then no
  // event is raised.
  const auto* texts = str.empty() || !languageDic ? nullptr : languageDic->Find(str);
  if (texts == nullptr) return;
  currentLanguageDic = *texts;
  // Comes before the event, so that handlers find the new language in the game as well as the new
  // texts.
  if (TulmGame::Instance) TulmGame::Instance->Language = str;
  onLanguageCsvLoaded();
}

std::string TulmLocalizeMgr::GetTranslate(const std::string& key) const {
  if (!currentLanguageDic) {
    Log::Error("current dic is null :");
    return kNoText;
  }
  if (const std::string* text = currentLanguageDic->Find(key)) return *text;
  Log::Error("get not exist key :" + key);
  return kNoText;
}

std::string TulmLocalizeMgr::GetTranslateFormat(const std::string& key,
                                                const ValueList& obj) const {
  // For a missing key it is the word "Error" that gets formatted.
  return FormatValues(GetTranslate(key), obj);
}

void TulmLocalizeMgr::RewriteFromLua(const std::string& key, const std::string& text) {
  // Without a current language the pointer is null too, and the same error is logged. No event
  // follows a rewrite, so a localizer shows the new text at its next lookup.
  if (std::string* present = currentLanguageDic ? currentLanguageDic->Find(key) : nullptr)
    *present = text;
  else
    Log::Error("no such key to rewrite : " + key);
}

void TulmLocalizeMgr::AddLanguage(const std::string& lan) {
  if (!languageDic) return Log::Error("dic not exist!!");
  if (languageDic->Contains(lan)) return Log::Error("add exist language to dic：" + lan);
  languageDic->Set(lan, std::make_shared<Texts>());
}

// Gives the first text to the first language, the second to the second, and so on. With "en" and
// "zh", a lone text goes to "en" and leaves "zh" without the key, with no warning.
void TulmLocalizeMgr::AddTextToDic(const std::string& key, const std::vector<std::string>& tex) {
  if (!languageDic) return Log::Error("dic not exist!!");
  size_t stored = 0;
  auto text = tex.begin();
  const auto languages = languageDic;
  for (const auto& [language, texts] : Walk(*languages)) {
    if (text == tex.end()) break;
    if (texts->Contains(key)) {
      Log::Warning("{0} language exist key :{1}", language, key);
    } else {
      texts->Set(key, *text);
      ++stored;
    }
    // Moves on even when the key was there and kept its old text; otherwise the texts after it
    // would land in the wrong language.
    ++text;
  }
  // Three texts for two languages store 2 of 3 and warn. Texts skipped for an existing key aren't
  // counted as stored, so they lead here too.
  if (stored < tex.size()) Log::Warning("csv数据与字典不匹配,语言数据数量大于字典数量");
}

SharedRef<DataTable> TulmLocalizeMgr::ConvertCSVtoDataTable(std::string_view text) {
  return DataTable::Parse(text);
}

// For example, "Hi^ Bob\r" becomes "Hi, Bob".
void TulmLocalizeMgr::ClearTex(InOut<std::string> str) {
  str.value = Replace(Replace(str.value, "\r", ""), "^", ",");
}

// Looks the manager up on each call, so it doesn't depend on Follow having run. With an empty key
// or no manager the shown text stays.
void TulmLocalizer::SetTextFromKey() {
  const Ref<TulmLocalizeMgr> manager = TulmGame::GetMgr<TulmLocalizeMgr>();
  if (!key.empty() && manager) SetTextFromCS(manager->GetTranslate(key));
}

void TulmLocalizer::SetTextFromCS(const std::string& str) {
  text->SetText(str);
}

void TulmLocalizer::SyncText() {
  if (!text) text = GetSceneObject()->GetComponent<UIText>();
  if (text) key = text->GetText();
}

void TulmLocalizer::Start() {
  if (!text) text = GetSceneObject()->GetComponent<UIText>();
  TulmGame::RegisterOnAsyncInited([self = Ref<TulmLocalizer>(this)] {
    if (self) self->Follow();
  });
}

void TulmLocalizer::Follow() {
  manager_ = TulmGame::GetMgr<TulmLocalizeMgr>();
  if (!manager_) return;
  const auto show = Bind<&TulmLocalizer::SetTextFromKey>(Ref<TulmLocalizer>(this));
  // Both registrations are needed: with fromLua set, start-up raises no event and the first text
  // comes with the manager's init, while later changes of language come through the event.
  manager_->onLanguageCsvLoaded.Add(show);
  manager_->RegisterOnAsyncInited(show);
}

void TulmLocalizer::OnDestroy() {
  if (!manager_) return;
  // Has to bind the same method and object as Follow did, so that it matches the handler added
  // there.
  manager_->onLanguageCsvLoaded.Remove(
      Bind<&TulmLocalizer::SetTextFromKey>(Ref<TulmLocalizer>(this)));
}

namespace {

const auto kTulmLocalizeMgr = Register<TulmLocalizeMgr, TulmG::TulmBehvSingleton>()
                                  .Rank(ScrptsOrderAttribute(TulmG::EScriptsOrder::Init, -3))
                                  .Property<&TulmLocalizeMgr::_Instance>()
                                  .Field<&TulmLocalizeMgr::languageDic>()
                                  .Field<&TulmLocalizeMgr::LanguageCsv>()
                                  .Field<&TulmLocalizeMgr::onLanguageCsvLoaded>()
                                  .Field<&TulmLocalizeMgr::currentLanguageDic>()
                                  .Field<&TulmLocalizeMgr::fromLua>()
                                  .Method<&TulmLocalizeMgr::InitFromLua>()
                                  .Method<&TulmLocalizeMgr::ChangeLanguage>()
                                  .Method<&TulmLocalizeMgr::GetTranslate>()
                                  .Method<&TulmLocalizeMgr::GetTranslateFormat>()
                                  .Method<&TulmLocalizeMgr::RewriteFromLua>()
                                  .Method<&TulmLocalizeMgr::AddLanguage>()
                                  .Method<&TulmLocalizeMgr::AddTextToDic>()
                                  .Method<&TulmLocalizeMgr::ConvertCSVtoDataTable>()
                                  .Method<&TulmLocalizeMgr::ClearTex>();

const auto kLocalizer = Register<TulmLocalizer, Component>()
                            .Field<&TulmLocalizer::key>()
                            .Field<&TulmLocalizer::text>()
                            .Method<&TulmLocalizer::SetTextFromKey>()
                            .Method<&TulmLocalizer::SetTextFromCS>()
                            .Method<&TulmLocalizer::SyncText>();

}  // namespace

}  // namespace CasualGame::lib_Pelvar
