#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <unordered_map>
#include <unordered_set>

#include "engine/frame/routine.h"

namespace Druv::Base {

// Requests that were sent before anybody needed their answer, by full address. Whoever needs one
// takes it out instead of sending his own. Each is a WebRequest or a BundleDownload. Main thread.
class PreposeWebRequestBox {
 public:
  using Request = scenix::SharedRef<scenix::AsyncOperation>;

  // False for an empty address, and for one that has a request when `replace` is false.
  static bool Push(const std::string& url, const Request& request, bool replace);
  // The caller owns what he gets. The address counts as taken either way.
  static bool Pop(const std::string& url, Request& request);
  static bool Contains(const std::string& url);
  static bool HasEverPoped(const std::string& url);
  static void ClearRecord(const std::string& url);
  static void ClearRecordAll();
  // End the requests that nobody took.
  static void Dispose(const std::string& url);
  static void DisposeAll();
  static int32_t GetCount();

  static inline bool Enabled = false;  // read by scripts only

 private:
  static inline std::unordered_map<std::string, Request> scenixWebRequestDict;
  static inline std::unordered_set<std::string> popList;
};

}  // namespace Druv::Base
