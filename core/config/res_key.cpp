/*
 * Looks up named bytes in a packaged store and hands them out as text, bytes, switch or integer.
 * The searches share an index that copies the list at the first search, so later changes to the
 * list don't show. CalContent stands apart from the store and changes the caller's bytes in place.
 */
#include "core/config/res_key.h"

#include "engine/base/text.h"
#include "engine/object/register.h"

namespace Druv::Common {

scenix::Ref<ResKey> ResKey::Instance() {
  return scenix::Resources::Load<ResKey>("bconfig");
}

std::optional<std::string> ResKey::Get(std::string_view key) const {
  const KeyValuePair* pair = configs_.Find(keys, key);
  if (pair == nullptr) return std::nullopt;
  return std::string(pair->value.begin(), pair->value.end());
}

std::optional<scenix::Bytes> ResKey::GetBytes(std::string_view key) const {
  const KeyValuePair* pair = configs_.Find(keys, key);
  if (pair == nullptr) return std::nullopt;
  return pair->value;
}

bool ResKey::GetB(std::string_view key) const {
  // An absent key gives nullopt, which is unequal to any text and so reads as false.
  return Get(key) == "1";
}

int32_t ResKey::GetInt(std::string_view key) const {
  // An absent key and a text that is no integer both end as 0, so a caller can't tell them from a
  // stored 0.
  return scenix::ParseInt32(Get(key).value_or("")).value_or(0);
}

void ResKey::CalContent(scenix::InOut<scenix::Bytes> content, int32_t len, int32_t offset) {
  scenix::Bytes& bytes = content.value;
  // A step of 0 would never leave the loop, and a negative length would become a huge one in the
  // cast below.
  if (offset < 1 || len < 1) return;
  const size_t end = std::min(static_cast<size_t>(len), bytes.size());
  for (size_t i = 0; i < end; i += static_cast<size_t>(offset)) {
    // The operator widens the byte to int, so the cast cuts the result back to eight bits: 0x0F
    // becomes 0xF0.
    bytes[i] = static_cast<uint8_t>(~bytes[i]);
  }
}

namespace {

const auto kResKeyPair = scenix::Register<ResKey::KeyValuePair>()
                             .Field<&ResKey::KeyValuePair::key>()
                             .Field<&ResKey::KeyValuePair::value>();
const auto kResKey = scenix::Register<ResKey, scenix::DataAsset>()
                         .Field<&ResKey::keys>()
                         .Property<&ResKey::Instance>()
                         .Method<&ResKey::Get>()
                         .Method<&ResKey::GetBytes>()
                         .Method<&ResKey::GetB>()
                         .Method<&ResKey::GetInt>()
                         .Method<&ResKey::CalContent>();

}  // namespace

}  // namespace Druv::Common
