#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "engine/web/web_exchange.h"

namespace scenix {

// An exchange that reads a local file or one of the shipped package, a piece at a time. Web thread
// only.
class FileTransfer {
 public:
  explicit FileTransfer(SharedRef<WebExchange> exchange);
  FileTransfer(const FileTransfer&) = delete;
  ~FileTransfer();

  static bool Takes(std::string_view url);

  WebExchange& GetExchange() const noexcept { return *exchange_; }
  // Reads on, unless the caller has to take pieces first: then it answers false.
  bool Step();

 private:
  int64_t Read();  // the next piece into the buffer; -1 with errno set when that fails

  SharedRef<WebExchange> exchange_;
  std::string path_;
  std::optional<std::string> packaged_;  // the file's name in the package
  int file_ = -1;
  int openError_ = 0;
  int64_t length_ = -1;
  int64_t offset_ = 0;
  Bytes buffer_;
};

}  // namespace scenix
