#pragma once

#include <cstdint>

namespace scenix {

// No download that is collected in memory may be larger: a server could send without end.
constexpr int64_t kLargestDownload = 1 << 30;
constexpr char kTooLargeForMemory[] = "the answer is too large to be held in memory";

}  // namespace scenix
