#pragma once

#include <cstdint>
#include <exception>
#include <functional>
#include <memory>
#include <stop_token>
#include <string>
#include <vector>

#include "assets/download/bundle_catalog.h"

namespace Druv::Base {

// One walk over cached bundles: files that are what the remote list says enter the caching list,
// others are deleted unless somebody holds them.
class ChecksumPass {
 public:
  std::string prefix;             // for the log
  bool saveWhileRunning = false;  // the caching list
  std::function<std::string(const std::string& name)> pathOf;
  std::function<void()> onFailure;
  std::function<void()> onEnd;  // for whoever runs it
  std::stop_token stop;

  // False when it was stopped before its end.
  bool Run(const std::vector<std::string>& names);

 private:
  // What the remote list wants of a bundle. The list can be replaced while the pass runs.
  struct Wanted {
    int64_t size = 0;
    int64_t checkSum = 0;
    bool operator==(const Wanted&) const = default;
  };
  Wanted GetWanted(const std::string& name) const;

  void Check(const std::string& name);
  bool IsIntact(const std::string& path, const Wanted& wanted) const;
  void Enter(const std::string& name, int64_t checkSum);
  void Delete(const std::string& path, const std::string& name, const Wanted& wanted);
  void Fail(const char* step, const std::exception& error) const;
  void Report(int64_t milliseconds) const;

  scenix::SharedRef<BundleCatalog> catalog_;
  scenix::SharedRef<BundleList> caching_;
  int delCount_ = 0;
  int dealCount_ = 0;
  int breakCount_ = 0;
};

}  // namespace Druv::Base
