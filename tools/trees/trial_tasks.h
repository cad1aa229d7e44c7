#pragma once

#include <string>

#include "engine/scene/component.h"

namespace global {

// Tasks to try trees with. They succeed for an `a1` of 2, fail for 3, run on for any other, and
// print their status.
class Test : public scenix::Component {
 public:
  bool L(const std::string& m, int a1);  // whether it succeeded
  void LVoid(const std::string& m, int a1);
};

}  // namespace global
