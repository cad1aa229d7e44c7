/*
 * Moves images between two lists: m_ImagesPool, which keeps step with the quads' vertices, and
 * m_DirtyImagePool, which holds those put aside. An update puts all of them aside and takes back
 * as many as the new text needs. The next mesh then ends the rest, unless a script sets the texts,
 * and gets one more quad for each line of each link as its underline.
 */
#include "ui/richtext/links/link_image_text_ex.h"

#include <algorithm>

#include "engine/object/register.h"
#include "ui/richtext/link_parts.h"
#include "ui/sprites/sprite_switcher.h"

namespace Druv::UI {

using namespace scenix;

namespace {

constexpr float kUnderlineShare = 0.2f;  // of the font size
constexpr float kThickestUnderline = 3;
constexpr Color kBlue{0, 0, 1, 1};

}  // namespace

LinkedText::Hooks LinkImageTextEx::GetHooks() const {
  return {textLinkImageGetHandle, textLinkImageSetHandle, textLinkImagePopulate};
}

std::string LinkImageTextEx::GetLinkColor() const {
  return colorHex;
}

void LinkImageTextEx::UpdateQuadImage() {
  const auto sprites = GetSceneObject()->GetComponent<SpritePools>();
  // Leaves before anything is changed, so the former output text and images stay.
  if (!sprites) return;
  // Comes before the walk, as ListQuads reads m_OutputText.
  m_OutputText = GetOutputText(text_);
  // Puts the images aside first so that the walk can take them again: of three images and a new
  // text with one quad, the last is reused and two wait for the mesh.
  HideImage();
  m_ImagesVertexIndex->clear();
  for (const Quad& quad : ListQuads()) {
    if (const SpriteRef sprite = sprites->GetByName(quad.name)) {
      ShowImage(quad.size, quad.lastVertex, sprite);
    } else {
      m_ImagesVertexIndex->push_back(quad.lastVertex);
      m_ImagesPool.emplace_back();  // so that later images stay with their quads
    }
  }
}

bool LinkImageTextEx::CheckSpriteNameExist(const std::string& spriteName) const {
  // Needs a SpritePools on the object, as does AddImage.
  return bool(GetSceneObject()->GetComponent<SpritePools>()->GetByName(spriteName));
}

void LinkImageTextEx::AddImage(float size, int index, const std::string& spriteName) {
  ShowImage(size, index, GetSceneObject()->GetComponent<SpritePools>()->GetByName(spriteName));
}

// Adds one entry to each list, which keeps them in step. A null sprite, as AddImage passes for an
// unknown name, still gets an image.
void LinkImageTextEx::ShowImage(float size, int index, const SpriteRef& sprite) {
  UIImage& image = *GetOrCreateImage()->GetComponent<UIImage>();
  m_ImagesVertexIndex->push_back(index);
  m_ImagesPool.emplace_back(&image);
  Adopt(image);
  image.SetSprite(sprite);
  image.GetRectangle()->SetSizeDelta(Vector2(size));
  image.SetEnabled(true);
}

void LinkImageTextEx::HideImage() {
  // Empty places are dropped here. The vertices stay in their list until ClearImage or the next
  // update clears it.
  for (const Ref<UIImage>& image : std::exchange(m_ImagesPool, {})) {
    if (image) m_DirtyImagePool.push_back(image->GetSceneObject());
  }
}

void LinkImageTextEx::ClearImage() {
  HideImage();
  m_ImagesVertexIndex->clear();
}

Ref<SceneObject> LinkImageTextEx::GetOrCreateImage() {
  // Objects may have ended while they were put aside; these are dropped until a live one turns up.
  // The one put aside last is taken first.
  while (!m_DirtyImagePool.empty()) {
    const Ref<SceneObject> object = m_DirtyImagePool.back();
    m_DirtyImagePool.pop_back();
    if (object) return object;
  }
  return UIImage::CreateDefault()->GetSceneObject();
}

void LinkImageTextEx::DestroyDirtyImage() {
  for (const Ref<SceneObject>& object : std::exchange(m_DirtyImagePool, {})) Destroy(object);
}

void LinkImageTextEx::DestroyDirtyImageExtern() {
  DestroyDirtyImage();
}

void LinkImageTextEx::FinishMesh(const SharedMesh& mesh) {
  // When a script sets the texts, the spare images are kept until it ends them itself.
  if (!textLinkImageSetHandle) DestroyDirtyImage();
  underLineMesh = SetUnderscore(underlineTextGener, GetSettings());
  for (const HrefInfo& link :
       std::vector(m_HrefInfos)) {  // a script may set another text meanwhile
    for (const Rect& box : link.boxes) UpdateUnderlineQuad(box, mesh);
  }
}

void LinkImageTextEx::UpdateUnderlineQuad(const Rect& box, const SharedMesh& mesh) {
  // A font size of 10 gives 2, one of 20 would give 4 and is held at 3.
  const float thickness = std::min(kUnderlineShare * GetFontSize(), kThickestUnderline);
  // All of it shows the middle of the glyph, so it is solid.
  UIQuad band;
  // A colorHex that can't be parsed gives blue.
  band.fill({.color = ToPixel(ParseColor(colorHex).value_or(kBlue)),
             .uv = (underLineMesh[0].uv + underLineMesh[2].uv) / 2.0f});
  // The band is centred on the lower edge of the box: with box.y at -40 and a thickness of 3 it
  // reaches from -41.5 to -38.5.
  PlaceQuad(band, {box.x, box.y - thickness / 2, box.width, thickness});
  mesh->AddQuad(band);
}

namespace {
const auto kLinkImageTextEx = Register<LinkImageTextEx, LinkedText>()
                                  .Field<&LinkImageTextEx::textLinkImageGetHandle>()
                                  .Field<&LinkImageTextEx::textLinkImageSetHandle>()
                                  .Field<&LinkImageTextEx::textLinkImagePopulate>()
                                  .Field<&LinkImageTextEx::colorHex>()
                                  .Method<&LinkImageTextEx::UpdateQuadImage>()
                                  .Method<&LinkImageTextEx::CheckSpriteNameExist>()
                                  .Method<&LinkImageTextEx::AddImage>()
                                  .Method<&LinkImageTextEx::HideImage>()
                                  .Method<&LinkImageTextEx::ClearImage>()
                                  .Method<&LinkImageTextEx::GetOrCreateImage>()
                                  .Method<&LinkImageTextEx::DestroyDirtyImage>()
                                  .Method<&LinkImageTextEx::UpdateUnderlineQuad>()
                                  .Method<&LinkImageTextEx::DestroyDirtyImageExtern>();
}  // namespace

}  // namespace Druv::UI
