#pragma once

#include <memory>
#include <string>
#include <vector>

namespace global {

// The links by which the game was opened, oldest first, until the scripts take them. Main thread.
class DeepLink {
 public:
  using Links = std::vector<std::string>;

  static void AddDeepLink(const std::string& deeplink);
  // The list itself: who has dealt with the links empties it.
  static std::shared_ptr<Links> GetDeepLink();

 private:
  static inline const std::shared_ptr<Links> deeplinkSet = std::make_shared<Links>();
};

}  // namespace global
