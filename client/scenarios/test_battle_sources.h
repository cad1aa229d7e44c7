#pragma once

#include "client/scenarios/test_scenario.h"

namespace client {

// Completes the sources of the scenario "battle": models, skills, and two layouts that have all
// that a layout can have.
void AddBattleSources(Scenario& scenario);

}  // namespace client
