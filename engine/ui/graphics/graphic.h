#pragma once

#include <memory>
#include <vector>

#include "engine/ui/element.h"
#include "engine/ui/graphics/ui_mesh.h"

namespace scenix {

class Material;
class Sprite;
class UICanvas;

// A component that can refuse hits on the graphics of its object and below. Filters are asked up to
// the nearest canvas that has a sorting of its own.
class RaycastFilter {
 public:
  virtual bool IsRaycastLocationValid(const Vector2& screenPoint, const Ref<Camera>& camera) = 0;

 protected:
  ~RaycastFilter() = default;
};

// What a canvas draws and the pointer hits; an object has one. Its mesh is rebuilt at most once in
// a frame, after the late updates, when it is marked dirty and stands under an enabled canvas.
class UIGraphic : public UIElement {
 public:
  const Color& GetColor() const noexcept { return color_; }
  void SetColor(const Color& color);
  void SetAlpha(float alpha);

  // Absent: the plain look.
  virtual Ref<Material> GetMaterial() const { return material_; }
  void SetMaterial(const Ref<Material>& material) { material_ = material; }
  virtual Ref<Texture> GetMainTexture() const { return nullptr; }  // absent: white

  // Sprites that are drawn over the mesh, in its space.
  struct Stamp {
    Ref<Sprite> sprite;
    Rect place;
    Color color;
  };
  virtual std::vector<Stamp> GetStamps() const { return {}; }

  // A second colour that the first is multiplied with when it is drawn; it needs no new mesh. Fades
  // go by unscaled time, and a new one replaces the one that runs.
  const Color& GetTint() const noexcept { return tint_; }
  void CrossFadeColor(const Color& tint, float seconds);
  void CrossFadeAlpha(float alpha, float seconds);

  Ref<UICanvas> GetCanvas() const;
  // Its place in the order of drawing; -1 until it was drawn.
  int GetDepth() const noexcept { return depth_; }
  // Whether it lies wholly outside of a mask above it.
  bool IsCulled() const;
  // Whether the groups and filters above it let a point of the screen through.
  bool AcceptsHit(const Vector2& screenPoint, const Ref<Camera>& camera) const;

  virtual void SetVerticesDirty() { meshDirty_ = true; }
  void SetLayoutDirty();
  void SetAllDirty();
  // As last built.
  const UIMesh& GetMesh() const noexcept { return *mesh_; }
  // Builds it now, then lets the effects on its object change it.
  void RebuildMesh();
  // Fills the empty mesh: here, with the rectangle in the graphic's colour.
  virtual void OnPopulateMesh(const SharedMesh& mesh);

  void OnEnable() override;
  void OnDisable() override;
  void OnRectangleChanged() override;

  bool raycastTarget = true;
  Vector4 raycastPadding{0};  // enlarges what can be hit: left, bottom, right, top

 protected:
  void OnEnd() override;

  // Whether something that the mesh was made of has changed behind the graphic's back.
  virtual bool IsMeshStale() const { return false; }

  // Gives a member a value, and marks the mesh dirty when that is a change.
  template <class T>
  bool SetShown(T& member, const T& value) {
    if (member == value) return false;
    member = value;
    SetVerticesDirty();
    return true;
  }

 private:
  friend class CanvasPass;

  Routine Fade(Color to, float seconds);

  Color color_;
  Color tint_;
  Color tintTarget_;
  Ref<Material> material_;
  int depth_ = -1;
  bool meshDirty_ = true;
  RoutineHandle fade_;
  SharedMesh mesh_ = std::make_shared<UIMesh>();
  Ref<Mesh> drawn_;  // the same, as drawing takes it
};

// Changes the mesh of the graphic on its object after each build, in the order of the components.
class UIMeshEffect : public UIElement {
 public:
  virtual void ModifyMesh(const SharedMesh& mesh) = 0;

  void OnEnable() override { SetGraphicDirty(); }
  void OnDisable() override { SetGraphicDirty(); }

 protected:
  void SetGraphicDirty();
};

}  // namespace scenix
