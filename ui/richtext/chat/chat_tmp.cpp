/*
 * Places a chat's input box and message list by their offsets, and fills the list with bubbles. A
 * new keyboard height or a changed text becomes a box height and a list bottom, and both ways end
 * in Arrange. They share _currentHeight, which MoveInputBox stores and SetInputBoxLines reads, so
 * a change of text keeps the box on top of the keyboard.
 */
#include "ui/richtext/chat/chat_tmp.h"

#include <algorithm>

#include "engine/base/text.h"
#include "engine/device/screen.h"
#include "engine/object/register.h"
#include "engine/scene/scenes.h"

namespace global {

using namespace scenix;

// A share of the screen becomes the same share of the canvas: 800 of 2400 pixels on a canvas 1920
// high are 640 units.
void ChatTMP::OnKeyboardAction(bool /*isShow*/, int height) {
  MoveInputBox(height * CanvasRect->GetSize().y / Screen::GetHeight());
}

void ChatTMP::MoveInputBox(float height) {
  _currentHeight = height;
  // The box keeps the height it has, so a keyboard that comes up under several lines doesn't
  // shrink it.
  const float inputHeight = InputRect->GetSize().y;
  Arrange(inputHeight, height > 0 ? inputHeight + height : CONTAINER_BOTTOM_OFFSET);
}

int ChatTMP::CalculateLines(const std::string& text) const {
  size_t lines = 0;
  for (const std::string& part : Split(text, '\n')) {
    // Whole division: a part of 32 units counts 1 line, one of 33 counts 2.
    lines += 1 + Utf16Length(part) / MAX_LINE_CHARACTERS_COUNT;
  }
  return static_cast<int>(lines);
}

void ChatTMP::SetInputBoxLines(int lines) {
  // Halved as a whole number before it is scaled: 1 line adds nothing, 2 or 3 add 48, and 4 or
  // more add 96, as the count stops at 5.
  const float extra = std::min(lines, MAX_LINES_COUNT) / 2 * LINE_HEIGHT;
  const float listBottom = _currentHeight + CONTAINER_BOTTOM_OFFSET + extra;
  Arrange(MIN_INPUT_HEIGHT + extra, listBottom > 0 ? listBottom : CONTAINER_BOTTOM_OFFSET);
}

void ChatTMP::Arrange(float inputHeight, float listBottom) {
  InputRect->SetOffsetMax({InputRect->GetOffsetMax().x, _currentHeight + inputHeight});
  InputRect->SetOffsetMin({InputRect->GetOffsetMin().x, _currentHeight});
  ListRect->SetOffsetMin({ListRect->GetOffsetMin().x, listBottom});
}

void ChatTMP::OnMessageInputChanged(const std::string& value) {
  SetInputBoxLines(CalculateLines(value));
}

void ChatTMP::Send() {
  // This comes first because it sets _currentHeight to 0, from which the emptied box is then
  // placed.
  HideKeyboard();
  OnMessageInputChanged("");
}

void ChatTMP::HideKeyboard() {
  OnKeyboardAction(false, 0);
}

void ChatTMP::AddChatItem(const std::string& message) {
  const auto bubble = SceneObject::Instantiate(ChatItem, Content->GetTransform());
  bubble->GetComponent<ChatItemTMP>()->SetData(message, _isMyMessage);
  _isMyMessage = !_isMyMessage;
}

void ChatTMP::ShowDemo() {
  Scenes::LoadAsync("Demo");
}

void ChatItemTMP::SetData(const std::string& message, bool isMyMessage) {
  if (MessageText) MessageText->SetText(message);
  Background->SetColor(isMyMessage ? kWhite : Color{0.5f, 0.5f, 0.5f, 1});
  // One corner serves as both anchors and the pivot, so the bubble hangs from the top right (1, 1)
  // or top left (0, 1) of its parent and grows away from there.
  const Vector2 corner(isMyMessage ? 1 : 0, 1);
  Container->SetAnchors(corner, corner);
  Container->SetPivot(corner);
}

namespace {
const auto kChatTMP = Register<ChatTMP, Component>()
                          .Constant<&ChatTMP::MAX_LINES_COUNT>()
                          .Constant<&ChatTMP::MIN_INPUT_HEIGHT>()
                          .Constant<&ChatTMP::CONTAINER_BOTTOM_OFFSET>()
                          .Constant<&ChatTMP::MIN_ITEM_HEIGHT>()
                          .Constant<&ChatTMP::MAX_LINE_CHARACTERS_COUNT>()
                          .Constant<&ChatTMP::LINE_HEIGHT>()
                          .Field<&ChatTMP::ListRect>()
                          .Field<&ChatTMP::InputRect>()
                          .Field<&ChatTMP::CanvasRect>()
                          .Field<&ChatTMP::Content>()
                          .Field<&ChatTMP::ChatItem>()
                          .Method<&ChatTMP::OnKeyboardAction>()
                          .Method<&ChatTMP::MoveInputBox>()
                          .Method<&ChatTMP::CalculateLines>()
                          .Method<&ChatTMP::SetInputBoxLines>()
                          .Method<&ChatTMP::OnMessageInputChanged>()
                          .Method<&ChatTMP::Send>()
                          .Method<&ChatTMP::HideKeyboard>()
                          .Method<&ChatTMP::AddChatItem>()
                          .Method<&ChatTMP::ShowDemo>();
const auto kChatItemTMP = Register<ChatItemTMP, Component>()
                              .Field<&ChatItemTMP::Background>()
                              .Field<&ChatItemTMP::MessageText>()
                              .Field<&ChatItemTMP::Container>()
                              .Method<&ChatItemTMP::SetData>();
}  // namespace

}  // namespace global
