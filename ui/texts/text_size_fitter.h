#pragma once

#include <string>
#include <vector>

#include "engine/ui/text/text.h"

namespace Druv::UI {

// Keeps the text of its object as wide as its content, up to a limit. Beyond that the text grows in
// height, is set smaller, or is cut off with an ellipsis.
class TextSizeFitter : public scenix::Component {
 public:
  using Text = scenix::Ref<scenix::UIText>;

  // `content` is not set when what the text shows already fits its width.
  void SetTextSize(const Text& targetText, const std::string& content);
  void SetTextWithEllipsis(const Text& text, const std::string& content);
  // Sets the content and gives the text its width; true when that would be too much.
  bool SetTextWidthSize(const Text& targetText, const std::string& content);
  void RefreshTransform();

  void Start() override;
  void Update() override;

  Text textByChange;
  int textSizeMinWidth = 100;  // for the scripts
  int textSizeMaxWidth = 500;
  bool canChangeHeight = true;
  bool showEllipsis = false;
  int minHeight = 0;
  bool maxWhenBestFit = false;
  std::vector<scenix::Ref<scenix::UIRectangle>> refreshList;  // layouts that depend on it
  std::string contentStr;                                     // as last fitted
  int originFontSize = 0;

 private:
  void Fit();
  void FitHeight(scenix::UIText& text) const;
};

}  // namespace Druv::UI
