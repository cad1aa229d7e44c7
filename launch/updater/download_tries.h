#pragma once

#include <cstdint>

#include "engine/frame/time.h"

namespace scenix {
class WebRequest;
}

namespace Launch {

// The tries of one download, one after the other, and whether they still get on. A minute in which
// nothing of the file comes is the end; a download that moves may take as long as it needs.
class DownloadTries {
 public:
  // Looks at the running try, some times a second, and ends it when that minute is over.
  void Watch(scenix::WebRequest& request);
  // Whether another try is to follow the one that failed. `failures` counts those that got no
  // further than one before them, which have their bound, too.
  bool HasNext(const scenix::WebRequest& failed, int32_t& failures);

 private:
  int64_t lastLook_ = scenix::Time::UtcTicks();  // this clock goes on while the phone sleeps
  bool hasSlept_ = false;                        // during this try
  uint64_t received_ = 0;                        // bytes of the file, by this try
  double silence_ = 0;                           // seconds since some came, over all tries
  uint64_t furthest_ = 0;                        // bytes that a failed try had
};

}  // namespace Launch
