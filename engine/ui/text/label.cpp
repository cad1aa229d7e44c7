#include "engine/ui/text/label.h"

#include "engine/draw/camera.h"
#include "engine/object/register.h"
#include "engine/ui/graphics/shadow.h"

namespace scenix {

std::optional<std::string> UILabel::FindLink(const Vector2& screenPoint,
                                             const Ref<Camera>& camera) const {
  const std::optional<Vector2> point = GetRectangle()->ScreenToLocal(screenPoint, camera);
  return point ? GetGenerator().FindLink(*point) : std::nullopt;
}

TextSettings UILabel::GetSettings() const {
  TextSettings settings = UIText::GetSettings();
  if (IsRichText()) settings.markup = Markup::Label;
  return settings;
}

void UILabel::OnPopulateMesh(const SharedMesh& mesh) {
  UIText::OnPopulateMesh(mesh);
  if (hasGradient_) {
    const std::span<UIVertex> vertices = mesh->GetVertices();
    for (size_t i = 0; i < vertices.size(); ++i) {
      vertices[i].color = ToPixel(ToColor(vertices[i].color) * (i % 4 < 2 ? top_ : bottom_));
    }
  }
  if (outlineWidth_ > 0) {
    AddOutline(*mesh, outlineColor_, Vector2(outlineWidth_ * GetFontSize() / 10));
  }
}

namespace {
const auto kLabel =
    Register<UILabel, UIText>()
        .Property<&UILabel::HasGradient, &UILabel::SetGradientEnabled>("gradient")
        .Stored()
        .Property<&UILabel::GetGradientTop, &UILabel::SetGradientTop>("gradientTop")
        .Stored()
        .Property<&UILabel::GetGradientBottom, &UILabel::SetGradientBottom>("gradientBottom")
        .Stored()
        .Property<&UILabel::GetOutlineWidth, &UILabel::SetOutlineWidth>("outlineWidth")
        .Stored()
        .Property<&UILabel::GetOutlineColor, &UILabel::SetOutlineColor>("outlineColor")
        .Stored()
        .Method<&UILabel::FindLink>();
}  // namespace

}  // namespace scenix
