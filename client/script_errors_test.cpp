/*
 * Raises errors through the static Log and checks what ScriptErrors writes to a temporary file, as
 * exact text or as a number of lines. Each test holds its ScriptErrors as a local, which stops
 * listening before the fixture closes the files. All errors from Fail share one traceback, so they
 * are counted together.
 */
#include "client/script_errors.h"

#include <algorithm>
#include <cstdio>
#include <memory>
#include <string>

#include <gtest/gtest.h>

#include "engine/base/log.h"

namespace client {
namespace {

using scenix::Log;
using scenix::LogLevel;

struct Close {
  void operator()(std::FILE* file) const { std::fclose(file); }
};
using File = std::unique_ptr<std::FILE, Close>;

std::string ContentOf(const File& file) {
  // The size is the current position, so the file must still stand at the end of what was written,
  // and the rewind has to come after.
  std::string content(std::ftell(file.get()), 0);
  std::rewind(file.get());
  content.resize(std::fread(content.data(), 1, content.size(), file.get()));
  return content;
}

class ScriptErrorsTest : public testing::Test {
 protected:
  ScriptErrorsTest() { Log::SetTerminal(false); }
  ~ScriptErrorsTest() override { Log::SetTerminal(true); }

  static void Fail(const std::string& text) {
    Log::WriteLine(LogLevel::Exception, text, "stack traceback:\n\tmain:3: in function 'play'");
  }

  const File out{std::tmpfile()};
  const File log{std::tmpfile()};
};

TEST_F(ScriptErrorsTest, OneOfEveryFrameIsWrittenOnceAndThenCounted) {
  const ScriptErrors errors(out.get(), log.get());
  // Comes without a script's traceback, so it must not show up below.
  Log::Error("the client's own");
  for (int frame = 1; frame <= 150; ++frame) Fail("no luck");
  EXPECT_EQ(ContentOf(out),
            "script error: no luck\n"
            "stack traceback:\n\tmain:3: in function 'play'\n"
            "script error, 10 times by now: no luck\n"
            "script error, 100 times by now: no luck\n");
}

TEST_F(ScriptErrorsTest, ACounterInItsTextDoesNotMakeItNewForEver) {
  const ScriptErrors errors(out.get(), log.get());
  for (int frame = 1; frame <= 150; ++frame) Fail("no luck in frame " + std::to_string(frame));
  const std::string content = ContentOf(out);
  // 2 lines of traceback under the first error, 10 new texts, and 1 line for the 100th time. The
  // 10th is still a new text, so it gets no counted line.
  EXPECT_EQ(std::ranges::count(content, '\n'), 2 + 10 + 1) << content;
}

TEST_F(ScriptErrorsTest, WhereTheLogGoesTooNothingIsWrittenTwice) {
  const ScriptErrors errors(out.get(), out.get());
  Fail("no luck");
  EXPECT_EQ(ContentOf(out), "");
}

}  // namespace
}  // namespace client
