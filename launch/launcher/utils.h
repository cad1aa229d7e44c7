#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "core/crypto/aes.h"
#include "core/crypto/algorithm_utils.h"
#include "engine/scene/record_json.h"

namespace Launch {

class Aes : public Druv::Common::Aes {};
class AlgorithmUtils : public Druv::Common::AlgorithmUtils {};

// The launcher's formats: JSON, checksums, and the stored form of code, which is compressed and
// then encrypted under its name. What needs the key belongs to the main thread, the rest to any.
class Utils {
 public:
  static constexpr std::string_view FILES_NAME = "files.json";
  static constexpr std::string_view LAUNCH_UPDATE_NAME = "launch_update.json";

  // Objects of registered classes by their fields (record_json.h).
  static std::string ToJson(const scenix::Value& data);
  template <class T>
  static T ToObj(std::string_view o) {
    return scenix::ReadRecordJson<T>(o);
  }

  static int64_t Bytes2CRC32(const std::optional<scenix::Bytes>& data);  // 0, and logged, for none
  static scenix::Bytes Compress(const scenix::Bytes& bytes);
  static scenix::Bytes Decompress(const scenix::Bytes& bytes);  // throws Error when damaged

  // Its pass phrase ships in the game configuration, as LAUNCH_PASS_PHRASE.
  static std::string AssetBundleEncryptKey();
  static scenix::Bytes Encryptor(const scenix::Bytes& data, const std::string& assetKey);
  static scenix::Bytes Decryptor(const scenix::Bytes& data, const std::string& assetKey);
};

}  // namespace Launch
