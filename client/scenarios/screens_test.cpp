/*
 * Plays the screens scenario on a device profile with a keyboard height of 900.
 */
#include "client/scenarios/test_scenario.h"

namespace client {
namespace {

TEST(ScreensScenario, WindowsOfWidgetsAnswerThePlayerEachTimeThatTheyAreOpened) {
  Scenario scenario("screens");
  scenario.profile = {{"keyboardHeight", 900}};
  EXPECT_TRUE(scenario.Play());
}

}  // namespace
}  // namespace client
