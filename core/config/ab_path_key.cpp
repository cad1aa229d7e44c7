/*
 * Loads the packaged table of paths a single time, looks up its entries as text or as a whole
 * number, and registers it for scripts.
 */
#include "core/config/ab_path_key.h"

#include "engine/base/log.h"
#include "engine/base/text.h"
#include "engine/object/register.h"

namespace Druv::Common {

const ABPathKey* ABPathKey::Instance() {
  if (!bInited) {
    instance = scenix::Keep(scenix::Resources::Load<ABPathKey>("garbleABPath"));
    if (!instance) scenix::Log::Warning("ABPathKey Init failed!");
    // Set after a failed load too, so the search and its warning happen once and later calls
    // return null.
    bInited = true;
  }
  return instance.Get();
}

std::optional<std::string> ABPathKey::Get(std::string_view key) const {
  const KeyValuePair* pair = configs_.Find(keys, key);
  if (pair == nullptr) return std::nullopt;
  return pair->value;
}

int32_t ABPathKey::GetInt(std::string_view key) const {
  // An absent key and a text that doesn't parse both end as 0, so callers can't tell them from a
  // stored "0".
  return scenix::ParseInt32(Get(key).value_or("")).value_or(0);
}

namespace {

const auto kKeyValuePair = scenix::Register<ABPathKey::KeyValuePair>()
                               .Field<&ABPathKey::KeyValuePair::key>()
                               .Field<&ABPathKey::KeyValuePair::value>();
const auto kABPathKey =
    scenix::Register<ABPathKey, scenix::DataAsset>()
        .Field<&ABPathKey::keys>()
        .Property<+[] { return scenix::Ref<ABPathKey>(ABPathKey::Instance()); }>("Instance")
        .Method<&ABPathKey::Get>()
        .Method<&ABPathKey::GetInt>();

}  // namespace

}  // namespace Druv::Common
