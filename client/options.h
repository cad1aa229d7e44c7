#pragma once

#include <cstdint>
#include <filesystem>
#include <span>

namespace client {

struct Options {
  int64_t frames = 0;  // 0: until it is told to end
  std::filesystem::path package = "build/content/package";
  std::filesystem::path data = "data";
  std::filesystem::path profile;  // empty: the default phone
};

// Throws Error, which tells how to call the program, for what it doesn't know.
Options ReadOptions(std::span<char* const> arguments);

}  // namespace client
