#pragma once

#include <string>
#include <vector>

#include "engine/ui/text/text.h"

// Small companions of the text on their object.
namespace Druv::UI {

class SetText : public scenix::Component {
 public:
  void SetTextFont();  // gives the text `m_Font`

  scenix::Ref<scenix::Font> m_Font;
  scenix::Ref<scenix::UIText> m_Text;
};

class EnglishWrapText : public scenix::Component {
 public:
  // Sets the text with blanks that lines don't break at, so that they break wherever they are full.
  void SetWarpText(const std::string& temp_content);
};

// Tells the scripts which text to show.
class LocalizationText : public scenix::Component {
 public:
  int TextKey = 0;
};

// Tells them its size in each language.
class LocalizationFontSize : public scenix::Component {
 public:
  enum class LangKey { ZH = 1, EN, FA, IND, PI, VI, TH, PO, KO, FR, DE, MA };
  struct Script {
    int GetLangKey() const;

    LangKey langKey = LangKey::EN;
    int fontSize = 30;
  };

  std::vector<Script> scripts;
};

}  // namespace Druv::UI
