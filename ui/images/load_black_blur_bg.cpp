/*
 * Captures what lies behind a window and puts it, tinted, on a raw image. A capture comes from
 * rendering the UI camera into a temporary target, read at once or through an asynchronous
 * readback, or from the finished screen at the end of a frame. All three ways end in Show, which
 * keeps the new picture and destroys the one before. Enabling takes the immediate way, so a
 * picture is there without waiting for a routine.
 */
#include "ui/images/load_black_blur_bg.h"

#include <algorithm>

#include "engine/base/guard.h"
#include "engine/device/screen.h"
#include "engine/draw/readback.h"
#include "engine/math/scalar.h"
#include "engine/object/register.h"

namespace global {

using namespace scenix;

namespace {

constexpr int kDepthBits = 24;

// What a camera sees, in a target of the screen's size that ends with this.
class Shot {
 public:
  // The camera is redirected for this one render only. Its target is cleared before the
  // constructor ends, since the destructor releases that target and the camera must not keep
  // drawing into it.
  explicit Shot(Camera& camera)
      : target(RenderTarget::GetTemporary(Screen::GetWidth(), Screen::GetHeight(), kDepthBits)) {
    const Keep<Camera> kept(&camera);
    camera.target = target;
    Guard([&] { camera.Render(); }, &camera);
    camera.target = nullptr;
  }
  ~Shot() { RenderTarget::ReleaseTemporary(target); }
  // A copy would release the same target a second time.
  Shot(const Shot&) = delete;

  const Ref<RenderTarget> target;
};

// The format has no alpha, so translucent spots in a capture can't make the picture see-through.
Ref<Texture> MakePicture() {
  return Create<Texture>(Screen::GetWidth(), Screen::GetHeight(), TextureFormat::Rgb24);
}

// Absent: the screen.
Ref<Texture> PictureOf(const Ref<RenderTarget>& target) {
  const Ref<Texture> picture = MakePicture();
  // ReadPixels reads from the active target, which is global state; it is put back so that later
  // drawing goes where it went before.
  const Ref<RenderTarget> before = RenderTarget::GetActive();
  RenderTarget::SetActive(target);
  picture->ReadPixels(0, 0, picture->GetWidth(), picture->GetHeight());
  RenderTarget::SetActive(before);
  return picture;
}

}  // namespace

void LoadBlackBlurBg::Awake() {
  FindCamera();
  image = GetSceneObject()->GetComponent<UIRawImage>();
}

void LoadBlackBlurBg::OnEnable() {
  // The camera may not have existed yet in Awake, or may be gone since. The message is logged even
  // when this second search finds one; if it doesn't, no capture is made.
  if (!uiCamera) {
    FindCamera();
    Log::Error("摄像机为空，获取摄像机:" + (uiCamera ? uiCamera->GetName() : ""));
  }
  if (uiCamera) OnRenderingBlackBlurBgByCPU();
}

void LoadBlackBlurBg::OnDestroy() {
  Destroy(picture_);
}

void LoadBlackBlurBg::FindCamera() {
  if (uiCamera) return;
  if (const auto object = SceneObject::Find("UIRoot/UICamera"))
    uiCamera = object->GetComponent<Camera>();
}

void LoadBlackBlurBg::OnRenderingBlackBlurBgByCPU() {
  // The temporary Shot lives until the end of this whole statement, so its target is still held
  // while PictureOf reads it.
  Show(PictureOf(Shot(*uiCamera).target));
}

Routine LoadBlackBlurBg::OnRenderingBlackBlurBgByGPU() {
  if (!Readback::isSupported) co_return OnRenderingBlackBlurBgByCPU();
  // Kept in the routine's frame, the shot holds its target across the wait until the readback is
  // done.
  const Shot shot(*uiCamera);
  const scenix::SharedRef request = std::make_shared<Readback>(shot.target);
  co_await request;
  const Ref<Texture> picture = MakePicture();
  // The picture is sized after the wait. If the screen was resized meanwhile, the counts differ
  // and copying could run past the picture's end.
  if (request->HasError() || request->GetPixels().size() != picture->GetPixels().size()) {
    Log::Error("Error AsyncGPUReadbackRequest.hasError");
  } else {
    std::ranges::transform(request->GetPixels(), picture->GetPixels().begin(), [](Pixel pixel) {
      return Pixel{pixel.r, pixel.g, pixel.b, 255};
    });
  }
  Show(picture);
}

Routine LoadBlackBlurBg::OnRenderingBlackBlurBg() {
  // Only then does the screen hold everything drawn in this frame.
  co_await EndOfFrame();
  Show(PictureOf(nullptr));
}

void LoadBlackBlurBg::Show(const Ref<Texture>& picture) {
  Destroy(std::exchange(picture_, picture));
  // OnDestroy has already run in this case and won't clean up again, so the late picture is ended
  // here.
  if (!IsAlive()) return Destroy(picture);  // the routine was somebody else's
  image->SetTexture(picture);
  image->SetColor(color);
}

Ref<Texture> LoadBlackBlurBg::ScaleTexture(const Ref<Texture>& source, float targetWidth,
                                           float targetHeight) {
  const Texture& from = *source;
  const int width = TruncateToInt(targetWidth), height = TruncateToInt(targetHeight);
  auto* scaled = Create<Texture>(width, height, from.GetFormat());
  for (int y = 0; y < height; ++y) {
    for (int x = 0; x < width; ++x) {
      // Samples at x / width, so with a width of 40 the pixels run from 0 to 0.975 and never reach
      // 1. Fractional target sizes were cut before, 40.9 to 40.
      scaled->SetPixel(x, y, from.Sample(Vector2(x, y) / Vector2(width, height)));
    }
  }
  return scaled;
}

namespace {
const auto kLoadBlackBlurBg = Register<LoadBlackBlurBg, Component>()
                                  .Field<&LoadBlackBlurBg::uiCamera>()
                                  .Field<&LoadBlackBlurBg::image>()
                                  .Field<&LoadBlackBlurBg::color>()
                                  .Method<&LoadBlackBlurBg::OnRenderingBlackBlurBgByCPU>()
                                  .Method<&LoadBlackBlurBg::OnRenderingBlackBlurBgByGPU>()
                                  .Method<&LoadBlackBlurBg::OnRenderingBlackBlurBg>()
                                  .Method<&LoadBlackBlurBg::ScaleTexture>();
}  // namespace

}  // namespace global
