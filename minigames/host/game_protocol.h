#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "engine/lua/lua_env.h"
#include "engine/object/value.h"

namespace zerk {

enum class GAME_STATE : int32_t { NONE, LOADING, PLAYING, PAUSE, FINISH, SUSPEND };

// What every mini-game offers its host. It may be a table of a script.
class IFGame {
 public:
  using Loaded = scenix::Delegate<void(scenix::Ref<scenix::Object>)>;
  using Loader = scenix::Delegate<void(const std::string& assetName, Loaded callback)>;
  using Messager = scenix::Delegate<void(const std::string& eventName, const scenix::ValueList&)>;

  // The game that a value is: a plain object, a component or a table. Null when it is none.
  static scenix::SharedRef<IFGame> From(const scenix::Value& value);

  virtual ~IFGame() = default;
  // The game sends "Finish" through `messager` when it is over.
  virtual void Open(int32_t levelId, Loader loader, Messager messager) = 0;
  virtual GAME_STATE State() = 0;
  virtual void Reset() = 0;
  virtual void Pause() = 0;
  virtual void Resume() = 0;
  virtual void Fail() = 0;
  virtual void Close() = 0;
};

// A mini-game that keeps texts on the server. Scripts hand it the means.
class IFTinyNet {
 public:
  using Answer = scenix::Delegate<void(const std::string&)>;
  using Setter = scenix::Delegate<void(const std::string& key, const std::string& value, Answer)>;
  using Getter = scenix::Delegate<void(const std::string& key, Answer)>;

  virtual ~IFTinyNet() = default;
  virtual void SetupNetAPI(Setter setter, Getter getter) = 0;
};

}  // namespace zerk

namespace global {

// The entry class that the host looks for unless it is told another. It serves mini-games that are
// all script: they put their game here before the host is made.
struct SorvelPreloadEnter {
  static inline scenix::LuaTable Instance;
};

}  // namespace global
