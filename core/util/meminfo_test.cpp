/*
 * Tests the parser on a fixed text and the reading on the running device. Each test clears minf
 * first, because it is static and would carry figures over from the other.
 */
#include "core/util/meminfo.h"

#include <gtest/gtest.h>

#include "engine/base/error.h"

namespace Druv::Base {
namespace {

TEST(meminfo, LaterLinesWin) {
  meminfo::minf = {};
  EXPECT_FALSE(meminfo::getMemInfo(true));
  meminfo::Parse(
      "MemTotal:        8000000 kB\nMemFree:          100000 kB\nMemAvailable:    2048000 kB\n"
      "Cached:           300000 kB\nSwapCached:          500 kB\nActive:           111111 kB\n"
      "Inactive:         222222 kB\nActive(anon):     333333 kB\nInactive(anon):   444444 kB\n"
      "Active(file):     555555 kB\nInactive(file):   666666 kB\nSwapTotal:       4000000 kB\n");
  // 2048000 / 1024 = 2000.
  EXPECT_EQ(meminfo::getAvailableMem(), 2000);
  EXPECT_TRUE(meminfo::getMemInfo(true));
  EXPECT_EQ(meminfo::minf.memtotal, 8000000);
  EXPECT_EQ(meminfo::minf.cached, 300000);
  EXPECT_EQ(meminfo::minf.swapcached, 500);
  // "Inactive(file)" is the last line containing either name, so both values end up with its
  // number.
  EXPECT_EQ(meminfo::minf.active, 666666);
  EXPECT_EQ(meminfo::minf.inactive, 666666);
  // The text has no SwapFree line, so the cleared value remains.
  EXPECT_EQ(meminfo::minf.swapfree, 0);
  EXPECT_THROW(meminfo::mVal("MemFree: none"), scenix::Error);
}

TEST(meminfo, ThisDeviceHasMemory) {
  meminfo::minf = {};
  EXPECT_TRUE(meminfo::getMemInfo(false));
  EXPECT_GT(meminfo::getAvailableMem(), 0);
}

}  // namespace
}  // namespace Druv::Base
