/*
 * Reads how a source folder is packed. ReadSettings starts from the defaults, sets fields by name
 * from pack.json through the registered class, and then takes the pass phrases and the plain-http
 * switch from resources/game_config.json. Either file may be missing. Both go through ReadMap,
 * which puts the path into its errors.
 */
#include "pack/settings.h"

#include "core/config/config_value.h"
#include "engine/base/file.h"
#include "engine/object/json.h"
#include "engine/object/register.h"

namespace scenix::pack {

namespace {

// Only fields listed here can be set from pack.json. The phrases and allowsPlainHttp are absent,
// so pack.json fails with "unknown entry" if it names one.
const auto kSettings = Register<Settings>()
                           .Field<&Settings::platform>()
                           .Field<&Settings::version>()
                           .Field<&Settings::scenes>()
                           .Field<&Settings::onlyOnServer>()
                           .Field<&Settings::lists>()
                           .Field<&Settings::protectedEnds>()
                           .Field<&Settings::abBaseOffset>()
                           .Field<&Settings::abNameMod>()
                           .Field<&Settings::storedNames>()
                           .Field<&Settings::launchVersion>()
                           .Field<&Settings::loadsCodeAtStart>();

}  // namespace

ValueMap ReadMap(const std::filesystem::path& file) {
  const Bytes text = ReadFile(file);
  try {
    const Value value = ParseJson({reinterpret_cast<const char*>(text.data()), text.size()});
    if (value.AsMap() == nullptr) throw Error("it is no JSON object");
    // A copy, since value ends with this block.
    return *value.AsMap();
  } catch (const Error& error) {
    throw Error(file.string() + ": " + error.what());
  }
}

Settings ReadSettings(const std::filesystem::path& source) {
  Settings settings;
  if (const auto file = source / "pack.json"; std::filesystem::exists(file)) {
    for (const auto& [name, value] : ReadMap(file)) {
      const FieldInfo* field = ClassOf<Settings>().FindField(name);
      if (field == nullptr) throw Error(file.string() + ": unknown entry " + name);
      try {
        field->Set(&settings, value);
        // Reading the field back shows whether the number survived: "version": 1.5 cannot come
        // back as 1.5 from an int32_t, so it is an error instead of a silently changed version.
        if (value.IsNumber() && field->Get(&settings).ToDouble() != value.ToDouble()) {
          throw Error("it needs a whole number in range, not " + ToText(value));
        }
      } catch (const Error& error) {
        throw Error(file.string() + ": " + name + ": " + error.what());
      }
    }
  }
  if (const auto file = source / "resources/game_config.json"; std::filesystem::exists(file)) {
    const Value config(ReadMap(file));
    settings.resourcePhrase = ToText(config["RESOURCE_PASS_PHRASE"]);
    settings.launchPhrase = ToText(config["LAUNCH_PASS_PHRASE"]);
    settings.updatePhrase = ToText(config["UPDATE_CONFIG_PASS_PHRASE"]);
    settings.allowsPlainHttp = Druv::Base::ConvertToBool(config["ALLOW_PLAIN_HTTP"]);
  }
  return settings;
}

}  // namespace scenix::pack
