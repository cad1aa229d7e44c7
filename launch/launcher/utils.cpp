/*
 * Gathers the launcher's helpers for JSON, checksums, compression and encryption and offers them
 * to scripts. Encryption takes its key from the configured pass phrase and its initial vector from
 * the file's name, so both sides need the same two texts.
 */
#include "launch/launcher/utils.h"

#include "core/config/game_config.h"
#include "core/crypto/crc32.h"
#include "engine/base/gzip.h"
#include "engine/object/register.h"
#include "launch/launcher/log.h"

namespace Launch {

using scenix::Bytes;
using scenix::Value;

std::string Utils::ToJson(const Value& data) {
  return scenix::WriteRecordJson(data);
}

// Absent data is logged and gives 0; present but empty data is computed like any other.
int64_t Utils::Bytes2CRC32(const std::optional<Bytes>& data) {
  if (data) return Druv::Common::Crc32(*data);
  Log::LogError("can't compute the CRC-32 of no bytes");
  return 0;
}

Bytes Utils::Compress(const Bytes& bytes) {
  return scenix::Gzip(bytes);
}

Bytes Utils::Decompress(const Bytes& bytes) {
  return scenix::Gunzip(bytes);
}

std::string Utils::AssetBundleEncryptKey() {
  // Computed anew at each call, so the configuration has to be loaded before the first file is
  // decrypted.
  return AlgorithmUtils::HashUtf8MD5(
      Druv::Base::GameConfig::TryGetString("LAUNCH_PASS_PHRASE").value_or(""));
}

Bytes Utils::Encryptor(const Bytes& data, const std::string& assetKey) {
  return Aes::Encryptor(data, AssetBundleEncryptKey(), Aes::IvOfName(assetKey));
}

// The name must be the one used for Encryptor: bytes stored as "Base.meta" can't be read under
// another name.
Bytes Utils::Decryptor(const Bytes& data, const std::string& assetKey) {
  return Aes::Decryptor(data, AssetBundleEncryptKey(), Aes::IvOfName(assetKey));
}

namespace {

const auto kAes = scenix::Register<Aes, Druv::Common::Aes>().NoHotfix();
const auto kAlgorithms =
    scenix::Register<AlgorithmUtils, Druv::Common::AlgorithmUtils>().NoHotfix();
// ToObj is a template, so scripts get just its form for Value.
const auto kUtils = scenix::Register<Utils>()
                        .NoHotfix()
                        .Constant<&Utils::FILES_NAME>()
                        .Constant<&Utils::LAUNCH_UPDATE_NAME>()
                        .Property<&Utils::AssetBundleEncryptKey>()
                        .Method<&Utils::ToJson>()
                        .MethodNamed<&Utils::ToObj<Value>>("ToObj")
                        .Method<&Utils::Bytes2CRC32>()
                        .Method<&Utils::Compress>()
                        .Method<&Utils::Decompress>()
                        .Method<&Utils::Encryptor>()
                        .Method<&Utils::Decryptor>();

}  // namespace

}  // namespace Launch
