#pragma once

#include <cstdint>
#include <cstdio>
#include <mutex>
#include <string>
#include <unordered_map>

#include "engine/base/log.h"

namespace client {

// Shows whoever writes the game what its scripts raise: writes each error of theirs that is logged
// to `out`, with its traceback. One that comes again and again, such as in every frame, is written
// the first time, and then with its number the 10th, the 100th, the 1000th time.
//
// Writes nothing when `log`, where the log's own lines go, is the same file or terminal.
class ScriptErrors {
 public:
  ScriptErrors(std::FILE* out, std::FILE* log);
  ~ScriptErrors();
  ScriptErrors(const ScriptErrors&) = delete;
  ScriptErrors& operator=(const ScriptErrors&) = delete;

 private:
  struct Source {
    int64_t count = 0;
    std::string text;  // as last written
  };

  void OnLine(const scenix::LogLine& line);

  std::FILE* const out_;
  std::mutex mutex_;
  std::unordered_map<std::string, Source> sources_;  // by traceback
};

}  // namespace client
