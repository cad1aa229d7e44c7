#pragma once

#include <string>
#include <vector>

#include "engine/ui/events/pointer_event.h"
#include "engine/ui/events/ui_event.h"
#include "engine/ui/graphics/image.h"
#include "engine/ui/text/text.h"

namespace Druv::UI {

// What LinkImageText and LinkImageTextEx have in common: a text with tags (link_markup.h).
// Links are coloured and raise their value when they are clicked; each quad is covered by an image,
// a child of the text. Its text reads back as it was set.
//
// Links and images are worked out whenever the mesh is marked dirty while it is active, unless a
// script has taken the setting of texts over: that one then sets them too.
class LinkedText : public scenix::UIText, public scenix::ClickHandler {
 public:
  using Self = scenix::Ref<LinkedText>;
  using GetHook = scenix::Delegate<std::string(Self, std::string)>;
  using SetHook = scenix::Delegate<void(Self, std::string)>;
  using PopulateHook = scenix::Delegate<void(Self, std::string, scenix::SharedMesh)>;

  struct HrefInfo {
    int startIndex = 0;  // its first and last vertex
    int endIndex = 0;
    std::string name;
    std::vector<scenix::Rect> boxes;  // one for each line
  };

  std::string GetText() const override;
  void SetText(const std::string& text) override;
  const std::string& GetLaidOutText() override;
  void SetVerticesDirty() override;

  virtual void UpdateQuadImage() = 0;
  virtual std::string GetOutputText(const std::string& text);  // also lists its links anew
  std::string ReplaceRichText(const std::string& str) const;

  void AddLink(const std::string& name, int startIndex, int endIndex);
  void ClearLink();
  scenix::SharedRef<std::vector<int>> GetImageVertex() const;
  void UpdateImageVertex(const std::vector<int>& list);

  void OnPopulateMesh(const scenix::SharedMesh& toFill) override;
  void OnPointerClick(const scenix::PointerData& eventData) override;

  scenix::WidgetEvent<std::string> m_OnHrefClick = scenix::MakeEvent<std::string>();
  std::string _text;                                       // for the scripts
  std::vector<scenix::Ref<scenix::UIImage>> m_ImagesPool;  // by quad

 protected:
  struct Hooks {
    const GetHook& get;
    const SetHook& set;
    const PopulateHook& populate;
  };
  struct Quad {
    std::string name;
    float size;
    int lastVertex;
  };

  virtual Hooks GetHooks() const = 0;
  virtual std::string GetLinkColor() const = 0;
  virtual void FinishMesh(const scenix::SharedMesh& /*mesh*/) {}  // the links have their boxes

  std::vector<Quad> ListQuads() const;  // of the output text
  void Adopt(const scenix::UIImage& image) const;

  std::string m_OutputText;
  // For each quad its last vertex, the lower left one.
  const scenix::SharedRef<std::vector<int>> m_ImagesVertexIndex =
      std::make_shared<std::vector<int>>();
  std::vector<HrefInfo> m_HrefInfos;

 private:
  int CountVertices(std::string_view text) const;
  void CoverQuads(scenix::UIMesh& mesh) const;
};

}  // namespace Druv::UI
