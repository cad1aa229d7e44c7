#include "world/lod/background_repeater.h"

#include <algorithm>
#include <cmath>

#include "engine/math/scalar.h"
#include "engine/object/register.h"
#include "world/camera/world_camera.h"
#include "world/lod/client_utils.h"
#include "world/lod/level_detail.h"

namespace global {

using Druv::Script::ClientUtils;
using scenix::Bind;
using scenix::Ref;
using scenix::Vector3;
using Repeater = BackgroundRepeater3DNew;

namespace {
constexpr int kWorldAxis[] = {0, 2};
}

void Repeater::Start() {
  LayTiles();
  if (!worldCamera) return;
  worldCamera->AddViewChange(Bind<&Repeater::UpdateBg>(Ref(this)));
  ClientUtils::GetLodManager()->AddHandler(Bind<&Repeater::UpdateMatParam>(Ref(this)));
}

void Repeater::OnDestroy() {
  if (worldCamera) worldCamera->RemoveViewChange(Bind<&Repeater::UpdateBg>(Ref(this)));
  if (const auto manager = Druv::Script::LevelDetailManager::Existing()) {
    manager->RemoveHandler(Bind<&Repeater::UpdateMatParam>(Ref(this)));
  }
}

void Repeater::LayTiles() {
  const Vector3 size =
      backgroundPrefab->GetComponent<scenix::MeshFilter>()->sharedMesh->bounds.Size();
  if (numberOfRows < 1 || numberOfColumns < 1 || size.x <= 0 || size.z <= 0) {
    throw scenix::Error(scenix::Format("can't lay {0} by {1} background tiles of {2} by {3}",
                                       numberOfColumns, numberOfRows, size.x, size.z));
  }
  counts_ = {numberOfColumns, numberOfRows};
  tileSize_ = {size.x, size.z};
  const Ref<scenix::Transform> parent = backgroundPrefab->GetTransform()->GetParent();
  for (int row = 0; row < numberOfRows; ++row) {
    for (int column = 0; column < numberOfColumns; ++column) {
      const auto tile = scenix::SceneObject::Instantiate(backgroundPrefab, parent);
      const auto place = tileSize_ * scenix::Vector2(glm::ivec2(column, row) - (counts_ - 1) / 2);
      tile->GetTransform()->SetPosition({place.x, 0, place.y});
      tiles_.push_back(tile->GetTransform());
      renderers_.push_back(tile->GetComponent<scenix::MeshRenderer>());
    }
  }
}

void Repeater::UpdateBg(float x, float y, float) {
  const scenix::Vector2 way = scenix::Vector2(x, y) - lastCenter_ + remainder_;
  lastCenter_ = {x, y};
  FollowAlong(0, way.x);
  FollowAlong(1, way.y);
}

// A long way moves the whole grid by blocks of tiles; what is left, its edges one by one. Any block
// size comes to the same places.
void Repeater::FollowAlong(int axis, float distance) {
  const int tiles = scenix::FloorToInt(std::abs(distance) / tileSize_[axis]);
  const float step = std::copysign(tileSize_[axis], distance);
  remainder_[axis] = distance - step * static_cast<float>(tiles);

  const int wraps = tiles % counts_[1 - axis];
  if (tiles > wraps) {
    Vector3 shift(0);
    shift[kWorldAxis[axis]] = step * static_cast<float>(tiles - wraps);
    for (const auto& tile : tiles_) tile->SetPosition(tile->GetPosition() + shift);
  }
  for (int i = 0; i < wraps; ++i) WrapEdge(axis, distance > 0);
}

// In each line along the axis, the tile at the trailing end goes ahead of the leading one.
void Repeater::WrapEdge(int axis, bool isForward) {
  const int length = counts_[axis];
  const glm::ivec2 strides(1, counts_.x);
  for (int line = 0; line < counts_[1 - axis]; ++line) {
    const auto fromBack = [&](int place) -> Ref<scenix::Transform>& {
      return tiles_[line * strides[1 - axis] +
                    (isForward ? place : length - 1 - place) * strides[axis]];
    };
    Vector3 position = fromBack(0)->GetPosition();
    position[kWorldAxis[axis]] = fromBack(length - 1)->GetPosition()[kWorldAxis[axis]] +
                                 (isForward ? tileSize_[axis] : -tileSize_[axis]);
    fromBack(0)->SetPosition(position);
    for (int place = 1; place < length; ++place) std::swap(fromBack(place - 1), fromBack(place));
  }
}

void Repeater::UpdateMatParam() {
  static const scenix::ShaderProperty kBlendFactor("_BlendFactor");
  const float part = (ClientUtils::GetLodDistance() - static_cast<float>(fromDxf)) /
                     (static_cast<float>(endDxf) - static_cast<float>(fromDxf));
  const float factor =
      std::max(fromFactor, std::min(endFactor, endFactor - (endFactor - fromFactor) * part));
  if (factor == lastFactor_) return;
  lastFactor_ = factor;
  for (const auto& renderer : renderers_)
    renderer->EditPropertyBlock().SetFloat(kBlendFactor, factor);
}

namespace {
const auto kRepeater = scenix::Register<Repeater, scenix::Component>()
                           .Field<&Repeater::backgroundPrefab>()
                           .Field<&Repeater::numberOfRows>()
                           .Field<&Repeater::numberOfColumns>()
                           .Field<&Repeater::fromDxf>()
                           .Field<&Repeater::endDxf>()
                           .Field<&Repeater::fromFactor>()
                           .Field<&Repeater::endFactor>()
                           .Field<&Repeater::worldCamera>()
                           .Field<&Repeater::levelDetailCamera>();
}

}  // namespace global
