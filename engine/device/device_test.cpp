/*
 * Loads small profiles from a test folder to see that entries replace defaults and that errors
 * name both the file and the fault. The last test raises the low-memory event with a listener that
 * throws ahead of one that counts.
 */
#include "engine/device/device.h"

#include <utility>

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "engine/base/file.h"
#include "engine/base/test_folder.h"

namespace scenix {
namespace {

DeviceProfile LoadText(std::string_view text) {
  const TestFolder folder;
  WriteFileAtomic(folder / "profile.json", text);
  return DeviceProfile::Load(folder / "profile.json");
}

TEST(DeviceProfile, FileReplacesDefaults) {
  const DeviceProfile profile = LoadText(R"({"memoryMegabytes": 1000, "batteryLevel": -1,
      "systemProperties": {"ro.build.version.emui": "9"}})");
  EXPECT_EQ(profile.memoryMegabytes, 1000);
  // A negative level means unknown and must come through unchanged.
  EXPECT_EQ(profile.batteryLevel, -1);
  EXPECT_EQ(profile.systemProperties.Find("ro.build.version.emui")->AsText()->front(), '9');
  EXPECT_EQ(profile.platform, "Android");
}

TEST(DeviceProfile, FaultNamesFileAndEntry) {
  // Each text is paired with a part of the message it must cause. The first is cut off, so only
  // the file name is expected, as the rest is the parser's wording.
  const std::pair<const char*, const char*> cases[] = {
      {"{\"model\": ", "profile.json"},
      {"[]", "no JSON object"},
      {"{\"memoryMegabyte\": 1}", "memoryMegabyte"},
      {"{\"screenWidth\": \"wide\"}", "screenWidth"},
      {"{\"screenDotsPerInch\": 0}", "screen"},
  };
  for (const auto& [text, expected] : cases) {
    try {
      LoadText(text);
      // Without this a profile that is wrongly accepted would pass in silence.
      ADD_FAILURE() << text;
    } catch (const Error& error) {
      EXPECT_THAT(error.what(), testing::HasSubstr("profile.json"));
      EXPECT_THAT(error.what(), testing::HasSubstr(expected));
    }
  }
}

TEST(Device, FailingListenerDoesNotKeepLowMemoryFromTheNext) {
  int calls = 0;
  const Event<>::Listener failing = [] { throw Error("expected"); };
  const Event<>::Listener counting = [&] { ++calls; };
  Device::LowMemory().Add(failing);
  Device::LowMemory().Add(counting);
  Device::RaiseLowMemory();
  // The event outlives the test, while counting refers to a local variable, so both listeners have
  // to go before the end.
  Device::LowMemory().Remove(failing);
  Device::LowMemory().Remove(counting);
  EXPECT_EQ(calls, 1);
}

}  // namespace
}  // namespace scenix
