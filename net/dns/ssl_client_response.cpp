// How KelvoDNSSslClient reads an answer.

#include <charconv>
#include <optional>

#include "engine/base/format.h"
#include "engine/base/text.h"
#include "engine/web/download_limit.h"
#include "engine/web/http_head.h"
#include "net/dns/ssl_client.h"

namespace Kelvo::Network::DNS {

namespace {

constexpr size_t kBlockSize = 8192;
constexpr size_t kLargestAnswer = 64 << 20;  // with its head

// Takes pieces off the front of a stream. One that breaks off or falls silent has ended.
class Pieces {
 public:
  explicit Pieces(const KelvoDNSSslClient::Reader& stream) : stream_(stream) {}

  // What stands before the next `mark`; nothing when the stream ends without one.
  MaybeText TakeUpTo(std::string_view mark) {
    for (size_t from = 0;;) {
      if (const size_t end = held_.find(mark, from); end != std::string::npos) {
        return Cut(end, mark.size());
      }
      from = held_.size() - std::min(held_.size(), mark.size());
      if (!ReadBlock()) return std::nullopt;
    }
  }

  // Less at the stream's end.
  std::string Take(size_t size) {
    while (held_.size() < size && ReadBlock()) {
    }
    return Cut(size, 0);
  }

 private:
  bool ReadBlock() {
    uint8_t block[kBlockSize];
    size_t size = 0;
    try {
      if (!hasEnded_) size = stream_(block);
    } catch (const scenix::Error&) {
    }
    received_ += size;
    if (received_ > kLargestAnswer) throw scenix::Error(scenix::kTooLargeForMemory);
    held_.append(block, block + size);
    hasEnded_ = size == 0;
    return !hasEnded_;
  }

  std::string Cut(size_t size, size_t skipped) {
    std::string piece = held_.substr(0, size);
    held_.erase(0, piece.size() + skipped);
    return piece;
  }

  const KelvoDNSSslClient::Reader& stream_;
  std::string held_;
  size_t received_ = 0;
  bool hasEnded_ = false;
};

std::optional<size_t> ParseSize(std::string_view text, int base) {
  size_t size = 0;
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), size, base);
  return error == std::errc() ? std::optional(size) : std::nullopt;
}

// These answer whether the body came whole.

bool ReadChunks(Pieces& pieces, std::string& body) {
  for (;;) {
    const auto size = ParseSize(pieces.TakeUpTo("\r\n").value_or(""), 16);
    if (size.value_or(0) == 0) return size.has_value();
    body += pieces.Take(*size);
    if (pieces.Take(2) != "\r\n") return false;
  }
}

bool ReadBody(Pieces& pieces, const scenix::HttpHead& head, std::string& body) {
  if (head.status == 204 || head.status == 304) return true;
  const std::string* coding = scenix::FindHeader(head.headers, "Transfer-Encoding");
  if (coding != nullptr && scenix::ToLower(*coding) == "chunked") return ReadChunks(pieces, body);
  const std::string* announced = scenix::FindHeader(head.headers, "Content-Length");
  const auto length = announced == nullptr ? std::nullopt : ParseSize(*announced, 10);
  body = pieces.Take(length.value_or(SIZE_MAX));
  return !length || body.size() == *length;
}

}  // namespace

KelvoDNSSslClient::HttpResult KelvoDNSSslClient::ReadHttpResponse(const Reader& stream,
                                                                  bool headOnly) {
  Pieces pieces(stream);
  const MaybeText text = pieces.TakeUpTo(scenix::kEndOfHttpHead);
  if (!text) {
    return {.Error = pieces.Take(1).empty() ? "Empty response"
                                            : "Invalid HTTP response: no header/body separator"};
  }
  const auto head = scenix::HttpHead::Parse(*text);
  HttpResult result = {.HttpCode = head.status};
  for (const auto& [name, value] : head.headers) result.Headers.Set(name, value);

  const bool isWhole = headOnly || ReadBody(pieces, head, result.Body);
  result.Data.assign(result.Body.begin(), result.Body.end());
  result.ContentLength = std::ssize(result.Data);
  if (head.status < 200 || head.status > 299) {
    result.Error = scenix::Format("HTTP {0}", head.status);
  } else if (!isWhole) {
    result.Error = "Invalid HTTP response: the body is cut off";
  }
  result.Success = !result.Error;
  return result;
}

}  // namespace Kelvo::Network::DNS
