#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "core/runtime/singleton.h"
#include "engine/base/delegate.h"
#include "engine/base/ordered_map.h"
#include "engine/scene/component.h"

namespace zerk::Lang {

// Shows the text of its key on its object, once LanguageMgr has it.
class LangText : public scenix::Component {
 public:
  static inline scenix::Delegate<void(scenix::Ref<LangText>)> regist_action;
  std::string key;

  bool IsValid() const;  // its object has something to show a text on
  void Awake() override;
};

// The texts of a mini-game in eleven languages. Its table has lines that end in CR LF and cells
// between commas: a line of language names, then one for each key. The last line and the last cell
// of each line carry nothing.
class LanguageMgr : public Druv::Base::Singleton<LanguageMgr> {
 public:
  using Texts = scenix::OrderedMap<std::string, std::string>;  // by key

  Texts LangEnglishDic, LangPortugueseDic, LangJapaneseDic, LangRussianDic, LangFinnishDic,
      LangGermanDic, LangFrenchDic, LangThaiDic, LangIndonesianDic, LangSpanishDic, LangKoreanDic;
  std::string currentArea;  // "English"
  bool IsDone = false;      // a table has been read

  // Adds the keys that are new, takes `t` as the language, and calls all that are registered. One
  // that fails is logged, and the others go on.
  void Parsing(const std::string& s, const std::string& t);
  std::string Lang(const std::string& key) const;  // empty when there is none
  // `cb` is called for each table that is read, and at once when one has been.
  void RegisterCB(scenix::Delegate<void()> cb);

  // For the start of a mini-game: from now on each LangText that wakes is served.
  void Init();
  void SetText(scenix::Ref<LangText> lt);

  // The next table is that of another mini-game, which replaces all texts.
  void ExpectNewGame();

 private:
  struct Listener {
    scenix::Delegate<void()> call;
    scenix::Ref<LangText> label = {};  // the call ends with it

    bool HasEnded() const noexcept;
  };
  void Add(Listener listener);
  void DropEnded();

  std::vector<Listener> cbList;
  size_t dropAt_ = 64;  // listeners, as labels come and go without end
  bool isNewGame_ = false;
};

}  // namespace zerk::Lang
