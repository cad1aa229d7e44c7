#pragma once

#include "ui/richtext/links/linked_text.h"

namespace Druv::UI {

// Links are blue. The images are those that it finds below itself, then new ones; what they show is
// up to the scripts. It disables those that it doesn't need, and never ends one.
class LinkImageText : public LinkedText {
 public:
  static inline GetHook textLinkImageGetHandle;
  static inline SetHook textLinkImageSetHandle;
  static inline PopulateHook textLinkImagePopulate;

  void UpdateQuadImage() override;
  void AddImage(float size, int index);  // for one more quad, by its last vertex
  // Both disable the images beyond the last quad.
  void HideImage();
  void ClearImage();

 protected:
  Hooks GetHooks() const override;
  std::string GetLinkColor() const override;

 private:
  void ForgetEndedImages();
  void ShowImage(float size, int index);
};

}  // namespace Druv::UI
