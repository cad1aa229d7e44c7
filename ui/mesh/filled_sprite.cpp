/*
 * Builds a flat mesh showing a sector of a sprite, as for a cooldown dial. A change of amount,
 * turning sense or colour rebuilds the whole mesh at once: the buffers are emptied, the sprite is
 * split into four quarters around its centre, each quarter is cut to its share of the fill, and
 * the result is copied to the mesh. Positions and texture coordinates go through the same cuts, so
 * the picture is not distorted. Init has to run before any rebuild, since it finds the mesh
 * filter; Awake does this.
 */
#include "ui/mesh/filled_sprite.h"

#include <utility>

#include "engine/math/vectors.h"
#include "engine/object/register.h"
#include "engine/scene/scene_object.h"

namespace Druv::Render {

using scenix::Lerp;
using scenix::Pixel;
using scenix::Rect;
using scenix::Vector2;
using scenix::Vector3;

namespace {

// Shares below this count as empty, and those within it of 1 as whole, which avoids sliver
// triangles.
constexpr float kNothing = 0.001f;
constexpr size_t kMostVertices = 64'999;

// Of a part of `whole`, which is given from 0 to 1.
FilledSprite::Corners CornersOf(const Rect& whole, const Rect& part) {
  // For a whole from (-1, -1) to (1, 1), the part {0.5, 0.5, 0.5, 0.5} gives the quarter from (0,
  // 0) to (1, 1).
  const Vector2 min = whole.Min() + whole.Size() * part.Min();
  const Vector2 max = whole.Min() + whole.Size() * part.Max();
  return {Vector3(min, 0), Vector3(min.x, max.y, 0), Vector3(max, 0), Vector3(max.x, min.y, 0)};
}

// Moves corners onto a ray from the pivot `corner`, at an angle measured from the pivot's row.
// With `invert` the piece between the ray and the pivot's column stays, otherwise the piece
// between the ray and its row.
void Cut(FilledSprite::Corners& corners, float cos, float sin, bool invert, int corner) {
  const auto at = [&](int step) -> Vector3& {
    return corners[static_cast<size_t>((corner + step) % 4)];
  };
  // The pivot's two neighbours: the one in its row, and the one in its column.
  Vector3& beside = at(corner % 2 == 1 ? 1 : 3);
  Vector3& above = at(corner % 2 == 1 ? 3 : 1);
  Vector3& opposite = at(2);
  // Scales the longer component to 1, so the ray ends on the quarter's edge: 30 degrees gives (1,
  // 0.577), a point on the far column.
  const Vector2 reach = Vector2(cos, sin) / std::max(cos, sin);
  const Vector2 end(Lerp(at(0).x, opposite.x, reach.x), Lerp(at(0).y, opposite.y, reach.y));
  if (invert) {
    // A steep ray meets the far row, so two corners fall together there and the quad becomes a
    // triangle.
    if (sin > cos) beside.x = opposite.x = end.x;
    beside.y = end.y;
  } else {
    if (cos > sin) above.y = opposite.y = end.y;
    above.x = end.x;
  }
}

Pixel RoundedToEven(const scenix::Color& color) {
  const auto byte = [](float part) {
    // Clamped first, because a value above 1 would not fit in a byte. A part of 0.5 gives 128.
    return static_cast<uint8_t>(scenix::RoundToInt(scenix::Clamp01(part) * 255));
  };
  return {byte(color.r), byte(color.g), byte(color.b), byte(color.a)};
}

}  // namespace

float FilledSprite::GetFillAmount() const {
  return m_FillAmount;
}

bool FilledSprite::GetFillClockwise() const {
  return m_FillClockwise;
}

scenix::Color FilledSprite::GetColor() const {
  return m_Color;
}

int32_t FilledSprite::currentVertCount() const {
  return static_cast<int32_t>(m_Positions.size());
}

int32_t FilledSprite::currentIndexCount() const {
  return static_cast<int32_t>(m_Indicies.size());
}

void FilledSprite::SetFillAmount(float amount) {
  amount = scenix::Clamp01(amount);
  // Compares the clamped value, so setting 3 on a full dial does not rebuild it.
  if (std::exchange(m_FillAmount, amount) != amount) OnPopulateMesh();
}

void FilledSprite::SetFillClockwise(bool clockwise) {
  if (std::exchange(m_FillClockwise, clockwise) != clockwise) OnPopulateMesh();
}

void FilledSprite::SetColor(const scenix::Color& color) {
  if (scenix::NearlyEqual(ToVector(color), ToVector(m_Color))) return;
  m_Color = color;
  OnPopulateMesh();
}

void FilledSprite::Awake() {
  Init();
}

// Needs a sprite, a MeshRenderer and a MeshFilter on the object. The texture is handed to the
// material here, while a rebuild reads only the sprite's measures.
void FilledSprite::Init() {
  m_MeshRenderer = GetSceneObject()->GetComponent<scenix::MeshRenderer>();
  m_MeshFilter = GetSceneObject()->GetComponent<scenix::MeshFilter>();
  m_MeshRenderer->GetMaterial()->SetMainTexture(sprite->texture);
  OnPopulateMesh();
}

void FilledSprite::OnPopulateMesh() {
  // The quads are appended, so the old ones must go first. All four buffers are emptied together
  // to keep their indices in step.
  m_Positions.clear();
  m_Colors.clear();
  m_Uvs.clear();
  m_Indicies.clear();
  GenerateFilledSprite();
  FillMesh();
}

void FilledSprite::GenerateFilledSprite() {
  if (m_FillAmount < kNothing) return;
  // The mesh is centred on the object: 200 pixels at 100 per unit reach from -1 to 1.
  const Vector2 half = sprite->rect.Size() / sprite->pixelsPerUnit / 2.0f;
  const Rect area = Rect::Between(-half, half);
  const Rect picture = sprite->GetOuterUv();
  const Pixel color = RoundedToEven(m_Color);
  if (m_FillAmount >= 1) {
    const Rect all{0, 0, 1, 1};
    return AddQuad(CornersOf(area, all), color, CornersOf(picture, all));
  }
  for (int quarter = 0; quarter < 4; ++quarter) {
    // The quarters go clockwise from the lower left: lower left, upper left, upper right, lower
    // right.
    const Rect part{quarter < 2 ? 0 : 0.5f, quarter == 0 || quarter == 3 ? 0 : 0.5f, 0.5f, 0.5f};
    Corners positions = CornersOf(area, part);
    Corners uvs = CornersOf(picture, part);
    // The quarter's place in a clockwise round from the start side. For Top, the upper right
    // quarter gets (2 + 2) % 4 = 0 and is filled first.
    const int turn = (quarter + static_cast<int>(fillDirection) % 4) % 4;
    // An amount of 0.3 is 1.2 quarters: the first gets 1, the second 0.2, and the others fall
    // below 0 and are clamped away.
    const float share = 4 * m_FillAmount - static_cast<float>(m_FillClockwise ? turn : 3 - turn);
    // The pivot is the quarter's corner at the sprite's centre, which lies opposite the quarter's
    // own position: 2 for quarter 0.
    if (RadialCut(positions, uvs, scenix::Clamp01(share), m_FillClockwise, (quarter + 2) % 4)) {
      AddQuad(positions, color, uvs);
    }
  }
}

bool FilledSprite::RadialCut(scenix::InOut<Corners> positions, scenix::InOut<Corners> uvs,
                             float share, bool invert, int corner) {
  if (share < kNothing) return false;
  // At odd corners the row and column neighbours swap their order around the quad, so the side to
  // keep swaps too.
  if (corner % 2 == 1) invert = !invert;
  // An inverted whole share needs no such exit: its angle is 0, and that cut leaves the corners in
  // place.
  if (!invert && share > 1 - kNothing) return true;
  const float angle = (invert ? 1 - share : share) * 1.5707964f;
  Cut(positions, std::cos(angle), std::sin(angle), invert, corner);
  Cut(uvs, std::cos(angle), std::sin(angle), invert, corner);
  return true;
}

void FilledSprite::FillMesh() {
  scenix::Mesh& mesh = *m_MeshFilter->GetMesh();
  // Cleared before the check, so a mesh that would be too large ends up empty when this throws.
  mesh.Clear();
  if (m_Positions.size() > kMostVertices)
    throw scenix::Error("Mesh can not have more than 65000 verticies");
  mesh.vertices = m_Positions;
  mesh.colors = m_Colors;
  mesh.uv = m_Uvs;
  mesh.triangles = m_Indicies;
  mesh.RecalculateBounds();
}

void FilledSprite::AddQuad(const std::vector<Vector3>& positions, const Pixel& color,
                           const std::vector<Vector3>& uvs) {
  if (positions.size() < 4 || uvs.size() < 4) throw scenix::Error("a quad needs four corners");
  // Taken before the corners are appended, since it is the index of the first of them. Corners
  // beyond the fourth are ignored.
  const int32_t first = currentVertCount();
  m_Positions.insert(m_Positions.end(), positions.begin(), positions.begin() + 4);
  m_Colors.insert(m_Colors.end(), 4, color);
  m_Uvs.insert(m_Uvs.end(), uvs.begin(), uvs.begin() + 4);
  // Both triangles run the same way round and share a diagonal. A second quad starts at 4 and
  // gives 4, 5, 6 and 6, 7, 4.
  AddTriangle(first, first + 1, first + 2);
  AddTriangle(first + 2, first + 3, first);
}

void FilledSprite::AddTriangle(int32_t i0, int32_t i1, int32_t i2) {
  m_Indicies.insert(m_Indicies.end(), {i0, i1, i2});
}

namespace {

using Self = FilledSprite;
const bool kDirections =
    scenix::RegisterEnum<FillDirection, FillDirection::Bottom, FillDirection::Right,
                         FillDirection::Top, FillDirection::Left>();
const auto kFilledSprite =
    scenix::Register<Self, scenix::Component>()
        .Field<&Self::sprite>()
        .Field<&Self::fillDirection>()
        .Field<&Self::m_FillAmount>()
        .Field<&Self::m_FillClockwise>()
        .Field<&Self::m_Color>()
        .Property<&Self::GetFillAmount, &Self::SetFillAmount>("fillAmount")
        .Property<&Self::GetFillClockwise, &Self::SetFillClockwise>("fillClockwise")
        .Property<&Self::GetColor, &Self::SetColor>("color")
        .Property<&Self::currentVertCount>()
        .Property<&Self::currentIndexCount>()
        .Method<&Self::Init>()
        .Method<&Self::OnPopulateMesh>()
        .Method<&Self::FillMesh>()
        .Method<&Self::AddQuad>()
        .Method<&Self::AddTriangle>();

}  // namespace

// A static member's initializer may name private methods, which the registration above, outside
// the class, could not.
const bool FilledSprite::kSteps = scenix::Extend<FilledSprite>()
                                      .Step<&FilledSprite::GenerateFilledSprite>()
                                      .Step<&FilledSprite::RadialCut>();

}  // namespace Druv::Render
