/*
 * Turns the command line into an Options by walking it in pairs of name and value. A name that
 * isn't given keeps the default from the struct, and one that is given twice keeps its last value.
 * Whatever doesn't fit ends in an Error, whose text main prints before it ends with status 1.
 */
#include "client/options.h"

#include <charconv>
#include <string>
#include <string_view>

#include "engine/base/error.h"

namespace client {

namespace {

constexpr char kUsage[] =
    "usage: client [--frames N] [--step SECONDS] [--package DIR] [--data DIR] [--profile FILE] "
    "[--packed FILE]";

int64_t ReadCount(std::string_view text) {
  int64_t count = 0;
  const auto read = std::from_chars(text.data(), text.data() + text.size(), count);
  // from_chars stops at the first character that it can't use, so "12x" gives 12 without an error;
  // comparing the end turns it down. Empty text and numbers beyond 64 bits set read.ec.
  if (read.ec != std::errc() || read.ptr != text.data() + text.size() || count < 0) {
    throw scenix::Error("--frames takes a whole number, not \"" + std::string(text) + "\"");
  }
  return count;
}

double ReadSeconds(std::string_view text) {
  double seconds = 0;
  const auto read = std::from_chars(text.data(), text.data() + text.size(), seconds);
  if (read.ec != std::errc() || read.ptr != text.data() + text.size()) {
    throw scenix::Error("--step takes seconds, not \"" + std::string(text) + "\"");
  }
  return seconds;
}

}  // namespace

Options ReadOptions(std::span<char* const> arguments) {
  Options options;
  for (size_t i = 0; i < arguments.size(); i += 2) {
    const std::string_view name = arguments[i];
    // An odd word at the end has no value, which gives the usage even if its name is known.
    if (i + 1 == arguments.size()) throw scenix::Error(kUsage);
    const char* value = arguments[i + 1];
    if (name == "--frames")
      options.frames = ReadCount(value);
    else if (name == "--step")
      options.step = ReadSeconds(value);
    else if (name == "--package")
      options.package = value;
    else if (name == "--data")
      options.data = value;
    else if (name == "--profile")
      options.profile = value;
    else if (name == "--packed")
      options.packed = value;
    else
      throw scenix::Error(kUsage);
  }
  return options;
}

}  // namespace client
