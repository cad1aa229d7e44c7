#pragma once

#include <map>
#include <memory>
#include <optional>
#include <string>

#include "engine/device/system_language.h"
#include "engine/object/value.h"
#include "engine/scene/component.h"

namespace scenix {
class UIText;
}

// The few texts that are shown before the scripts and their own translations are there. A table is
// a packaged text with one JSON object. Main thread.
namespace global {

class I18NConfig {
 public:
  // None for a language without a table.
  static std::optional<std::string> GetLanguageResPath(scenix::SystemLanguage language);
};

class I18NManager : public scenix::Component {
 public:
  using Table = scenix::SharedRef<scenix::ValueMap>;

  static inline scenix::Ref<I18NManager> Instance;

  // Out of the table of the device's language, else out of the default one, else the key itself.
  // Never throws, also without a manager.
  static std::string GetText(const std::string& key);
  Table GetCurrStrings();

  void Awake() override;
  void OnDestroy() override;

 private:
  std::string LookUp(const std::string& key);

  Table default_;
  std::map<std::string, Table> languages_;  // by path
};

// Shows the text of a key in the text element of its object.
class I18NText : public scenix::Component {
 public:
  const std::string& GetKey() const;
  void SetKey(const std::string& key);
  void SetText(const std::string& key);  // without keeping the key

  void Awake() override;
  void Start() override;

 private:
  std::string _i18nKey;
  scenix::Ref<scenix::UIText> text_;
};

}  // namespace global
