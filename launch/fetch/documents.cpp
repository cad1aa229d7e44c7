/*
 * Helpers that read configuration and release documents leniently. Malformed input mostly turns
 * into null, a fallback or an empty list, which callers must check; ReadText is the one that
 * throws for a file it can't read.
 */
#include "launch/fetch/documents.h"

#include "engine/base/file.h"
#include "engine/base/numbers.h"
#include "engine/base/text.h"
#include "engine/object/json.h"
#include "engine/web/web_request.h"
#include "platform/utility/utility.h"

namespace Launch {

using scenix::Value;

namespace {

// Drops empty parts and cuts each of the others behind its leading digits: "1..4rc2.x" becomes
// "1.4.0". A number too large for 32 bits counts as INT32_MAX, so it still ranks high instead of
// falling to 0.
std::string WithNumbersOnly(std::string_view version) {
  std::vector<std::string> parts = scenix::Split(version, '.');
  std::erase(parts, "");
  for (std::string& part : parts) {
    const std::string digits = part.substr(0, part.find_first_not_of("0123456789"));
    part = scenix::ToText(digits.empty() ? 0 : scenix::ParseInt32(digits).value_or(INT32_MAX));
  }
  return scenix::Join(parts, ".");
}

}  // namespace

std::string ReadText(const std::string& path) {
  return scenix::DecodeText(scenix::ReadFile(path));
}

bool IsFileStatus(int64_t status) {
  return status == 200 || status == 206;
}

std::optional<std::string> WhyNoFile(const scenix::WebRequest& request) {
  // For a good status without an error, GetError() is itself the empty answer, meaning that there
  // is a file.
  if (request.GetError() || IsFileStatus(request.GetStatus())) return request.GetError();
  return "HTTP status " + scenix::ToText(request.GetStatus());
}

scenix::SharedRef<scenix::ValueMap> ParseMap(std::string_view text) {
  // Text that can't be parsed becomes an empty value, which then fails the test for a map just as
  // a list or a number does.
  const Value document = scenix::TryParseJson(text).value_or(Value());
  const auto* map = document.As<std::shared_ptr<scenix::ValueMap>>();
  return map == nullptr ? nullptr : *map;
}

int64_t NumberOf(const Value& value, int64_t fallback) {
  const std::string* text = value.AsText();
  // The fallback also covers a text that isn't a number.
  return text == nullptr ? value.ToInt(fallback) : scenix::ParseInt64(*text).value_or(fallback);
}

std::vector<std::string> TextsOf(const Value& list) {
  std::vector<std::string> texts;
  const Value opened = list.OpenTable();
  if (opened.AsList() == nullptr) return texts;
  for (const Value& item : *opened.AsList()) texts.push_back(scenix::ToText(item));
  return texts;
}

bool IsHigherVersion(std::string_view version, std::string_view than) {
  return Druv::Script::Utility::VersionIsHigher(WithNumbersOnly(version), WithNumbersOnly(than));
}

}  // namespace Launch
