#pragma once

#include <cstdint>
#include <filesystem>
#include <span>

namespace client {

struct Options {
  int64_t frames = 0;  // 0: until it is told to end
  double step = 0;     // seconds that each frame counts as (fixed_step.h); 0: as long as it takes
  std::filesystem::path package = "build/content/package";
  std::filesystem::path data = "data";
  std::filesystem::path profile;  // empty: the default phone
};

// Throws Error, which tells how to call the program, for what it doesn't know.
Options ReadOptions(std::span<char* const> arguments);

}  // namespace client
