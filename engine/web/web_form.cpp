/*
 * Builds the options of a POST whose body is an encoded form; sending them is left to the caller.
 * Both builders gather the whole body in one string and hand it to MakePost, which copies it into
 * the options beside the matching Content-Type. The one escapes names and values byte by byte, the
 * other leaves contents unchanged between boundary lines and escapes just what stands in a part's
 * header lines.
 */
#include "engine/web/web_form.h"

#include <cstdint>
#include <random>
#include <string>
#include <string_view>
#include <utility>

#include <fmt/core.h>

#include "engine/base/text.h"

namespace scenix {

namespace {

WebRequestOptions MakePost(std::string url, std::string contentType, std::string_view body) {
  WebRequestOptions options;
  options.method = "POST";
  options.url = std::move(url);
  options.headers = {{"Content-Type", std::move(contentType)}};
  options.body.assign(body.begin(), body.end());
  return options;
}

std::string EncodeField(std::string_view text) {
  constexpr std::string_view kPlain = "*-._";
  std::string result;
  for (const char c : text) {
    const bool letterOrDigit =
        (c >= '0' && c <= '9') || (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z');
    // Works on single bytes, so the UTF-8 letter C3 A4 becomes %C3%A4. The cast below keeps bytes
    // from 80 up from being formatted as negative numbers.
    if (c == ' ')
      result += '+';
    else if (letterOrDigit || kPlain.find(c) != std::string_view::npos)
      result += c;
    else
      result += fmt::format("%{:02X}", static_cast<uint8_t>(c));
  }
  return result;
}

// Names stand between quotes on one line.
std::string QuoteName(std::string_view name) {
  // A raw quote would end the name early, and a raw line break would end the header line, so that
  // the rest of the name became a line of its own.
  return Replace(Replace(Replace(name, "\"", "%22"), "\r", "%0D"), "\n", "%0A");
}

// Long enough that no content has it by chance.
std::string MakeBoundary() {
  std::random_device random;
  std::string boundary = "----form-";
  // Padding each number to eight digits keeps the length constant.
  for (int i = 0; i < 5; ++i) boundary += fmt::format("{:08x}", random());
  return boundary;
}

}  // namespace

WebRequestOptions MakeForm(std::string url, const WebHeaders& fields) {
  std::string body;
  for (const auto& [name, value] : fields) {
    if (!body.empty()) body += '&';
    body += EncodeField(name) + '=' + EncodeField(value);
  }
  return MakePost(std::move(url), "application/x-www-form-urlencoded", body);
}

WebRequestOptions MakeMultipartForm(std::string url, std::span<const WebFormPart> parts) {
  const std::string boundary = MakeBoundary();
  std::string body;
  for (const WebFormPart& part : parts) {
    body += fmt::format("--{}\r\nContent-Disposition: form-data; name=\"{}\"", boundary,
                        QuoteName(part.name));
    if (!part.fileName.empty()) body += fmt::format("; filename=\"{}\"", QuoteName(part.fileName));
    if (!part.contentType.empty()) {
      body += fmt::format("\r\nContent-Type: {}", QuoteName(part.contentType));
    }
    body += "\r\n\r\n";
    body.append(part.content.begin(), part.content.end());
    // This line break belongs to the next boundary, not to the content: "1\n" stays two bytes.
    body += "\r\n";
  }
  body += fmt::format("--{}--\r\n", boundary);
  return MakePost(std::move(url), "multipart/form-data; boundary=" + boundary, body);
}

}  // namespace scenix
