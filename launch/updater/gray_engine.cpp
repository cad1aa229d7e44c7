/*
 * Decides whether a feature is on for this device by comparing the device's bucket with the range
 * of an experiment. Experiments come from a text, which replaces the present ones, or from Lua
 * tables, which only add unknown ids; both end in experiments_, where DecideFeature looks them up.
 * A failed load puts the defaults back, and a failed decision means off.
 */
#include "launch/updater/gray_engine.h"

#include <algorithm>

#include "assets/bundles/track_events.h"
#include "engine/base/log.h"
#include "engine/base/text.h"
#include "engine/object/register.h"

namespace global {

using scenix::Log;
using scenix::Trim;

namespace {

// Drops everything but digits, so "2000-05000" gives 200005000 and a minus sign is lost. No
// digits, or a number too big for 32 bits such as 3000000000, gives 0.
int32_t DigitsOf(std::string_view value) {
  std::string digits(value);
  std::erase_if(digits, [](char c) { return c < '0' || c > '9'; });
  return scenix::ParseInt32(digits).value_or(0);
}

// Reads "id:fx, range:1000". Keys may be in any case, and fields with an unknown key or no colon
// are passed over. Only the first colon divides, so a value may contain more. A missing range
// stays 0.
ExperimentConfig ParseEntry(std::string_view entry) {
  ExperimentConfig experiment;
  for (const std::string& field : scenix::Split(entry, ',')) {
    const size_t colon = field.find(':');
    if (colon == std::string::npos) continue;
    const std::string key = scenix::ToLower(Trim(std::string_view(field).substr(0, colon)));
    const std::string_view value = Trim(std::string_view(field).substr(colon + 1));
    if (key == "id") experiment.id = value;
    if (key == "range") experiment.range = DigitsOf(value);
  }
  return experiment;
}

}  // namespace

GrayEngine::Experiments GrayEngine::GetDefaultExperiments() {
  return {};
}

// The first bucket inside: 200005000 / 100000 is 2000.
int32_t ExperimentConfig::MinRange() const {
  return range / kRangeBase;
}

// The first bucket past the end: 200005000 % 100000 is 5000. A plain 1000 has a lower end of 0 and
// so covers 0 to 999.
int32_t ExperimentConfig::MaxRange() const {
  return range % kRangeBase;
}

void GrayEngine::LoadConfigFromJson(const std::string& json) try {
  experiments_ = GetDefaultExperiments();
  // A blank text is a valid way to ask for the defaults alone, and DecideFeature uses it so.
  if (Trim(json).empty()) return;
  Log::Warning("GrayTest LoadConfigFromJson(custom format):" + json);
  for (const ExperimentConfig& experiment : ParseCustomConfigString(json)) {
    // Replacing in place keeps ids from doubling and lets the later of two entries win.
    if (ExperimentConfig* known = Find(experiment.id))
      *known = experiment;
    else
      experiments_.push_back(experiment);
  }
  for (const ExperimentConfig& experiment : experiments_) {
    Log::Warning("GrayTest experimentId:{0} exp rangeValue:{1}", experiment.id, experiment.range);
  }
} catch (const std::exception& error) {
  Log::Error("GrayManager LoadConfigFromJson error: {0}", error.what());
  experiments_ = GetDefaultExperiments();
}

GrayEngine::Experiments GrayEngine::ParseCustomConfigString(const std::string& str) {
  std::string_view text = Trim(str);
  // The brackets are optional, but they are removed only as a pair.
  if (text.starts_with('[') && text.ends_with(']')) text = text.substr(1, text.size() - 2);
  Experiments experiments;
  for (const std::string& entry : scenix::Split(text, ';')) {
    ExperimentConfig experiment = ParseEntry(entry);
    // Entries without an id are dropped, among them the empty piece after a closing semicolon.
    if (!experiment.id.empty()) experiments.push_back(std::move(experiment));
  }
  return experiments;
}

void GrayEngine::LoadConfigFromLuaTable(const scenix::LuaTable& table, int32_t length) try {
  if (experiments_.empty()) experiments_ = GetDefaultExperiments();
  // Lua counts from 1. The first item that is no table ends the loop, even if length promises
  // more.
  for (int64_t i = 1; table && i <= length; ++i) {
    const auto item = table.Get<scenix::LuaTable>(i);
    if (!item || !*item) break;
    MergeExperiment(ParseExperimentFromLuaTable(*item));
  }
} catch (const std::exception& error) {
  Log::Error("GrayManager LoadConfigFromLuaTable error: {0}", error.what());
  experiments_ = GetDefaultExperiments();
}

ExperimentConfig GrayEngine::ParseExperimentFromLuaTable(const scenix::LuaTable& item) {
  const scenix::Value range = item.Get<scenix::Value>("range").value_or(scenix::Value());
  return {item.Get<std::string>("id").value_or(""), static_cast<int32_t>(range.ToInt())};
}

void GrayEngine::MergeExperiment(const ExperimentConfig& experiment) {
  // The reverse of LoadConfigFromJson: here the experiment that was there first wins.
  if (experiment.id.empty() || Find(experiment.id) == nullptr) experiments_.push_back(experiment);
}

// The pointer leads into experiments_ and is invalid once the vector grows.
ExperimentConfig* GrayEngine::Find(const std::string& id) {
  const auto found = std::ranges::find(experiments_, id, &ExperimentConfig::id);
  return found == experiments_.end() ? nullptr : &*found;
}

int32_t GrayEngine::RandomBucket() const {
  return Druv::Base::Analytics::GetUserRandomClassify();
}

bool GrayEngine::DecideFeature(const std::string& experimentId) try {
  if (experiments_.empty()) LoadConfigFromJson("");
  const ExperimentConfig* found = Find(experimentId);
  if (found == nullptr) return false;
  // A copy, so the decision doesn't depend on the vector staying unchanged.
  const ExperimentConfig experiment = *found;
  Log::Info("GrayTest experimentId{0}exp rangeValue:{1}", experimentId, experiment.range);
  const int32_t bucket = RandomBucket();
  // The upper end is excluded: for 200005000 buckets 2000 and 4999 are on and 5000 is off. A range
  // of 0 runs from 0 to 0 and holds no bucket.
  return experiment.MinRange() <= bucket && bucket < experiment.MaxRange();
} catch (const std::exception& error) {
  Log::Error("GrayEngine.DecideFeature error for {0}: {1}", experimentId, error.what());
  return false;
}

namespace {

const auto kExperiment = scenix::Register<ExperimentConfig>()
                             .Field<&ExperimentConfig::id>()
                             .Field<&ExperimentConfig::range>()
                             .Property<&ExperimentConfig::MinRange>()
                             .Property<&ExperimentConfig::MaxRange>();
const auto kWrapper = scenix::Register<GrayEngine::ExperimentWrapper>()
                          .Field<&GrayEngine::ExperimentWrapper::experiments>();
const auto kEngine = scenix::Register<GrayEngine>()
                         .Property<&GrayEngine::Instance>()
                         .Method<&GrayEngine::LoadConfigFromJson>()
                         .Method<&GrayEngine::ParseCustomConfigString>()
                         .Method<&GrayEngine::LoadConfigFromLuaTable>()
                         .Method<&GrayEngine::ParseExperimentFromLuaTable>()
                         .Method<&GrayEngine::GetDefaultExperiments>()
                         .Method<&GrayEngine::RandomBucket>()
                         .Method<&GrayEngine::DecideFeature>();

}  // namespace

// Defined as a static member because MergeExperiment is private and can't be named from the
// unnamed namespace above.
const bool GrayEngine::kSteps = scenix::Extend<GrayEngine>().Step<&GrayEngine::MergeExperiment>();

}  // namespace global
