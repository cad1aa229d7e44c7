/*
 * Converts a chat text with EmojiConverter and puts the result on a label or an input field, with
 * one template for both. The text as given is kept even while there is no element, so a SetText
 * before Start is not lost: Start looks for the element and then passes the text on.
 */
#include "ui/richtext/chat/emoji_tmp.h"

#include "engine/object/register.h"
#include "ui/richtext/chat/emoji_converter.h"

namespace global {

using namespace scenix;

template <class Element>
void EmojiView<Element>::SetText(const std::string& message, bool isUnicodeCode) {
  oldMessage = message;
  // The comparison leaves isUnicodeCode out, so the same message with the other flag is not
  // converted again.
  if (!Text || cMessage == message) return;
  cMessage = message;
  newMessage = EmojiConverter::GetOutputText(message, isUnicodeCode);
  Text->SetText(newMessage);
}

template <class Element>
std::optional<std::string> EmojiView<Element>::GetText() const {
  return oldMessage;
}

template <class Element>
std::string EmojiView<Element>::GetEmojiText() const {
  return newMessage;
}

template <class Element>
void EmojiView<Element>::Start() {
  if (!Text) Text = GetSceneObject()->template GetComponent<Element>();
  if (Text) SetText(oldMessage.value_or(Text->GetText()), true);
}

// The bodies are in this file, so each element type needs its line here to link elsewhere.
template class EmojiView<UILabel>;
template class EmojiView<UIInputField>;

namespace {

template <class View>
bool RegisterView() {
  Register<View, Component>()
      .template Field<&View::Text>("Text")
      .template Field<&View::cMessage>("cMessage")
      .NotStored()
      .template MethodNamed<&View::SetText>("SetText", false)
      .template MethodNamed<&View::GetText>("GetText")
      .template MethodNamed<&View::GetEmojiText>("GetEmojiText");
  return true;
}

const bool kViews[] = {RegisterView<EmojiTMP>(), RegisterView<EmojiInputTMP>()};

}  // namespace

}  // namespace global
