#pragma once

#include <string>

#include "engine/base/ordered_map.h"
#include "engine/scene/component.h"
#include "engine/ui/immediate_button.h"
#include "tools/diagnostics/profiler_sample.h"

namespace Druv::Script {

// An overlay with the frame rate, memory in megabytes and render counters, as rows of
// "name:[current, lowest, highest]". A button shows and hides them; they are kept up either way.
class UProfileStatsScript : public scenix::Component {
 public:
  struct ProfValue {
    int64_t current = 0, max = 0, min = 0;
  };

  static scenix::Ref<UProfileStatsScript> GetInstance();  // the one made last
  static void OpenProfileStats();                         // one more, which outlives scenes

  // Further rows. Of two for one key the first stays.
  void RegistgerValue(const std::string& key, const scenix::Delegate<int64_t()>& action);
  void UnRegisterValue(const std::string& key);
  void UnAllRegisterValue();

  // Takes a sample for a row, and appends its line.
  ProfValue UpdateValue(std::string_view key, int64_t value, std::string& sb);

  void Awake() override;
  void OnEnable() override;
  void Update() override;
  void OnDisable() override;
  void OnDestroy() override;

 private:
  scenix::Routine Record();
  void UpdateFrameRate();
  void OnGUI();

  static inline scenix::Ref<UProfileStatsScript> _instance;
  std::string statsText;
  tools::ProfilerSampler recorders_;
  int m_fpsCount = 0;
  float m_fpsDeltaTime = 0;
  int fps = 0;
  const scenix::ImmediateStyle m_bgStyle{.fontSize = 30, .background = {0, 0, 0, 0.5f}};
  scenix::ImmediateButton button_;
  bool m_isShow = false;
  scenix::OrderedMap<std::string, ProfValue> profValues;
  scenix::OrderedMap<std::string, scenix::Delegate<int64_t()>> dicActions;
};

}  // namespace Druv::Script
