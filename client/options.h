#pragma once

#include <cstdint>
#include <filesystem>
#include <span>

namespace client {

// The program's status when the scripts' "init" never ran to its end, whatever ended the program.
constexpr int kNoGame = 2;

struct Options {
  int64_t frames = 0;  // 0: until it is told to end
  double step = 0;     // seconds that each frame counts as (fixed_step.h); 0: as long as it takes
  std::filesystem::path package = "build/content/package";
  std::filesystem::path data = "data";
  std::filesystem::path profile;  // empty: the default phone
  std::filesystem::path packed;   // the file list of what was packed last (packed_list.h), or empty
};

// Throws Error, which tells how to call the program, for what it doesn't know.
Options ReadOptions(std::span<char* const> arguments);

}  // namespace client
