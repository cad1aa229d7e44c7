#pragma once

#include <memory>
#include <string>
#include <vector>

#include "engine/ui/events/pointer_event.h"
#include "engine/ui/events/ui_event.h"
#include "engine/ui/text/text.h"
#include "ui/richtext/inline/inline_manager.h"

namespace EmojiText::Lurnip {

// One link in one text.
struct HrefInfo {
  int Id = 0;
  int StartIndex = 0;  // four times the places of its brackets in the output text
  int EndIndex = 0;
  int NewStartIndex = 0;  // its first and last vertex in the text's mesh
  int NewEndIndex = 0;
  std::string Name;
  std::string HrefValue;
  std::vector<scenix::Rect> Boxes;  // one for each line
};

// A text with sprites and links:
//
//   [1&smile]         the sprite "smile" of sheet 1, drawn by the InlineManager above; one that
//                     this doesn't know stays text
//   [-5&Shop:open]    "[Shop]" in blue and underlined; a click raises (":open", 5)
//
// What is read back as its text is the output, with the engine's tags in place of these.
class InlineText : public scenix::UIText, public scenix::ClickHandler {
 public:
  using Self = scenix::Ref<InlineText>;

  // By which scripts take over for all inline texts.
  static inline scenix::Delegate<float(Self)> getInlinePreferredHeightHandle;
  static inline scenix::Delegate<float(Self)> getInlinePreferredWidthHandle;
  static inline scenix::Delegate<std::string(Self, std::string)> textInlineGetHandle;
  static inline scenix::Delegate<void(Self, std::string)> textInlineSetHandle;
  static inline scenix::Delegate<void(Self, std::string, scenix::SharedMesh)>
      textInlinePopulateHandle;

  std::string GetText() const override;
  void SetText(const std::string& text) override;
  std::string GetRawText() const;            // as it was set
  void SetRawText(const std::string& text);  // and nothing else

  // Also makes the records of sprites and links anew.
  std::string GetOutputText(const std::string& input);
  std::string ReplaceRichText(const std::string& str) const;

  // For scripts that make the output and the records themselves.
  std::string GetSquadContent(int id, const std::string& tag) const;
  void AddSpriteTagInfo(int id, const std::string& tag, int index);
  void AddHrefInfo(int id, const std::string& name, const std::string& hrefValue, int startIndex,
                   int endIndex);
  void UpdateIndex(const scenix::OrderedMap<int, int>& map);  // moves sprites to other vertices
  void ReleaseSpriteTageInfo();
  void ReleaseHrefInfos();
  // Older names of three of the above.
  std::string GetOutputTextExtern(const std::string& input);
  void ReleaseSpriteTageInfoExtern();
  void ReleaseHrefInfosExtern();

  void UpdateDrawSprite(bool visible);  // tells the manager where they are
  bool AutoLF();                        // whether it fills its box

  // No more than its size, in a direction in which it can't overflow.
  float GetPreferredWidth() override;
  float GetPreferredHeight() override;

  void OnPopulateMesh(const scenix::SharedMesh& toFill) override;
  void OnPointerClick(const scenix::PointerData& eventData) override;
  void OnLoaded() override;  // an authored text is its raw text too
  void OnEnable() override;
  void Start() override;
  void OnDisable() override;
  void OnDestroy() override;

  std::string _text;                // the raw one
  scenix::Vector3 Offset_Emoji{0};  // of the sprites, in the world
  scenix::WidgetEvent<std::string, int> OnHrefClick = scenix::MakeEvent<std::string, int>();

 private:
  static const bool kSteps;

  void FindManager();
  scenix::SharedRef<SpriteInforGroup> FindSprite(int id, std::string_view tag) const;
  SpriteTagInfo& NewSprite(int id, const std::string& tag, const SpriteInforGroup& sprite,
                           int index);
  HrefInfo& NewLink(int id, std::string name, std::string hrefValue, int startIndex, int endIndex);
  void DealSpriteTagInfo(const scenix::SharedMesh& toFill);
  void DealHrefInfo(const scenix::SharedMesh& toFill);

  scenix::Ref<InlineManager> _inlineManager;
  InlineManager::Sprites _spriteInfo;
  std::vector<scenix::SharedRef<HrefInfo>> _listHrefInfos;
  std::vector<int> _lastRenderIndexs;  // the sheets that the manager has sprites of
};

}  // namespace EmojiText::Lurnip
