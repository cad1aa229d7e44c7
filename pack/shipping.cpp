/*
 * Holds the rules by which files differ between server and package: which bundles are encrypted,
 * what name a file has and how much filler surrounds it. ShippingResources writes the filler
 * numbers and the other names into resources, so the client learns them from the package itself.
 */
#include "pack/shipping.h"

#include <algorithm>
#include <cstdint>
#include <utility>
#include <vector>

#include "core/crypto/aes.h"
#include "core/crypto/algorithm_utils.h"
#include "engine/base/error.h"
#include "engine/base/text.h"
#include "pack/key_store.h"

namespace scenix::pack {

namespace {

using Druv::Common::Aes;
using Druv::Common::AlgorithmUtils;

}  // namespace

bool IsProtected(std::string_view bundle, const Settings& settings) {
  const auto& ends = settings.protectedEnds;
  return std::any_of(ends.begin(), ends.end(),
                     [&](const std::string& end) { return bundle.ends_with(end); });
}

std::string FileNameOf(std::string_view bundle, const Settings& settings) {
  // The ending marks a protected bundle; nothing is compressed here.
  return std::string(bundle) + (IsProtected(bundle, settings) ? ".zip" : "");
}

Bytes Encrypt(const Bytes& content, std::string_view phrase, std::string_view name) {
  if (phrase.empty())
    throw Error("game_config has no pass phrase to encrypt " + std::string(name) + " with");
  // The key is the MD5 of the phrase, and the IV comes from the name, so decrypting takes the same
  // name as here.
  return Aes::Encryptor(content, AlgorithmUtils::HashUtf8MD5(phrase), Aes::IvOfName(name));
}

Bytes ShippedForm(Bytes stored, std::string_view bundle, const Settings& settings) {
  // Both numbers must be above zero, which also keeps the modulo from dividing by zero.
  if (settings.abBaseOffset > 0 && settings.abNameMod > 0 && !IsProtected(bundle, settings)) {
    // With abBaseOffset 16 and abNameMod 7, a name of 10 UTF-16 units gives 16 + 3 = 19 bytes on
    // each side, 38 in all.
    const size_t filler = static_cast<size_t>(settings.abBaseOffset) +
                          Utf16Length(bundle) % static_cast<size_t>(settings.abNameMod);
    Bytes filled(stored.size() + 2 * filler, 0xA5);
    std::copy(stored.begin(), stored.end(), filled.begin() + static_cast<std::ptrdiff_t>(filler));
    stored = std::move(filled);
  }
  return stored;
}

std::string ShippedName(const std::string& fileName, const Settings& settings) {
  const Value* other = settings.storedNames.Find(fileName);
  return other == nullptr ? fileName : ToText(*other);
}

std::vector<BundleContent> ShippingResources(const Settings& settings) {
  std::vector<BundleContent> resources;
  resources.push_back(MakeKeyStore("bconfig", "Druv.Common.ResKey",
                                   {{"abBaseOffset", ToText(settings.abBaseOffset)},
                                    {"abNameMod", ToText(settings.abNameMod)}}));
  if (!settings.storedNames.Empty()) {
    resources.push_back(
        MakeKeyStore("garbleABPath", "Druv.Common.ABPathKey", settings.storedNames));
  }
  return resources;
}

}  // namespace scenix::pack
