#pragma once

#include <memory>
#include <string>
#include <vector>

#include "engine/object/shared_ref.h"

namespace global {

// The links by which the game was opened, oldest first, until the scripts take them. Main thread.
class DeepLink {
 public:
  using Links = std::vector<std::string>;

  static void AddDeepLink(const std::string& deeplink);
  // The list itself: who has dealt with the links empties it.
  static scenix::SharedRef<Links> GetDeepLink();

 private:
  static inline const scenix::SharedRef<Links> deeplinkSet = std::make_shared<Links>();
};

}  // namespace global
