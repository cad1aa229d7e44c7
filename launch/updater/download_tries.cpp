#include "launch/updater/download_tries.h"

#include <algorithm>
#include <utility>

#include "engine/web/web_request.h"
#include "launch/fetch/documents.h"
#include "launch/updater/assets_updator.h"

namespace Launch {

namespace {

using U = global::AssetsUpdator;

// Seconds.
constexpr double kMostSilence = 55;   // a silent request ends by itself after a minute
constexpr double kShort = 8;          // enough for a new connection; no pause so short ends one
constexpr double kLongestLook = 0.5;  // the game stood still through the rest of a longer one

// The page of an error isn't a part of the file.
uint64_t CountBytes(const scenix::WebRequest& request) {
  return IsFileStatus(request.GetStatus()) ? request.GetDownloadedBytes() : 0;
}

}  // namespace

void DownloadTries::Watch(scenix::WebRequest& request) {
  const int64_t now = scenix::Time::UtcTicks();
  const double passed = static_cast<double>(now - std::exchange(lastLook_, now)) / 1e7;
  if (passed > kShort) hasSlept_ = true;
  const uint64_t received = CountBytes(request);
  if (std::exchange(received_, received) != received) {
    silence_ = 0;
  } else if (request.HasBegun()) {
    silence_ += std::clamp(passed, 0.0, kLongestLook);
  }
  if (silence_ < kMostSilence) return;
  U::LogError(request.GetUrl() + " has brought nothing for a minute");
  request.Abort();
}

bool DownloadTries::HasNext(const scenix::WebRequest& failed, int32_t& failures) {
  const uint64_t before = furthest_;
  furthest_ = std::max(before, CountBytes(failed));
  const bool isFurther = furthest_ > before;

  // This connection may have died without a sign. A new one gets its chance.
  if (isFurther || hasSlept_) silence_ = std::min(silence_, kMostSilence - kShort);
  hasSlept_ = false;
  received_ = 0;
  if (silence_ >= kMostSilence) return false;
  return (isFurther && before > 0) || ++failures <= U::MaxTry;
}

}  // namespace Launch
