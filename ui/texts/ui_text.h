#pragma once

#include <vector>

#include "engine/ui/text/text.h"

namespace Druv::UI {

// A text that shows three dots in place of the characters that reach out of its rectangle.
class UIText : public scenix::UIText {
 public:
  // Takes the settings that the dots are set in; also done when it is enabled.
  void RefreshUnderLineSetting();
  // Adds the quads of a list, moved by `offset`, but for the last one, which closes it.
  void PopulateMesh(const std::vector<scenix::UIVertex>& vertices, const scenix::SharedMesh& toFill,
                    const scenix::Vector3& offset);

  void OnPopulateMesh(const scenix::SharedMesh& toFill) override;
  void OnEnable() override;

  bool ellipsis = false;

 private:
  size_t CountKept(const std::vector<scenix::UIVertex>& stream) const;

  scenix::TextGenerator textGenerator;
  scenix::TextSettings textSettings;
};

}  // namespace Druv::UI
