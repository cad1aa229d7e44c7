#pragma once

#include <stdexcept>
#include <string>
#include <utility>

namespace scenix {

// The base of every failure that the client raises on purpose. The message says what was tried and
// on what. `trace` is the script traceback or another stack text, empty when there is none.
class Error : public std::runtime_error {
 public:
  explicit Error(const std::string& message, std::string trace = {})
      : std::runtime_error(message), trace_(std::move(trace)) {}

  const std::string& Trace() const noexcept { return trace_; }

 private:
  std::string trace_;
};

// A call on an engine object that is absent: never set, or destroyed.
class NullReference : public Error {
 public:
  using Error::Error;
};

}  // namespace scenix
