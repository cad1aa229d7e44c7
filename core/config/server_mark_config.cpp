/*
 * Looks up one key in a packaged text of key=value lines. Each call loads and splits the text
 * again, and the first matching line with a value wins.
 */
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "core/logging/log_debug.h"
#include "engine/asset/asset.h"
#include "engine/base/text.h"
#include "engine/object/register.h"

namespace Druv::Base {

// Some values are passwords: none of them goes to the log.
std::optional<std::string> LogDebug::GetServerMarkConfigByKey(std::string_view serverKey) {
  const auto asset = scenix::Resources::Load<scenix::TextAsset>("serverMarkConfig");
  for (const std::string& line : scenix::Split(asset ? asset->GetText() : "", '\n')) {
    const std::vector<std::string> parts = scenix::Split(line, '=');
    // A value that itself contains = splits into three parts, so its whole line is skipped, as is
    // a line without one.
    if (parts.size() != 2) continue;
    const std::string_view key = scenix::Trim(parts[0]);
    // Both views lead into parts, which lasts for this round only; hence the copy on return.
    const std::string_view value = scenix::Trim(parts[1]);
    if (key.starts_with('#') || key.empty() || value.empty() || key != serverKey) continue;
    return std::string(value);
  }
  scenix::Log::Info("serverMarkConfigkey not found.");
  return std::nullopt;
}

static const auto kGetServerMarkConfigByKey =
    scenix::Extend<LogDebug>().Method<&LogDebug::GetServerMarkConfigByKey>();

}  // namespace Druv::Base
