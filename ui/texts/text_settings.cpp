/*
 * Gives the text on the same object a font or unbreakable blanks, and holds settings for scripts
 * to read. The first two act only when called; the localization components do nothing but store
 * their values.
 */
#include "ui/texts/text_settings.h"

#include "engine/base/text.h"
#include "engine/object/register.h"

namespace Druv::UI {

using namespace scenix;

void SetText::SetTextFont() {
  // Looked up again at each call and kept in the field; the object must have a text.
  m_Text = GetSceneObject()->GetComponent<scenix::UIText>();
  m_Text->SetFont(m_Font);
}

void EnglishWrapText::SetWarpText(const std::string& temp_content) {
  // Only plain blanks are replaced; line breaks in the content stay and still end a line.
  GetSceneObject()->GetComponent<scenix::UIText>()->SetText(Replace(temp_content, " ", "\u00A0"));
}

int LocalizationFontSize::Script::GetLangKey() const {
  // Scripts get the plain number, such as 2 for EN and 12 for MA, so a key inserted in the middle
  // would shift those after it.
  return static_cast<int>(langKey);
}

namespace {
using Key = LocalizationFontSize::LangKey;
// A new key has to be added here as well as to the enum.
const bool kKeys = RegisterEnum<Key, Key::ZH, Key::EN, Key::FA, Key::IND, Key::PI, Key::VI, Key::TH,
                                Key::PO, Key::KO, Key::FR, Key::DE, Key::MA>();
const auto kSetText = Register<SetText, Component>()
                          .Field<&SetText::m_Font>()
                          .Field<&SetText::m_Text>()
                          .Method<&SetText::SetTextFont>();
const auto kEnglishWrapText =
    Register<EnglishWrapText, Component>().Method<&EnglishWrapText::SetWarpText>();
const auto kLocalizationText =
    Register<LocalizationText, Component>().Field<&LocalizationText::TextKey>();
const auto kScript = Register<LocalizationFontSize::Script>()
                         .Field<&LocalizationFontSize::Script::langKey>()
                         .Field<&LocalizationFontSize::Script::fontSize>()
                         .Method<&LocalizationFontSize::Script::GetLangKey>();
const auto kLocalizationFontSize =
    Register<LocalizationFontSize, Component>().Field<&LocalizationFontSize::scripts>();
}  // namespace

}  // namespace Druv::UI
