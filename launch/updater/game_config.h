#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "engine/object/value.h"

namespace global {

// The update scene's reader of the packaged text "game_config". Other than Druv::Base::GameConfig
// it follows what a sub-package replaces. Without a readable text every read gives its default.
// Main thread.
class GameConfig {
 public:
  GameConfig();

  // Made at the first use, and once more when the sub-package's replacement has finished.
  static scenix::SharedRef<GameConfig> Instance();
  static inline scenix::SharedRef<GameConfig> instance;

  bool TryGetBool(std::string_view key, bool defaultValue) const;  // throws Error for no switch
  std::optional<std::string> TryGetString(
      std::string_view key, const std::optional<std::string>& defaultValue = std::nullopt) const;

  scenix::SharedRef<scenix::ValueMap> gameConfig;
  bool NotRepaceGameConfig = true;

 private:
  const scenix::Value* Find(std::string_view key) const;
};

}  // namespace global
