#pragma once

#include <cstddef>
#include <utility>
#include <vector>

namespace Druv::Base {

// A code of taps on the left (1), middle (2) or right (3) third of the screen. Wrong taps don't
// matter; a pause of more than a second starts it over.
class DebugSecret {
 public:
  explicit DebugSecret(std::vector<int> code) : keys(std::move(code)) {}

  // Takes in this frame's tap. True from the first check after the last right one until Reset.
  bool Check();
  void Reset();
  bool IsChecked() const;

 private:
  double lastTime = 0;
  std::vector<int> keys;
  size_t rate = 0;  // taps matched so far
  bool matched = false;
};

}  // namespace Druv::Base
