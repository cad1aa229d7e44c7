#pragma once

#include <memory>

#include "engine/lua/lua_env.h"
#include "engine/scene/component.h"

namespace Druv::Script {

// Keeps the game's one script environment. It is made at first use and outlives the component and
// every restart. Main thread.
class LuaEnvironment : public scenix::Component {
 public:
  // What the update file asks of the scripts: to report the errors that nobody catches.
  static inline bool EnableGlobalLuaExceptionReport = false;

  // Never null. Throws Error when the last component ended before the first use.
  static scenix::LuaEnv* LuaEnv();
  // Null before the first use.
  static scenix::LuaEnv* GetIfMade() noexcept;
  // Another environment, which finds the packed and shipped modules as this one does.
  static std::unique_ptr<scenix::LuaEnv> Make();
  static scenix::Ref<LuaEnvironment> GetInstance();
  // Ends the environment, for a test or the end of the process.
  static void Reset();

  void Awake() override;
  void Update() override;  // gives back what is no longer held
  void OnDestroy() override;

 private:
  static inline scenix::Ref<LuaEnvironment> instance;
  static inline bool isDestroyed = false;
};

}  // namespace Druv::Script
