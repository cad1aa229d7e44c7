#pragma once

#include "platform/test_phone.h"

namespace Kelvo {

// A phone whose SDK has started. Scripts have the bridge as `sdk`.
class StartedSdk : public Druv::Script::Phone {
 protected:
  StartedSdk() {
    Run("sdk = CS.Kelvo.KelvoSDK.Instance");
    Calls();
    log.Take();
  }

  // Other answers of the SDK's own methods.
  static void Wrapper(const std::string& methods) {
    Java(R"({"com.kelvo.support.KelvoSDKWrapper": {"methods": {)" + methods + "}}}");
  }
  // Java calls the proxy of this interface that it got last.
  static void Answer(const std::string& name, std::string_view method,
                     scenix::ValueList arguments = {}) {
    scenix::ScriptedJava::Get().CallProxy("com.kelvo.sdk.callback." + name, method,
                                          std::move(arguments));
  }
};

}  // namespace Kelvo
