#pragma once

#include <string>
#include <vector>

#include "engine/scene/component.h"
#include "world/atlas/atlas_page.h"
#include "world/atlas/debug/format_window.h"

namespace Vendar::DynamicAtlas {

struct EntryDebugInfo {
  int assetId = 0;  // 0: evicted
  NativeIntRect rect;
  NativeIntRect outer;
  int pin = 0;
  uint32_t lastUseFrame = 0;
  scenix::Vector2 pivotN{0};
  float ppu = 0;
};

struct PageDebugInfo {
  int blockSize = 0;
  std::string format;
  scenix::Ref<scenix::Texture> atlas;
  scenix::Ref<scenix::RenderTarget> atlasRT;
  bool useBlitMode = false;
  int width = 0;
  int height = 0;
  float utilization = 0;
  int freeArea = 0;
  int entryCount = 0;  // evicted ones too
  int pinnedCount = 0;
  std::vector<EntryDebugInfo> entries;
};

// Shows developers what lies in the atlas: its pages and entries, a picture of a page, the device's
// formats, and labels at the items in view. Three taps into a corner of the screen, or four fingers
// at once, open and close it. It changes nothing of the atlas. Main thread.
class DynamicAtlasDebugger : public scenix::Component {
 public:
  // On the object of the atlas's manager; absent without one.
  static scenix::Ref<DynamicAtlasDebugger> EnableDebugger();
  static void DisableDebugger();

  void Awake() override;  // a second one destroys itself
  void OnEnable() override;
  void Update() override;
  void OnDisable() override;
  void OnDestroy() override;

  void ToggleDebugWindow();
  std::string GetDebugText() const;
  static std::vector<PageDebugInfo> GetPages();

  static inline scenix::Ref<DynamicAtlasDebugger> Instance;

  bool useKeyboardToggle = false;  // in place of the touches
  std::string toggleKey = "f1";
  bool useTouchGesture = true;
  int tapCount = 3;
  float tapTimeWindow = 1;  // real seconds
  float cornerSize = 200;
  int multiTouchFingers = 4;

  bool autoFitScreen = true;
  scenix::Vector2 windowPosition{50, 100};
  scenix::Vector2 windowSize{980, 2200};
  int fontSize = 27;
  float buttonHeight = 80;

  bool showSpriteRects = true;
  bool showAssetNames = true;
  float previewScale = 0.3f;
  float scrollZoomSpeed = 0.005f;
  float pinchZoomSpeed = 0.005f;
  scenix::Color rectColor{0, 1, 0, 1};
  scenix::Color outerRectColor = kYellow;
  scenix::Color pinnedRectColor{1, 0, 0, 1};

  bool showSpriteRectInfo = false;
  scenix::Color atlasLabelColor{0, 1, 0, 1};
  scenix::Color nonAtlasLabelColor = kYellow;
  float labelFontSize = 30;

 private:
  using Window = scenix::ImmediateWindow;

  static constexpr scenix::Color kYellow{1, 0.92156863f, 0.015686275f, 1};
  static constexpr float kSmallestScale = 0.1f;
  static constexpr float kLargestScale = 2;

  // ---- Touches and keys (atlas_debugger.cpp) ----
  void CountTaps();
  void Pinch();
  void Zoom(float change);

  // ---- Drawing (debugger_windows.cpp) ----
  void Draw();
  void FitWindows();
  void DrawMain(const std::vector<PageDebugInfo>& pages);
  void DrawControls(Window& window, const PageDebugInfo& page);
  void DrawPreview(const PageDebugInfo& page);
  void DrawOutlines(const Window& window, const PageDebugInfo& page,
                    const scenix::Rect& picture) const;
  void DrawItemLabels() const;

  bool isShown_ = false;
  bool isPreviewShown_ = false;
  int page_ = 0;
  int previewSource_ = 0;  // the mirror, or 1: the render target
  Window::State main_;
  Window::State preview_;
  FormatWindow formats_;

  int taps_ = 0;
  double lastTapTime_ = 0;
  scenix::Vector2 lastTapPosition_{0};
  float pinchDistance_ = -1;  // below 0: no pinch
};

}  // namespace Vendar::DynamicAtlas
