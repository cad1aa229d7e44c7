#pragma once

#include <vector>

#include "engine/ui/text/text.h"

namespace Common_Util {

// A text whose best fit is the largest size at which nothing is cut off.
class UIFitText : public scenix::UIText {
 public:
  using Self = scenix::Ref<UIFitText>;
  using Vertices = std::vector<scenix::UIVertex>;

  // By which scripts take over for all such texts: setting the text with the generator, and
  // changing what came of that.
  static inline scenix::Delegate<void(Self, scenix::SharedRef<scenix::TextGenerator>)> populateHook;
  static inline scenix::Delegate<Vertices(Self, Vertices)> vertexHook;

  int GetVisibleLines() const;  // when its mesh was last built

  void OnPopulateMesh(const scenix::SharedMesh& toFill) override;

 private:
  void Generate();
  scenix::Vector3 GetWayToPixel(const scenix::Vector3& corner) const;

  const scenix::SharedRef<scenix::TextGenerator> fitted_ =
      std::make_shared<scenix::TextGenerator>();
};

}  // namespace Common_Util

namespace global {

// Slants a text by moving the top edge of each glyph to the right.
class TextPointMove : public scenix::UIMeshEffect {
 public:
  void ModifyMesh(const scenix::SharedMesh& vh) override;

  float spacing = 0;
  float _textSpacing = 1;  // screens store it; nothing reads it
};

}  // namespace global
