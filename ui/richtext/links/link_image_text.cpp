/*
 * Gives the n-th quad of a text the n-th image of its pool. Each update rebuilds the output text
 * and the list of last vertices, then walks the quads: each one appends its vertex and takes the
 * image at the same place. The pool grows when there are too few images, and those left over are
 * disabled.
 */
#include "ui/richtext/links/link_image_text.h"

#include "engine/object/register.h"

namespace Druv::UI {

using namespace scenix;

LinkedText::Hooks LinkImageText::GetHooks() const {
  return {textLinkImageGetHandle, textLinkImageSetHandle, textLinkImagePopulate};
}

std::string LinkImageText::GetLinkColor() const {
  return "blue";
}

void LinkImageText::UpdateQuadImage() {
  m_OutputText = GetOutputText(text_);
  m_ImagesVertexIndex->clear();
  // Must come before the quads are walked: erasing an entry moves the later ones down, which would
  // part images from their quads.
  ForgetEndedImages();
  for (const Quad& quad : ListQuads()) ShowImage(quad.size, quad.lastVertex);
  HideImage();
}

void LinkImageText::AddImage(float size, int index) {
  ForgetEndedImages();
  ShowImage(size, index);
}

void LinkImageText::ForgetEndedImages() {
  std::erase_if(m_ImagesPool, [](const Ref<UIImage>& image) { return !image; });
}

void LinkImageText::ShowImage(float size, int index) {
  m_ImagesVertexIndex->push_back(index);
  const size_t count = m_ImagesVertexIndex->size();
  // Children are looked for only while the pool is empty; after that it grows by new images alone.
  if (m_ImagesPool.empty()) m_ImagesPool = GetSceneObject()->GetComponentsInChildren<UIImage>();
  while (m_ImagesPool.size() < count) Adopt(*m_ImagesPool.emplace_back(UIImage::CreateDefault()));
  UIImage& image = *m_ImagesPool[count - 1];
  image.GetRectangle()->SetSizeDelta(Vector2(size));
  image.SetEnabled(true);
}

void LinkImageText::HideImage() {
  // With one quad and three images, those at 1 and 2 are disabled. An image may have ended since
  // the last update, hence the check.
  for (size_t i = m_ImagesVertexIndex->size(); i < m_ImagesPool.size(); ++i) {
    if (m_ImagesPool[i]) m_ImagesPool[i]->SetEnabled(false);
  }
}

void LinkImageText::ClearImage() {
  HideImage();
}

namespace {
const auto kLinkImageText = Register<LinkImageText, LinkedText>()
                                .Field<&LinkImageText::textLinkImageGetHandle>()
                                .Field<&LinkImageText::textLinkImageSetHandle>()
                                .Field<&LinkImageText::textLinkImagePopulate>()
                                .Method<&LinkImageText::UpdateQuadImage>()
                                .Method<&LinkImageText::AddImage>()
                                .Method<&LinkImageText::HideImage>()
                                .Method<&LinkImageText::ClearImage>();
}  // namespace

}  // namespace Druv::UI
