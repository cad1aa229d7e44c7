/*
 * Plays the map scenario with two pictures made on the spot: one plain magenta image of 8 by 8,
 * hence 64 pixels, goes into two bundles before the run.
 */
#include <string>
#include <vector>

#include "client/scenarios/test_scenario.h"
#include "engine/draw/image_file.h"

namespace client {
namespace {

TEST(MapScenario, FollowsDragsAndPinchesBeforeAndAfterRestarts) {
  Scenario scenario("map");
  const scenix::Bytes png =
      scenix::EncodePng(std::vector(64, scenix::Pixel{255, 0, 255, 255}), 8, 8);
  for (const char* path : {"bundles/icons/magenta.png", "bundles/map/crest.png"}) {
    scenario.Write(path, std::string(png.begin(), png.end()));
  }
  EXPECT_TRUE(scenario.Play());
}

}  // namespace
}  // namespace client
