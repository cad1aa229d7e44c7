/*
 * Keeps the guide's pages true by running what they show. TakeExamples cuts the code blocks out of
 * a page: Lua blocks become entries of a module that the scenario's scripts run, other blocks
 * become source files. The server page needs more steps in a fixed order: its files are written,
 * its protocols compiled, its server started, and only then is the port known that the Lua
 * examples need.
 */
#include <chrono>
#include <cstdlib>
#include <string>
#include <thread>

#include "client/scenarios/test_scenario.h"
#include "engine/base/error.h"
#include "engine/base/file.h"
#include "engine/base/text.h"

namespace client {
namespace {

// Adds a page's blocks of Lua to `module`, a list of {place, run, prints}, and writes all others to
// the sources, under the first name that stands in backticks above each.
void TakeExamples(const std::string& page, Scenario& scenario, std::string& module) {
  // `block` holds the opening fence while inside a block and is empty outside. `place` points to
  // that fence, as in "docs/map.md:12", so that a failing example can be found.
  std::string block, place, text, prints, name;
  int number = 0;
  for (const std::string& line : scenix::Split(scenix::TryReadText(page).value(), '\n')) {
    ++number;
    if (block.empty()) {
      if (line.starts_with("```")) {
        block = line;
        place = page + ":" + std::to_string(number);
      } else if (const size_t mark = line.find('`'); mark != line.npos) {
        // In "In `server.py` write" the marks are at 3 and 13, which leaves 13 - 3 - 1 = 9
        // characters: server.py. A later line with a mark replaces the name, so the nearest one
        // above the block counts.
        name = line.substr(mark + 1, line.find('`', mark + 1) - mark - 1);
      }
    } else if (line != "```") {
      text += line + "\n";
      // The line "print(1) --> 1" stays in the code, where the arrow is a Lua comment, and adds
      // [[1]] to what is expected. Long brackets take quotes and backslashes as they are.
      const size_t mark = line.find("--> ");
      if (mark != line.npos) prints += "[[" + line.substr(mark + 4) + "]], ";
    } else {
      if (block != "```lua") {
        scenario.Write(name, text);
      } else {
        module += "{place = '" + place + "', run = function()\n" + text + "end, prints = {" +
                  prints + "}},\n";
      }
      // The name goes too, so each block that becomes a file needs its own name above it.
      block = text = prints = name = "";
    }
  }
}

TEST(GuideScenario, TheExamplesPrintWhatTheGuideSays) {
  Scenario scenario("guide", {"bundles/map"});
  std::string examples = "return {\n";
  for (const char* page : {"docs/scripts.md", "docs/map.md", "docs/windows.md"}) {
    // A page whose Lua blocks aren't found would otherwise pass without running anything.
    const size_t before = examples.size();
    TakeExamples(page, scenario, examples);
    EXPECT_GT(examples.size(), before) << page;
  }
  scenario.Write("bundles/luascript/examples.lua", examples + "}\n");
  EXPECT_TRUE(scenario.Play());
}

// As the page's command does it.
void CompileProtocols(const std::string& page, const Scenario& scenario) {
  // Only lines indented by four spaces that begin with protoc are run, in the sources' folder,
  // where TakeExamples has put the files.
  for (const std::string& line : scenix::Split(scenix::TryReadText(page).value(), '\n')) {
    if (!line.starts_with("    protoc ")) continue;
    EXPECT_EQ(std::system(("cd " + scenario.Sources().string() + " && " + line).c_str()), 0);
  }
}

// What the server says at its start ends in its port.
std::string AwaitPort(TestProcess& server) {
  const auto deadline = std::chrono::steady_clock::now() + std::chrono::minutes(2);
  // Output is looked at before the end of the process, so an early end counts as a failure only if
  // nothing was printed.
  while (server.ReadOutput().empty()) {
    if (server.HasEnded() || std::chrono::steady_clock::now() > deadline)
      throw scenix::Error("the server doesn't start: " + scenix::Join(server.ReadErrors(), "\n"));
    std::this_thread::sleep_for(std::chrono::milliseconds(2));
  }
  const std::string line = server.ReadOutput().front();
  return line.substr(line.rfind(' ') + 1);
}

TEST(GuideScenario, TheScriptAndTheServerOfTheGuideUnderstandEachOther) {
  const std::string page = "docs/server.md";
  Scenario scenario("guide");
  std::string examples;
  TakeExamples(page, scenario, examples);
  CompileProtocols(page, scenario);

  TestProcess server("/usr/bin/python3", {scenario.Sources() / "server.py", "127.0.0.1", "0"}, {},
                     scenario.Sources().parent_path() / "server");
  // The page's examples name port 9000; the module is written only now, with the port that the
  // server really has.
  const std::string port = AwaitPort(server);
  scenario.Write("bundles/luascript/examples.lua",
                 "return {\n" + scenix::Replace(examples, "9000", port) + "}\n");
  EXPECT_TRUE(scenario.Play());
  EXPECT_TRUE(scenario.Play({{"story", "sizes"}, {"port", port}}));
}

}  // namespace
}  // namespace client
