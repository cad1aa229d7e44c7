// What other players can write reaches all of these.
#include <random>
#include <string>
#include <vector>

#include "engine/base/text.h"
#include "ui/richtext/test_chat_screen.h"

namespace Druv::UI {
namespace {

using namespace scenix;

// The fixture is itself the screen, so the tests call Convert and Show directly. A test has to
// take the log lines it accepts before it ends, since whatever is left fails it in the destructor.
class HostileTexts : public testing::Test, public ChatScreen {
 protected:
  ~HostileTexts() override {
    // The reset comes before the log is read, so that lines written during it count as well.
    FrameLoop::Reset();
    EXPECT_EQ(log.Take(), std::vector<std::string>());
  }

  LogRecorder log;
};

TEST_F(HostileTexts, JumbledMarkupFailsNowhere) {
  // The bar separates the pieces, so none can contain one. Some are broken UTF-8 or halves of a
  // tag, which only make sense, or nonsense, once joined.
  const std::vector<std::string> pieces = Split(
      "<|>|/>|[|]|&|;|:|-|_|\"|=| |\n|a|3|999|99999999999|1e39|.|%|\xFF|\xE4\xB8|\xED\xA0\xBD|"
      "\U0001F600|\u200D|\U0001F1E8|\u0E1B\u0E35\u0E48|\uFFFC|{0}|[-1&|[999&|[&ej_|EAB&|<b>|</b>|"
      "<color=|</color>|<size=0>|<size=1000>|<a href=x>|</a>|<link=x>|<quad name=a size=|"
      " width=1/>|<sprite name=\"|tmp_bq1_2\"| anim=|<p>|</p>|<!--|<span style=\"|\">x</span>|"
      "color:rgb(|font-size:",
      '|');
  // A fixed seed gives the same texts on every run, so a failure can be repeated.
  std::mt19937 random(1);
  for (int round = 0; round < 1000; ++round) {
    std::string text;
    // Counting down to 0 inclusive joins 1 to 16 pieces.
    for (int count = random() % 16; count >= 0; --count) text += pieces[random() % pieces.size()];
    SCOPED_TRACE(text);
    Convert(text);
    Show(text);
  }
  for (const std::string& line : log.Take()) {
    EXPECT_NE(line.find("has a gap"), line.npos) << "more than a missing sprite: " << line;
  }
}

// Time or memory in the square of these lengths is more than a test has.
TEST_F(HostileTexts, LongOnesFailNowhereAndLoseNothing) {
  constexpr int kMany = 100'000;
  for (const char* piece : kOpenMarkup) {
    Convert(Times(kMany, piece));
    Show(Times(kMany / 5, piece));
  }
  Show("<link=" + Times(2 * kMany, "a") + ">" + Times(2 * kMany, "\n"));
  // 200,000 declarations have to come back as that many opening tags and as many closing ones.
  EXPECT_EQ(Script::HtmlToRtf().to_richtext("<span style=\"" + Times(2 * kMany, "color:red;") +
                                            "\">x</span>"),
            Times(2 * kMany, "<color=red>") + "x" + Times(2 * kMany, "</color>"));
}

}  // namespace
}  // namespace Druv::UI
