/*
 * Draws triangles on the processor, without a depth test: what comes later lies over what came
 * before, so the order of the draws is the order of the layers. A Painter lives for one pass. Its
 * Paint settles the matrix and look of each instance, PaintOne turns vertices into corners in
 * pixels, and Fill walks the pixels of a triangle, asking WeightsAt how to blend its corners.
 */
#include "engine/draw/painter.h"

#include <algorithm>
#include <array>
#include <optional>

#include "engine/draw/draw_look.h"
#include "engine/math/scalar.h"

namespace scenix {

namespace {

struct Corner {
  Vector2 pixel;
  float nearness;  // 1 / w, by which the others are blended in perspective
  Vector2 uv;
  Color color;
};

// Twice the area of a, b, c; positive when they run counter-clockwise.
double Area(const glm::dvec2& a, const glm::dvec2& b, const glm::dvec2& c) noexcept {
  return (b.x - a.x) * (c.y - a.y) - (b.y - a.y) * (c.x - a.x);
}

// Of two triangles that share an edge, only one gets the pixels that lie exactly on it.
bool OwnsEdge(const Vector2& from, const Vector2& to) noexcept {
  // Neighbours that both run counter-clockwise pass the shared edge in opposite directions, so the
  // test holds for just one of them. With y upwards, a triangle owns its left edges and a level
  // lower one.
  return to.y < from.y || (to.y == from.y && to.x > from.x);
}

Color Over(const Color& top, const Color& below) noexcept {
  return WithAlpha(Lerp(below, top, top.a), top.a + below.a * (1 - top.a));
}

class Painter {
 public:
  Painter(const Pass& pass, RenderTarget& target)
      : pass_(pass), pixels_(target.GetPixels()), width_(target.GetWidth()) {
    const Vector2 size(target.GetWidth(), target.GetHeight());
    // Kept unrounded and uncut, so that a viewport reaching past the target shows part of the
    // picture and not a squeezed whole.
    area_ = Rect::Between(pass.viewport.Min() * size, pass.viewport.Max() * size);
    const auto whole = [&](const Vector2& corner) {
      return glm::clamp(glm::ivec2(RoundToInt(corner.x), RoundToInt(corner.y)), {0, 0},
                        glm::ivec2(size));
    };
    begin_ = whole(area_.Min());
    end_ = glm::max(begin_, whole(area_.Max()));
  }

  void Clear(const Color& color) {
    for (int y = begin_.y; y < end_.y; ++y) {
      // Replaces the pixels, unblended, and only those inside the viewport.
      std::fill_n(pixels_.begin() + begin_.x + y * width_, end_.x - begin_.x, ToPixel(color));
    }
  }

  void Paint(const Draw& draw, std::span<const Matrix4> matrices) {
    // Several instances without matrices or a reader would all land on the same spot.
    if (matrices.empty() && draw.instances > 1 && draw.readInstance == nullptr) return;
    const Ref<Texture> texture = GetShownTexture(draw);
    const DrawLook common = GetCommonLook(draw);
    for (int i = 0; i < draw.instances; ++i) {
      const Matrix4& matrix = matrices.empty() ? draw.toWorld : matrices[static_cast<size_t>(i)];
      const DrawLook own = draw.readInstance == nullptr ? DrawLook{.toWorld = matrix}
                                                        : draw.readInstance(draw, matrix, i);
      PaintOne(draw, texture.Get(), own * common);
    }
  }

 private:
  void PaintOne(const Draw& draw, const Texture* texture, const DrawLook& look) {
    const Mesh& mesh = *draw.mesh;
    const Matrix4 toClip = pass_.worldToClip * look.toWorld;
    const auto cornerOf = [&](int32_t vertex) -> std::optional<Corner> {
      const auto i = static_cast<size_t>(vertex);
      if (i >= mesh.vertices.size()) return std::nullopt;
      const Vector4 clip = toClip * Vector4(mesh.vertices[i], 1);
      // Written this way round, the test also turns away a NaN. It has to come before the
      // divisions by w below.
      if (!(clip.w > 0)) return std::nullopt;
      const Vector2 uv = i < mesh.uv.size() ? mesh.uv[i] : Vector2(0);
      // Clip space runs from -1 to 1 after the division: x / w = 0.5 becomes 0.75, which in a
      // viewport 200 pixels wide is 150 from its left.
      return Corner{area_.Min() + (Vector2(clip) / clip.w + 1.0f) / 2.0f * area_.Size(), 1 / clip.w,
                    look.texturePart.Min() + uv * look.texturePart.Size(),
                    i < mesh.colors.size() ? look.tint * ToColor(mesh.colors[i]) : look.tint};
    };
    const auto triangles = mesh.GetTriangles(draw.subMesh);
    for (size_t i = 0; i + 2 < triangles.size(); i += 3) {
      const auto a = cornerOf(triangles[i]);
      const auto b = cornerOf(triangles[i + 1]);
      const auto c = cornerOf(triangles[i + 2]);
      if (a && b && c) Fill({*a, *b, *c}, texture, draw.clip);
    }
  }

