/*
 * Draws lines around chosen renderers in two stages. Each SingleOutline enters the effect's
 * outlines when enabled and leaves when disabled. OnPreRender turns the visible ones into flat
 * silhouettes in commandBuffer, and a second camera draws that list into renderTexture.
 * OnRenderImage then lets the outline shader combine this texture with the camera's picture. Start
 * must come first, since it finds the cameras and makes the list; until then OnPreRender does
 * nothing.
 */
#include "minigames/effects/single_outline.h"

#include <algorithm>
#include <utility>

#include "engine/base/walk.h"
#include "engine/device/screen.h"
#include "engine/draw/sprite_renderer.h"
#include "engine/math/vectors.h"
#include "engine/object/register.h"
#include "minigames/casualgame/root/tulm_game.h"

namespace CasualGame::lib_Pelvar::ImageEffects {

using namespace scenix;
using Effect = SingleOutlineEffect;

namespace {

enum { kLinesBetweenPass, kOutlineCombinePass };
constexpr char kCameraName[] = "Outline Camera";
constexpr int kDepthBits = 16;
constexpr float kOutlineReferenceHeight = 360;
// One channel for each line colour, so a single texture can keep three kinds of outline apart. The
// index is the one GetMaterialFromID picks.
constexpr Color kChannels[] = {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}};
// As shaders number them.
constexpr int kSourceAlpha = 5, kOneMinusSourceAlpha = 10;
constexpr int kCullNone = 0, kCullBack = 2;

}  // namespace

void SingleOutline::Awake() {
  // The type is written with its namespace because the member Renderer hides it here. If the
  // object has no renderer, IsVisible stays false and the outline is passed over.
  Renderer = GetSceneObject()->GetComponent<scenix::Renderer>();
}

bool SingleOutline::IsVisible() const {
  return Renderer && Renderer->IsVisible();
}

// The list is read from the renderer at the first call and kept, so materials swapped later are
// not noticed. Renderer must be set; OnPreRender makes sure of it through IsVisible.
const std::vector<Ref<Material>>& SingleOutline::SharedMaterials() {
  if (!sharedMaterials_) sharedMaterials_ = Renderer->sharedMaterials;
  return *sharedMaterials_;
}

// The first component found decides: a mesh filter without a mesh means no, even if a skinned
// renderer is there too. A mesh with two parts has indices 0 and 1 but not 2, while a sprite
// accepts any index.
bool SingleOutline::HasSubMesh(int index) const {
  const auto has = [index](const Ref<Mesh>& mesh) {
    return mesh && mesh->GetSubMeshCount() > index;
  };
  const SceneObject& object = *GetSceneObject();
  if (const auto filter = object.GetComponent<MeshFilter>()) return has(filter->sharedMesh);
  if (const auto skin = object.GetComponent<SkinnedMeshRenderer>()) return has(skin->sharedMesh);
  return static_cast<bool>(object.GetComponent<SpriteRenderer>());
}

// Without an effect nothing happens; the effect's own OnEnable picks up outlines that were enabled
// before it.
void SingleOutline::OnEnable() {
  if (Effect::Instance) Effect::Instance->AddOutline(this);
}

void SingleOutline::OnDisable() {
  if (Effect::Instance) Effect::Instance->RemoveOutline(this);
}

// The outline is the key, so adding it twice leaves one entry.
void Effect::AddOutline(Ref<SingleOutline> singleOutline) {
  outlines.Set(singleOutline, true);
}

void Effect::RemoveOutline(Ref<SingleOutline> singleOutline) {
  outlines.Erase(singleOutline);
}

// IDs other than 1 and 2, such as 3 or -1, fall back to the first material, so the index never
// leaves the array.
Ref<Material> Effect::GetMaterialFromID(int32_t ID) const {
  return outlineMaterials_[ID == 1 || ID == 2 ? static_cast<size_t>(ID) : 0];
}

// Only one effect may exist. A second one marks itself for destruction and throws before it can
// replace Instance; Start tests the mark in case it is still called.
void Effect::Awake() {
  if (Instance) {
    Destroy(this);
    throw Error("you can only have one outline camera in the scene");
  }
  Instance = this;
}

void Effect::OnEnable() {
  const auto root = TulmG::TulmGame::Instance;
  if (!root) return;
  for (const auto& outline : root->GetSceneObject()->GetComponentsInChildren<SingleOutline>()) {
    if (autoEnableOutlines) {
      // Switching off and on makes the outline's own OnEnable run, which adds it through Instance,
      // and also wakes outlines that were disabled. Without autoEnableOutlines, only those already
      // enabled are added.
      outline->SetEnabled(false);
      outline->SetEnabled(true);
    } else if (outline->IsEnabled()) {
      AddOutline(outline);
    }
  }
}

