#pragma once

#include <cstdint>
#include <filesystem>
#include <string>

#include "engine/base/event.h"
#include "engine/object/value.h"

namespace scenix {

// The phone that the client runs on. On Linux a profile, a JSON file, stands for it; without one,
// or for what it leaves out, the defaults below hold. Read from any thread once the client has
// started.
struct DeviceProfile {
  std::string platform = "Android";
  bool isEditor = false;
  std::string model = "Generic Phone";
  std::string operatingSystem = "Android OS 13 / API-33";
  std::string uniqueId = "0123456789abcdef0123456789abcdef";
  std::string language = "English";
  std::string applicationVersion = "1.0.0";
  int memoryMegabytes = 4096;
  int processorCount = 8;
  int screenWidth = 1080;
  int screenHeight = 2340;
  float screenDotsPerInch = 420;
  float batteryLevel = 1;
  ValueMap systemProperties;
  ValueMap java;  // the script of the Java side, see java_world.h

  // Throws Error naming the file and what is wrong with it.
  static DeviceProfile Load(const std::filesystem::path& file);
};

class Device {
 public:
  static const DeviceProfile& Profile();
  static void SetProfile(DeviceProfile profile);

  // Writable folder of the game, and the shipped, read-only one; both without a trailing "/".
  static std::string PersistentDataPath();
  static std::string StreamingAssetsPath();
  static void SetFolders(const std::filesystem::path& data, const std::filesystem::path& package);

  static std::string GetClipboard();
  static void SetClipboard(std::string_view text);

  static Event<>& LowMemory();
  static void RaiseLowMemory();
};

}  // namespace scenix
