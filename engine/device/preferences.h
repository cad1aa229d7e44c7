#pragma once

#include <cstdint>
#include <filesystem>
#include <string>
#include <string_view>

namespace scenix {

// Settings that outlive the process, in one file of the data folder. Any thread. Set is seen by the
// next Get. What a frame changed is written after that frame, in the background and as a whole: a
// crash at any moment leaves the old values or the new ones.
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

  // Returns when everything set so far is in the file. A failing disk is logged, the values stay in
  // memory and are written with the next change.
  static void Save();

  // Saves, then goes on with another file. Device::SetFolders calls it; before that nothing is
  // stored.
  static void Open(const std::filesystem::path& file);
};

}  // namespace scenix
