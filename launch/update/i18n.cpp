/*
 * Turns keys into the texts of packaged JSON tables and puts them into text elements. A lookup
 * goes from the static GetText through the living manager to the table of the system's language,
 * then to the default table, and ends with the key itself. The default table is read when the
 * manager awakes, a language's table at its first use. The registrations at the end open all of
 * this to scripts and scenes.
 */
#include "launch/update/i18n.h"

#include "engine/asset/asset.h"
#include "engine/base/log.h"
#include "engine/object/register.h"
#include "engine/ui/text/text.h"
#include "launch/fetch/documents.h"

namespace global {

using scenix::Log;
using scenix::SystemLanguage;
using scenix::Value;

namespace {

// The paths are those that packages have, odd as some are.
constexpr std::pair<SystemLanguage, const char*> kSupportedLanguages[] = {
    {SystemLanguage::ChineseSimplified, "i18n/zh_CN"},
    {SystemLanguage::Chinese, "i18n/zh_CN"},
    {SystemLanguage::ChineseTraditional, "i18n/zh_HK "},
    {SystemLanguage::English, "i18n/en_US"},
    {SystemLanguage::Indonesian, "i18n/id_ID"},
    {SystemLanguage::Vietnamese, "i18n/vn_VN"},
    {SystemLanguage::Thai, "i18n/th_TH"},
    {SystemLanguage::Korean, "i18n/th_KR"},
    {SystemLanguage::Japanese, "i18n/th_JA"},
    {SystemLanguage::Dutch, "i18n/nl_NL"}};

// Null when it is missing or no table.
I18NManager::Table ReadTable(const std::string& path) {
  const auto asset = scenix::Resources::Load<scenix::TextAsset>(path);
  return asset ? Launch::ParseMap(asset->GetText()) : nullptr;
}

}  // namespace

// Two languages may share a path, as ChineseSimplified and Chinese do. They then also share one
// entry in the manager's tables, which are kept by path.
std::optional<std::string> I18NConfig::GetLanguageResPath(SystemLanguage language) {
  for (const auto& [supported, path] : kSupportedLanguages) {
    if (supported == language) return path;
  }
  return std::nullopt;
}

// Leaves default_ set in each case: when the default table can't be read, an empty one takes its
// place and lookups fall through to the key.
void I18NManager::Awake() {
  Instance = this;
  default_ = ReadTable("i18n/default");
  if (default_) return;
  Log::Error("解析国际化文本文件失败 i18n/default");
  default_ = std::make_shared<scenix::ValueMap>();
}

void I18NManager::OnDestroy() {
  default_ = nullptr;
  languages_.clear();
  // Another manager may have awoken before this one goes. Instance then belongs to that one and
  // must stay.
  if (Instance == scenix::Ref<I18NManager>(this)) Instance = nullptr;
}

// The language is asked for at each call, so a change of it takes effect at the next lookup.
I18NManager::Table I18NManager::GetCurrStrings() {
  const auto path = I18NConfig::GetLanguageResPath(scenix::GetSystemLanguage());
  if (!path) return default_;
  if (const auto known = languages_.find(*path); known != languages_.end()) return known->second;
  const Table table = ReadTable(*path);
  // A table that can't be read isn't remembered. The default one stands in for it, and the next
  // lookup tries to read it again.
  return table ? languages_[*path] = table : default_;
}

std::string I18NManager::LookUp(const std::string& key) {
  for (const Table& table : {GetCurrStrings(), default_}) {
    // A value need not be text: a 7 in the table comes back as "7".
    if (const Value* text = table ? table->Find(key) : nullptr) return scenix::ToText(*text);
  }
  return key;
}

std::string I18NManager::GetText(const std::string& key) try {
  if (Instance) return Instance->LookUp(key);
  Log::Warning("国际化化异常:" + key);
  return key;
} catch (const std::exception& error) {
  Log::Warning("国际化化异常 {0} - {1}", key, error.what());
  return key;
}

void I18NText::Awake() {
  text_ = GetSceneObject()->GetComponent<scenix::UIText>();
}

void I18NText::Start() {
  SetText(_i18nKey);
}

const std::string& I18NText::GetKey() const {
  return _i18nKey;
}

void I18NText::SetKey(const std::string& key) {
  // Before Awake there is no text element yet, so keeping the key is what lets Start show it.
  _i18nKey = key;
  SetText(key);
}

// A scene sets the key before Awake; it is then shown at the start.
void I18NText::SetText(const std::string& key) {
  if (text_) text_->SetText(key.empty() ? "" : I18NManager::GetText(key));
}

namespace {

const auto kConfig = scenix::Register<I18NConfig>().Method<&I18NConfig::GetLanguageResPath>();
const auto kManager = scenix::Register<I18NManager, scenix::Component>()
                          .Field<&I18NManager::Instance>()
                          .Method<&I18NManager::GetText>()
                          .Method<&I18NManager::GetCurrStrings>();
const auto kText = scenix::Register<I18NText, scenix::Component>()
                       .Property<&I18NText::GetKey, &I18NText::SetKey>("i18nKey")
                       .Property<&I18NText::GetKey, &I18NText::SetKey>("_i18nKey")
                       .Stored()
                       .Method<&I18NText::SetText>();

}  // namespace

}  // namespace global
