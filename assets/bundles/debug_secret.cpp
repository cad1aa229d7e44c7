#include "assets/bundles/debug_secret.h"

#include "engine/device/device.h"
#include "engine/device/input.h"
#include "engine/frame/time.h"
#include "engine/object/register.h"

namespace Druv::Base {

bool DebugSecret::Check() {
  if (rate >= keys.size()) matched = true;
  if (matched || !scenix::Input::WasAnythingPressed()) return matched;

  const double now = scenix::Time::SinceStartup();
  if (rate > 0 && now - lastTime >= 1) {
    if (now - lastTime > 1) rate = 0;
    return matched;
  }
  const float width = static_cast<float>(scenix::Device::Profile().screenWidth);
  const int column = static_cast<int>(scenix::Input::GetPointerPosition().x * 3 / width) + 1;
  if (column == keys[rate]) {
    ++rate;
    lastTime = now;
  }
  return matched;
}

void DebugSecret::Reset() {
  matched = false;
  rate = 0;
}

bool DebugSecret::IsChecked() const {
  return matched;
}

namespace {
const auto kDebugSecret = scenix::Register<DebugSecret>()
                              .Constructor<std::vector<int>>()
                              .Method<&DebugSecret::Check>()
                              .Method<&DebugSecret::Reset>()
                              .Method<&DebugSecret::IsChecked>();
}

}  // namespace Druv::Base
