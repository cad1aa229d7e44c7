#pragma once

#include <cstdint>
#include <string_view>

namespace Druv::Base {

// The memory of the device, as the kernel sums it up in "/proc/meminfo". Main thread.
class meminfo {
 public:
  // Kilobytes; 0 until first read.
  struct meminf {
    int32_t memtotal = 0;
    int32_t memfree = 0;
    int32_t active = 0;
    int32_t inactive = 0;
    int32_t cached = 0;
    int32_t swapcached = 0;
    int32_t swaptotal = 0;
    int32_t swapfree = 0;
    int32_t memavailable = 0;
  };
  static meminf minf;

  // Reads the file anew, or with `useCache` only tells whether it was read before. False when the
  // device has no such file.
  static bool getMemInfo(bool useCache);
  static int32_t getAvailableMem();  // in megabytes, as last read

  static bool getMemInfoAndroid();
  // Takes the values out of the file's text. What it doesn't name keeps its value.
  static void Parse(std::string_view text);
  // The first number in a line. Throws Error when there is none.
  static int32_t mVal(std::string_view s);
};

}  // namespace Druv::Base
