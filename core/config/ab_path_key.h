#pragma once

#include <optional>

#include "core/config/key_index.h"
#include "engine/asset/asset.h"

namespace Druv::Common {

// Where the package really keeps its files: from the path that the client uses, relative to the
// shipped folder, to the stored one. A path without an entry is used as it is.
//
//   const ABPathKey* paths = ABPathKey::Instance();
//   if (paths != nullptr) path = paths->Get(path).value_or(path);
class ABPathKey final : public scenix::DataAsset {
 public:
  struct KeyValuePair {
    std::string key;
    std::string value;
  };

  // The packaged store "garbleABPath", or null. Looked for once, on the main thread; then any
  // thread may ask and use it for as long as the process runs.
  static const ABPathKey* Instance();

  // Any thread.
  std::optional<std::string> Get(std::string_view key) const;
  int32_t GetInt(std::string_view key) const;  // 0 for what is no integer

  std::vector<KeyValuePair> keys;

  static inline scenix::Keep<ABPathKey> instance;
  static inline bool bInited = false;

 private:
  KeyIndex<KeyValuePair> configs_;
};

}  // namespace Druv::Common
