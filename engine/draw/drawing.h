#pragma once

#include <memory>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "engine/draw/camera.h"
#include "engine/draw/renderer.h"

namespace scenix {

struct DrawLook;

// One mesh with one material, once or many times.
struct Draw {
  Ref<Mesh> mesh = {};
  Ref<Material> material = {};
  Matrix4 toWorld{1};
  int subMesh = 0;
  int pass = -1;  // all
  int layer = 0;
  int sortingLayer = 0;
  int sortingOrder = 0;
  Color tint = kWhite;
  Ref<Texture> texture = {};  // in place of the material's
  Rect texturePart{0, 0, 1, 1};
  SharedRef<const PropertyBlock> properties = {};  // come before the material's
  Ref<Renderer> renderer = {};                     // absent for what was submitted
  Ref<Camera> camera = {};                         // the only one that sees it; absent: all
  int instances = 1;
  int firstMatrix = -1;  // see Drawing::GetMatrices
  // For a shader that reads its instances out of data in a form of its own: how the one of this
  // number looks, whose matrix is given. Pictures need it when there are several without matrices.
  DrawLook (*readInstance)(const Draw&, const Matrix4& matrix, int number) = nullptr;
  std::optional<Rect> clip = {};  // the pixels of the target that it may cover
  // Where its distance is measured, when not at its origin. Equally far draws keep their order.
  std::optional<Vector3> sortedAt = {};
};

// What one camera drew, or the overlay, in order.
struct Pass {
  Ref<Camera> camera;        // absent for the overlay
  Ref<RenderTarget> target;  // absent: the screen
  Rect viewport{0, 0, 1, 1};
  Matrix4 worldToClip{1};
  std::optional<Color> clear;
  std::vector<Draw> draws;
};

// A picture drawn over a whole target, with the material's values as they were then.
struct Blit {
  Ref<Texture> source;
  Ref<RenderTarget> destination;
  glm::ivec2 size;  // of the destination
  Ref<Material> material;
  int pass;
  PropertyBlock properties;
  std::vector<std::string> keywords;
};

// Stands for the graphics processor. It records what is drawn, and keeps that until the next frame
// begins. Pixels are worked out only where they can be read: in a camera's own target, and on the
// screen when somebody asks for it. They show what ShownValues names; no shader runs.
// Main thread.
class Drawing {
 public:
  static constexpr size_t kMostInstances = 1023;

  // For the cameras of this frame.
  static void Submit(Draw draw);
  // Once at each matrix; their bits are kept. Throws Error for more than kMostInstances.
  static void SubmitInstanced(Draw draw, std::span<const Matrix4> toWorld);
  // Over all cameras, in the order of the calls; the world is the screen's pixels.
  static void SubmitOverlay(Draw draw);
  // Raised in every frame before the cameras draw: the last moment to submit.
  static Event<>& BeforeCameras();
  // Raised whenever a camera draws, also out of turn: listeners add to its draws.
  static Event<const Camera&, std::vector<Draw>&>& Collecting();

  // Absent: a black source, the screen, a plain copy. Pass -1 is all of them.
  static void BlitTo(Ref<Texture> source, Ref<RenderTarget> destination,
                     Ref<Material> material = {}, int pass = -1);

  static std::span<const Draw> GetSubmitted() noexcept;
  static std::span<const Pass> GetPasses() noexcept;
  static std::span<const Blit> GetBlits() noexcept;
  static std::span<const Matrix4> GetMatrices(const Draw& draw) noexcept;  // empty: `toWorld`

  // Enters drawing into the frame. All that draws does so by itself.
  static void Start();

 private:
  friend class CameraPass;
  friend class RenderTarget;

  static std::vector<Draw> TakeSpareList() noexcept;  // empty, with the room of an earlier frame
  static void Record(Pass pass);
  static void PaintScreen(RenderTarget& screen);  // with the passes that it hasn't got yet
};

}  // namespace scenix
