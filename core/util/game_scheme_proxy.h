#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "engine/base/delegate.h"
#include "engine/scene/scene_object.h"

namespace Druv::Common {

// Lets code below the scripts use their translations. The scripts fill the four slots; until then
// texts are none and objects stay as they are. Main thread.
//
//   text = GameSchemeProxy::Lang::Get(key);
class GameSchemeProxy {
 public:
  using Text = std::optional<std::string>;
  using GetLangHandler =
      scenix::Delegate<Text(int32_t langId, const Text& lang, const Text& defaultString)>;
  using GetUseLangHandler = scenix::Delegate<Text()>;
  using TranslateHandler = scenix::Delegate<Text(scenix::Ref<scenix::SceneObject>)>;

  static inline GetLangHandler OnGetLang;
  static inline GetUseLangHandler OnGetUseLang;
  static inline TranslateHandler OnTranslateGameObject;
  static inline TranslateHandler OnSetFontSize;

  class Lang {
   public:
    static Text Get(int32_t key, const Text& lang = std::nullopt,
                    const Text& defaultString = std::nullopt);
    static Text GetUseLang();  // the code of the language in use: "zh"
  };

  class LangUtil {
   public:
    static void TranslateGameObject(const scenix::Ref<scenix::SceneObject>& gameObject);
    static void SetFontSize(const scenix::Ref<scenix::SceneObject>& gameObject);
  };
};

}  // namespace Druv::Common
