#pragma once

#include <cstdint>
#include <filesystem>
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/event.h"
#include "engine/object/value.h"

namespace scenix {

// The phone that the client runs on. On Linux a profile, a JSON file with these names, stands for
// it; without one, or for what it leaves out, the defaults below hold.
struct DeviceProfile {
  std::string platform = "Android";
  bool isEditor = false;
  std::string model = "Generic Phone";
  std::string operatingSystem = "Android OS 13 / API-33";
  std::string uniqueId = "0123456789abcdef0123456789abcdef";
  std::string language = "English";
  std::string applicationVersion = "1.0.0";
  std::string engineVersion = "1.0.0f1";
  std::string processorType = "ARM64 FP ASIMD AES";
  std::string deviceType = "Handheld";
  std::string graphicsApi = "OpenGLES3";
  std::string graphicsDevice = "Generic Graphics";
  int textureCopy = 31;                                     // the bits of TextureCopy (formats.h)
  std::vector<std::string> unsupportedFormats = {"PVRTC"};  // parts of their names
  int memoryMegabytes = 4096;
  int processorCount = 8;
  int screenWidth = 1080;
  int screenHeight = 2340;
  float screenDotsPerInch = 420;
  std::string orientation = "Portrait";  // a name of ScreenOrientation (screen.h)
  std::vector<float> safeArea;           // x, y, width, height; empty: the whole screen
  // What a text without a font of its own is set in; empty: frames that measure alike everywhere.
  std::string font = "/usr/share/fonts/truetype/dejavu/DejaVuSans.ttf";
  int keyboardHeight = 0;  // pixels that the on-screen keyboard covers
  float batteryLevel = 1;  // 0 to 1, negative: unknown
  int batteryStatus = 2;   // 0 unknown, 1 charging, 2 discharging, 3 not charging, 4 full
  std::vector<std::string> trustedAuthorities;  // certificate files, for test servers
  ValueMap systemProperties;
  ValueMap location;  // what the location service finds (location.h)
  ValueMap java;      // the script of the Java side (scripted_java.h)

  // Throws Error naming the file and what is wrong with it.
  static DeviceProfile Load(const std::filesystem::path& file);
};

// What the phone offers beside its facts. Any thread, but for the events.
class Device {
 public:
  // SetProfile and SetFolders belong to the start of the client or of a test, before other threads
  // read what they set.
  static const DeviceProfile& Profile() noexcept;
  static void SetProfile(DeviceProfile profile);

  // Writable folder of the game, and the shipped, read-only one, which may also be an archive: its
  // path is then an address for web requests and the package reader. Both without a trailing "/".
  static const std::string& PersistentDataPath() noexcept;
  static const std::string& StreamingAssetsPath() noexcept;
  static const std::string& DataPath() noexcept;  // the installed package itself, as a plain path
  static void SetFolders(const std::filesystem::path& data, const std::filesystem::path& package);

  static std::string GetClipboard();
  static void SetClipboard(std::string_view text);

  // Hands an address to the system's browser. Here it is written down for whoever asks.
  static void OpenUrl(std::string_view url);
  static std::vector<std::string> GetOpenedUrls();

  // Raised on the main thread when the phone runs short of memory, or by hand.
  static Event<>& LowMemory() noexcept;
  static void RaiseLowMemory();
};

}  // namespace scenix
