#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/bytes.h"
#include "engine/base/delegate.h"
#include "engine/object/value.h"
#include "engine/scene/transform.h"

namespace Druv::Base {

enum class PlatformType { WebGL = 0, WeChat = 1, ByteGame = 2 };

// Small tools of the scripts and of other parts of the client. GetTickCount, the Base64 functions
// and File2CRC32 may be called from any thread, the rest from the main thread.
class UtilityTool {
 public:
  // Set by the scripts: the text of a number in the player's language, and whether the screen has a
  // notch.
  static inline scenix::Delegate<std::string(int32_t)> GetLanguage;
  static inline scenix::Delegate<bool()> HasNotchScreen;

  // Milliseconds since the first call. They never jump, but wrap round after 24 days: compare
  // differences.
  static int32_t GetTickCount();

  // "root/child/sel". Without a root, from the topmost object on.
  static std::string CopyPathTo(const scenix::Ref<scenix::Transform>& sel,
                                const scenix::Ref<scenix::Transform>& root);

  // What lies between the common beginning and the common end of two texts, from the first
  // difference to the last, and where it begins; -1 for equal texts, and where beginning and end
  // overlap. Throws Error when one text is the end of the other, or there is nothing between.
  static int32_t GetDiffStr(std::string_view first, std::string_view second, std::string& firstPart,
                            std::string& secondPart);
  // The same for any number of texts, each compared with the first.
  static void GetDiffStrs(const std::vector<std::string>& l2, std::vector<std::string>& ol2);

  static std::string EncodeBase64(std::string_view code);
  static std::string EncodeBase64ByBytes(const scenix::Bytes& bytes);
  static std::optional<scenix::Bytes> DecodeBase64(std::string_view code);  // none when it isn't

  // 0 for a missing file. Throws Error for one that can't be read.
  static int64_t File2CRC32(const std::string& path);

  // The shipped configuration, and one of its switches; false for a missing key. Throws Error for a
  // value that is no switch.
  static scenix::SharedRef<scenix::ValueMap> GetGameConfig();
  static bool GetGameConfigByKey(std::string_view key);

  static PlatformType GetPlatform();
  static void SetPlatform(PlatformType platform);
  static bool IsWeChat();  // these three are always false
  static bool IsWebGl();
  static bool IsByteGame();

 private:
  static inline PlatformType curPlatform = PlatformType::WebGL;
  static inline scenix::SharedRef<scenix::ValueMap> game_config;
};

}  // namespace Druv::Base
