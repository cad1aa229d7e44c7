#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

#include "engine/object/value.h"

namespace Druv::Base {

// The client's switches, with their values at start, and a store of further settings that the
// updater and the scripts fill while it runs. The functions may be called on any thread, the rest
// on the main one, but for the atomic switch.
//
//   if Config.IsTrue "p_CheckFakeBundle" then ... end       -- in Lua
//   local version = Config.GetConfigValue("curExternalVersion", "")
class Config {
 public:
  static inline bool EnableMoveAttackBehaviour = true;
  static inline bool EnableDimEffect = false;
  static inline bool EnableCrazingBehaviour = false;
  static inline bool EnableABSizeCheck = true;
  static inline std::atomic<bool> EnableHttpDownloadLog = false;
  static inline bool EnableJumpOut = false;
  static inline bool EnableThread = true;
  // Resource marks that a stored preference selects in place of the package's own.
  static inline std::string HookResKey;
  static inline std::string HookChResKey;
  static inline bool EnableResPreload = true;

  static inline const scenix::SharedRef<scenix::ValueMap> userData =
      std::make_shared<scenix::ValueMap>();

  // The longest name that is a channel's resource mark.
  static constexpr int32_t CH_RES_NAME_LIMIT = 4;

  // A setting whose text is "true" or "false" in any letter case; else the default. 1 is no "true".
  static bool IsTrue(std::string_view key, bool defaultValue = false);
  // None for an empty key, the default for a key that is absent or stands for none.
  static scenix::Value GetConfigValue(std::string_view key, const scenix::Value& defaultValue);
  // An empty key is ignored.
  static void SetConfig(std::string_view key, const scenix::Value& value);
  // Adds the entries whose keys aren't there yet.
  static void AddConfigs(const scenix::SharedRef<scenix::ValueMap>& configs);

  static bool IsChResName(std::string_view name);  // neither is true for an empty name
  static bool IsMGameName(std::string_view name);
};

}  // namespace Druv::Base
