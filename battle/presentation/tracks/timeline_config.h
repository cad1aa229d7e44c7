#pragma once

#include <concepts>
#include <memory>
#include <string>
#include <vector>

#include "engine/timeline/timeline.h"

// Presets and settings that the authors of timelines keep beside them.
namespace Druv::Battle {

// A behaviour that a preset can stand for.
class iEditClip {
 public:
  virtual std::string GetConfigId() const = 0;
  virtual void SetConfigId(const std::string& configId) = 0;

 protected:
  ~iEditClip() = default;
};

template <class T>
class TimelineConfig : public scenix::DataAsset {
 public:
  scenix::SharedRef<T> config = std::make_shared<T>();
};

// The base of clips that are edited through presets. As it stands it plays nothing.
template <std::derived_from<iEditClip> T, std::derived_from<TimelineConfig<T>> ConfigAsset>
class EditClip : public scenix::ClipAsset {
 public:
  virtual scenix::SharedRef<T> GetTemplate() const { return template_; }
  virtual void SetTemplate(const scenix::SharedRef<T>& behaviour) { template_ = behaviour; }
  virtual std::string GroupId() const { return "default"; }

  std::string GetConfigId() const { return GetTemplate()->GetConfigId(); }
  void SetConfigId(const std::string& id) { GetTemplate()->SetConfigId(id); }

 private:
  scenix::SharedRef<T> template_ = std::make_shared<T>();
};

struct ShakeScreenCfg {
  float amplitudeGain = 0;
  int32_t frequencyGain = 0;
  float duration = 0;
  std::vector<std::string> expandParams;
  scenix::Ref<scenix::Object> signalSource;
};

class ShakeScreenCfgAsset : public scenix::DataAsset {
 public:
  ShakeScreenCfg shakeScreenCfg;
};

class ConfigUti {
 public:
  // Makes the folder that the file `path` is to lie in. Throws when it can't be made.
  static void CheckDir(const std::string& path);
};

}  // namespace Druv::Battle
