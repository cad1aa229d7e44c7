#include "assets/download/http_util.h"

#include <charconv>
#include <cstdio>
#include <cstring>
#include <ctime>
#include <vector>

#include <fmt/core.h>

#include "engine/base/error.h"
#include "engine/base/text.h"
#include "engine/object/register.h"

namespace Druv::Base {

namespace {

constexpr int64_t kMostBytes = int64_t{1} << 60;  // positions beyond it are no file's

int64_t ToNumber(std::string_view text, std::string_view line) {
  int64_t number = 0;
  const std::string_view digits = scenix::Trim(text);
  const auto [end, error] = std::from_chars(digits.data(), digits.data() + digits.size(), number);
  if (error != std::errc() || end != digits.data() + digits.size() || number < 0) {
    throw scenix::Error(fmt::format("no count in \"{}\"", scenix::Trim(line)));
  }
  return number;
}

constexpr char kTimeFormat[] = "%a, %d %b %Y %H:%M:%S GMT";

int64_t ReadTime(std::string_view text) {
  std::tm time{};
  const std::string trimmed(scenix::Trim(text));
  return strptime(trimmed.c_str(), kTimeFormat, &time) == nullptr ? 0 : timegm(&time);
}

std::string WriteTime(std::time_t seconds) {
  std::tm time{};
  gmtime_r(&seconds, &time);
  char text[64];
  return {text, std::strftime(text, sizeof text, kTimeFormat, &time)};
}

// "bytes 99-199/500"; a length that the server doesn't know is "*".
void ReadRange(std::string_view text, HttpHeader& header) {
  long long start, end, total = -1;
  const std::string range(scenix::Trim(text));
  if (std::sscanf(range.c_str(), "bytes %lld-%lld/%lld", &start, &end, &total) < 2) return;
  header.RangeStart = start;
  header.RangeEnd = end;
  header.RangeTotal = total;
}

// A partial answer must begin where it was asked to, be as long as it says, and go on to the last
// byte that was asked for or the file's end.
bool IsWantedRange(const HttpHeader& header, const Task& task) {
  if (header.ContentLength == 0) return false;
  if (header.RangeStart < 0) return true;
  const bool isToEnd = header.RangeTotal < 0 || header.RangeEnd == header.RangeTotal - 1;
  return header.RangeStart == task.StartPos && (isToEnd || header.RangeEnd == task.EndPos) &&
         header.RangeEnd - header.RangeStart == header.ContentLength - 1;
}

}  // namespace

std::string HttpUtil::BuildHeaders(const Uri& uri, const scenix::SharedRef<Task>& task,
                                   const std::string& cookies) {
  std::string head;
  head.reserve(1024);
  head += "GET " + uri.pathAndQuery + " HTTP/1.1\r\n";
  head += "Accept: text/html, application/xhtml+xml, */*\r\n";
  head += "Referer: " + uri.absoluteUri + "\r\n";
  head += "Accept-Language: zh-CN\r\n";
  head += "User-Agent: Mozilla/5.0 (compatible; MSIE 9.0; Windows NT 6.1; WOW64; Trident/5.0)\r\n";
  head += "Accept-Encoding:  deflate\r\n";
  head += "Host: " + uri.host + "\r\n";
  head += "Connection: Keep-Alive\r\n";
  head += "Cache-Control: no-cache\r\n";
  head += cookies;
  head += task->StartPos > task->EndPos
              ? fmt::format("Range:bytes={}-\r\n", task->GetStartPos())
              : fmt::format("Range:bytes={}-{}\r\n", task->GetStartPos(), task->EndPos);
  if (task->WantedChangeTime != 0) {
    head += "If-Range: " + WriteTime(task->WantedChangeTime) + "\r\n";
  }
  head += "\r\n";
  return head;
}

void HttpUtil::SetThisHeaders(std::string_view headText, scenix::InOut<HttpHeader> result) {
  if (IsNullOrWhiteSpace(headText)) throw scenix::Error("'WithHeadersText' cannot be empty.");
  HttpHeader& httpHeader = result;
  const std::string lower = scenix::ToLower(headText);
  const auto valueOf = [&](std::string_view name) { return headText.substr(name.size()); };

  if (lower.starts_with("http")) {
    const std::vector<std::string> pieces = scenix::Split(headText, ' ');
    if (pieces.size() >= 2) httpHeader.ResponseStatusCode = ToNumber(pieces[1], headText);
  } else if (lower.starts_with("set-cookie:")) {
    httpHeader.Cookies += headText;
  } else if (lower.starts_with("location:")) {
    httpHeader.Location = scenix::Trim(valueOf("location:"));
  } else if (lower.starts_with("content-encoding:")) {
    const std::string_view coding = scenix::Trim(std::string_view(lower).substr(17));
    httpHeader.IsGzip = !coding.empty() && coding != "identity";
  } else if (lower.starts_with("content-type:")) {
    for (const std::string& part : scenix::Split(valueOf("content-type:"), ';')) {
      const std::string_view piece = scenix::Trim(part);
      if (piece.find("charset=") != std::string_view::npos) {
        httpHeader.Charset = piece.substr(8);
      } else if (piece.find('/') != std::string_view::npos) {
        httpHeader.ContentType = piece;
      }
    }
  } else if (lower.starts_with("content-length:")) {
    httpHeader.ContentLength = ToNumber(valueOf("content-length:"), headText);
    httpHeader.HasContentLength = true;
  } else if (lower.starts_with("transfer-encoding:")) {
    httpHeader.IsChunk = scenix::Trim(lower).ends_with("chunked");
  } else if (lower.starts_with("last-modified:")) {
    httpHeader.LastModified = ReadTime(valueOf("last-modified:"));
  } else if (lower.starts_with("content-range:")) {
    ReadRange(valueOf("content-range:"), httpHeader);
  }
}

bool HttpUtil::IsNullOrWhiteSpace(std::string_view text) {
  return scenix::Trim(text).empty();
}

WEB_REQ_CODE HttpUtil::AcceptHead(const HttpHeader& httpHeader,
                                  const scenix::SharedRef<Task>& task) {
  const int64_t status = httpHeader.ResponseStatusCode;
  if (status != 200 && status != 206) return WEB_REQ_CODE::HttpError;
  if (httpHeader.IsGzip) return WEB_REQ_CODE::NotSupportGzip;
  if (httpHeader.IsChunk) return WEB_REQ_CODE::NotSupportChunk;
  if (!IsNullOrWhiteSpace(httpHeader.Location)) return WEB_REQ_CODE::NotSupportRedirection;
  // Without a length a body that was cut off looks like a whole one.
  if (!httpHeader.HasContentLength) return WEB_REQ_CODE::HeadError;
  if (httpHeader.ContentLength > kMostBytes) return WEB_REQ_CODE::HeadError;
  if (status == 206 && !IsWantedRange(httpHeader, *task)) {
    return WEB_REQ_CODE::HeadError;
  }
  task->Size = httpHeader.ContentLength;
  task->ChangeTime = httpHeader.LastModified;
  if (status == 200) task->StartPos = 0;  // the server doesn't do ranges and sends the whole file
  return WEB_REQ_CODE::Success;
}

bool HttpHeadReader::Read(uint8_t* buffer, int& length, HttpHeader& httpHeader) {
  const char* text = reinterpret_cast<const char*>(buffer);
  int lineStart = 0;
  int next = unfinished_;
  bool isComplete = false;
  while (next < length && !isComplete) {
    const char c = text[next++];
    ++size_;
    if (c == '\n') {
      isComplete = ++m_nHeadTimes == 2;
      if (!isComplete) {
        const auto line = static_cast<size_t>(next - lineStart);
        HttpUtil::SetThisHeaders({text + lineStart, line}, httpHeader);
      }
      lineStart = next;
    } else if (c != '\r') {
      m_nHeadTimes = 0;
    }
  }
  length -= lineStart;
  std::memmove(buffer, buffer + lineStart, static_cast<size_t>(length));
  unfinished_ = isComplete ? 0 : length;
  return isComplete;
}

// For scripts that replace how requests are made and answers judged.
namespace {

const auto kUri = scenix::Register<Uri>()
                      .AnyThread()
                      .Field<&Uri::scheme>()
                      .Field<&Uri::host>()
                      .Field<&Uri::port>()
                      .Field<&Uri::pathAndQuery>()
                      .Field<&Uri::absoluteUri>();
const auto kHeader = scenix::Register<HttpHeader>()
                         .AnyThread()
                         .Field<&HttpHeader::ResponseStatusCode>()
                         .Field<&HttpHeader::Location>()
                         .Field<&HttpHeader::IsGzip>()
                         .Field<&HttpHeader::ContentType>()
                         .Field<&HttpHeader::Charset>()
                         .Field<&HttpHeader::ContentLength>()
                         .Field<&HttpHeader::HasContentLength>()
                         .Field<&HttpHeader::IsChunk>()
                         .Field<&HttpHeader::Cookies>();
const auto kUtil = scenix::Register<HttpUtil>()
                       .AnyThread()
                       .Method<&HttpUtil::BuildHeaders>()
                       .Method<&HttpUtil::SetThisHeaders>()
                       .Method<&HttpUtil::IsNullOrWhiteSpace>()
                       .Method<&HttpUtil::AcceptHead>();

}  // namespace

}  // namespace Druv::Base
