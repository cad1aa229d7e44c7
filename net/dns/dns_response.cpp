#include "net/dns/dns_response.h"

#include <algorithm>

#include "engine/base/text.h"
#include "engine/object/register.h"
#include "net/dns/dns_service_manager.h"

namespace Kelvo::Network::DNS {

namespace {

constexpr size_t kNowhere = std::string_view::npos;

// The place of the first `mark` behind the first `key` in quotes.
size_t FindBehindKey(std::string_view text, std::string_view key, char mark) {
  return text.find(mark, text.find('"' + std::string(key) + '"'));
}

// All that follows the key's colon, without blanks in front.
std::string_view ValueOnward(std::string_view text, std::string_view key) {
  const size_t colon = FindBehindKey(text, key, ':');
  return colon == kNowhere ? std::string_view() : scenix::Trim(text.substr(colon + 1));
}

bool IsQuote(std::string_view text, size_t place) {
  return text[place] == '"' && (place == 0 || text[place - 1] != '\\');
}

}  // namespace

// Known to other files, as the compiler would take it for `noexcept` else, and its replacement may
// throw.
SCENIX_REPLACEABLE size_t FindMatchingBracket(std::string_view text, size_t start, char open,
                                              char close) {
  int depth = 0;
  bool inString = false;
  for (size_t i = start; i < text.size(); ++i) {
    if (IsQuote(text, i)) inString = !inString;
    if (inString) continue;
    if (text[i] == open) ++depth;
    if (text[i] == close && --depth == 0) return i;
  }
  return kNowhere;
}

namespace {

SCENIX_REPLACEABLE std::string ExtractStringValue(std::string_view text, std::string_view key) {
  const std::string_view value = ValueOnward(text, key);
  if (!value.starts_with('"')) return {};
  for (size_t end = 1; end < value.size(); ++end) {
    if (IsQuote(value, end)) return std::string(value.substr(1, end - 1));
  }
  return {};
}

SCENIX_REPLACEABLE int32_t ExtractNumericValue(std::string_view text, std::string_view key) {
  const std::string_view value = ValueOnward(text, key);
  const size_t end = value.find_first_not_of("0123456789", value.starts_with('-') ? 1 : 0);
  return scenix::ParseInt32(value.substr(0, end)).value_or(0);
}

SCENIX_REPLACEABLE DNSAnswer ParseSingleAnswer(std::string_view text) {
  return {.name = ExtractStringValue(text, "name"),
          .type = ExtractNumericValue(text, "type"),
          .TTL = ExtractNumericValue(text, "TTL"),
          .data = ExtractStringValue(text, "data")};
}

SCENIX_REPLACEABLE std::vector<DNSAnswer> ParseAnswerArray(std::string_view text) {
  std::vector<DNSAnswer> answers;
  for (size_t end = 0;;) {
    const size_t start = text.find('{', end);
    end = FindMatchingBracket(text, start, '{', '}');
    if (end == kNowhere) return answers;
    answers.push_back(ParseSingleAnswer(text.substr(start, end - start + 1)));
  }
}

int32_t ParseStatus(std::string_view text) {
  const std::string_view value = ValueOnward(text, "Status");
  size_t end = value.find(',');
  if (end == kNowhere) end = value.find('}');
  return end == kNowhere ? 0 : scenix::ParseInt32(scenix::Trim(value.substr(0, end))).value_or(0);
}

}  // namespace

DNSResponse ParseDNSResponseManual(std::string_view text) {
  DNSResponse response;
  response.Status = ParseStatus(text);
  const size_t start = FindBehindKey(text, "Answer", '[');
  const size_t end = FindMatchingBracket(text, start, '[', ']');
  if (end != kNowhere) response.Answer = ParseAnswerArray(text.substr(start + 1, end - start - 1));
  return response;
}

namespace {
const auto kDNSAnswer = scenix::Register<DNSAnswer>()
                            .Field<&DNSAnswer::name>()
                            .Field<&DNSAnswer::type>()
                            .Field<&DNSAnswer::TTL>()
                            .Field<&DNSAnswer::data>();
const auto kDNSResponse =
    scenix::Register<DNSResponse>().Field<&DNSResponse::Status>().Field<&DNSResponse::Answer>();
const auto kReaderSteps = scenix::Extend<DNSServiceManager>()
                              .Step<&ParseDNSResponseManual>()
                              .Step<&FindMatchingBracket>()
                              .Step<&ExtractStringValue>()
                              .Step<&ExtractNumericValue>()
                              .Step<&ParseSingleAnswer>()
                              .Step<&ParseAnswerArray>();
}  // namespace

}  // namespace Kelvo::Network::DNS
