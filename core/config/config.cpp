/*
 * Keeps settings in one shared map, which the functions here read and change under a single lock.
 * Reading a switch and storing settings also go through a guard that turns exceptions into log
 * entries, so a bad value leaves the default or the store's caller undisturbed. Before a change,
 * the old contents can be noted so that they can be put back later. The name checks at the end use
 * no state.
 */
#include "core/config/config.h"

#include <exception>
#include <mutex>

#include <fmt/core.h>

#include "core/logging/log_debug.h"
#include "engine/base/text.h"
#include "engine/lua/static_undo.h"
#include "engine/object/register.h"

namespace Druv::Base {

using scenix::Value;
using scenix::ValueMap;

namespace {

// Not recursive: code that runs with it held must not call back into the functions that take it.
std::mutex userDataLock;

// A setting that can't be read or stored is logged, and never ends its reader.
template <class Work>
void Guarded(std::string_view operation, const Work& work) {
  // The work takes the lock inside itself, so unwinding has released it by the time the error is
  // logged.
  try {
    work();
  } catch (const std::exception& error) {
    LogDebug::LogError(fmt::format("Config.{} Error:{}", operation, error.what()), "Config");
  }
}

// With the lock held.
void NoteForUndo() {
  // Must run before the change, as it copies the whole map as it stands. The noted function takes
  // the lock itself because it runs later, outside the caller's hold.
  const void* place = Config::userData.get();
  if (!scenix::StaticUndo::Wants(place)) return;
  scenix::StaticUndo::Note(place, [before = *Config::userData] {
    std::lock_guard lock(userDataLock);
    *Config::userData = before;
  });
}

}  // namespace

bool Config::IsTrue(std::string_view key, bool defaultValue) {
  bool isTrue = defaultValue;
  Guarded("IsTrue", [&] {
    std::lock_guard lock(userDataLock);
    const Value* value = userData->Find(key);
    // Values that belong to a script aren't turned into text; they leave the default as it is.
    if (value == nullptr || value->AsScript() != nullptr) return;
    const std::string text = scenix::ToLower(scenix::Trim(ToText(*value)));
    if (text == "true" || text == "false") isTrue = text == "true";
  });
  return isTrue;
}

Value Config::GetConfigValue(std::string_view key, const Value& defaultValue) {
  if (key.empty()) return {};
  std::lock_guard lock(userDataLock);
  const Value* value = userData->Find(key);
  // The result is copied while the lock is still held, so no pointer into the map gets out.
  return value == nullptr || value->IsNone() ? defaultValue : *value;
}

void Config::SetConfig(std::string_view key, const Value& value) {
  if (key.empty()) return;
  Guarded("SetConfig", [&] {
    std::lock_guard lock(userDataLock);
    NoteForUndo();
    userData->Set(key, value);
  });
}

void Config::AddConfigs(const scenix::SharedRef<ValueMap>& configs) {
  if (!configs) return;
  Guarded("AddConfigs", [&] {
    std::lock_guard lock(userDataLock);
    NoteForUndo();
    for (const auto& [key, value] : *configs) {
      if (!userData->Contains(key)) userData->Set(key, value);
    }
  });
}

bool Config::IsChResName(std::string_view name) {
  // The empty name needs its own test, since its length of 0 is within the limit.
  return !name.empty() && !IsMGameName(name);
}

bool Config::IsMGameName(std::string_view name) {
  // Counts UTF-16 units, not bytes: four Chinese characters take 12 bytes in UTF-8 but count as 4,
  // and so stay within the limit.
  return scenix::Utf16Length(name) > CH_RES_NAME_LIMIT;
}

namespace {

const auto kConfig =
    scenix::Register<Config>()
        .Field<&Config::EnableMoveAttackBehaviour>()
        .Field<&Config::EnableDimEffect>()
        .Field<&Config::EnableCrazingBehaviour>()
        .Field<&Config::EnableABSizeCheck>()
        .Property<+[] { return Config::EnableHttpDownloadLog.load(); },
                  +[](bool on) { Config::EnableHttpDownloadLog = on; }>("EnableHttpDownloadLog")
        .Field<&Config::EnableJumpOut>()
        .Field<&Config::EnableThread>()
        .Field<&Config::HookResKey>()
        .Field<&Config::HookChResKey>()
        .Field<&Config::EnableResPreload>()
        .Field<&Config::userData>()
        .Constant<&Config::CH_RES_NAME_LIMIT>()
        .Method<&Config::IsTrue>()
        .Method<&Config::AddConfigs>()
        .Method<&Config::SetConfig>()
        .Method<&Config::GetConfigValue>()
        .Method<&Config::IsChResName>()
        .Method<&Config::IsMGameName>();

}  // namespace

}  // namespace Druv::Base
