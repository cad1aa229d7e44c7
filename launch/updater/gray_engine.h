#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "core/runtime/singleton.h"
#include "engine/lua/lua_env.h"

namespace global {

struct ExperimentConfig {
  static constexpr int32_t kRangeBase = 100000;

  std::string id;
  int32_t range = 0;  // both ends in one number: 200005000 is the buckets 2000 to 4999

  int32_t MinRange() const;
  int32_t MaxRange() const;
};

// Staged roll-outs: each device has a bucket from 0 to 9999 for good, and a feature is on when that
// lies in the range of its experiment. Main thread.
class GrayEngine : public Druv::Base::Singleton<GrayEngine> {
 public:
  using Experiments = std::vector<ExperimentConfig>;
  struct ExperimentWrapper {
    Experiments experiments;
  };

  // In place of all that it has. The text is no JSON: "[id:fx, range:1000; id:map, range:500]". Of
  // two experiments with one id the later counts.
  void LoadConfigFromJson(const std::string& json);
  static Experiments ParseCustomConfigString(const std::string& str);
  // Adds {id = ..., range = ...} tables. An id that it has already stays as it is.
  void LoadConfigFromLuaTable(const scenix::LuaTable& table, int32_t length);
  static ExperimentConfig ParseExperimentFromLuaTable(const scenix::LuaTable& item);
  static Experiments GetDefaultExperiments();

  int32_t RandomBucket() const;
  bool DecideFeature(const std::string& experimentId);  // off for one that it doesn't know

 private:
  static const bool kSteps;

  void MergeExperiment(const ExperimentConfig& experiment);
  ExperimentConfig* Find(const std::string& id);

  Experiments experiments_;
};

}  // namespace global