  void Fill(std::array<Corner, 3> corners, const Texture* texture,
            const std::optional<Rect>& clip) {
    auto& [a, b, c] = corners;
    const double area = Area(a.pixel, b.pixel, c.pixel);
    // Also catches corners at infinity or NaN, before they are turned into whole pixels.
    if (area == 0 || !std::isfinite(area)) return;
    // Either winding is drawn, but WeightsAt counts on counter-clockwise corners.
    if (area < 0) std::swap(b, c);
    Vector2 low = glm::min(a.pixel, glm::min(b.pixel, c.pixel));
    Vector2 high = glm::max(a.pixel, glm::max(b.pixel, c.pixel));
    if (clip) {
      // Only the range of pixels shrinks; the corners stay, so colours and texture don't shift.
      low = glm::max(low, glm::round(clip->Min()));
      high = glm::min(high, glm::round(clip->Max()));
    }
    const glm::ivec2 from = glm::max(begin_, {FloorToInt(low.x), FloorToInt(low.y)});
    const glm::ivec2 to = glm::min(end_, {CeilToInt(high.x), CeilToInt(high.y)});
    for (int y = from.y; y < to.y; ++y) {
      for (int x = from.x; x < to.x; ++x) {
        const std::optional<Vector3> weight = WeightsAt(corners, {x + 0.5, y + 0.5});
        if (!weight) continue;
        Color color = a.color * weight->x + b.color * weight->y + c.color * weight->z;
        if (texture != nullptr) {
          const Color texel =
              texture->Sample(a.uv * weight->x + b.uv * weight->y + c.uv * weight->z);
          // A one-channel texture gives only opacity; the colour stays that of the corners.
          const bool isMask = texture->GetFormat() == TextureFormat::R8;
          color = color * (isMask ? WithAlpha(kWhite, texel.r) : texel);
        }
        Pixel& pixel = pixels_[static_cast<size_t>(x + y * width_)];
        pixel = ToPixel(Over(color, ToColor(pixel)));
      }
    }
  }

  // How much each corner counts at a point; none outside of the triangle.
  static std::optional<Vector3> WeightsAt(const std::array<Corner, 3>& corners,
                                          const glm::dvec2& point) {
    Vector3 weights;
    for (size_t i = 0; i < 3; ++i) {
      const Vector2& from = corners[(i + 1) % 3].pixel;
      const Vector2& to = corners[(i + 2) % 3].pixel;
      // Twice the area of the triangle that the point forms with the edge opposite corner i, so it
      // grows as the point moves from that edge towards the corner.
      const double share = Area(from, to, point);
      if (share < 0 || (share == 0 && !OwnsEdge(from, to))) return std::nullopt;
      weights[static_cast<int>(i)] = static_cast<float>(share) * corners[i].nearness;
    }
    // Makes the weights add up to 1, so the shares needn't be divided by the whole area first.
    // Halfway between corners with w 1 and 3, the weights are 0.75 and 0.25.
    return weights / (weights.x + weights.y + weights.z);
  }

  const Pass& pass_;
  const std::span<Pixel> pixels_;
  const int width_;
  Rect area_;  // the viewport in pixels, and those of them that the target has
  glm::ivec2 begin_;
  glm::ivec2 end_;
};

}  // namespace

std::span<const Matrix4> MatricesOf(const Draw& draw, std::span<const Matrix4> all) noexcept {
  const auto first = static_cast<size_t>(draw.firstMatrix);
  const auto count = static_cast<size_t>(draw.instances);
  // In this order the subtraction can't wrap round, and a negative number, now a huge one, fails
  // too. Of 10 matrices, 3 from index 8 on don't fit, so none are given.
  if (first > all.size() || count > all.size() - first) return {};
  return all.subspan(first, count);
}

void Paint(const Pass& pass, std::span<const Matrix4> matrices, RenderTarget& target) {
  Painter painter(pass, target);
  if (pass.clear) painter.Clear(*pass.clear);
  for (const Draw& draw : pass.draws) {
    if (draw.mesh) painter.Paint(draw, MatricesOf(draw, matrices));
  }
}

}  // namespace scenix
