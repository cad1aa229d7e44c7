#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/object/method_shape.h"
#include "minigames/casualgame/managers/data_table.h"

namespace scenix {
class TextAsset;
class UIText;
}  // namespace scenix

namespace CasualGame::lib_Pelvar {

// The texts of a casual game: a DataTable with the keys in its first column and a language in each
// further one. "^" in a text stands for a comma. It is read when the scene is inited.
class TulmLocalizeMgr : public TulmG::TulmManager<TulmLocalizeMgr> {
 public:
  using Texts = scenix::OrderedMap<std::string, std::string>;
  using Languages = scenix::OrderedMap<std::string, scenix::SharedRef<Texts>>;

  scenix::SharedRef<Languages> languageDic;
  scenix::Ref<scenix::TextAsset> LanguageCsv;
  scenix::Event<> onLanguageCsvLoaded;  // also after each change of language
  scenix::SharedRef<Texts> currentLanguageDic;
  bool fromLua = false;

  // Reads the table now, in place of later. The texts are then a copy of the first language's.
  void InitFromLua();
  void ChangeLanguage(const std::string& str);  // nothing for one that the table lacks

  // Both give "Error", after a log line, when there is no such text.
  std::string GetTranslate(const std::string& key) const;
  std::string GetTranslateFormat(const std::string& key, const scenix::ValueList& obj) const;
  void RewriteFromLua(const std::string& key, const std::string& text);

  void AddLanguage(const std::string& lan);
  void AddTextToDic(const std::string& key, const std::vector<std::string>& tex);  // by language
  static scenix::SharedRef<DataTable> ConvertCSVtoDataTable(std::string_view text);
  static void ClearTex(scenix::InOut<std::string> str);

  void Start() override;

 private:
  void LoadAtStartUp();
  void LoadTable();
  void ChooseLanguage();
};

// Shows the text of its key, in whatever language is the current one.
class TulmLocalizer : public scenix::Component {
 public:
  std::string key;
  scenix::Ref<scenix::UIText> text;  // the one beside it, unless it is set

  void SetTextFromKey();
  void SetTextFromCS(const std::string& str);
  void SyncText();  // for editing tools: takes what the text shows as the key

  void Start() override;
  void OnDestroy() override;

 private:
  void Follow();

  scenix::Ref<TulmLocalizeMgr> manager_;
};

}  // namespace CasualGame::lib_Pelvar
