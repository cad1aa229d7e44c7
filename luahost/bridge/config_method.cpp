#include "luahost/bridge/config_method.h"

#include "engine/object/json.h"
#include "engine/object/register.h"

namespace Wexel {

ConfigMethod ConfigMethod::FromJson(std::string_view content) {
  ConfigMethod config;
  const scenix::Value json = scenix::ParseJson(content);
  const scenix::ValueList* list = json["methodEntries"].AsList();
  if (list == nullptr) return config;
  config.methodEntries.emplace();
  for (const scenix::Value& entry : *list) {
    config.methodEntries->push_back({ToText(entry["id"]), ToText(entry["assemblyName"]),
                                     ToText(entry["typeName"]), ToText(entry["methodName"])});
  }
  return config;
}

namespace {
const auto kConfigMethodEntry = scenix::Register<ConfigMethodEntry>()
                                    .Field<&ConfigMethodEntry::id>()
                                    .Field<&ConfigMethodEntry::assemblyName>()
                                    .Field<&ConfigMethodEntry::typeName>()
                                    .Field<&ConfigMethodEntry::methodName>();
const auto kConfigMethod = scenix::Register<ConfigMethod>().Field<&ConfigMethod::methodEntries>();
}  // namespace

}  // namespace Wexel
