#pragma once

#include <string>

#include "engine/ui/text/text.h"

namespace global {

// Shows the scripts' memory, in whole megabytes, in the text of its object.
class LuaMemCounter : public scenix::Component {
 public:
  void Start() override;
  void Update() override;

  std::string display;  // not used

 private:
  scenix::Ref<scenix::UIText> m_Text;
};

}  // namespace global
