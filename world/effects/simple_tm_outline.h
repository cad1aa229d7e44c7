#pragma once

#include <string>
#include <vector>

#include "engine/ui/text/text_mesh.h"

namespace TextMeshUtil {

// Outlines the text mesh of its object with four copies behind it. They are made when the object is
// edited, and stored with it.
class SimpleTMOutline : public scenix::Component {
 public:
  std::vector<scenix::Ref<scenix::TextMesh>> m_outlineClone;
  scenix::Color m_outlineColor = scenix::kBlack;
  float m_outlineThickness = 0.01f;

  void Awake() override;
  void OnEnable() override;
  void OnDisable() override;

  void ManualUpdateOutline();  // after a change of the text

  // For what edits the object.
  void CreateOutline();   // unless it has copies
  void RefreshOutline();  // their places, order and text
  void DestroyOutline();

 private:
  scenix::Ref<scenix::TextMesh> CreateClone(int index) const;
  void PlaceClones();
  void SortClones();

  scenix::Ref<scenix::TextMesh> textMesh_;
  scenix::Ref<scenix::SortingGroup> sortGroup_;
  std::string text_;  // that the copies have
};

}  // namespace TextMeshUtil
