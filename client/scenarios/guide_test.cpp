#include <string>

#include "client/scenarios/test_scenario.h"
#include "engine/base/file.h"
#include "engine/base/text.h"

namespace client {
namespace {

// Adds a page's blocks of Lua to `module`, a list of {place, run, prints}, and writes its blocks of
// JSON to the sources, under the name that stands in backticks above each.
void TakeExamples(const std::string& page, Scenario& scenario, std::string& module) {
  std::string block, place, text, prints, name;
  int number = 0;
  for (const std::string& line : scenix::Split(scenix::TryReadText(page).value(), '\n')) {
    ++number;
    if (block.empty()) {
      if (line.starts_with("```")) {
        block = line;
        place = page + ":" + std::to_string(number);
      }
      const size_t mark = line.find("`bundles/");
      if (mark != line.npos) name = line.substr(mark + 1, line.find('`', mark + 1) - mark - 1);
    } else if (line != "```") {
      text += line + "\n";
      const size_t mark = line.find("--> ");
      if (mark != line.npos) prints += "[[" + line.substr(mark + 4) + "]], ";
    } else {
      if (block == "```json") scenario.Write(name, text);
      if (block == "```lua") {
        module += "{place = '" + place + "', run = function()\n" + text + "end, prints = {" +
                  prints + "}},\n";
      }
      block = text = prints = name = "";
    }
  }
}

TEST(GuideScenario, TheExamplesPrintWhatTheGuideSays) {
  Scenario scenario("guide", {"bundles/map"});
  std::string examples = "return {\n";
  for (const char* page : {"docs/scripts.md", "docs/map.md", "docs/windows.md"}) {
    const size_t before = examples.size();
    TakeExamples(page, scenario, examples);
    EXPECT_GT(examples.size(), before) << page;
  }
  scenario.Write("bundles/luascript/examples.lua", examples + "}\n");
  EXPECT_TRUE(scenario.Play());
}

}  // namespace
}  // namespace client
