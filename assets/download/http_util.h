#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

#include "assets/download/task.h"
#include "assets/download/uri.h"
#include "assets/download/web_req_code.h"
#include "engine/object/method_shape.h"
#include "engine/object/shared_ref.h"

namespace Druv::Base {

// What the head of one answer said.
struct HttpHeader {
  int64_t ResponseStatusCode = 0;
  std::string Location;
  bool IsGzip = false;  // the body is coded, with gzip or otherwise
  std::string ContentType;
  std::string Charset;
  int64_t ContentLength = 0;
  bool HasContentLength = false;
  bool IsChunk = false;
  int64_t LastModified = 0;  // in seconds since 1970; 0: not told
  std::string Cookies;       // the "Set-Cookie:" lines, each with its line end
  // Of a partial answer: the first and last byte sent, and the whole file's length; -1: not told.
  int64_t RangeStart = -1;
  int64_t RangeEnd = -1;
  int64_t RangeTotal = -1;
};

class HttpUtil {
 public:
  // The head of the request for a task.
  static std::string BuildHeaders(const Uri& uri, const scenix::SharedRef<Task>& task,
                                  const std::string& cookies);
  // Applies one line of an answer's head. Throws Error for a blank line and for a number that is
  // none.
  static void SetThisHeaders(std::string_view headText, scenix::InOut<HttpHeader> httpHeader);
  static bool IsNullOrWhiteSpace(std::string_view text);
  // Whether the body that follows a complete head can be taken. Then the task knows its size and
  // where in the file it begins.
  static WEB_REQ_CODE AcceptHead(const HttpHeader& httpHeader, const scenix::SharedRef<Task>& task);
};

// Reads an answer's head out of a buffer that fills piece by piece, split anywhere.
class HttpHeadReader {
 public:
  // Applies the complete lines and takes them off the buffer's front; what is left of its `length`
  // bytes moves there. True once the head is complete: the rest is body.
  bool Read(uint8_t* buffer, int& length, HttpHeader& httpHeader);
  int GetSize() const noexcept { return size_; }  // bytes of the head seen so far

 private:
  int m_nHeadTimes = 0;  // line ends since the last other character
  int unfinished_ = 0;   // bytes at the buffer's front that were looked at before
  int size_ = 0;
};

}  // namespace Druv::Base
