/*
 * Ends a list's JSON with a CRC-32 of all the text before the seal, and checks it by computing it
 * again, so a change to that text shows as Broken.
 */
#include "assets/versions/list_seal.h"

#include <algorithm>
#include <cstdint>
#include <span>

#include <fmt/core.h>

#include "core/crypto/crc32.h"

namespace Druv::Base {

namespace {

constexpr std::string_view kSealBegin = R"(,"sum":")";
constexpr std::string_view kSealEnd = R"("})";
constexpr size_t kSealSize = kSealBegin.size() + 8 + kSealEnd.size();

std::string SealOf(std::string_view content) {
  const std::span bytes(reinterpret_cast<const uint8_t*>(content.data()), content.size());
  return fmt::format("{}{:08x}{}", kSealBegin, Common::Crc32(bytes), kSealEnd);
}

}  // namespace

std::string SealList(std::string_view json) {
  const std::string_view content = json.substr(0, json.rfind('}'));  // the seal ends the object
  return std::string(content) + SealOf(content);
}

ListSeal CheckSeal(std::string_view list) {
  // The seal is 8 + 8 + 2 = 18 characters; a shorter list gives 0 here and then None.
  const size_t end = list.size() - std::min(list.size(), kSealSize);
  const std::string_view seal = list.substr(end);
  if (!seal.starts_with(kSealBegin)) return ListSeal::None;
  return seal == SealOf(list.substr(0, end)) ? ListSeal::Intact : ListSeal::Broken;
}

}  // namespace Druv::Base
