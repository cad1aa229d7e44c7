#pragma once

#include "ui/richtext/links/linked_text.h"

namespace Druv::UI {

// Links are underlined, in a colour of choice. A quad shows the sprite of its name from the
// SpritePools on the same object, without which the text shows nothing. Images that it needs no
// longer end when its mesh is next built.
class LinkImageTextEx : public LinkedText {
 public:
  static inline GetHook textLinkImageGetHandle;
  static inline SetHook textLinkImageSetHandle;
  static inline PopulateHook textLinkImagePopulate;

  void UpdateQuadImage() override;
  bool CheckSpriteNameExist(const std::string& spriteName) const;
  void AddImage(float size, int index, const std::string& spriteName);

  // Images are put aside, still seen, and are then taken again or ended.
  void HideImage();
  void ClearImage();  // forgets the quads too
  scenix::Ref<scenix::SceneObject> GetOrCreateImage();
  void DestroyDirtyImage();
  void DestroyDirtyImageExtern();  // its older name

  void UpdateUnderlineQuad(const scenix::Rect& box, const scenix::SharedMesh& mesh);

  std::string colorHex = "blue";

 protected:
  Hooks GetHooks() const override;
  std::string GetLinkColor() const override;
  void FinishMesh(const scenix::SharedMesh& mesh) override;

 private:
  void ShowImage(float size, int index, const scenix::Ref<scenix::Sprite>& sprite);

  std::vector<scenix::Ref<scenix::SceneObject>> m_DirtyImagePool;
  scenix::TextGenerator underlineTextGener;
  scenix::UIQuad underLineMesh;  // the glyph of "_"
};

}  // namespace Druv::UI
