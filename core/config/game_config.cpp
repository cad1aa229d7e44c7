/*
 * Keeps one shared JSON map in a slot and answers typed lookups from it. A lookup goes through
 * Find to GetCfg, which loads the packaged text when the slot is empty, and the value found is
 * then converted by the functions of config_value.h. SetCfg exchanges the whole map. The logging
 * switch comes from the preferences instead and is cached apart from the map.
 */
#include "core/config/game_config.h"

#include <utility>

#include "core/config/config_value.h"
#include "engine/asset/asset.h"
#include "engine/base/error.h"
#include "engine/base/shared_slot.h"
#include "engine/device/preferences.h"
#include "engine/lua/static_undo.h"
#include "engine/object/json.h"
#include "engine/object/register.h"

namespace Druv::Base {

using scenix::StaticUndo;
using scenix::Value;
using scenix::ValueMap;

namespace {

scenix::SharedSlot<ValueMap> game_config;

// Null for a value that holds something other than a map, such as a JSON array or number.
scenix::SharedRef<ValueMap> AsMap(const Value& json) {
  const auto* map = json.As<std::shared_ptr<ValueMap>>();
  return map == nullptr ? nullptr : *map;
}

}  // namespace

void GameConfig::LoadCfg() {
  const auto asset = scenix::Resources::Load<scenix::TextAsset>("game_config");
  if (!asset) return;
  const auto json = scenix::TryParseJson(asset->GetText());
  // A missing asset, unreadable JSON or JSON that is no object leaves the slot as it was, so an
  // empty slot is tried again at the next read.
  if (auto map = json ? AsMap(*json) : nullptr) game_config.Set(std::move(map));
}

scenix::SharedRef<ValueMap> GameConfig::GetCfg() {
  if (!game_config.Get()) LoadCfg();
  return game_config.Get();
}

// The pointer leads into the map, which the slot keeps alive once the local reference is gone. Use
// it before the slot gets another map.
const Value* GameConfig::Find(std::string_view key) {
  const auto map = GetCfg();
  return map ? map->Find(key) : nullptr;
}

bool GameConfig::TryGetBool(std::string_view key, bool defaultValue) {
  const Value* value = Find(key);
  // The default stands in for a missing key only. A value of none that is found is converted, here
  // to false.
  return value == nullptr ? defaultValue : ConvertToBool(*value);
}

int32_t GameConfig::TryGetInt(std::string_view key, int32_t defaultValue) {
  const Value* value = Find(key);
  return value == nullptr ? defaultValue : ConvertToInt(*value);
}

std::optional<std::string> GameConfig::TryGetString(
    std::string_view key, const std::optional<std::string>& defaultValue) {
  const Value* value = Find(key);
  return value == nullptr ? defaultValue : ConvertToText(*value);
}

std::optional<std::string> GameConfig::GetCfgToString() {
  const auto map = GetCfg();
  if (!map) return std::nullopt;
  return WriteJson(map);
}

void GameConfig::SetCfg(const scenix::SharedRef<ValueMap>& cfg) {
  // The undo step captures the map that is in place now, so it has to be noted before the slot is
  // set.
  if (StaticUndo::Wants(&game_config)) {
    StaticUndo::Note(&game_config, [before = game_config.Get()] { game_config.Set(before); });
  }
  game_config.Set(cfg);
}

void GameConfig::SetCfg(std::string_view str) {
  const auto json = scenix::TryParseJson(str);
  auto map = json ? AsMap(*json) : nullptr;
  // Text that doesn't parse passes this check with a null map, which empties the slot. JSON such
  // as [1] parses but is no object, and is refused before anything changes.
  if (json && !map) throw scenix::Error("a game configuration has to be a JSON object");
  SetCfg(map);
}

void GameConfig::ReLoad() {}

void GameConfig::ReLoadPID() {}

bool GameConfig::IsIOS() {
  return false;
}

bool GameConfig::IsEnableLog() {
  // Writing -1 into this public field makes the next call read the preference again.
  if (iRes_GameConfig_isEnableLog < 0) {
    const bool on = scenix::Preferences::GetInt(kRes_GameConfig_isEnableLog) == 1;
    iRes_GameConfig_isEnableLog = on ? 1 : 0;
  }
  return iRes_GameConfig_isEnableLog == 1;
}

namespace {

// SetCfg has two overloads, so each is picked by its signature; the bare name would be ambiguous
// as a template argument.
const auto kGameConfig =
    scenix::Register<GameConfig>()
        .Constant<&GameConfig::kRes_GameConfig_isEnableLog>()
        .Field<&GameConfig::iRes_GameConfig_isEnableLog>()
        .Property<&GameConfig::GetCfg>()
        .Property<&GameConfig::IsEnableLog>()
        .Method<&GameConfig::LoadCfg>()
        .Method<&GameConfig::ReLoad>()
        .Method<&GameConfig::ReLoadPID>()
        .Method<&GameConfig::TryGetBool>()
        .Method<&GameConfig::TryGetInt>()
        .Method<&GameConfig::TryGetString>()
        .Method<scenix::Overload<void(const scenix::SharedRef<ValueMap>&)>(&GameConfig::SetCfg)>()
        .Method<scenix::Overload<void(std::string_view)>(&GameConfig::SetCfg)>()
        .Method<&GameConfig::GetCfgToString>()
        .Method<&GameConfig::IsIOS>();

}  // namespace

}  // namespace Druv::Base
