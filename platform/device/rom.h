#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace Utility {

// Which maker's variant of Android the phone runs. It is found out once. Main thread.
class Rom {
 public:
  using MaybeText = std::optional<std::string>;

  static constexpr std::string_view TAG = "Rom";
  static constexpr std::string_view ROM_MIUI = "MIUI";
  static constexpr std::string_view ROM_EMUI = "EMUI";
  static constexpr std::string_view ROM_FLYME = "FLYME";
  static constexpr std::string_view ROM_OPPO = "OPPO";
  static constexpr std::string_view ROM_SMARTISAN = "SMARTISAN";
  static constexpr std::string_view ROM_VIVO = "VIVO";
  static constexpr std::string_view ROM_QIKU = "QIKU";
  static constexpr std::string_view KEY_VERSION_MIUI = "ro.miui.ui.version.name";
  static constexpr std::string_view KEY_VERSION_EMUI = "ro.build.version.emui";
  static constexpr std::string_view KEY_VERSION_OPPO = "ro.build.version.opporom";
  static constexpr std::string_view KEY_VERSION_SMARTISAN = "ro.smartisan.version";
  static constexpr std::string_view KEY_VERSION_VIVO = "ro.vivo.os.version";

  static bool check(std::string_view rom);
  static bool isMiui();
  static bool isEmui();
  static bool isOppo();
  static bool isVivo();
  static bool isSmartisan();
  static bool isFlyme();  // no property tells of this one and the next
  static bool is360();
  static std::string getName();  // empty for plain Android
  static MaybeText getVersion();

  static MaybeText getProp(std::string_view name);  // a system property
  static void Log(std::string_view str);            // silent, until a script replaces it

  static inline MaybeText sName;  // none until it is found out
  static inline MaybeText sVersion;
};

}  // namespace Utility
