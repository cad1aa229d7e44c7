#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "engine/object/value.h"

namespace Druv::Base {

// The configuration that ships with the application: the packaged text "game_config", one JSON
// object, read at first use. Without a readable one every read gives its default. Main thread.
//
//   if GameConfig.TryGetBool("ENABLE_SUB_PACKAGE", false) then ... end       -- in Lua
//
// A value that makes no sense for the wanted type throws Error (config_value.h).
class GameConfig {
 public:
  static bool TryGetBool(std::string_view key, bool defaultValue);
  static int32_t TryGetInt(std::string_view key, int32_t defaultValue);
  static std::optional<std::string> TryGetString(
      std::string_view key, const std::optional<std::string>& defaultValue = std::nullopt);

  static scenix::SharedRef<scenix::ValueMap>
  GetCfg();  // null when there is none; any thread once it is read
  static std::optional<std::string> GetCfgToString();
  static void LoadCfg();

  // Puts another in its place. With null, or text that isn't JSON, the next read loads the shipped
  // one again. Throws Error for JSON that is no object.
  static void SetCfg(const scenix::SharedRef<scenix::ValueMap>& cfg);
  static void SetCfg(std::string_view str);

  // Both leave everything as it is.
  static void ReLoad();
  static void ReLoadPID();

  static bool IsIOS();
  // The stored switch for further logging, as it was at the first call.
  static bool IsEnableLog();

  static constexpr std::string_view kRes_GameConfig_isEnableLog = "kRes_GameConfig_isEnableLog";
  static inline int32_t iRes_GameConfig_isEnableLog = -1;  // -1: not read yet

 private:
  static const scenix::Value* Find(std::string_view key);
};

}  // namespace Druv::Base
