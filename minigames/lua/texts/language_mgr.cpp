#include "minigames/lua/texts/language_mgr.h"

#include <algorithm>
#include <functional>
#include <utility>

#include "engine/base/guard.h"
#include "engine/base/log.h"
#include "engine/base/text.h"
#include "engine/base/walk.h"
#include "engine/object/register.h"
#include "minigames/lua/texts/text_widget.h"

namespace zerk::Lang {

using namespace scenix;

namespace {

struct Language {
  std::string_view name;
  LanguageMgr::Texts LanguageMgr::*texts;
};
constexpr Language kLanguages[] = {{"English", &LanguageMgr::LangEnglishDic},
                                   {"Portuguese", &LanguageMgr::LangPortugueseDic},
                                   {"Japanese", &LanguageMgr::LangJapaneseDic},
                                   {"Russian", &LanguageMgr::LangRussianDic},
                                   {"Finnish", &LanguageMgr::LangFinnishDic},
                                   {"German", &LanguageMgr::LangGermanDic},
                                   {"French", &LanguageMgr::LangFrenchDic},
                                   {"Thai", &LanguageMgr::LangThaiDic},
                                   {"Indonesian", &LanguageMgr::LangIndonesianDic},
                                   {"Spanish", &LanguageMgr::LangSpanishDic},
                                   {"Korean", &LanguageMgr::LangKoreanDic}};
constexpr std::string_view kLineEnd = "\r\n";

// Null for a language that there isn't.
template <class Manager>
auto* TextsOf(Manager& manager, std::string_view language) {
  const Language* found = std::ranges::find(kLanguages, language, &Language::name);
  return found == std::end(kLanguages) ? nullptr : &(manager.*found->texts);
}

std::vector<std::string_view> LinesOf(std::string_view text) {
  std::vector<std::string_view> lines;
  for (size_t begin = 0; begin < text.size();) {
    const size_t end = std::min(text.find(kLineEnd, begin), text.size());
    if (end > begin) lines.push_back(text.substr(begin, end - begin));
    begin = end + kLineEnd.size();
  }
  return lines;
}

}  // namespace

bool LangText::IsValid() const {
  return static_cast<bool>(TextWidgetBeside(*this));
}

void LangText::Awake() {
  if (!IsValid())
    Log::WriteLine(LogLevel::Error, "a LangText needs a text on its object", {}, this);
  else if (regist_action)
    regist_action(this);
}

void LanguageMgr::Parsing(const std::string& s, const std::string& t) {
  if (std::exchange(isNewGame_, false)) {
    for (const Language& language : kLanguages) (this->*language.texts).Clear();
  }
  currentArea = t;
  const std::vector<std::string_view> lines = LinesOf(s);
  const std::vector<std::string> header = Split(lines.empty() ? "" : lines.front(), ',');
  for (size_t line = 1; line + 1 < lines.size(); ++line) {
    const std::vector<std::string> cells = Split(lines[line], ',');
    for (size_t column = 1; column + 1 < cells.size() && column < header.size(); ++column) {
      auto* texts = TextsOf(*this, header[column]);
      if (texts != nullptr && !texts->Contains(cells[0])) texts->Set(cells[0], cells[column]);
    }
  }
  IsDone = true;
  DropEnded();
  for (const Listener& listener : Walk(cbList)) {
    if (!listener.HasEnded()) Guard(listener.call, listener.label.Get());  // by one before it
  }
}

std::string LanguageMgr::Lang(const std::string& key) const {
  const auto* texts = TextsOf(*this, currentArea);
  const std::string* text = texts == nullptr ? nullptr : texts->Find(key);
  return text == nullptr ? "" : *text;
}

void LanguageMgr::RegisterCB(Delegate<void()> cb) {
  if (cb) Add({std::move(cb)});
}

// A label also listens after it has its text: that may be the last game's.
void LanguageMgr::Add(Listener listener) {
  if (cbList.size() >= dropAt_) {
    DropEnded();
    dropAt_ = std::max(dropAt_, cbList.size() * 2);
  }
  cbList.push_back(listener);
  if (IsDone) listener.call();
}

bool LanguageMgr::Listener::HasEnded() const noexcept {
  return call.HasEnded() || (label.GetInstanceId() != 0 && !label);
}

void LanguageMgr::DropEnded() {
  std::erase_if(cbList, std::mem_fn(&Listener::HasEnded));
}

void LanguageMgr::Init() {
  ExpectNewGame();
  LangText::regist_action = [](Ref<LangText> label) {
    Instance()->Add({[label] { Instance()->SetText(label); }, label});
  };
}

void LanguageMgr::ExpectNewGame() {
  isNewGame_ = true;
}

void LanguageMgr::SetText(Ref<LangText> lt) {
  TextWidgetBeside(*lt)->SetText(Instance()->Lang(lt->key));
}

namespace {

const auto kText = Register<LangText, Component>()
                       .Field<&LangText::regist_action>()
                       .Field<&LangText::key>()
                       .Method<&LangText::IsValid>();

const auto kMgr = Register<LanguageMgr>()
                      .Property<&LanguageMgr::Instance>()
                      .Field<&LanguageMgr::LangEnglishDic>()
                      .Field<&LanguageMgr::LangPortugueseDic>()
                      .Field<&LanguageMgr::LangJapaneseDic>()
                      .Field<&LanguageMgr::LangRussianDic>()
                      .Field<&LanguageMgr::LangFinnishDic>()
                      .Field<&LanguageMgr::LangGermanDic>()
                      .Field<&LanguageMgr::LangFrenchDic>()
                      .Field<&LanguageMgr::LangThaiDic>()
                      .Field<&LanguageMgr::LangIndonesianDic>()
                      .Field<&LanguageMgr::LangSpanishDic>()
                      .Field<&LanguageMgr::LangKoreanDic>()
                      .Field<&LanguageMgr::currentArea>()
                      .Field<&LanguageMgr::IsDone>()
                      .Method<&LanguageMgr::Parsing>()
                      .Method<&LanguageMgr::Lang>()
                      .Method<&LanguageMgr::RegisterCB>()
                      .Method<&LanguageMgr::Init>()
                      .Method<&LanguageMgr::SetText>();

}  // namespace

}  // namespace zerk::Lang
