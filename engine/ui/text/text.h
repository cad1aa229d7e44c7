#pragma once

#include <string>

#include "engine/ui/graphics/graphic.h"
#include "engine/ui/layout/layout.h"
#include "engine/ui/text/text_generator.h"

namespace scenix {

// A text in its rectangle. TextSettings tells what the settings mean, TextGenerator what its mesh
// is made of.
class UIText : public UIGraphic, public LayoutSource {
 public:
  virtual std::string GetText() const { return text_; }
  virtual void SetText(const std::string& text);
  // Past the overrides of those two. This is what is stored and copied.
  const std::string& GetShownText() const noexcept { return text_; }
  void SetShownText(const std::string& text) { UIText::SetText(text); }
  // What is measured and drawn: some texts make it of the shown one, with other tags.
  virtual const std::string& GetLaidOutText() { return text_; }

  Ref<Font> GetFont() const;  // the default one when none is set
  int GetFontSize() const noexcept { return static_cast<int>(settings_.fontSize); }
  FontStyle GetFontStyle() const noexcept { return settings_.fontStyle; }
  Alignment GetAlignment() const noexcept { return settings_.alignment; }
  float GetLineSpacing() const noexcept { return settings_.lineSpacing; }
  bool IsRichText() const noexcept { return isRichText_; }
  bool IsAlignedByGeometry() const noexcept { return settings_.alignByGeometry; }
  bool Wraps() const noexcept { return settings_.wrap; }
  bool Truncates() const noexcept { return settings_.truncate; }
  bool IsBestFit() const noexcept { return settings_.bestFit; }
  int GetBestFitMinSize() const noexcept { return settings_.bestFitMinSize; }
  int GetBestFitMaxSize() const noexcept { return settings_.bestFitMaxSize; }

  void SetFont(const Ref<Font>& font) { Change(settings_.font, font); }
  void SetFontSize(int size) { Change(settings_.fontSize, static_cast<float>(size)); }
  void SetFontStyle(FontStyle style) { Change(settings_.fontStyle, style); }
  void SetAlignment(Alignment alignment) { Change(settings_.alignment, alignment); }
  void SetLineSpacing(float spacing) { Change(settings_.lineSpacing, spacing); }
  void SetRichText(bool isRich) { Change(isRichText_, isRich); }
  void SetAlignByGeometry(bool align) { Change(settings_.alignByGeometry, align); }
  void SetWrap(bool wrap) { Change(settings_.wrap, wrap); }
  void SetTruncate(bool truncate) { Change(settings_.truncate, truncate); }
  void SetBestFit(bool bestFit) { Change(settings_.bestFit, bestFit); }
  void SetBestFitMinSize(int size) { Change(settings_.bestFitMinSize, size); }
  void SetBestFitMaxSize(int size) { Change(settings_.bestFitMaxSize, size); }

  // For its rectangle as it is now.
  virtual TextSettings GetSettings() const;
  // Both are measured at the call: see TextGenerator.
  virtual float GetPreferredWidth();
  virtual float GetPreferredHeight();

  LayoutWish GetLayoutWish(Axis axis) override;
  Ref<Texture> GetMainTexture() const override;
  void OnPopulateMesh(const SharedMesh& mesh) override;

 protected:
  bool IsMeshStale() const override;
  // Adds another text than its own to the mesh, or the same with other settings.
  void Populate(UIMesh& mesh, std::string_view text, const TextSettings& settings);
  void NoteAtlas();  // for a mesh that was made without Populate: it goes stale with the atlas
  // What the last Populate made.
  const TextGenerator& GetGenerator() const noexcept { return generator_; }

  std::string text_;

 private:
  template <class T>
  void Change(T& member, const T& value) {
    if (SetShown(member, value)) SetLayoutDirty();
  }

  TextSettings settings_;
  bool isRichText_ = true;
  TextGenerator generator_;
  Ref<Font> builtFont_;  // with its atlas, as the mesh was made of them
  int builtVersion_ = 0;
};

}  // namespace scenix
