#pragma once

#include <cstdint>
#include <string>

#include "engine/lua/lua_env.h"
#include "engine/scene/component.h"

namespace scenix {
class UIText;
}

namespace TinyStaticData {

// The texts of a mini-game, by number, out of the table Tiny_Data_Mid.Lang of the main game's
// scripts. What is missing is logged.
class TinyLang {
 public:
  static std::string GetAbPath(const std::string& gameName);  // of its language file

  static void Init();
  static void GetLuaEnv();
  static scenix::LuaTable GetLangTable();
  static void ParserLangText(const std::string& text);

  static bool LangCompleted();  // a language file has been read
  static std::string Get(int32_t id);

 private:
  static bool HasTable() noexcept;

  static inline scenix::LuaTable globals;
  static inline scenix::LuaTable langTable;
  static inline bool parserLangTextComplete = false;
};

}  // namespace TinyStaticData

namespace global {

// Shows a text of TinyLang, once, as soon as there are any.
class TinyLocalizationText : public scenix::Component {
 public:
  int32_t id = 0;

  void Awake() override;
  void Start() override;

 private:
  scenix::Routine ShowWhenComplete();

  scenix::Ref<scenix::UIText> widget_;
};

}  // namespace global
