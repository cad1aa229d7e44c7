/*
 * Turns a grid of fog cells into a blurred texture that the fog's mesh and the map's planes share.
 * CreateFogMap makes the mask and the render target, UpdateFogMap writes cells into the mask and
 * starts a fade, and Update renders while the fade lasts. The mask keeps the old and new state of
 * a cell in one pixel, so a single texture is enough to blend between them. CreateFogMap has to
 * come before UpdateFogMap, and again after ClearFogMap.
 */
#include "world/fog/fog_kit.h"

#include "core/util/shader_collection_warm_up.h"
#include "engine/draw/drawing.h"
#include "engine/frame/time.h"
#include "engine/lua/array_loan.h"
#include "engine/object/register.h"

namespace Fog {

using scenix::Material;
using scenix::Ref;
using scenix::RenderTarget;
using scenix::ShaderProperty;

namespace {

constexpr uint8_t kClearCell = 1;
constexpr float kFadeSeconds = 2;
constexpr float kSmallestMove = 0.01f;

const ShaderProperty kFadeTime("_FadeTime");
const ShaderProperty kBlurOffset("_BlurOffset");
const ShaderProperty kMaskTexture("_FogMaskTex");
const ShaderProperty kMaskMap("_FogMaskMap");
const ShaderProperty kMapMatrix("_FogMapMatrix");

}  // namespace

FogMaskTexture::FogMaskTexture(int width, int height)
    : texture_(scenix::Create<scenix::Texture>(width, height)) {
  std::ranges::fill(texture_->GetPixels(), scenix::Pixel());
}

FogMaskTexture::~FogMaskTexture() {
  Release();
}

// Leaves a null reference behind, by which Update recognizes a cleared map.
void FogMaskTexture::Release() {
  Destroy(std::exchange(texture_, nullptr));
}

void FogMaskTexture::Update(const scenix::PinnedArray& cells) {
  if (!texture_) throw scenix::Error("the fog map was cleared; create one before updating it");
  const std::span<scenix::Pixel> pixels = texture_->GetPixels();
  // Reads the last cell before any pixel is written, so a short array leaves the mask untouched.
  cells.GetInteger(std::ssize(pixels));  // throws when they are too few
  scenix::ArrayLoan lend;
  const scenix::PinnedSlots slots = lend(cells);
  bool isAllClear = true;
  int index = 0;
  for (scenix::Pixel& pixel : pixels) {
    // Slots count from 1, hence the increment before the read.
    const auto cell = static_cast<uint8_t>(slots.Integer(++index));
    isAllClear &= cell == kClearCell;
    // Moves the old alpha to blue while storing the new one. A cell of 1 gives 256 - 1 = 255; a
    // cell of 0 gives 256, which wraps to 0 in eight bits.
    pixel.b = std::exchange(pixel.a, static_cast<uint8_t>(256 - cell));
  }
  isAllClear_ = isAllClear;
}

void FogKit::CreateFogMap(int width, int height) {
  // Replacing the pointer also destroys the former mask and its texture. The new mask does not
  // count as all clear, so the fog's mesh is shown from the next Update on.
  mask_ = std::make_unique<FogMaskTexture>(width, height);
  Destroy(fogTexture_);
  fogTexture_ = scenix::Create<RenderTarget>(width, height);
  fogTexture_->renderFormat = scenix::RenderFormat::SingleChannel;
  if (const auto material = GetFogMaterial()) material->SetTexture(propName, fogTexture_);
  BindPlanes();
}

void FogKit::UpdateFogMap(scenix::PinnedArray data) {
  if (!mask_) throw scenix::Error("there is no fog map to update; create one first");
  // Comes first because it may throw; the fade times then stay as they were.
  mask_->Update(data);
  // x is the start of the fade and y the time of the latest rendering. Equal values mean that the
  // fade has just begun.
  fadeTimes_.x = fadeTimes_.y = scenix::Time::Now();
  if (const auto material = GetFogMaterial()) material->SetVector(kFadeTime, fadeTimes_);
}

void FogKit::ClearFogMap() {
  if (mask_) mask_->Release();
  if (const auto material = GetFogMaterial()) material->SetTexture(propName, nullptr);
  for (const auto& material : GetPlaneMaterials(scenix::Include::ActiveOnly)) {
    material->SetTexture(kMaskMap, nullptr);
  }
}

void FogKit::RefreshFogMap() {}

void FogKit::Update() {
  // Once every cell is clear, the mesh is hidden at once and nothing more is rendered.
  const bool isFoggy = fogTexture_ && mask_ && !mask_->IsAllClear();
  if (meshRenderer) meshRenderer->SetEnabled(isFoggy);
  if (!isFoggy) return;
  // The planes hold a copy of the fog's matrix, which goes stale when the fog object moves.
  if (glm::distance(GetTransform()->GetPosition(), boundPosition_) > kSmallestMove) BindPlanes();
  // The material is looked for first, so a shader that is not found yet is tried again on each
  // foggy frame.
  if (FindBlurMaterial() && scenix::Time::Now() - fadeTimes_.x <= kFadeSeconds) RenderFog();
}

void FogKit::OnDestroy() {
  mask_ = nullptr;
  Destroy(fogTexture_);
  // Destroys only the material made here; one assigned from outside is left to its owner.
  DestroyImmediate(madeMaterial_);
}

Ref<Material> FogKit::GetFogMaterial() const {
  return meshRenderer ? meshRenderer->GetSharedMaterial() : nullptr;
}

// Planes that share a material list it more than once, which is harmless as the callers set the
// same value each time.
std::vector<Ref<Material>> FogKit::GetPlaneMaterials(scenix::Include include) const {
  std::vector<Ref<Material>> materials;
  if (!planeRoot) return materials;
  for (const auto& plane : planeRoot->GetComponentsInChildren<scenix::MeshRenderer>(include)) {
    if (const auto material = plane->GetSharedMaterial()) materials.push_back(material);
  }
  return materials;
}

void FogKit::BindPlanes() {
  const scenix::Matrix4 worldToFog = GetTransform()->GetWorldToLocal();
  for (const auto& material : GetPlaneMaterials(scenix::Include::Inactive)) {
    material->SetTexture(kMaskMap, fogTexture_);
    material->SetMatrix(kMapMatrix, worldToFog);
  }
  boundPosition_ = GetTransform()->GetPosition();
}

bool FogKit::FindBlurMaterial() {
  if (m_BlurMaterial) return true;
  const auto shader = Druv::Render::ShaderCollectionWarmUp::Find("FogMap/GaussianBlur");
  // Kept in two fields: one for use, the other to remember that it has to be destroyed.
  if (shader) m_BlurMaterial = madeMaterial_ = scenix::Create<Material>(shader);
  return bool(shader);
}

// Pass 0 draws the mask into a temporary target, and pass 1 draws that into the fog texture with
// the mask bound as well. For an update at 10 s, a frame at 10.5 s passes the times (10, 10.5).
void FogKit::RenderFog() {
  fadeTimes_.y = scenix::Time::Now();
  const auto blurredOnce = RenderTarget::GetTemporary(
      fogTexture_->GetWidth(), fogTexture_->GetHeight(), 0, scenix::RenderFormat::SingleChannel);
  m_BlurMaterial->SetFloat(kBlurOffset, blurOffset);
  m_BlurMaterial->SetVector(kFadeTime, fadeTimes_);
  scenix::Drawing::BlitTo(mask_->GetTexture(), blurredOnce, m_BlurMaterial, 0);
  m_BlurMaterial->SetTexture(kMaskTexture, mask_->GetTexture());
  scenix::Drawing::BlitTo(blurredOnce, fogTexture_, m_BlurMaterial, 1);
  RenderTarget::ReleaseTemporary(blurredOnce);
}

namespace {
const auto kKit = scenix::Register<FogKit, scenix::Component>()
                      .Field<&FogKit::meshRenderer>()
                      .Field<&FogKit::propName>()
                      .Field<&FogKit::planeRoot>()
                      .Field<&FogKit::blurOffset>()
                      .Field<&FogKit::m_BlurMaterial>()
                      .Method<&FogKit::CreateFogMap>()
                      .Method<&FogKit::UpdateFogMap>()
                      .Method<&FogKit::ClearFogMap>()
                      .Method<&FogKit::RefreshFogMap>();
}

}  // namespace Fog
