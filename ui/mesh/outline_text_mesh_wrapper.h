#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/delegate.h"
#include "engine/ui/text/text_mesh.h"

namespace Druv::Render {

// Gives a text in the world an outline: four copies behind it, which its template has as children
// named by FMT.
class OutlineTextMeshWrapper : public scenix::Component {
 public:
  using Meshes = std::vector<scenix::Ref<scenix::TextMesh>>;

  static constexpr int32_t TIMES = 4;
  static constexpr std::string_view PREFIX = "@@@@@@";
  static constexpr std::string_view FMT = "@@@@@@{0}";

  std::string GetText() const;
  void SetText(const std::string& text);
  scenix::Color GetColor() const;  // of the text itself
  void SetColor(const scenix::Color& color);
  scenix::Color GetOutlineColor() const { return m_OutlineColor; }
  void SetOutlineColor(const scenix::Color& color);

  void OnValidate();  // places and colours the copies
  // 0 to 3: lower left, lower right, upper left, upper right.
  void SetTransformOffset(scenix::Ref<scenix::Transform> transform, int32_t index) const;
  // Takes the copies out of the set, whose first is the text itself, and sorts the rest behind it.
  void ReaddMesh(const Meshes& meshSet);

  void Awake() override;

  // When set, the first changes every text that is read, and the second takes over every write.
  static inline scenix::Delegate<std::string(scenix::Ref<OutlineTextMeshWrapper>,
                                             const std::string&)>
      outlineTextMeshWrapperGetHandle;
  static inline scenix::Delegate<void(scenix::Ref<OutlineTextMeshWrapper>, const std::string&)>
      outlineTextMeshWrapperSetHandle;

  scenix::Color m_OutlineColor = scenix::kBlack;
  float m_ChildOffset = 0.01f;
  Meshes m_AllTextMesh;  // the text itself first

 private:
  scenix::TextMesh& First() const;
};

}  // namespace Druv::Render
