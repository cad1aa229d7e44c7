#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/object/value.h"

namespace scenix {
class WebRequest;
}

// Reading the small documents that a start depends on. Any thread.
namespace Launch {

// A whole file, without the mark of its encoding. Throws Error.
std::string ReadText(const std::string& path);

// Only the statuses 200 and 206 bring a file; a 204 or a 304 is no error, but has none.
bool IsFileStatus(int64_t status);
// Why a finished request has brought no file; none when it has.
std::optional<std::string> WhyNoFile(const scenix::WebRequest& request);

// Null for a text that is no JSON object.
scenix::SharedRef<scenix::ValueMap> ParseMap(std::string_view text);

// Releases are written by many tools: a text will do for a number, and the other way round.
int64_t NumberOf(const scenix::Value& value, int64_t fallback = 0);
std::vector<std::string> TextsOf(const scenix::Value& list);  // empty for what is no list

// Of two versions of the application. Each part counts by its leading digits: "1.2.3-beta"
// is 1.2.3.
bool IsHigherVersion(std::string_view version, std::string_view than);

}  // namespace Launch
