#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace scenix {

// Settings that outlive the process, in one file of the data folder. Any thread. Set is seen by the
// next Get; the file is replaced by Save and at the end of a frame that changed something. A crash
// at any moment leaves the old values or the new ones.
//
// A value is stored with its kind; reading it as another kind gives the default.
class Preferences {
 public:
  static int32_t GetInt(std::string_view key, int32_t fallback = 0);
  static float GetFloat(std::string_view key, float fallback = 0);
  static std::string GetText(std::string_view key, std::string_view fallback = {});
  static void SetInt(std::string_view key, int32_t value);
  static void SetFloat(std::string_view key, float value);
  static void SetText(std::string_view key, std::string_view value);
  static bool Has(std::string_view key);
  static void Delete(std::string_view key);
  static void DeleteAll();
  static void Save();
};

}  // namespace scenix
