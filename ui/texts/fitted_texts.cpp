/*
 * Builds the meshes of texts that choose their own font size, and slants glyphs in finished
 * meshes. UIFitText fills its generator, through the hook or through Generate, then takes the
 * vertices from it, lets the second hook change them and adds them to the mesh four at a time.
 * TextPointMove works later in the chain, on the triangles and vertices that a mesh already has.
 */
#include "ui/texts/fitted_texts.h"

#include "engine/base/text.h"
#include "engine/object/register.h"
#include "engine/ui/canvas.h"

using namespace scenix;

namespace Common_Util {

int UIFitText::GetVisibleLines() const {
  // Read from the generator, so a hook that takes over has to fill the one it is handed for this
  // count to be right.
  return fitted_->GetLineCount();
}

void UIFitText::OnPopulateMesh(const SharedMesh& toFill) {
  if (populateHook)
    populateHook(this, fitted_);
  else
    Generate();
  NoteAtlas();
  const Vertices vertices =
      vertexHook ? vertexHook(this, fitted_->GetVertices()) : fitted_->GetVertices();
  // Cleared before the check for no vertices, or an emptied text would keep its old glyphs.
  toFill->Clear();
  if (vertices.empty()) return;
  // Taken from the first corner alone and added to all, so the distances between glyphs don't
  // change.
  const Vector3 way = GetWayToPixel(vertices.front().position);
  UIQuad quad;
  for (size_t i = 0; i < vertices.size(); ++i) {
    quad[i % 4] = vertices[i];
    quad[i % 4].position += way;
    // A quad is complete at every fourth vertex; up to three left over at the end are not drawn.
    if (i % 4 == 3) toFill->AddQuad(quad);
  }
}

void UIFitText::Generate() {
  TextSettings settings = GetSettings();
  // Switched off in the copy, so that the generator uses the size chosen here.
  if (std::exchange(settings.bestFit, false)) {
    const auto length = static_cast<int>(Utf16Length(text_));
    for (int size = GetBestFitMaxSize();; --size) {
      settings.fontSize = static_cast<float>(size);
      // The minimum is taken without measuring, which also ends the loop. From 40 down to 38,
      // sizes 40 and 39 are measured and 38 is accepted as it is.
      if (size <= GetBestFitMinSize()) break;
      if (TextGenerator::CountVisibleCharacters(text_, settings) == length) break;
    }
  }
  fitted_->Generate(text_, settings);
}

// On an overlay canvas that asks for it, glyphs begin at whole pixels.
Vector3 UIFitText::GetWayToPixel(const Vector3& corner) const {
  const Ref<UICanvas> canvas = GetCanvas();
  if (!canvas || !canvas->IsOverlay()) return Vector3(0);
  if (!(canvas->overridePixelPerfect ? canvas : canvas->GetRoot())->pixelPerfect) return Vector3(0);
  const Transform& place = *GetTransform();
  // Rounds the corner in world space and brings it back. On an unscaled, unrotated canvas at the
  // origin, 10.3 becomes 10, a way of -0.3.
  return place.InverseTransformPoint(glm::round(place.TransformPoint(corner))) - corner;
}

namespace {
const auto kUIFitText = Register<UIFitText, UIText>()
                            .Field<&UIFitText::populateHook>()
                            .Field<&UIFitText::vertexHook>()
                            .Property<&UIFitText::GetVisibleLines>("VisibleLines")
                            .Method<&UIFitText::OnPopulateMesh>();
}  // namespace

}  // namespace Common_Util

namespace global {

void TextPointMove::ModifyMesh(const SharedMesh& vh) {
  // The first two corners of each pair of triangles are the glyph's top, and so is the last one.
  const std::span<const int> corners = vh->GetTriangles();
  const std::span<UIVertex> vertices = vh->GetVertices();
  for (size_t i = 0; i + 5 < corners.size(); i += 6) {
    vertices[corners[i]].position.x += spacing;
    vertices[corners[i + 1]].position.x += spacing;
    // With corners 0 1 2 2 3 0 the last is the first vertex again and must not move twice; with
    // six separate vertices it needs its own move.
    if (corners[i + 5] != corners[i]) vertices[corners[i + 5]].position.x += spacing;
  }
}

namespace {
const auto kTextPointMove = Register<TextPointMove, UIMeshEffect>()
                                .Field<&TextPointMove::spacing>()
                                .Field<&TextPointMove::_textSpacing>()
                                .Method<&TextPointMove::ModifyMesh>();
}  // namespace

}  // namespace global
