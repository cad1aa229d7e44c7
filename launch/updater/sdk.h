#pragma once

#include <memory>

#include "platform/sdk/kelvo_sdk.h"

namespace Launch {

// The bridge to the publisher's SDK; null in a package without one. On other threads: what the main
// thread has last found.
std::shared_ptr<Kelvo::IKelvoSDK> FindSdk();

}  // namespace Launch
