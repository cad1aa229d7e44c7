#pragma once

#include <optional>
#include <string>

#include "engine/object/replaceable.h"
#include "engine/ui/text/label.h"
#include "engine/ui/widgets/input_field.h"

namespace global {

// Shows a chat text with its emoji on an element, which is the one on its object unless another is
// given. At its start it does so with the text that it was given or, without one, that it finds.
template <class Element>
class EmojiView : public scenix::Component {
 public:
  // A stored text or, with `isUnicodeCode`, a typed one. The same again changes nothing.
  SCENIX_REPLACEABLE void SetText(const std::string& message, bool isUnicodeCode);
  SCENIX_REPLACEABLE std::optional<std::string> GetText() const;  // as it was given
  SCENIX_REPLACEABLE std::string GetEmojiText() const;            // as it is displayed

  SCENIX_REPLACEABLE void Start() override;

  scenix::Ref<Element> Text;
  std::string cMessage;  // what was converted last

 private:
  std::optional<std::string> oldMessage;
  std::string newMessage;
};

class EmojiTMP : public EmojiView<scenix::UILabel> {};
class EmojiInputTMP : public EmojiView<scenix::UIInputField> {};

}  // namespace global
