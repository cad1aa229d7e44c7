#include "client/script_errors.h"

#include <string_view>

#include <fmt/core.h>
#include <sys/stat.h>

#include "engine/base/delegate.h"

namespace client {

namespace {

// From one place in the scripts. A text with a counter or a time in it is another one each time.
constexpr int64_t kMostTexts = 10;

bool AreSame(std::FILE* one, std::FILE* other) {
  struct stat first, second;
  return fstat(fileno(one), &first) == 0 && fstat(fileno(other), &second) == 0 &&
         first.st_dev == second.st_dev && first.st_ino == second.st_ino;
}

bool IsPowerOfTen(int64_t number) {
  while (number % 10 == 0) number /= 10;
  return number == 1;
}

}  // namespace

ScriptErrors::ScriptErrors(std::FILE* out, std::FILE* log) : out_(out) {
  if (!AreSame(out, log)) {
    scenix::Log::Listeners().Add(scenix::Bind<&ScriptErrors::OnLine>(this));
  }
}

ScriptErrors::~ScriptErrors() {
  scenix::Log::Listeners().Remove(scenix::Bind<&ScriptErrors::OnLine>(this));
}

void ScriptErrors::OnLine(const scenix::LogLine& line) {
  if (!line.stack.starts_with("stack traceback:")) return;  // no script's
  std::string shown;
  {
    std::lock_guard lock(mutex_);
    Source& source = sources_[std::string(line.stack)];
    const int64_t count = ++source.count;
    const bool isNew = count <= kMostTexts && source.text != line.text;
    if (!isNew && !IsPowerOfTen(count)) return;
    source.text = line.text;
    shown = isNew ? fmt::format("script error: {}\n", line.text)
                  : fmt::format("script error, {} times by now: {}\n", count, line.text);
    if (count == 1 && line.text.find(line.stack) == line.text.npos) shown.append(line.stack);
  }
  if (!shown.ends_with('\n')) shown += '\n';
  std::fwrite(shown.data(), 1, shown.size(), out_);  // in one piece among those of other threads
}

}  // namespace client
