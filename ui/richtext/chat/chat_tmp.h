#pragma once

#include <string>

#include "engine/ui/graphics/image.h"
#include "engine/ui/text/label.h"

namespace global {

// A small chat: an input box that rises with the keyboard and grows with its lines, under a list of
// bubbles. Measures are units of the canvas.
class ChatTMP : public scenix::Component {
 public:
  static constexpr int MAX_LINES_COUNT = 5;
  static constexpr float MIN_INPUT_HEIGHT = 144;
  static constexpr float CONTAINER_BOTTOM_OFFSET = 160;
  static constexpr float MIN_ITEM_HEIGHT = 128;
  static constexpr int MAX_LINE_CHARACTERS_COUNT = 33;
  static constexpr float LINE_HEIGHT = 48;

  void OnKeyboardAction(bool isShow, int height);  // in pixels
  void MoveInputBox(float height);
  int CalculateLines(const std::string& text) const;
  void SetInputBoxLines(int lines);
  void OnMessageInputChanged(const std::string& value);
  void Send();
  void HideKeyboard();
  void AddChatItem(const std::string& message);  // on the two sides in turn
  void ShowDemo();

  scenix::Ref<scenix::UIRectangle> ListRect;
  scenix::Ref<scenix::UIRectangle> InputRect;
  scenix::Ref<scenix::UIRectangle> CanvasRect;
  scenix::Ref<scenix::UIRectangle> Content;
  scenix::Ref<scenix::SceneObject> ChatItem;  // the template of a bubble

 private:
  void Arrange(float inputHeight, float listBottom);

  float _currentHeight = 0;  // of the keyboard
  bool _isMyMessage = true;
};

// One bubble: white on the right for the player's own, grey on the left for others.
class ChatItemTMP : public scenix::Component {
 public:
  void SetData(const std::string& message, bool isMyMessage);

  scenix::Ref<scenix::UIImage> Background;
  scenix::Ref<scenix::UILabel> MessageText;
  scenix::Ref<scenix::UIRectangle> Container;
};

}  // namespace global
