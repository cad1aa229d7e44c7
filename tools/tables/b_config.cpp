/*
 * Looks up fixed switches by name in one shared table, which is built at the first call to
 * Instance.
 */
#include "tools/tables/b_config.h"

#include "engine/object/register.h"

namespace global {

using scenix::Register;

const scenix::SharedRef<BConfig>& BConfig::Instance() {
  static const scenix::SharedRef _instance = std::make_shared<BConfig>();
  return _instance;
}

bool BConfig::GetConfig(const std::string& name) const {
  // Upper and lower case differ, so "isofflineon" finds nothing and is off.
  const bool* on = cDic.Find(name);
  return on != nullptr && *on;
}

namespace {
const auto kBConfig = Register<BConfig>()
                          .Property<&BConfig::Instance>("Instance")
                          .Method<&BConfig::GetConfig>()
                          .Indexer<&BConfig::GetConfig>();
}  // namespace

}  // namespace global
