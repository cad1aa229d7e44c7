/*
 * Passes translation requests from native code on to handlers held in static delegate slots. Each
 * method tests its slot before the call, so an empty slot gives no text or leaves the object
 * alone. The registrations at the end expose the slots as fields, through which scripts can set
 * them, together with the forwarding methods.
 */
#include "core/util/game_scheme_proxy.h"

#include "engine/object/register.h"

namespace Druv::Common {

using Text = GameSchemeProxy::Text;

Text GameSchemeProxy::Lang::Get(int32_t key, const Text& lang, const Text& defaultString) {
  return OnGetLang ? OnGetLang(key, lang, defaultString) : std::nullopt;
}

Text GameSchemeProxy::Lang::GetUseLang() {
  return OnGetUseLang ? OnGetUseLang() : std::nullopt;
}

void GameSchemeProxy::LangUtil::TranslateGameObject(
    const scenix::Ref<scenix::SceneObject>& gameObject) {
  // The handler's type returns a text, which is dropped here.
  if (OnTranslateGameObject) OnTranslateGameObject(gameObject);
}

void GameSchemeProxy::LangUtil::SetFontSize(const scenix::Ref<scenix::SceneObject>& gameObject) {
  if (OnSetFontSize) OnSetFontSize(gameObject);
}

namespace {

const auto kGameSchemeProxy = scenix::Register<GameSchemeProxy>()
                                  .Field<&GameSchemeProxy::OnGetLang>()
                                  .Field<&GameSchemeProxy::OnGetUseLang>()
                                  .Field<&GameSchemeProxy::OnTranslateGameObject>()
                                  .Field<&GameSchemeProxy::OnSetFontSize>();
// A member pointer carries no default arguments, so the two of Get are given again and must match
// the declaration.
const auto kLang = scenix::Register<GameSchemeProxy::Lang>()
                       .Method<&GameSchemeProxy::Lang::Get>(Text(), Text())
                       .Method<&GameSchemeProxy::Lang::GetUseLang>();
const auto kLangUtil = scenix::Register<GameSchemeProxy::LangUtil>()
                           .Method<&GameSchemeProxy::LangUtil::TranslateGameObject>()
                           .Method<&GameSchemeProxy::LangUtil::SetFontSize>();

}  // namespace

}  // namespace Druv::Common
