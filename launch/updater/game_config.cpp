/*
 * Reads switches and texts from a map that is parsed once per instance from the packaged
 * configuration, or from a sub-package's replacement for it. Callers go through Instance, which
 * builds the object at first use and rebuilds it once when the replacement is ready. Lookups share
 * Find, which also copes with a missing map.
 */
#include "launch/updater/game_config.h"

#include "assets/services/load_sub_package_cfg.h"
#include "core/config/config_value.h"
#include "engine/asset/asset.h"
#include "engine/object/register.h"
#include "launch/fetch/documents.h"

namespace global {

using AssetLoadSubPackageCfg::SubPackageCfg;

GameConfig::GameConfig() {
  if (const auto text = scenix::Resources::Load<scenix::TextAsset>("game_config")) {
    gameConfig = Launch::ParseMap(text->GetText());
  }
  if (TryGetBool("ENABLE_SUB_PACKAGE", false)) {
    // The replacement takes the place of the whole map, so keys that it lacks fall back to the
    // callers' defaults.
    gameConfig = Launch::ParseMap(SubPackageCfg::GetReplaceGameconfig());
  }
}

scenix::SharedRef<GameConfig> GameConfig::Instance() {
  if (!instance) {
    instance = std::make_shared<GameConfig>();
  } else if (instance->NotRepaceGameConfig && SubPackageCfg::isFinishReplace &&
             instance->TryGetBool("ENABLE_SUB_PACKAGE", false)) {
    instance = std::make_shared<GameConfig>();
    // A new object starts with true, so without this line every later call would build another
    // one.
    instance->NotRepaceGameConfig = false;
  }
  return instance;
}

const scenix::Value* GameConfig::Find(std::string_view key) const {
  return gameConfig ? gameConfig->Find(key) : nullptr;
}

bool GameConfig::TryGetBool(std::string_view key, bool defaultValue) const {
  const scenix::Value* value = Find(key);
  // The default stands in only for an absent key. A value that is there gets converted, whatever
  // it holds.
  return value == nullptr ? defaultValue : Druv::Base::ConvertToBool(*value);
}

std::optional<std::string> GameConfig::TryGetString(
    std::string_view key, const std::optional<std::string>& defaultValue) const {
  const scenix::Value* value = Find(key);
  return value == nullptr ? defaultValue : Druv::Base::ConvertToText(*value);
}

namespace {

const auto kConfig = scenix::Register<GameConfig>()
                         .Field<&GameConfig::gameConfig>()
                         .Field<&GameConfig::NotRepaceGameConfig>()
                         .Method<&GameConfig::Instance>()
                         .Method<&GameConfig::TryGetBool>(false)
                         .Method<&GameConfig::TryGetString>(scenix::Value());

}  // namespace

}  // namespace global
