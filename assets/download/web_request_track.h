#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "engine/base/ordered_map.h"
#include "engine/object/value.h"

namespace Druv::Base {

// What became of the requests for one address. Times are in units of 10 ms.
class WebRequestUnit {
 public:
  explicit WebRequestUnit(const std::string& url);
  void Start();
  void Finish(uint64_t size, const std::optional<std::string>& error);

  const std::optional<std::string>& GetName() const;  // of the bundle; told only above level 0
  const std::string& GetUrl() const;
  uint64_t GetSize() const;
  int32_t GetRemoteSize() const;  // as the remote list tells it; told only above level 0
  int64_t GetStartAt() const;
  int64_t GetFinishAt() const;
  int32_t GetRetryTimes() const;   // starts after the first
  int32_t GetRepeatTimes() const;  // starts after a finish
  bool GetResult() const;
  const std::optional<std::string>& GetError() const;
  float GetSpeed() const;

 private:
  std::optional<std::string> name;
  std::string url;
  uint64_t size = 0;
  int32_t remoteSize = 0;
  int64_t startAt = 0;
  int64_t finishAt = 0;
  int32_t retryTimes = 0;
  int32_t repeatTimes = 0;
  bool reslut = false;
  std::optional<std::string> error;
  float speed = 0;
};

using WebRequestUnits = scenix::OrderedMap<std::string, scenix::SharedRef<WebRequestUnit>>;

// A closed batch of them.
class WebRequestUnitFragment {
 public:
  WebRequestUnitFragment(const std::string& tag, const WebRequestUnits& units);

  const std::string& GetTag() const;
  uint64_t GetSize() const;
  uint32_t GetCount() const;
  float GetSpeed() const;  // the average

 private:
  std::string tag;
  uint64_t size = 0;
  uint32_t count = 0;
  float speed = 0;
};

struct WebRequestTrackData {
  std::optional<std::string> tag;  // none: nothing was recorded
  uint64_t totalSize = 0;
  uint32_t totalCount = 0;
  uint32_t fragmentCount = 0;
  float avgSpeed = 0;
};

// Statistics of the asset loader's web requests, by address and in batches. Main thread.
class WebRequestTrack {
 public:
  // Below 0: nothing is recorded; above 0: with bundle names and expected sizes.
  static inline int32_t StatusLevel = 0;

  static int64_t GetTimestamp();
  static void Start(const std::string& url);
  static void Finish(const std::string& url, uint64_t size,
                     const std::optional<std::string>& error);
  static void Finish(const std::string& url, int32_t size, const std::optional<std::string>& error);

  // Totals of the current batch, which is closed, and of everything so far.
  static scenix::SharedRef<WebRequestTrackData> Track(const std::string& tag);
  static scenix::SharedRef<WebRequestTrackData> TrackAll(const std::string& tag);

  // As JSON; nothing, with a warning, when there is nothing to print.
  static std::optional<std::string> Print();
  static std::optional<std::string> PrintAll();

 private:
  static WebRequestUnits requestUnitDict;
  static std::vector<WebRequestUnitFragment> requestUnitAllList;
};

}  // namespace Druv::Base
