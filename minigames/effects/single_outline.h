#pragma once

#include <array>
#include <memory>
#include <optional>
#include <vector>

#include "engine/base/ordered_map.h"
#include "engine/draw/drawing.h"

namespace CasualGame::lib_Pelvar::ImageEffects {

// Asks the scene's SingleOutlineEffect for a line around its object, while it is enabled.
class SingleOutline : public scenix::Component {
 public:
  int32_t color = 0;                       // which of the effect's three
  bool eraseRenderer = false;              // it hides the lines behind it instead
  scenix::Ref<scenix::Renderer> Renderer;  // its object's

  bool IsVisible() const;  // to a camera, in the last frame
  // The renderer's, as they were at the first call.
  const std::vector<scenix::Ref<scenix::Material>>& SharedMaterials();
  bool HasSubMesh(int index) const;  // a sprite has all

  void Awake() override;
  void OnEnable() override;
  void OnDisable() override;

 private:
  std::optional<std::vector<scenix::Ref<scenix::Material>>> sharedMaterials_;
};

// Draws the outlines, on the object of a camera; a scene has one. Before that camera draws, a
// hidden one paints the silhouettes into a buffer, each colour in a channel of its own, from which
// the outline shader then makes the lines. Without both shaders it does nothing.
class SingleOutlineEffect : public scenix::Component, public scenix::RenderHooks {
 public:
  using MaterialRef = scenix::Ref<scenix::Material>;
  using Target = scenix::Ref<scenix::RenderTarget>;

  static inline scenix::Ref<SingleOutlineEffect> Instance;

  scenix::Ref<scenix::Shader> outlineShader, outlineBufferShader;
  float lineThickness = 1.25f;
  float lineIntensity = 0.5f;
  float fillAmount = 0.2f;
  scenix::Color lineColor0{1, 0, 0, 1}, lineColor1{0, 1, 0, 1}, lineColor2{0, 0, 1, 1};
  bool additiveRendering = false;
  bool backfaceCulling = true;
  scenix::Ref<scenix::Texture> fillTexture;
  scenix::Vector2 fillTextureScale{1};
  bool useFillColor = false;
  scenix::Color fillColor{0, 0, 1, 1};
  bool cornerOutlines = false;
  bool addLinesBetweenColors = false;
  bool scaleWithScreenSize = true;
  float alphaCutoff = 0.5f;
  bool flipY = false;
  bool autoEnableOutlines = false;  // enabling this enables all outlines below the game's root
  scenix::Ref<scenix::Camera> sourceCamera, outlineCamera;  // found or made at the start
  MaterialRef outlineShaderMaterial;
  Target renderTexture, extraRenderTexture;

  void AddOutline(scenix::Ref<SingleOutline> singleOutline);
  void RemoveOutline(scenix::Ref<SingleOutline> singleOutline);
  MaterialRef GetMaterialFromID(int32_t ID) const;

  void Awake() override;  // a second one ends itself, and throws Error
  void OnEnable() override;
  void Start() override;
  void OnPreRender() override;
  ImageStep GetImageStep() const override;
  void OnRenderImage(Target source, Target destination) override;
  void OnDestroy() override;

 private:
  static const bool kSteps;

  void FindCameras();
  void CreateMaterialsIfNeeded();
  MaterialRef CreateMaterial(const scenix::Color& emissionColor) const;
  void UpdateMaterialsPublicProperties() const;
  void FitBuffers();
  void UpdateOutlineCameraFromSource() const;
  void AddSilhouette(SingleOutline& outline);
  MaterialRef WithTextureOf(const MaterialRef& surface, const MaterialRef& silhouette);

  scenix::OrderedMap<scenix::Ref<SingleOutline>, bool> outlines;  // a set, in the order of adding
  std::array<MaterialRef, 3> outlineMaterials_;
  MaterialRef outlineEraseMaterial;
  std::vector<MaterialRef> materialBuffer;  // copies of those four with the textures of objects
  scenix::SharedRef<std::vector<scenix::Draw>> commandBuffer;
  bool RenderTheNextFrame = false;  // the buffer isn't empty
};

}  // namespace CasualGame::lib_Pelvar::ImageEffects
