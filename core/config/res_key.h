#pragma once

#include <optional>

#include "core/config/key_index.h"
#include "engine/asset/asset.h"
#include "engine/object/method_shape.h"

namespace Druv::Common {

// Named bytes: the build's parameters ("bconfig"), and whatever else ships that way, such as
// protocol definitions and scripts. Main thread.
class ResKey final : public scenix::DataAsset {
 public:
  struct KeyValuePair {
    std::string key;
    scenix::Bytes value;
  };

  // The packaged store "bconfig"; absent when there is none, and then looked for again each time.
  static scenix::Ref<ResKey> Instance();

  std::optional<std::string> Get(std::string_view key) const;
  std::optional<scenix::Bytes> GetBytes(std::string_view key) const;
  bool GetB(std::string_view key) const;       // whether the value is "1"
  int32_t GetInt(std::string_view key) const;  // 0 for what is no integer

  // Inverts the first byte of `len` and each `offset`-th after it; a second time undoes it. Does
  // nothing with an `offset` below 1.
  static void CalContent(scenix::InOut<scenix::Bytes> content, int32_t len, int32_t offset);

  std::vector<KeyValuePair> keys;

 private:
  KeyIndex<KeyValuePair> configs_;
};

}  // namespace Druv::Common