// The order matters: the buffers take their size from the source camera, and the outline camera
// takes renderTexture as its target. The camera's drawLists share commandBuffer, so whatever
// OnPreRender later puts into it is what that camera draws.
void Effect::Start() {
  if (IsMarkedDestroyed()) return;
  CreateMaterialsIfNeeded();
  UpdateMaterialsPublicProperties();
  FindCameras();
  FitBuffers();
  UpdateOutlineCameraFromSource();
  commandBuffer = std::make_shared<std::vector<scenix::Draw>>();
  outlineCamera->drawLists.push_back(commandBuffer);
}

// A source camera set beforehand wins, then one on this object, then the main camera; one of them
// must exist, as its size is read next. The outline camera is looked for by name among the
// children before a new one is made.
void Effect::FindCameras() {
  if (!sourceCamera) sourceCamera = GetSceneObject()->GetComponent<Camera>();
  if (!sourceCamera) sourceCamera = Camera::GetMain();
  for (const Ref<Camera>& camera : GetSceneObject()->GetComponentsInChildren<Camera>()) {
    if (!outlineCamera && camera->GetName() == kCameraName) outlineCamera = camera;
  }
  if (!outlineCamera) {
    const Ref<Transform> parent = sourceCamera->GetTransform();
    outlineCamera = SceneObject::Create(kCameraName)->AddComponent<Camera>();
    outlineCamera->GetTransform()->SetParent(parent);
  }
}

// Makes only what is missing, so it can be called for every picture, and shaders assigned after
// Start still take effect. Until both are there, outlineShaderMaterial stays null, which turns off
// the drawing and the image step.
void Effect::CreateMaterialsIfNeeded() {
  if (!outlineShader || !outlineBufferShader) return;
  if (!outlineShaderMaterial) {
    outlineShaderMaterial = Create<Material>(outlineShader);
    if (fillTexture) outlineShaderMaterial->SetTexture("_FillTexture", fillTexture);
  }
  if (!outlineEraseMaterial) outlineEraseMaterial = CreateMaterial(kClear);
  for (size_t i = 0; i < outlineMaterials_.size(); ++i) {
    if (!outlineMaterials_[i]) outlineMaterials_[i] = CreateMaterial(kChannels[i]);
  }
}

// Sets up ordinary transparency by hand: factors, keywords and queue have to agree. With these
// factors an alpha of 0.25 takes a quarter of the new colour and three quarters of what is there.
// Depth is not written, so one silhouette does not block those drawn after it.
Ref<Material> Effect::CreateMaterial(const Color& emissionColor) const {
  Material& material = *Create<Material>(outlineBufferShader);
  material.SetMainColor(emissionColor);
  material.SetInt("_SrcBlend", kSourceAlpha);
  material.SetInt("_DstBlend", kOneMinusSourceAlpha);
  material.SetInt("_ZWrite", 0);
  material.SetKeyword("_ALPHATEST_ON", false);
  material.SetKeyword("_ALPHABLEND_ON", true);
  material.SetKeyword("_ALPHAPREMULTIPLY_ON", false);
  material.SetRenderQueue(Shader::kTransparentQueue);
  return &material;
}

void Effect::UpdateMaterialsPublicProperties() const {
  if (!outlineShaderMaterial) return;
  Material& material = *outlineShaderMaterial;
  const Vector2 screen(Screen::GetWidth(), Screen::GetHeight());
  // At a height of 1080 the scale is 3, so a lineThickness of 2 makes 6 pixels. Under 360 rows the
  // line is one pixel, whatever lineThickness says.
  const float scale = scaleWithScreenSize ? screen.y / kOutlineReferenceHeight : 1;
  const float pixels = scale < 1 ? 1 : scale * lineThickness;
  // Thickness is passed as a share of each side, so the line is equally wide both ways: 6 pixels
  // are 0.003125 of 1920 but about 0.0056 of 1080.
  material.SetFloat("_LineThicknessX", pixels / screen.x);
  material.SetFloat("_LineThicknessY", pixels / screen.y);
  material.SetFloat("_LineIntensity", lineIntensity);
  material.SetFloat("_FillAmount", fillAmount);
  material.SetColor("_FillColor", fillColor);
  material.SetFloat("_UseFillColor", useFillColor);
  material.SetFloat("_UseFillTexture", static_cast<bool>(fillTexture));
  material.SetFloat("_FillTextureScaleX", fillTextureScale.x);
  material.SetFloat("_FillTextureScaleY", fillTextureScale.y);
  // Squaring darkens the middle tones and leaves 0 and 1 alone: 0.5 becomes 0.25. The shader
  // counts its colours from 1, the fields from 0.
  material.SetColor("_LineColor1", lineColor0 * lineColor0);
  material.SetColor("_LineColor2", lineColor1 * lineColor1);
  material.SetColor("_LineColor3", lineColor2 * lineColor2);
  material.SetInt("_FlipY", flipY);
  material.SetInt("_Dark", !additiveRendering);
  material.SetInt("_CornerOutlines", cornerOutlines);
  Shader::Globals().SetFloat("_OutlineAlphaCutoff", alphaCutoff);
}

