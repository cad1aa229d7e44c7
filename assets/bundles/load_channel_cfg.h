#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

#include "engine/base/event.h"
#include "engine/object/name_of.h"
#include "engine/object/replaceable.h"
#include "engine/object/value.h"
#include "engine/scene/component.h"

namespace AssetLoadCfg {

// The shipped update file as a plain map: the channel's configuration. It ends with its scene; then
// the next use loads it again. Main thread.
class ChannelCfg : public scenix::Component {
 public:
  using Callback = scenix::Delegate<void(const scenix::Ref<ChannelCfg>& cfg)>;

  // Calls back once it is loaded, at once when it is already. A failed load calls nobody; the next
  // call tries again.
  void LoadChannelCfg(const Callback& callback);

  // A member that is an object. False, and absent, for a key that isn't there. Throws Error for a
  // value of another kind.
  bool TryGetMap(std::string_view key, scenix::SharedRef<scenix::ValueMap>& map) const;

  // A value that is exactly a T: a stored int32 is no int64.
  template <class T>
  SCENIX_REPLACEABLE bool TryGetValue(const std::string& key, T& value) const {
    value = T();
    const scenix::Value* const found = FindValue(key);
    if (found == nullptr) return false;
    const T* const exact = found->As<T>();
    if (exact != nullptr)
      value = *exact;
    else
      LogWrongType(key, scenix::FullNameOf<T>(), *found);
    return exact != nullptr;
  }

  scenix::SharedRef<scenix::ValueMap> assetsUpdateInfo;
  bool isGarbleUpdateJson = false;  // it ships encrypted, under another name

 private:
  enum class State { None, Loading, Loaded, Failed };

  scenix::Routine Load();
  const scenix::Value* FindValue(const std::string& key) const;
  static void LogWrongType(const std::string& key, const std::string& type,
                           const scenix::Value& value);

  State loadState = State::None;
  scenix::Event<const scenix::Ref<ChannelCfg>&> loadedCallback;
};

class LoadChannelCfg {
 public:
  static void LoadConfig(const ChannelCfg::Callback& callback);

  // A parameter of the build: out of the channel's configuration, else out of the packaged table; 0
  // when neither has it.
  static int32_t TryGetResKeyInt(std::string_view key);

  static inline scenix::Ref<ChannelCfg> channelCfg;
};

}  // namespace AssetLoadCfg
