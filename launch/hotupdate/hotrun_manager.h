#pragma once

#include <memory>
#include <string>
#include <vector>

#include "engine/base/bytes.h"
#include "engine/base/delegate.h"
#include "engine/code/code_loader.h"
#include "engine/scene/component.h"

namespace global {

// Brings hot-update code into the running game and makes its classes known to the scripts. Every
// failure is logged, and the caller isn't told. Main thread.
class HotrunManager : public scenix::Component {
 public:
  static scenix::Ref<HotrunManager> Instance();  // made at the first use, also after a restart

  void LoadMetadataForAOTAssembly(const scenix::Bytes& data);
  void LoadAssembly(const scenix::Bytes& data);
  void LoadAssemblyForLuaEnv(const scenix::SharedRef<const scenix::Assembly>& assembly);
  // A protected file, with the key of the update files. Throws Error when it doesn't decrypt.
  scenix::Bytes Decryptor(const scenix::Bytes& origin, const std::string& abName);

  // An assembly from any address. It is only loaded when it ships with the application, or when the
  // setting TRUSTED_CODE_SHA256 has its digest: a text that lists them, in the game configuration
  // or the store of switches. The handler is called in any case.
  void LoadCasualGameByPath(const std::string& path,
                            const scenix::Delegate<void()>& completeHandler);
  scenix::Routine DownloadLoadCasualGame(std::string path,
                                         scenix::Delegate<void()> completeHandler);

 private:
  static inline scenix::Ref<HotrunManager> _instance;
};

// The lists and maps that hot-update code shares with scripts, which can only be made from what the
// client was compiled with.
class HotrunAOTGenericReference {
 public:
  static const std::vector<const scenix::Class*>& allTypes();
};

}  // namespace global
