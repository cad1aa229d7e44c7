#include <string>
#include <utility>

#include "client/scenarios/test_scenario.h"
#include "engine/base/file.h"
#include "engine/base/text.h"

namespace client {
namespace {

// The blocks of Lua in a page as a module: a list of {line, run, prints}.
std::string ExamplesOf(const std::string& page) {
  std::string module = "return {\n";
  std::string prints;
  bool isInside = false;
  int number = 0;
  for (const std::string& line : scenix::Split(page, '\n')) {
    ++number;
    if (line == "```lua") {
      module += "{line = " + std::to_string(number) + ", run = function()\n";
      isInside = true;
    } else if (line == "```") {
      module += "end, prints = {" + std::exchange(prints, "") + "}},\n";
      isInside = false;
    } else if (isInside) {
      module += line + "\n";
      if (const size_t mark = line.find("--> "); mark != line.npos)
        prints += "[[" + line.substr(mark + 4) + "]], ";
    }
  }
  return module + "}\n";
}

TEST(GuideScenario, TheExamplesPrintWhatTheGuideSays) {
  const std::string examples = ExamplesOf(scenix::TryReadText("docs/scripts.md").value());
  ASSERT_NE(examples.find("run = "), examples.npos);
  Scenario scenario("guide");
  scenario.Write("bundles/luascript/examples.lua", examples);
  EXPECT_TRUE(scenario.Play());
}

}  // namespace
}  // namespace client
