/*
 * Gives scripts and client code small helpers for ticks, object paths, text differences, Base64,
 * file checksums and configuration switches. Both difference functions turn their texts into
 * UTF-16 and hand them to Difference, which finds the common ends once and then cuts each text by
 * them. Configuration switches are read from a map fetched through GameConfig. The registrations
 * at the end tie the functions to the names scripts use.
 */
#include "core/config/utility_tool.h"

#include <algorithm>
#include <filesystem>
#include <span>
#include <utility>

#include "core/config/config_value.h"
#include "core/config/game_config.h"
#include "core/config/utility.h"
#include "core/crypto/base64.h"
#include "core/crypto/crc32.h"
#include "engine/base/log.h"
#include "engine/base/text.h"
#include "engine/frame/time.h"
#include "engine/object/register.h"

namespace Druv::Base {

namespace {

// A view and no copy: the text has to outlive the span.
std::span<const uint8_t> BytesOf(std::string_view text) {
  return {reinterpret_cast<const uint8_t*>(text.data()), text.size()};
}

// Where several texts differ: the first place, and the last one counted from the end, where 1 is
// the last character. In UTF-16 units.
class Difference {
 public:
  // Needs at least one text, as the first is the measure for the others.
  explicit Difference(const std::vector<std::u16string>& texts) {
    size_t shortest = std::u16string::npos;
    // Only places that each text has are compared, so none is indexed past its end.
    for (const auto& text : texts) shortest = std::min(shortest, text.size());
    const std::u16string& first = texts.front();
    // 0 when there is none.
    const auto firstDifference = [&](size_t from, size_t to, auto unitAt) -> size_t {
      for (size_t place = from; place < to; ++place) {
        for (const auto& text : texts) {
          if (unitAt(text, place) != unitAt(first, place)) return place;
        }
      }
      return 0;
    };
    // Here 0 can mean a difference at the very first unit or none at all. The end counts from 1,
    // so there 0 can only mean none, and PartOf tests that one.
    start = firstDifference(0, shortest, [](const auto& text, size_t i) { return text[i]; });
    end = firstDifference(1, shortest + 1,
                          [](const auto& text, size_t k) { return text[text.size() - k]; });
  }

  std::string PartOf(const std::u16string& text) const {
    // The part has size - start - end + 1 units: abXcd beside abYYcd has start 2 and end 3, so 5 -
    // 2 - 3 + 1 = 1, the X. The check keeps this unsigned sum from dropping below zero. Exactly
    // zero passes: abcd beside abXcd gives an empty part.
    if (end == 0 || start + end > text.size() + 1) {
      throw scenix::Error("the texts have no differing part between their beginning and end: " +
                          scenix::FromUtf16(text));
    }
    return scenix::FromUtf16(text.substr(start, text.size() - start - end + 1));
  }

