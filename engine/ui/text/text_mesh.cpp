/*
 * Keeps the mesh of a text in the world and builds it anew when it is asked for and no longer
 * matches. The settings are plain fields that report no change, so GetMesh compares them with the
 * copy kept by the last Build, along with the font and its atlas version. Build sets the text with
 * TextGenerator, then moves and scales the result about its anchor.
 */
#include "engine/ui/text/text_mesh.h"

#include "engine/draw/drawing.h"
#include "engine/object/register.h"
#include "engine/ui/text/text_generator.h"

namespace scenix {

namespace {
constexpr int kUsualFontSize = 13;
constexpr float kUnitsPerPixel = 0.1f;
}  // namespace

Ref<Mesh> TextMesh::GetMesh() const {
  // `builtFont_` is followed only once it is known to be the font in use.
  const bool isCurrent = mesh_ && builtFont_ == GetFont() &&
                         builtVersion_ == builtFont_->GetAtlasVersion() && built_ == *this;
  if (!isCurrent) Build();
  return mesh_;
}

void TextMesh::Build() const {
  TextGenerator generator;
  // An empty box will do, as nothing is wrapped or cut and the place is corrected below. The
  // alignment just sets the lines against each other.
  generator.Generate(text,
                     {.font = GetFont(),
                      .fontSize = static_cast<float>(fontSize > 0 ? fontSize : kUsualFontSize),
                      .fontStyle = fontStyle,
                      .color = color,
                      .markup = richText ? Markup::Basic : Markup::None,
                      .lineSpacing = lineSpacing,
                      .tabSize = tabSize,
                      .box = {},
                      .alignment = static_cast<Alignment>(alignment),
                      .wrap = false,
                      .truncate = false});
  UIMesh quads;
  generator.AppendTo(quads);
  if (!mesh_) mesh_ = Create<Mesh>();
  quads.CopyTo(*mesh_);

  const Rect& area = generator.GetBounds();
  const Vector2 share = GetSpareShare(anchor);
  // The share counts from the top but y from the bottom, hence the turn: LowerRight, with shares 1
  // and 1, gives the largest x and the smallest y.
  const Vector3 origin(area.Min() + area.Size() * Vector2(share.x, 1 - share.y), 0);
  const auto placed = [&](const Vector3& point) {
    return (point - origin) * characterSize * kUnitsPerPixel;
  };
  for (Vector3& vertex : mesh_->vertices) vertex = placed(vertex);
  // An empty text still has one line with a height, so its bounds are emptied here.
  mesh_->bounds =
      text.empty() ? Bounds() : Bounds::Between(placed({area.Min(), 0}), placed({area.Max(), 0}));

  built_ = *this;
  builtFont_ = GetFont();
  builtVersion_ = builtFont_->GetAtlasVersion();
}

void TextMesh::Describe(Draw& draw) {
  // The mesh comes first, as building it can renew the atlas.
  draw.mesh = GetMesh();
  draw.texture = GetFont()->GetAtlas();
}

void TextMesh::OnEnd() {
  MeshRenderer::OnEnd();
  DestroyImmediate(mesh_);
}

namespace {
const bool kAlignments =
    RegisterEnum<LineAlignment, LineAlignment::Left, LineAlignment::Center, LineAlignment::Right>();
const auto kTextMesh = Register<TextMesh, MeshRenderer>()
                           .Field<&TextMesh::text>()
                           .Field<&TextMesh::font>()
                           .Field<&TextMesh::fontSize>()
                           .Field<&TextMesh::fontStyle>()
                           .Field<&TextMesh::characterSize>()
                           .Field<&TextMesh::anchor>()
                           .Field<&TextMesh::alignment>()
                           .Field<&TextMesh::color>()
                           .Field<&TextMesh::richText>()
                           .Field<&TextMesh::lineSpacing>()
                           .Field<&TextMesh::tabSize>();
}  // namespace

}  // namespace scenix