// Both buffers are made together at one size, so testing the first is enough. After a change the
// outline camera still points at the old target until UpdateOutlineCameraFromSource runs, which
// therefore has to follow.
void Effect::FitBuffers() {
  const int width = sourceCamera->GetPixelWidth(), height = sourceCamera->GetPixelHeight();
  if (renderTexture && renderTexture->GetWidth() == width && renderTexture->GetHeight() == height) {
    return;
  }
  for (Target* buffer : {&renderTexture, &extraRenderTexture}) {
    DestroyImmediate(*buffer);
    *buffer = Create<RenderTarget>(width, height);
    (*buffer)->depthBits = kDepthBits;
  }
}

void Effect::UpdateOutlineCameraFromSource() const {
  Camera& camera = *outlineCamera;
  // Has to come first, as it would overwrite the settings below.
  camera.CopyFrom(sourceCamera);
  camera.forwardOnly = true;
  camera.clear = CameraClear::Color;
  camera.backgroundColor = kClear;
  camera.viewport = {0, 0, 1, 1};
  camera.cullingMask = 0;  // it draws nothing but the list
  camera.target = renderTexture;
  camera.allowHdr = false;
  // A disabled camera does not draw by itself; OnPreRender calls Render when the list is ready.
  camera.SetEnabled(false);
}

// RenderTheNextFrame remembers whether the previous call had outlines. When the last one goes, the
// exchange still returns true, and an empty list is drawn over the old silhouettes; the call after
// that gets false and returns early.
void Effect::OnPreRender() {
  if (commandBuffer == nullptr) return;
  // After the last outline has gone, one more drawing clears the buffer.
  if (!std::exchange(RenderTheNextFrame, !outlines.Empty()) && outlines.Empty()) return;
  CreateMaterialsIfNeeded();
  if (!outlineShaderMaterial) return;
  FitBuffers();
  UpdateMaterialsPublicProperties();
  UpdateOutlineCameraFromSource();
  // Emptied, not replaced, because the camera holds this very list.
  commandBuffer->clear();
  for (const auto& [outline, isListed] : Walk(outlines)) {
    if (outline && outline->IsVisible() &&
        sourceCamera->SeesLayer(outline->GetSceneObject()->GetLayer())) {
      AddSilhouette(*outline);
    }
  }
  outlineCamera->Render();
}

// Material i of the renderer goes with part i of its mesh, so a third material on a mesh of two
// parts adds no draw. The caller has checked that Renderer is set. Erasing takes precedence over
// the outline's colour.
void Effect::AddSilhouette(SingleOutline& outline) {
  static const ShaderProperty kCulling{"_Culling"};
  const MaterialRef plain =
      outline.eraseRenderer ? outlineEraseMaterial : GetMaterialFromID(outline.color);
  // A renderer without materials is drawn all the same, once.
  const std::vector<MaterialRef>& surfaces = outline.SharedMaterials();
  for (size_t i = 0; i < std::max<size_t>(surfaces.size(), 1); ++i) {
    const MaterialRef material = surfaces.empty() ? plain : WithTextureOf(surfaces[i], plain);
    // Set for each draw because the materials are kept between pictures and backfaceCulling may
    // have changed.
    material->SetInt(kCulling, backfaceCulling ? kCullBack : kCullNone);
    if (!outline.HasSubMesh(static_cast<int>(i))) continue;
    commandBuffer->emplace_back(outline.Renderer->MakeDraw(material, static_cast<int>(i))).pass = 0;
  }
}