  size_t start = 0;
  size_t end = 0;
};

}  // namespace

int32_t UtilityTool::GetTickCount() {
  static const uint64_t startTime = scenix::Time::SteadyMilliseconds();
  // The 64-bit difference is cut to 32 bits, so after 2147483647 the count goes on at -2147483648.
  return static_cast<int32_t>(scenix::Time::SteadyMilliseconds() - startTime);
}

std::string UtilityTool::CopyPathTo(const scenix::Ref<scenix::Transform>& sel,
                                    const scenix::Ref<scenix::Transform>& root) {
  constexpr int kMostSteps = 20000;
  std::vector<std::string> names{sel->GetName()};
  // The root is compared before the step up, so its own name is the last one collected, and sel
  // equal to root gives a single name. The limit bounds the walk whatever the parents are.
  for (auto at = sel; at != root && static_cast<int>(names.size()) < kMostSteps;) {
    at = at->GetParent();
    // Running out of parents before meeting the root is no error; the path then starts at the
    // topmost object.
    if (!at) break;
    names.push_back(at->GetName());
  }
  std::reverse(names.begin(), names.end());
  std::string path = scenix::Join(names, "/");
  // Cuts the slashes that empty names leave at the end. If there is nothing else, the search gives
  // npos, and npos + 1 wraps to 0, which empties the path.
  path.resize(path.find_last_not_of('/') + 1);
  return path;
}

int32_t UtilityTool::GetDiffStr(std::string_view first, std::string_view second,
                                std::string& firstPart, std::string& secondPart) {
  // Equal texts have to be settled here, since PartOf would throw for them.
  if (first == second) {
    firstPart.clear();
    secondPart.clear();
    return -1;
  }
  const std::vector<std::u16string> texts{scenix::ToUtf16(first), scenix::ToUtf16(second)};
  const Difference difference(texts);
  // The first part waits in a local until the second is cut as well, so a throw from either leaves
  // the caller's strings untouched.
  std::string part = difference.PartOf(texts[0]);
  secondPart = difference.PartOf(texts[1]);
  firstPart = std::move(part);
  scenix::Log::Info("GetDiffStr:{0},{1},{2},{3},{4}", first, second, firstPart, secondPart,
                    difference.start);
  // For aab and aac the start is 2 and the end 1, which gives -1 although the parts b and c are
  // filled in. The place counts UTF-16 units, not bytes of the given texts.
  return difference.end < difference.start ? -1 : static_cast<int32_t>(difference.start);
}

void UtilityTool::GetDiffStrs(const std::vector<std::string>& l2, std::vector<std::string>& ol2) {
  if (l2.empty()) throw scenix::Error("there are no texts to compare");
  // With an empty text there is no place to compare and PartOf would throw, so the texts are
  // handed back whole.
  if (std::any_of(l2.begin(), l2.end(), [](const auto& text) { return text.empty(); })) {
    ol2 = l2;
    return;
  }
  std::vector<std::u16string> texts;
  for (const std::string& text : l2) texts.push_back(scenix::ToUtf16(text));
  const Difference difference(texts);
  // Collected aside, so that ol2 changes only once each text could be cut.
  std::vector<std::string> parts;
  for (const std::u16string& text : texts) parts.push_back(difference.PartOf(text));
  ol2 = std::move(parts);
}

// A script's nil arrives as a view of nothing.
std::string UtilityTool::EncodeBase64(std::string_view code) {
  if (code.data() == nullptr) throw scenix::NullReference("Base64 of an absent text");
  return Common::ToBase64(BytesOf(code));
}

std::string UtilityTool::EncodeBase64ByBytes(const scenix::Bytes& bytes) {
  return Common::ToBase64(bytes);
}

std::optional<scenix::Bytes> UtilityTool::DecodeBase64(std::string_view code) {
  // An absent text gives nothing here, whereas EncodeBase64 throws for it.
  if (code.data() == nullptr) return std::nullopt;
  return Common::FromBase64(code);
}

int64_t UtilityTool::File2CRC32(const std::string& path) {
  std::error_code ignored;
  // With an error code is_regular_file reports failure instead of throwing, so a path that can't
  // be examined counts as missing. A directory gives 0 too.
  return std::filesystem::is_regular_file(path, ignored) ? Common::Crc32OfFile(path) : 0;
}

scenix::SharedRef<scenix::ValueMap> UtilityTool::GetGameConfig() {
  // The first map found is kept, so a later GameConfig::SetCfg doesn't show here. Null is not kept
  // and is asked for again.
  if (game_config == nullptr) game_config = GameConfig::GetCfg();
  return game_config;
}

bool UtilityTool::GetGameConfigByKey(std::string_view key) {
  // The local reference keeps the map alive while value points into it.
  const auto config = GetGameConfig();
  const scenix::Value* value = config == nullptr ? nullptr : config->Find(key);
  return value != nullptr && ConvertToBool(*value);
}

PlatformType UtilityTool::GetPlatform() {
  return curPlatform;
}

void UtilityTool::SetPlatform(PlatformType platform) {
  curPlatform = platform;
}

// This and the two below don't consult curPlatform, so SetPlatform has no effect on them.
bool UtilityTool::IsWeChat() {
  return false;
}

bool UtilityTool::IsWebGl() {
  return false;
}

bool UtilityTool::IsByteGame() {
  return false;
}

static const auto kPlatformType =
    scenix::RegisterEnum<PlatformType, PlatformType::WebGL, PlatformType::WeChat,
                         PlatformType::ByteGame>();

// GetPlatform and SetPlatform become the two sides of one property, Platform.
static const auto kUtilityTool =
    scenix::Register<UtilityTool>()
        .Field<&UtilityTool::GetLanguage>()
        .Field<&UtilityTool::HasNotchScreen>()
        .Method<&UtilityTool::GetTickCount>()
        .Method<&UtilityTool::CopyPathTo>()
        .Method<&UtilityTool::GetDiffStr>()
        .Method<&UtilityTool::GetDiffStrs>()
        .Method<&UtilityTool::EncodeBase64>()
        .Method<&UtilityTool::EncodeBase64ByBytes>()
        .Method<&UtilityTool::DecodeBase64>()
        .Method<&UtilityTool::File2CRC32>()
        .Property<&UtilityTool::GetGameConfig>("GetGameConfig")
        .Method<&UtilityTool::GetGameConfigByKey>()
        .Property<&UtilityTool::GetPlatform, &UtilityTool::SetPlatform>("Platform")
        .Method<&UtilityTool::IsWeChat>()
        .Method<&UtilityTool::IsWebGl>()
        .Method<&UtilityTool::IsByteGame>();

// Gives the registration one fixed signature. Both arguments are in-out, so the exchanged values
// go back to the caller.
SCENIX_REPLACEABLE static void SwapValues(scenix::InOut<scenix::Value> t1,
                                          scenix::InOut<scenix::Value> t2) {
  Utility::Swap(t1.value, t2.value);
}

static const auto kUtility = scenix::Register<Utility>().MethodNamed<&SwapValues>("Swap");

}  // namespace Druv::Base
