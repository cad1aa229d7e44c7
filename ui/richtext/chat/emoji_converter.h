#pragma once

#include <memory>
#include <optional>
#include <string>

#include "engine/base/ordered_map.h"
#include "engine/object/shared_ref.h"

namespace global {

// How the emoji of one set are animated.
struct EmojiAdminObj {
  int eId = 0;
  int eAdminSize = 4;  // frames
  int sp = 6;          // speed
};

// Between the three forms of a chat text. None of it fails: what can't be read stays as it is.
// Lengths are UTF-16 units. Main thread.
//
//   typed           stored         displayed
//   U+1F600         [999&1F600]    <sprite name="1f600">
//                   [3&smile]      <sprite name="smile">
//                   [&ej_5]        <sprite name="tmp_bq3_5" anim=5,8,6>      set 3, from frame 5
class EmojiConverter {
 public:
  using Text = const std::string&;
  static constexpr int EmojiMaxLength = 40;

  static inline const auto EmojiAdminDic =
      std::make_shared<scenix::OrderedMap<int, scenix::SharedRef<EmojiAdminObj>>>();
  static void InitEmojiAdmin();  // sets 1 to 3, when there is none
  static void SetEmojiAdmin(int eId, int eAdminSize, int sp);

  // Each emoji, with what is joined to it, becomes its name: "1F468-200D-1F469".
  static std::string ConvertEmojiToUnicodeCode(Text input,
                                               const std::optional<std::string>& format);
  // Stored, or with `isUnicodeCode` also typed, to displayed; and back.
  static std::string GetOutputText(Text inputText, bool isUnicodeCode);
  static std::string TMPToTextEmoji(Text inputText);

  // A displayed text without the tags that have lost their end, and those that have lost their "<".
  static std::string ClsBadEmoji(Text inputText);
  static std::string ClsBadEmoji2(Text inputText);
  // What to take off its length so that each tag shorter than EmojiMaxLength counts as one.
  static int DeductEmojiLength(Text inputText);
  static bool CheckOneEmoji(Text inputText);

  static bool IsEmoji(int codePoint);
  static bool IsEmojiModifier(int codePoint);
  static bool IsRegionalIndicator(int codePoint);
  static bool IsDingbatsEmoji(int codePoint);
};

}  // namespace global