// So that the shader can leave out what is clear in the texture.
Ref<Material> Effect::WithTextureOf(const MaterialRef& surface, const MaterialRef& silhouette) {
  // A surface that is missing, has no main texture property or has no texture uses the shared
  // silhouette material as it is.
  const bool hasTexture = surface && surface->HasProperty(Material::kMainTexture);
  const Ref<Texture> texture = hasTexture ? surface->GetMainTexture() : nullptr;
  if (!texture) return silhouette;
  // Clones are kept and searched from the newest back. Texture and colour must both match, so one
  // texture used with two outline colours needs two clones.
  for (auto known = materialBuffer.rbegin(); known != materialBuffer.rend(); ++known) {
    if ((*known)->GetMainTexture() == texture &&
        NearlyEqual(ToVector((*known)->GetMainColor()), ToVector(silhouette->GetMainColor()))) {
      return *known;
    }
  }
  // A clone, because setting the texture on the shared material would change every other
  // silhouette of that colour.
  materialBuffer.push_back(silhouette->Clone());
  materialBuffer.back()->SetMainTexture(texture);
  return materialBuffer.back();
}

// None keeps OnRenderImage from being asked for while there is no material, which it uses without
// a test.
RenderHooks::ImageStep Effect::GetImageStep() const {
  return outlineShaderMaterial ? ImageStep::Last : ImageStep::None;
}

void Effect::OnRenderImage(Target source, Target destination) {
  static const ShaderProperty kSource{"_OutlineSource"};
  outlineShaderMaterial->SetTexture(kSource, renderTexture);
  // The lines between colours go into a second buffer, since a pass should not read the texture it
  // writes. _OutlineSource then moves to that buffer for the combining pass, and is set back to
  // renderTexture at the next picture.
  if (addLinesBetweenColors) {
    Drawing::BlitTo(source, extraRenderTexture, outlineShaderMaterial, kLinesBetweenPass);
    outlineShaderMaterial->SetTexture(kSource, extraRenderTexture);
  }
  Drawing::BlitTo(source, destination, outlineShaderMaterial, kOutlineCombinePass);
}

// The outline camera may outlive the effect, so the list is taken off it first. The materials
// destroyed here are those the effect made or cloned; the renderers' own are left alone.
void Effect::OnDestroy() {
  if (outlineCamera) std::erase(outlineCamera->drawLists, commandBuffer);
  DestroyImmediate(renderTexture);
  DestroyImmediate(extraRenderTexture);
  for (const MaterialRef& material : std::exchange(materialBuffer, {})) DestroyImmediate(material);
  for (const MaterialRef& material : outlineMaterials_) DestroyImmediate(material);
  DestroyImmediate(outlineEraseMaterial);
  DestroyImmediate(outlineShaderMaterial);
  outlineShader = outlineBufferShader = nullptr;
}

namespace {

const auto kOutline = Register<SingleOutline, Component>()
                          .Field<&SingleOutline::color>()
                          .Field<&SingleOutline::eraseRenderer>()
                          .Field<&SingleOutline::Renderer>()
                          .Property<&SingleOutline::IsVisible>()
                          .Property<&SingleOutline::SharedMaterials>();

// The outline material and both buffers are made while running, hence NotStored.
const auto kSingleOutlineEffect = Register<Effect, Component>()
                                      .Field<&Effect::Instance>()
                                      .Field<&Effect::outlineShader>()
                                      .Field<&Effect::outlineBufferShader>()
                                      .Field<&Effect::lineThickness>()
                                      .Field<&Effect::lineIntensity>()
                                      .Field<&Effect::fillAmount>()
                                      .Field<&Effect::lineColor0>()
                                      .Field<&Effect::lineColor1>()
                                      .Field<&Effect::lineColor2>()
                                      .Field<&Effect::additiveRendering>()
                                      .Field<&Effect::backfaceCulling>()
                                      .Field<&Effect::fillTexture>()
                                      .Field<&Effect::fillTextureScale>()
                                      .Field<&Effect::useFillColor>()
                                      .Field<&Effect::fillColor>()
                                      .Field<&Effect::cornerOutlines>()
                                      .Field<&Effect::addLinesBetweenColors>()
                                      .Field<&Effect::scaleWithScreenSize>()
                                      .Field<&Effect::alphaCutoff>()
                                      .Field<&Effect::flipY>()
                                      .Field<&Effect::autoEnableOutlines>()
                                      .Field<&Effect::sourceCamera>()
                                      .Field<&Effect::outlineCamera>()
                                      .Field<&Effect::outlineShaderMaterial>()
                                      .NotStored()
                                      .Field<&Effect::renderTexture>()
                                      .NotStored()
                                      .Field<&Effect::extraRenderTexture>()
                                      .NotStored()
                                      .Method<&Effect::AddOutline>()
                                      .Method<&Effect::RemoveOutline>()
                                      .Method<&Effect::GetMaterialFromID>();

}  // namespace

// Stands below the registration because initializers run from top to bottom, and Effect must be
// registered before it is extended.
const bool Effect::kSteps = Extend<Effect>().Step<&Effect::CreateMaterial>();

}  // namespace CasualGame::lib_Pelvar::ImageEffects
